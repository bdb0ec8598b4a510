import { Refusal } from '../refusal'

type Id = number | string

/** Where an import goes, who makes it, and whose workbook it comes from. */
export interface ImportDestination {
  business_id: number
  branch_id: number
  user_id?: Id | null
  email?: string | null
  source_business_id?: Id | null
  source_branch_id?: Id | null
}

/** One import of units of one row. One that was read back may lack all but the first three fields. */
export interface ImportReceipt {
  id: string
  row_id: string
  quantity: number
  fileId?: string
  business_id?: Id | null
  branch_id?: Id | null
  user_id?: Id | null
  email?: string | null
  source_business_id?: Id | null
  source_branch_id?: Id | null
  unit_cost?: number
  imported_at?: string
  pricing_mode?: 'original'
  original_unit_cost?: number
  exchange_rate?: number
  foreign_cost?: number
  product_id?: Id | null
  product_local_id?: string | null
  item_code?: Id | null
  shared_claim?: string
  /** The row's quantity, where this import went beyond it. */
  quantity_change?: { before: number; after: number }
}

export interface ImportProgressEntry {
  fileId?: string
  receipts?: ImportReceipt[]
  removed?: boolean
  removed_at?: string
  useOriginalCost?: boolean
}

/** By row id. */
export type ImportProgress = Record<string, ImportProgressEntry>

export interface LinkedProduct {
  id?: Id | null
  server_id?: Id | null
  local_id?: string | null
  item_code?: Id | null
}

type Entry = ImportProgressEntry | null | undefined
type Scope = { business_id?: Id | null; branch_id?: Id | null }

/** Quantities are fractions, whose sums are not exact. */
export const QUANTITY_TOLERANCE = 1e-8
export const INVALID_RECEIPT = 'Invalid import receipt quantity or identity.'
export const ROW_REMOVED = 'This item was removed from the load list and cannot be imported.'
export const RECEIPT_LINE = 'Tavro import receipt: '

/** As text. What is empty names nothing. */
export const isSameId = (a: unknown, b: unknown) => (a ?? '') !== '' && String(a) === String(b ?? '')

export const importedUnits = (entry: Entry) =>
  (entry?.receipts ?? []).reduce((sum, receipt) => sum + (Number(receipt.quantity) || 0), 0)

export const remainingUnits = (row: { quantity: number }, entry: Entry) =>
  Math.max(0, row.quantity - importedUnits(entry))

/** A workbook may say how much was imported although the receipts are gone. */
export function rowRemaining(
  row: { quantity: number; importSummary?: { imported: number } },
  entry: Entry,
): number {
  const imported = row.importSummary?.imported ?? 0
  if (!entry?.receipts?.length && imported > 0) return Math.max(0, row.quantity - imported)
  return remainingUnits(row, entry)
}

export const receiptInScope = (receipt: Scope, scope: Scope) =>
  isSameId(receipt.business_id, scope.business_id) && isSameId(receipt.branch_id, scope.branch_id)

export function checkImportQuantity(quantity: unknown, row: { quantity: number }, entry: Entry): number {
  if (entry?.removed) throw new Refusal(ROW_REMOVED)
  const units = Number(quantity)
  const remaining = remainingUnits(row, entry)
  if (units > 0 && units <= remaining + QUANTITY_TOLERANCE) return units
  throw new Refusal(
    `Import quantity must be greater than zero and no more than the remaining ${remaining} units.`,
  )
}

export function isSoundReceipt(receipt: Partial<ImportReceipt> | null | undefined): boolean {
  const quantity = Number(receipt?.quantity)
  return Boolean(receipt?.id) && Number.isFinite(quantity) && quantity > 0
}

/** Those that are not there yet. */
export function addReceipts(entry: Entry, sent: readonly ImportReceipt[]): ImportProgressEntry {
  if (!sent.every(isSoundReceipt)) throw new Refusal(INVALID_RECEIPT)
  const receipts = [...(entry?.receipts ?? [])]
  const known = new Set(receipts.map(({ id }) => String(id)))
  for (const receipt of sent) {
    if (!known.has(String(receipt.id))) receipts.push(receipt)
    known.add(String(receipt.id))
  }
  return { ...entry, receipts }
}

export const formatReceiptLine = (receipt: ImportReceipt) => RECEIPT_LINE + JSON.stringify(receipt)

export function parseReceiptLines(notes: unknown): ImportReceipt[] {
  return String(notes ?? '')
    .split('\n')
    .filter(line => line.startsWith(RECEIPT_LINE))
    .flatMap(line => {
      try {
        const receipt: ImportReceipt = JSON.parse(line.slice(RECEIPT_LINE.length))
        return isSoundReceipt(receipt) && receipt.row_id ? [receipt] : []
      } catch {
        return []
      }
    })
}

export const productKey = (product: LinkedProduct) => product.server_id || product.id || product.local_id

export const namesProductById = (receipt: ImportReceipt, product: LinkedProduct) =>
  isSameId(receipt.product_local_id, product.local_id) ||
  isSameId(receipt.product_id, product.id) ||
  isSameId(receipt.product_id, product.server_id)

/** Receipts of another branch lower what remains, but its products are not ours. */
export function findLinkedProduct<Product extends LinkedProduct>(
  entry: Entry,
  products: readonly Product[],
  destination: Scope,
): Product | undefined {
  const receipts = (entry?.receipts ?? []).filter(receipt => receiptInScope(receipt, destination))
  if (receipts.length === 0) return undefined
  return products.find(product =>
    receipts.some(
      receipt => namesProductById(receipt, product) || isSameId(receipt.item_code, product.item_code),
    ),
  )
}

/** The receipt with those ids and the code that its product has by now. */
export function linkReceipt(receipt: ImportReceipt, product: LinkedProduct | undefined): ImportReceipt {
  const product_id = product?.server_id || product?.id
  return {
    ...receipt,
    ...(product?.local_id ? { product_local_id: product.local_id } : {}),
    ...(product_id ? { product_id } : {}),
    ...(product?.item_code ? { item_code: product.item_code } : {}),
  }
}
