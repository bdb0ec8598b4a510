/*
 * Opens, restores, refreshes and deletes the shared workbook that a workspace works on. A listed
 * file is fetched to this device, parsed and joined with its synced settings, and its import
 * history is rebuilt from settings, products and stock movements before it goes into the workspace
 * state. The server's list decides what may stay open: a file missing from it is closed.
 * Foreground actions go through workspace.run, while the background check enters it only to open a
 * file again.
 */
import type { CatalogFile } from '../../../../common/imports/catalog'
import type { FileImportSettings } from '../../../../common/imports/fileSettings'
import type { LoadListWorkbook } from '../../../../common/imports/loadList'
import { addLegacyReceipts, rebuildFileProgress } from '../../../../common/imports/rebuildProgress'
import { findLinkedProduct, type ImportProgress, receiptInScope } from '../../../../common/imports/receipts'
import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext } from '../../../auth/scope'
import { getLocalProducts } from '../../../data/products/catalogue'
import { type Product, productIds } from '../../../data/products/product'
import { readStockInsOfProducts } from '../../../data/stock/movementReads'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { statusOf } from '../sharing/requests'
import {
  deleteImportFile,
  getImportFile,
  getImportProgress,
  type ImportFileRecord,
  saveImportFile,
} from '../store/fileStore'
import { parseLoadListWorkbook } from '../workbook/workbookJobs'
import { createSource } from './createSource'
import { storeProgress } from './progress'
import type { Workspace } from './workspace'

/**
 * Products are left out on purpose of this list of resets: closing a file clears only what belongs
 * to that file.
 */
const CLOSED = { open: null, listed: undefined, settings: {} }

/**
 * Puts nothing into the open state until settings and history are complete, so a failure on the
 * way leaves whatever was open before. The file must already be in the client's list, which
 * callers load or announce first.
 */
export async function openWorkbook(workspace: Workspace, file: ImportFileRecord): Promise<void> {
  const { userKey, client, sync, destination, set } = workspace
  const { fileId } = file
  if (!receiptInScope(await getCurrentUserContext(), destination))
    throw new Refusal('The import destination changed. Open the Excel file again.')
  const listed = client.files().find(one => one.fileId === fileId)
  if (!listed) throw new Refusal('This file is no longer on the shared server. Refresh the file list.')

  // The state holds the file without its bytes. Whoever needs them, such as the photo source, asks
  // readFile.
  const { bytes, ...head } = file
  const [{ sheets }, products, stored = {}] = await Promise.all([
    parseLoadListWorkbook(bytes),
    getLocalProducts(),
    getImportProgress(userKey, fileId),
  ])
  set({
    status: navigator.onLine
      ? 'Shared Excel ready. Imports, balances and product codes are shared with this business.'
      : 'Online copy not ready: Connect to the internet to sync shared imports.',
  })
  // A 404 means that the server no longer has the file, so opening stops. After any other failure
  // the settings stored on this device serve, and the status line tells why.
  const settings = await sync.syncFileSettings(fileId).catch(error => {
    if (statusOf(error) === 404) throw error
    set({ status: `Online copy not ready: ${errorMessage(error)}` })
    return stored
  })
  const workbook = { sheets }
  const progress = await gatherProgress(workspace, head, workbook, settings, products)
  set({
    open: {
      file: head,
      workbook,
      source: createSource(
        [file.name, listed.businessName].filter(Boolean).join(' · '),
        sheets,
        workspace.readFile,
      ),
    },
    listed,
    products,
    settings: { ...settings, progress },
  })
  // Writes back only when the rebuild has found more: with two receipts in the settings and three
  // gathered, the three are stored; with two and two nothing is sent. This has to follow the set
  // above, because storeProgress needs an open file. If it fails, the file stays open and only the
  // status changes.
  if (countReceipts(progress) > countReceipts(settings.progress)) {
    await storeProgress(workspace, progress).catch(error =>
      set({
        status: `File opened with locally saved import history. Online update pending: ${errorMessage(error)}`,
      }),
    )
  }
}

const countReceipts = (progress: ImportProgress = {}) =>
  Object.values(progress).flatMap(entry => entry.receipts ?? []).length

/** Also what only the notes of products and of their stock still tell. */
async function gatherProgress(
  { destination, request }: Workspace,
  file: Pick<ImportFileRecord, 'fileId' | 'name'>,
  workbook: Pick<LoadListWorkbook, 'sheets'>,
  settings: FileImportSettings,
  products: readonly Product[],
): Promise<ImportProgress> {
  // Rebuilds twice. The first pass gives each row what settings and products tell, the notes of
  // older products are then added, and only with those links known can the stock movements be
  // looked up for the second pass.
  const progress = rebuildFileProgress(workbook, settings.progress, products, destination, file.fileId)
  // For the import of one row the lookups are limited to that row; the rebuild still covers the
  // whole workbook.
  const rows = workbook.sheets
    .flatMap(sheet => sheet.rows)
    .filter(row => request.kind !== 'import' || row.id === request.card.row.id)
  const readStockIns = (ids: unknown[]) => readStockInsOfProducts(ids, destination)
  // Products count as earlier imports when their notes mention the file's name. After a history
  // reset they are ignored, and without any the loop below has no rows to visit.
  const earlier = settings.resetHistory ? [] : products.filter(one => String(one.notes).includes(file.name))
  for (const row of earlier.length > 0 ? rows : []) {
    const entry = await addLegacyReceipts(row, progress[row.id], earlier, destination, file, key =>
      readStockIns([key]),
    )
    if (entry) progress[row.id] = entry
  }
  // Uses the progress as the loop left it, so a product linked only through a note gets its
  // movements read too.
  const linked = rows.map(row => findLinkedProduct(progress[row.id], products, destination))
  const movements = await readStockIns(linked.flatMap(product => (product ? productIds(product) : [])))
  return rebuildFileProgress(workbook, progress, products, destination, file.fileId, movements)
}

