import type { RatePatch } from './landedCosts'
import { type LoadListRow, plainNumber } from './loadList'
import type { ColumnMapping } from './mappingFields'
import { type ImportProgress, type ImportReceipt, isSameId, isSoundReceipt } from './receipts'

/** What the server keeps of a file. A change to it has the same form and names only what changes. */
export interface SharedState extends RatePatch {
  progress?: ImportProgress
  columnMapping?: ColumnMapping
  /** By row id: the units imported, where they are more than the sheet lists. */
  sourceQuantities?: Record<string, number>
  /** The file was deleted once: what products still say of its earlier imports no longer counts. */
  resetHistory?: boolean
}

/** A device's record of a file. The fields added here never leave it. */
export interface FileImportSettings extends SharedState {
  rowRates?: Record<string, RatePatch>
  __pendingRateSettings?: RatePatch
  __sharedDirty?: boolean
  /** Counts the changes, so that a push takes the mark above only from those that it carried. */
  __changeCount?: number
  /** The product codes that stand in the original on disk. */
  __writtenCodes?: string
}

/** Never loses a receipt or a removal. Where both say something, the second holds. */
export function mergeProgress(first: ImportProgress = {}, second: ImportProgress = {}): ImportProgress {
  const merged = { ...first }
  for (const [rowId, entry] of Object.entries(second)) {
    const known = first[rowId]
    const receipts = new Map<string, ImportReceipt>()
    for (const receipt of [...(known?.receipts ?? []), ...(entry.receipts ?? [])])
      receipts.set(String(receipt.id), { ...receipts.get(String(receipt.id)), ...receipt })
    merged[rowId] = {
      ...known,
      ...entry,
      receipts: [...receipts.values()],
      ...(known?.removed && { removed: true }),
    }
  }
  return merged
}

export function mergeSharedSettings(
  device: FileImportSettings = {},
  shared: SharedState = {},
): FileImportSettings {
  const progress = mergeProgress(device.progress, shared.progress)
  if (!device.__sharedDirty) return { ...device, ...shared, ...device.__pendingRateSettings, progress }
  for (const [rowId, { useOriginalCost }] of Object.entries(device.progress ?? {}))
    if (useOriginalCost !== undefined) progress[rowId] = { ...progress[rowId], useOriginalCost }
  // They follow from the receipts of all devices, which only the server has.
  const sourceQuantities = shared.sourceQuantities ?? device.sourceQuantities
  return { ...shared, ...device, ...device.__pendingRateSettings, sourceQuantities, progress }
}

/** Receipts that were never claimed stay on the device; `skipped` counts them. */
export function buildSharePatch(
  device: FileImportSettings,
  shared: SharedState,
  businessId: number,
  branchId: number,
): { patch: SharedState; skipped: number } {
  let skipped = 0
  const progress: ImportProgress = {}
  for (const [rowId, entry] of Object.entries(device.progress ?? {})) {
    const receipts = (entry.receipts ?? []).flatMap(receipt => {
      const known = shared.progress?.[rowId]?.receipts?.find(({ id }) => isSameId(id, receipt.id))
      if (known) return known
      if (isSoundReceipt(receipt) && receipt.shared_claim && (!receipt.business_id || receipt.branch_id))
        return {
          ...receipt,
          business_id: receipt.business_id || businessId,
          branch_id: receipt.branch_id || branchId,
        }
      skipped += 1
      return []
    })
    progress[rowId] = { ...entry, receipts }
  }
  const sourceQuantities = { ...shared.sourceQuantities }
  for (const [rowId, quantity] of Object.entries(device.sourceQuantities ?? {}))
    sourceQuantities[rowId] = Math.max(plainNumber(quantity) ?? 0, plainNumber(sourceQuantities[rowId]) ?? 0)
  return { patch: { columnMapping: device.columnMapping, sourceQuantities, progress }, skipped }
}

/** A copy with the larger quantity, or the row itself. */
export function raiseRow<Row extends LoadListRow>(row: Row, raisedTo: unknown): Row {
  const quantity = plainNumber(raisedTo)
  if (quantity === null || quantity <= row.quantity) return row
  const originalSheetQuantity = row.originalSheetQuantity ?? row.quantity
  return { ...row, originalSheetQuantity, quantity, sourceQuantityOverride: quantity }
}
