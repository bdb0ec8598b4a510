/*
 * Holds one workspace for as long as the screen is mounted and draws the row form over it, with
 * the file screen behind unless the request is for a single row. Mounting opens the client and
 * restores the requested workbook, and a request for one row then goes straight on to its import.
 * Unmounting closes the workspace.
 */
import { useEffect, useRef, useState } from 'react'
import { FileScreen } from './FileScreen'
import { restoreWorkbook } from './files'
import { RowImport } from './RowImport'
import type { Importer, WorkspaceRequest } from './request'
import { startRowImport } from './rowActions'
import { tellOutcome } from './tellOutcome'
import { createWorkspace } from './workspace'

const LONGEST_WAIT_MS = 3_000

interface WorkspaceProps {
  user: Importer
  request: WorkspaceRequest
  destinationLabel: string
  onDone: () => void
  onCancel: () => void
}

/** Adds files, sets up one of them, or imports one row. */
export function ProductLoadListWorkspace({
  user,
  request,
  destinationLabel,
  onDone,
  onCancel,
}: WorkspaceProps) {
  const [workspace] = useState(() => createWorkspace(user, request))
  const isOneRow = request.kind === 'import'
  const isStarted = useRef(false)

  useEffect(() => {
    const { client, request } = workspace
    async function start() {
      await restoreWorkbook(workspace)
      if (request.kind === 'import' && workspace.get().open)
        await startRowImport(workspace, request.card.row.id)
    }
    client.open()
    // React's strict mode mounts effects twice in development. The client has to open again after
    // the close in between, but the restore and the import must start only once.
    if (!isStarted.current) void start()
    isStarted.current = true
    return workspace.close
  }, [workspace])

  function finish() {
    tellOutcome(workspace)
    onDone()
  }

  /** The list of files shows what the server has of this one. */
  async function leave() {
    // After three seconds the screen goes back even if the client is still sending.
    const longEnough = new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_MS))
    await Promise.race([workspace.client.sent(), longEnough])
    onDone()
  }

  return (
    <RowImport
      {...{ workspace, destinationLabel }}
      card={request.kind === 'import' ? request.card : undefined}
      onSaved={finish}
      onCancel={isOneRow ? onCancel : () => workspace.set({ draft: null })}
    >
      {!isOneRow && <FileScreen workspace={workspace} onBack={leave} />}
    </RowImport>
  )
}
