import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { mergeSharedSettings } from '../../../../common/imports/fileSettings'
import {
  type LoadListWorkbook,
  MOST_WORKBOOK_BYTES,
  WORKBOOK_TYPE,
} from '../../../../common/imports/loadList'
import { Refusal } from '../../../../common/refusal'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import {
  deleteImportFile,
  getImportFile,
  getImportProgress,
  type ImportFileRecord,
  saveImportFile,
  updateImportProgress,
} from '../store/fileStore'
import { parseLoadListWorkbook } from '../workbook/workbookJobs'
import { openWorkbook } from './files'
import type { Workspace } from './workspace'

interface Chosen {
  file: File
  handle?: FileSystemFileHandle
}

/** A workbook that we have written the balance into is still the same file. */
async function workbookFileId(bytes: Uint8Array<ArrayBuffer>, workbook: LoadListWorkbook): Promise<string> {
  const known = workbook.sheets.flatMap(sheet => sheet.rows).find(row => row.importProgress?.fileId)
  if (known?.importProgress?.fileId) return known.importProgress.fileId
  // The browser's own keeps the screen free, but plain http has none.
  return bytesToHex(
    crypto.subtle ? new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)) : sha256(bytes),
  )
}

async function addWorkbookFile(workspace: Workspace, { file, handle }: Chosen): Promise<ImportFileRecord> {
  const { userKey, client, destination } = workspace
  if (!/\.xlsx$/i.test(file.name) || file.size > MOST_WORKBOOK_BYTES)
    throw new Refusal('Choose an .xlsx file smaller than 80 MB.')
  const bytes = new Uint8Array(await file.arrayBuffer())
  const workbook = await parseLoadListWorkbook(bytes)
  const ownId = await workbookFileId(bytes, workbook)
  let record: ImportFileRecord = {
    fileId: ownId,
    name: file.name,
    bytes,
    handle: handle ?? (await getImportFile(userKey, ownId))?.handle,
    // Its own list may have vanished while he looked for the file, and another business's taken its place.
    shared_business_id: destination.business_id,
  }
  workspace.set({ status: 'Compressing photos and uploading the shared Excel copy…' })
  const { fileId, state } = await client.ensure(
    record,
    workbook,
    (await getImportProgress(userKey, ownId)) ?? {},
  )
  if (fileId !== ownId) {
    record = { ...record, fileId, bytes: await client.download(fileId), handle: null }
    await deleteImportFile(userKey, ownId)
  }
  await updateImportProgress(userKey, fileId, settings => mergeSharedSettings(settings, state))
  record.name = client.files().find(listed => listed.fileId === fileId)?.name ?? record.name
  await saveImportFile(userKey, record)
  return record
}

/** Opens a file that was added, where the screen wants it. */
export type ShowAdded = (workspace: Workspace, file: ImportFileRecord) => Promise<void>

/** Shares them all, and shows the first. One that is refused does not keep the others back. */
export async function addWorkbookFiles(
  workspace: Workspace,
  chosen: readonly Chosen[],
  show: ShowAdded = openWorkbook,
): Promise<void> {
  if (chosen.length === 0) return
  // Looking for a file takes a while, and what was chosen must not be lost on a check in the background.
  await workspace.idle()
  await workspace.run(async () => {
    const failures: string[] = []
    let first: ImportFileRecord | undefined
    for (const one of chosen) {
      try {
        const added = await addWorkbookFile(workspace, one)
        first ??= added
      } catch (error) {
        failures.push(`${one.file.name}: ${errorMessage(error)}`)
      }
    }
    workspace.set({ status: '', error: failures.join(' · ') })
    if (!first) return
    await workspace.client.list()
    await show(workspace, first)
  })
}

type WritableHandle = FileSystemFileHandle & {
  requestPermission?(options: { mode: 'readwrite' }): Promise<unknown>
}

/** Only some browsers have it, and the types of none name it. */
const picking = window as { showOpenFilePicker?(options: object): Promise<WritableHandle[]> }

export const canConnectOriginal = () => Boolean(picking.showOpenFilePicker)

export async function connectOriginalWorkbook(workspace: Workspace, show?: ShowAdded): Promise<void> {
  try {
    const types = [{ description: 'Excel workbook', accept: { [WORKBOOK_TYPE]: ['.xlsx'] } }]
    const chosen: Chosen[] = []
    for (const handle of (await picking.showOpenFilePicker?.({ multiple: true, types })) ?? []) {
      await handle.requestPermission?.({ mode: 'readwrite' })
      chosen.push({ file: await handle.getFile(), handle })
    }
    await addWorkbookFiles(workspace, chosen, show)
  } catch (error) {
    const isCancelled = error instanceof DOMException && error.name === 'AbortError'
    if (!isCancelled) workspace.set({ error: errorMessage(error) })
  }
}
