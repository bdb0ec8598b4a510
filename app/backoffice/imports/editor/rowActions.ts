/*
 * Carries out what can be done to a row or to the settings of the open workbook. An import runs in
 * two steps: starting it checks the row against synced progress and leaves a draft in the state,
 * and saving the form later runs with ports that read progress again and record the receipt.
 * Imports and removals check account and branch first and take the workspace's locks, whereas
 * changes of cost, mapping or rate are shown in the state without them.
 */
import { collectColumnSamples } from '../../../../common/imports/columnMapping'
import { type FileImportSettings, mergeProgress } from '../../../../common/imports/fileSettings'
import { type RatePatch, resolveRowRateSettings } from '../../../../common/imports/landedCosts'
import type { LoadListRow } from '../../../../common/imports/loadList'
import type { ColumnMapping } from '../../../../common/imports/mappingFields'
import {
  type ImportReceipt,
  QUANTITY_TOLERANCE,
  receiptInScope,
  rowRemaining,
} from '../../../../common/imports/receipts'
import { readPhoto } from '../../../../common/imports/workbook/photos'
import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext } from '../../../auth/scope'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { embedPicture } from '../../../foundation/pictures/shrinkPicture'
import type { ImportPorts } from '../rows/importRow'
import { draftRowImport } from '../rows/rowDraft'
import { saveRowRates } from '../store/fileStore'
import { markShared } from '../store/markers'
import { readProgress, storeProgress, updateOriginal } from './progress'
import { rowsOf } from './rowsOf'
import type { Workspace } from './workspace'

/**
 * The destination was fixed when the workspace was made, but the account or branch may have been
 * switched since. This is called before each import step and removal, so nothing is booked to the
 * wrong place.
 */
async function assertImportScope({ destination }: Workspace): Promise<void> {
  const now = await getCurrentUserContext()
  if (now.user_id !== destination.user_id || !receiptInScope(now, destination))
    throw new Refusal('Account or branch changed. Return to the import list.')
}

/** Checks the row as it stands now, and opens the product form or the stock dialog for it. */
export const startRowImport = (workspace: Workspace, rowId: string) =>
  workspace.run(async () => {
    const { file, workbook } = workspace.requireOpen()
    // Nothing would keep another device from importing the same units.
    if (!navigator.onLine) throw new Refusal('Connect to the internet to sync shared imports.')
    await assertImportScope(workspace)
    // Brings in what other devices have imported, so the remaining quantity below is not judged by
    // an old state.
    const { progress, products, settings } = await readProgress(workspace)
    const { read, rows } = rowsOf(workbook, settings)
    const row = rows.find(({ id }) => id === rowId)
    // The rows follow from the settings just synced, so a row that was on screen a moment ago can
    // be missing now.
    if (!row) throw new Refusal('This item is no longer in the selected Excel file.')
    // The one row that somebody chose on the import page may bring more than its list says.
    const isDone = rowRemaining(row, progress[rowId]) <= QUANTITY_TOLERANCE
    if (workspace.request.kind !== 'import' && isDone)
      throw new Refusal('This item is already fully imported.')
    const draft = draftRowImport({
      row,
      entry: progress[rowId],
      rates: resolveRowRateSettings(settings, settings.rowRates?.[rowId]),
      fileName: file.name,
      columns: collectColumnSamples(read),
      products,
      destination: workspace.destination,
      resetHistory: settings.resetHistory,
    })
    // Only the form for a new product needs a picture; a row with a linked product opens the stock
    // dialog. If the picture fails, no draft is set and no form opens.
    const image = draft.product ? undefined : await prepareImage(workspace, row.imagePath)
    workspace.set({ draft: { ...draft, image } })
  })

/**
 * A missing photo and one that cannot be read end in the same refusal, the second with a warning
 * in the console. Reading the file stays outside the try, so its own error reaches the user.
 */
async function prepareImage({ readFile }: Workspace, path: string): Promise<string> {
  const { bytes } = await readFile()
  try {
    const photo = readPhoto(bytes, path)
    // The await is needed here: without it a rejected embedPicture would slip past the catch
    // below.
    if (photo) return await embedPicture(photo, { quality: 0.75 })
  } catch (error) {
    console.warn(error)
  }
  throw new Refusal('Product image could not be prepared.')
}

/** Runs the save of a form: alone in this window, and among the windows of the device. */
export function saveImport<Saved>(
  workspace: Workspace,
  save: (ports: ImportPorts) => Promise<Saved>,
): Promise<Saved> {
  return workspace.alone(() =>
    workspace.locked(async () => {
      // Checked again inside the lock, since the form may have been open for a long time since the
      // import was started.
      await assertImportScope(workspace)
      return save({
        fileId: openId(workspace),
        destination: workspace.destination,
        client: workspace.client,
        // Given as a function so that the save can read the balance at the moment it needs it,
        // under the lock, and not rely on the draft.
        readProgress: () => readProgress(workspace),
        record: receipt => recordImportReceipt(workspace, receipt),
      })
    }),
  )
}

