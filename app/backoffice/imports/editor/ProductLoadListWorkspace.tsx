import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { remainingUnits } from '../../../../common/imports/receipts'
import { showToast } from '../../../foundation/events'
import { ImportItemFrame } from '../card/ImportItemFrame'
import type { CardFacts } from '../card/LoadListCard'
import { FileScreen } from './FileScreen'
import { restoreWorkbook } from './files'
import { ImportForm, ImportStockDialog } from './ImportForms'
import type { Importer, WorkspaceRequest } from './request'
import { startRowImport } from './rowActions'
import { productCodesOf } from './rowsOf'
import { useOpenSource } from './useOpenSource'
import { createWorkspace } from './workspace'

interface WorkspaceProps {
  user: Importer
  request: WorkspaceRequest
  /** "Business · Branch", for the button that saves a product. */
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
  const { open, listed, draft, busy, error } = useStore(workspace.store)
  const file = useOpenSource(open, listed?.businessName ?? '')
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
    if (!isStarted.current) void start()
    isStarted.current = true
    return () => client.close()
  }, [workspace])

  function cancel() {
    if (isOneRow) onCancel()
    else workspace.set({ draft: null })
  }

  /** The workspace goes, and what it has to say must outlive it. */
  function finish() {
    const { notice, error } = workspace.get()
    if (notice) showToast(notice, { type: 'success' })
    if (error) showToast(error, { type: 'error', duration: 12_000 })
    onDone()
  }

  const drafted: CardFacts | null = draft &&
    file && {
      ...draft,
      file,
      remaining: remainingUnits(draft.row, draft.entry),
      linkedCode: productCodesOf(draft.row, { [draft.row.id]: draft.entry ?? {} }),
    }
  const stockDialog = draft?.product && (
    <ImportStockDialog {...{ workspace, draft }} product={draft.product} onSaved={finish} onCancel={cancel} />
  )
  if (!isOneRow && (!draft || stockDialog)) {
    return (
      <>
        <FileScreen workspace={workspace} file={file} onBack={onDone} />
        {stockDialog}
      </>
    )
  }
  return (
    <ImportItemFrame
      source={drafted ?? (request.kind === 'import' ? request.card : undefined)}
      error={draft ? '' : error}
      busy={busy && Boolean(draft)}
      cancelLabel={isOneRow ? undefined : 'Back to load list'}
      onCancel={cancel}
    >
      {stockDialog ||
        (draft && (
          <ImportForm {...{ workspace, draft, destinationLabel }} onSaved={finish} onCancel={cancel} />
        ))}
    </ImportItemFrame>
  )
}
