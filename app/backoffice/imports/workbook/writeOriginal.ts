/*
 * Brings the progress of an import into the spreadsheet it was read from. Access to the file is
 * settled first, then the file is read anew and its items are compared with those in memory.
 * Receipts found on disk are merged into a copy of the given progress, and the result is written
 * and handed back.
 */
import type { SharedState } from '../../../../common/imports/fileSettings'
import type { LoadListWorkbook } from '../../../../common/imports/loadList'
import { addReceipts, type ImportProgress } from '../../../../common/imports/receipts'
import { mapSheets, writeImportColumns } from '../../../../common/imports/workbook/writeBalance'
import { Refusal } from '../../../../common/refusal'
import { parseLoadListWorkbook } from './workbookJobs'

type Ask = (access: { mode: 'readwrite' }) => Promise<PermissionState>

/** Only browsers that let people pick a file for writing have these two. */
type Handle = FileSystemFileHandle & { queryPermission?: Ask; requestPermission?: Ask }

/** Writes the balance into the file on disk, and gives the progress with the receipts that were found there. */
export async function writeProgressToOriginalFile(
  { handle }: { handle?: Handle | null },
  workbook: Pick<LoadListWorkbook, 'sheets'>,
  progress: ImportProgress,
  options: { requestPermission?: boolean } & Pick<SharedState, 'columnMapping' | 'sourceQuantities'> = {},
): Promise<ImportProgress> {
  if (!handle)
    throw new Refusal(
      'This file was opened read-only. Use Open original Excel to enable writing, or Download updated Excel.',
    )
  // A browser without the permission query counts as having granted access. Asking the person
  // happens just where the caller allows it.
  let access = (await handle.queryPermission?.({ mode: 'readwrite' })) ?? 'granted'
  if (access !== 'granted' && options.requestPermission)
    access = (await handle.requestPermission?.({ mode: 'readwrite' })) ?? access
  if (access !== 'granted')
    throw new Refusal(
      'Local progress is saved. Click Save progress to original Excel to grant file-write access.',
    )

  const bytes = new Uint8Array(await (await handle.getFile()).arrayBuffer())
  const onDisk = await parseLoadListWorkbook(bytes)
  const rowsOnDisk = new Map(onDisk.sheets.flatMap(sheet => sheet.rows).map(row => [row.id, row]))
  const merged = { ...progress }
  for (const row of workbook.sheets.flatMap(sheet => sheet.rows)) {
    const now = rowsOnDisk.get(row.id)
    // A row that is gone from the disk fails here too, since its code is then undefined. All rows
    // are compared before the file is opened for writing, so a refusal leaves it untouched.
    if (now?.code !== row.code || now.product_name !== row.product_name || now.quantity !== row.quantity)
      throw new Refusal(
        'The original worksheet items changed. Local progress is saved; reopen the latest file before writing to it.',
      )
    const written = now.importProgress
    if (written) merged[row.id] = addReceipts(merged[row.id] ?? written, written.receipts ?? [])
  }

  const sheets = mapSheets(onDisk.sheets, options.columnMapping, options.sourceQuantities)
  const updated = writeImportColumns(bytes, sheets, merged)
  const stream = await handle.createWritable()
  try {
    await stream.write(updated)
    await stream.close()
  } catch (error) {
    // The browser replaces the file when the stream is closed, so aborting drops what was written
    // so far. A failing abort is swallowed to let the first error through.
    await stream.abort().catch(() => {})
    throw error
  }
  return merged
}