/**
 * Runs when the product is already saved. A failure is therefore shown and not thrown, or the save
 * would look failed and might be repeated.
 */
async function recordImportReceipt(workspace: Workspace, receipt: ImportReceipt): Promise<void> {
  const { get, set } = workspace
  try {
    const entry = { fileId: receipt.fileId, receipts: [receipt] }
    const isShared = await storeProgress(workspace, { [receipt.row_id]: entry })
    // The receipt is marked only when the server has taken the progress.
    if (isShared) await markShared(receipt)
    // Kept now because storeProgress explains in the status line why a change was not shared, and
    // that text becomes the notice below.
    const { status } = get()
    // updateOriginal gives false both without a connected file and after a failed write; an error
    // in the state tells the two apart. With no connected file and no connection to the server,
    // the third case applies and the notice repeats the status.
    if (await updateOriginal(workspace))
      set({ notice: 'Saved locally and import balance written to the original Excel file.' })
    else if (get().error) set({ notice: 'Product and balance saved locally.' })
    else if (!isShared) set({ notice: status })
    else
      set({
        notice:
          'Product saved. Import quantities, balance and product codes are saved in the shared Excel copy.',
      })
  } catch (error) {
    set({
      error: `Product saved. Progress storage failed: ${errorMessage(error)}. Reopen this page to recover from the saved receipt before importing again.`,
    })
  }
}

/**
 * A removal is stored as a mark in the row's progress and not as a deletion, so it can be merged
 * and shared like a receipt. The original is written last, and a failure there does not undo the
 * removal.
 */
export const removeRowFromLoadList = (workspace: Workspace, row: LoadListRow) =>
  workspace.run(
    () =>
      workspace.locked(async () => {
        await assertImportScope(workspace)
        const { fileId } = workspace.requireOpen().file
        await storeProgress(workspace, {
          [row.id]: { fileId, removed: true, removed_at: new Date().toISOString() },
        })
        workspace.set({
          notice: `${row.product_name} (${row.code}) removed from this load list. Saved products and stock are unchanged.`,
        })
        await updateOriginal(workspace, 'Item removal is saved locally.')
      }),
    message => `Could not remove the item: ${message}`,
  )

/** Shown at once, while it is being stored. */
function showChange(
  { get, set, touch }: Workspace,
  change: FileImportSettings,
  storing: Promise<unknown>,
  failure = '',
) {
  touch()
  // Whole top-level fields are replaced, so callers must pass a complete progress or calculator
  // and not just the part that changed.
  set({ settings: { ...get().settings, ...change }, error: '' })
  // Not awaited, so the caller goes on at once. On failure the error is shown, but the new value
  // stays on the screen.
  storing.catch(error => set({ error: failure + errorMessage(error) }))
}

const openId = (workspace: Workspace) => workspace.requireOpen().file.fileId

export function setRowOriginalCost(workspace: Workspace, rowId: string, useOriginalCost: boolean): void {
  const change = { [rowId]: { useOriginalCost } }
  // The full merge is for the screen; only the row's own change is handed to storeProgress, which
  // merges it into the stored settings itself.
  const progress = mergeProgress(workspace.get().settings.progress, change)
  showChange(
    workspace,
    { progress },
    storeProgress(workspace, change),
    'Original-cost choice could not be saved: ',
  )
}

export const setColumnMapping = (workspace: Workspace, columnMapping: ColumnMapping) =>
  showChange(workspace, { columnMapping }, workspace.sync.saveColumnMapping(openId(workspace), columnMapping))

export const setExchangeRate = (workspace: Workspace, exchangeRate: string) =>
  showChange(workspace, { exchangeRate }, workspace.sync.saveExchangeRate(openId(workspace), exchangeRate))

export function setOriginalRate(workspace: Workspace, originalRate: string): void {
  // The other fields of the calculator are carried along, because showChange would otherwise drop
  // them from the state.
  const calculator = { ...workspace.get().settings.calculator, originalRate }
  showChange(workspace, { calculator }, workspace.sync.saveOriginalRate(openId(workspace), originalRate))
}

/**
 * Unlike the other settings, row rates are shown only after they are stored, and a failure is
 * thrown to the caller instead of being put into the state.
 */
export async function setRowRates(workspace: Workspace, rowId: string, values: RatePatch): Promise<void> {
  const rowRates = await saveRowRates(workspace.userKey, openId(workspace), rowId, values)
  workspace.touch()
  // The settings are read again after the wait, so that changes made during the save are kept.
  workspace.set({ settings: { ...workspace.get().settings, rowRates } })
}