/** This device's copy, downloaded when there is none. */
async function fetchCopy({ userKey, client }: Workspace, { fileId, name, businessId }: CatalogFile) {
  // A copy under the listed name is used as it is. If the file was renamed, the stored bytes are
  // kept and saved under the new name; only without a copy is the file downloaded. Spreading the
  // stored record keeps its other fields, such as the handle.
  const stored = await getImportFile(userKey, fileId)
  if (stored?.name === name) return stored
  const bytes = stored?.bytes ?? (await client.download(fileId))
  const file = { ...stored, fileId, name, bytes, shared_business_id: businessId }
  await saveImportFile(userKey, file)
  return file
}

/** Opens the file that the workspace was asked for, unless it is gone. */
async function openRequested(workspace: Workspace, files: readonly CatalogFile[]): Promise<void> {
  // Opens nothing when the file is not listed. Callers that need one must look at the state
  // afterwards.
  const listed = files.find(({ fileId }) => fileId === workspace.request.file?.fileId)
  if (listed) await openWorkbook(workspace, await fetchCopy(workspace, listed))
}

/**
 * What is restored depends on the request: an upload has nothing yet, settings open from the file
 * they were given, and an import asks the server for the list first and refuses to go on without
 * its file. The failure text drops a final full stop before adding its own, so "Connection lost."
 * does not end in two.
 */
export const restoreWorkbook = (workspace: Workspace) =>
  workspace.run(
    async () => {
      const { client, request, set, get } = workspace
      if (request.kind === 'settings') {
        // Without a connection this device's copy serves.
        client.expect(request.file)
        return openRequested(workspace, [request.file])
      }
      if (request.kind === 'upload') return
      const files = await client.list().catch(error => {
        set({ status: `Online sync unavailable: ${errorMessage(error)}` })
        throw error
      })
      await openRequested(workspace, files)
      if (!get().open)
        throw new Refusal('The selected Excel file is unavailable. Refresh the file list and try again.')
    },
    message => `Could not restore the selected file: ${message.replace(/\.$/, '')}. It has not been cleared.`,
  )

/** Brings the open file in step with the server. Gives the listed files. */
async function syncFileList({ client, sync, get, set }: Workspace): Promise<CatalogFile[]> {
  const { open, generation } = get()
  // Results are shown only while the generation is the one read at the start. Otherwise a slow
  // answer could overwrite a change made during the wait.
  const show: typeof set = state => get().generation === generation && set(state)
  const files = await client.list()
  if (!open) return files
  const listed = files.find(({ fileId }) => fileId === open.file.fileId)
  if (!listed) {
    show({ ...CLOSED, status: 'The selected file was deleted from the shared server.' })
    return files
  }
  try {
    show({ listed, settings: await sync.syncFileSettings(listed.fileId) })
  } catch (error) {
    // A failed sync of the open file is reported here and not thrown, so callers still get the
    // list.
    show({
      status: `Could not sync ${listed.name}: ${errorMessage(error)}. Other uploaded files remain available.`,
    })
  }
  return files
}

/**
 * Handles its own failures, so they appear in the status line and the open file stays as it is.
 */
export const refreshSharedFiles = (workspace: Workspace) =>
  workspace.run(async () => {
    try {
      const files = await syncFileList(workspace)
      if (!workspace.get().open) await openRequested(workspace, files)
    } catch (error) {
      workspace.set({ status: `Online update unavailable: ${errorMessage(error)}` })
    }
  })

/** The same in the background, where nobody has to wait for it. */
export async function checkSharedFiles(workspace: Workspace): Promise<void> {
  try {
    const files = await syncFileList(workspace)
    const isBack = files.some(({ fileId }) => fileId === workspace.request.file?.fileId)
    // Covers a file that was closed because it had vanished and is now listed again. Only this
    // step takes workspace.run; the check itself does not.
    if (isBack && !workspace.get().open) await workspace.run(() => openRequested(workspace, files))
  } catch (error) {
    workspace.set({ status: `Online update pending: ${errorMessage(error)}` })
  }
}

export const deleteUploadedFile = (workspace: Workspace) =>
  workspace.run(
    async () => {
      const { fileId } = workspace.requireOpen().file
      // With 404 or 409 the server's view differs from ours, so the list is synced before the
      // error goes on to the caller. A failure of that sync is only logged, so it cannot hide the
      // first error.
      await workspace.client.remove(fileId).catch(async error => {
        if ([404, 409].includes(statusOf(error))) await syncFileList(workspace).catch(console.warn)
        throw error
      })
      // Comes after the server's deletion, so a refusal there leaves the local copy in place. Once
      // the shared file is gone, a local failure no longer matters to the result.
      await deleteImportFile(workspace.userKey, fileId).catch(console.warn)
      workspace.set({
        ...CLOSED,
        status: '',
        notice:
          'Uploaded file deleted for everyone in this business. Saved products and stock are unchanged.',
      })
    },
    message => `Could not delete the uploaded file: ${message}`,
  )
