/*
 * Gathers the import receipts of one load list from everywhere they were left, and makes one
 * receipt for stock that came in without any. Receipts are merged by id and the first copy found
 * stays, so the order of the sources matters: stored, workbook, product notes, movements. Links to
 * products are refreshed at the end, when all receipts are in place.
 */
import type { LoadListRow } from './loadList'
import {
  addReceipts,
  findLinkedProduct,
  type ImportDestination,
  type ImportProgress,
  type ImportProgressEntry,
  isSameId,
  type LinkedProduct,
  linkReceipt,
  namesProductById,
  parseReceiptLines,
  productKey,
} from './receipts'

interface Noted {
  notes?: unknown
}

/** A file's progress from all that tells of it: what is stored, the workbook, and the notes of products and movements. */
export function rebuildFileProgress(
  workbook: { sheets: readonly { rows: readonly LoadListRow[] }[] },
  stored: ImportProgress | undefined,
  products: readonly (LinkedProduct & Noted)[],
  destination: ImportDestination,
  fileId: string,
  movements: readonly Noted[] = [],
): ImportProgress {
  // The copy keeps the caller's stored progress unchanged: entries below are replaced, not
  // altered.
  const progress = { ...stored }
  for (const { id, importProgress } of workbook.sheets.flatMap(sheet => sheet.rows)) {
    if (!importProgress) continue
    const known = progress[id]
    // Stored fields win over the workbook's. The workbook's receipts are held back so that they
    // pass the check and the comparison of ids in `addReceipts`, which throws on an unsound one.
    const entry: ImportProgressEntry = { ...importProgress, ...known, receipts: known?.receipts ?? [] }
    // A stored `removed: false` would otherwise undo a removal that the workbook records.
    if (importProgress.removed) entry.removed = true
    progress[id] = addReceipts(entry, importProgress.receipts ?? [])
  }

  const addNoted = ({ notes }: Noted, noted?: LinkedProduct) => {
    for (const receipt of parseReceiptLines(notes)) {
      const [source, wanted] = [receipt.source_business_id, destination.source_business_id]
      // The source businesses are compared only when both are named; a receipt that names none is
      // accepted.
      if (receipt.fileId !== fileId || (source && wanted && !isSameId(source, wanted))) continue
      // Ids in the receipt come before the product whose notes hold it. A movement has no product
      // to fall back on.
      const product = products.find(one => namesProductById(receipt, one)) ?? noted
      // The receipt's own business and branch override the destination's, so one made for another
      // branch stays there.
      const linked = linkReceipt({ ...destination, ...receipt }, product)
      progress[receipt.row_id] = addReceipts(progress[receipt.row_id], [linked])
    }
  }
  for (const product of products) addNoted(product, product)
  for (const movement of movements) addNoted(movement)

  for (const [rowId, entry] of Object.entries(progress)) {
    // Each receipt is looked up alone, since those of one row may belong to different products.
    // One from another branch finds none and stays as it was.
    const receipts = (entry.receipts ?? []).map(receipt =>
      linkReceipt(receipt, findLinkedProduct({ receipts: [receipt] }, products, destination)),
    )
    progress[rowId] = { ...entry, fileId, receipts }
  }
  return progress
}

interface EarlierProduct extends LinkedProduct, Noted {
  variant_name?: unknown
  initial_stock?: unknown
}

interface StockIn extends Noted {
  quantity?: unknown
  _initial_from_product_create?: unknown
}

/** A product that was made from this row before there were receipts. */
export const isEarlierImport = (product: EarlierProduct, row: LoadListRow, fileName: string) =>
  product.variant_name === row.code && String(product.notes ?? '').includes(fileName)

/** The row's entry, with a receipt for the opening stock of its one earlier product. Else the entry as it was. */
export async function addLegacyReceipts(
  row: LoadListRow,
  entry: ImportProgressEntry | undefined,
  products: readonly EarlierProduct[],
  destination: ImportDestination,
  file: { fileId: string; name: string },
  readStockIns: (productKey: number | string) => Promise<readonly StockIn[]>,
): Promise<ImportProgressEntry | undefined> {
  if (entry?.receipts?.length) return entry
  // Taking a second match shows when the product is not certain; then nothing is added.
  const [product, another] = products.filter(one => isEarlierImport(one, row, file.name))
  const key = product && productKey(product)
  if (!key || another) return entry
  // Stock movements are read only when the product has no usable opening stock of its own.
  const quantity = Number(product.initial_stock) || openingStock(await readStockIns(key))
  if (!(quantity > 0 && quantity <= row.quantity)) return entry
  const { fileId } = file
  // The id is built from the product and the row, so making this receipt again gives the same id
  // and it cannot count twice.
  const receipt = { id: `legacy:${key}:${row.id}`, fileId, row_id: row.id, ...destination, quantity }
  return addReceipts({ ...entry, fileId }, [linkReceipt(receipt, product)])
}

/**
 * Later deliveries are left out: of 6 opening units and 3 without the flag or the note, 6 count.
 */
const openingStock = (movements: readonly StockIn[]) =>
  movements
    .filter(one => one._initial_from_product_create || /initial stock entry/i.test(String(one.notes ?? '')))
    .reduce((sum, one) => sum + (Number(one.quantity) || 0), 0)
