/*
 * Carries import progress between the workspace state, the shared settings and the Excel file.
 * Reading merges and rebuilds progress for the screen; storing merges a change into the settings
 * and shares it, and a connected original is written afterwards from the state. That order
 * matters, since the writer takes its settings from the workspace and not from its caller.
 */
import { type FileImportSettings, mergeProgress } from '../../../../common/imports/fileSettings'
import { WORKBOOK_TYPE } from '../../../../common/imports/loadList'
import { rebuildFileProgress } from '../../../../common/imports/rebuildProgress'
import type { ImportProgress } from '../../../../common/imports/receipts'
import {
  balanceCopyName,
  mapSheets,
  writeImportColumns,
} from '../../../../common/imports/workbook/writeBalance'
import { getLocalProducts } from '../../../data/products/catalogue'
import { saveFile } from '../../../documents/files'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { storedAnyway } from '../sharing/settingsSync'
import { updateImportProgress } from '../store/fileStore'
import { writeProgressToOriginalFile } from '../workbook/writeOriginal'
import { rowsOf } from './rowsOf'
import type { Workspace } from './workspace'

/** The open file's progress as the server, this device and the products' notes tell it now. Nothing is stored. */
export async function readProgress({ get, set, sync, destination, requireOpen }: Workspace) {
  const { file, workbook } = requireOpen()
  const [settings, products] = await Promise.all([sync.syncFileSettings(file.fileId), getLocalProducts()])
  // Merging with what is on screen keeps progress that the synced settings do not have yet.
  const known = mergeProgress(get().settings.progress, settings.progress)
  const progress = rebuildFileProgress(workbook, known, products, destination, file.fileId)
  set({ settings: { ...settings, progress }, products })
  // The settings returned are as synced. The rebuilt progress is handed over beside them, so
  // callers should take it from there.
  return { progress, products, settings }
}

/** Stores and shows a change, and tells whether the server has it too. When not, the status line says so. */
export async function storeProgress(workspace: Workspace, progress: ImportProgress): Promise<boolean> {
  // A function and not a finished value, so the change is merged into whatever settings it is
  // applied to, and receipts stored by others in the meantime are kept.
  const change = (settings: FileImportSettings) => ({
    ...settings,
    progress: mergeProgress(settings.progress, progress),
  })
  const { fileId } = workspace.requireOpen().file
  workspace.touch()
  // Read after touch, so that this change does not count as a newer one in the check below.
  const { generation } = workspace.get()
  let isShared = true
  // A failure here need not lose the change: storedAnyway turns the error into the settings to go
  // on with, and the result tells the caller that the server lacks them.
  const settings = await workspace.sync.saveAndShareFileSettings(fileId, change).catch(error => {
    isShared = false
    return storedAnyway(error)
  })
  // If something newer has come up during the save, these settings are stored but not shown.
  if (workspace.get().generation === generation) workspace.set({ settings })
  return isShared
}

/** What somebody else has written into the file on disk comes back, and is kept. */
async function writeProgressToOriginal(workspace: Workspace, requestPermission = false): Promise<void> {
  const { file, workbook } = workspace.requireOpen()
  const { settings } = workspace.get()
  const { sourceQuantities, progress = {} } = settings
  const options = { requestPermission, columnMapping: rowsOf(workbook, settings).mapping, sourceQuantities }
  const written = await writeProgressToOriginalFile(file, workbook, progress, options)
  // Remembers which codes the file on disk now holds. refreshProductCodes compares with this to
  // decide whether another write is needed.
  await updateImportProgress(workspace.userKey, file.fileId, now => ({
    ...now,
    __writtenCodes: codesIn(written),
  }))
  await storeProgress(workspace, written)
}

/** Where the original is connected, it follows each change. False when it is not, or could not be written. */
export async function updateOriginal(workspace: Workspace, whatIsSaved = ''): Promise<boolean> {
  if (!workspace.requireOpen().file.handle) return false
  try {
    await writeProgressToOriginal(workspace)
    return true
  } catch (error) {
    // Trimmed because without whatIsSaved the text would begin with a space. With "Product code
    // saved locally." that sentence comes first and the reason follows.
    workspace.set({ error: `${whatIsSaved} Original Excel was not updated: ${errorMessage(error)}`.trim() })
    return false
  }
}

/**
 * Reads progress first, because the writer takes it from the state. This is the one path that may
 * ask for permission to write; the automatic updates do without.
 */
export const saveProgressToOriginal = (workspace: Workspace) =>
  workspace.run(() =>
    workspace.locked(async () => {
      await readProgress(workspace)
      await writeProgressToOriginal(workspace, true)
      workspace.set({
        notice: 'Import quantities, balance and product codes saved to the original Excel file.',
      })
    }),
  )

export const downloadUpdatedWorkbook = (workspace: Workspace) =>
  workspace.run(async () => {
    const { file, workbook } = workspace.requireOpen()
    const { progress, settings } = await readProgress(workspace)
    // Online the server's copy is downloaded as it is. Offline the columns are written into this
    // device's bytes, using the current column mapping and progress.
    const bytes = navigator.onLine
      ? await workspace.client.download(file.fileId)
      : writeImportColumns(
          (await workspace.readFile()).bytes,
          mapSheets(workbook.sheets, rowsOf(workbook, settings).mapping, settings.sourceQuantities),
          progress,
        )
    await saveFile(new Blob([bytes], { type: WORKBOOK_TYPE }), balanceCopyName(file.name))
    workspace.set({ notice: 'Updated Excel downloaded. The original file on disk was not changed.' })
  })

/**
 * Sorted and joined so that two histories can be compared as text: receipts with the codes B7 and
 * A2 give "A2,B7" in either order. A receipt without a code adds nothing, and a repeated code
 * stays repeated.
 */
const codesIn = (progress: ImportProgress = {}) =>
  Object.values(progress)
    .flatMap(entry => entry.receipts?.flatMap(receipt => receipt.item_code || []) ?? [])
    .sort()
    .join()

/** A new product gets its item code only after its push. From there the code goes on into the workbook. */
export async function refreshProductCodes(workspace: Workspace): Promise<void> {
  const { get, set, sync, destination } = workspace
  const { open, generation } = get()
  if (!open) return
  const { fileId } = open.file
  try {
    await workspace.locked(async () => {
      const [settings, products] = await Promise.all([sync.syncFileSettings(fileId), getLocalProducts()])
      // Another change came up during the sync, so this older answer is dropped before it can be
      // shown or stored.
      if (get().generation !== generation) return
      const progress = rebuildFileProgress(open.workbook, settings.progress, products, destination, fileId)
      set({ settings, products })
      const codes = codesIn(progress)
      // Two separate questions: whether the rebuild knows codes that the settings lack, and
      // whether the file on disk has them yet. Storing goes first, since updateOriginal writes
      // what the state holds. A file never written counts as having no codes.
      if (codes !== codesIn(settings.progress)) await storeProgress(workspace, progress)
      if (codes !== (settings.__writtenCodes ?? ''))
        await updateOriginal(workspace, 'Product code saved locally.')
    })
  } catch (error) {
    if (get().generation === generation)
      set({ error: `Could not refresh product codes: ${errorMessage(error)}` })
  }
}
