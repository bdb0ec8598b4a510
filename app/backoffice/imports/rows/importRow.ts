import { raiseRow } from '../../../../common/imports/fileSettings'
import {
  checkImportQuantity,
  formatReceiptLine,
  type ImportDestination,
  type ImportProgress,
  type ImportReceipt,
  importedUnits,
  linkReceipt,
  productKey,
  QUANTITY_TOLERANCE,
  receiptInScope,
} from '../../../../common/imports/receipts'
import { newLocalId } from '../../../../common/records/ids'
import { Refusal } from '../../../../common/refusal'
import { isBlank } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import { createLocalProduct } from '../../../data/products/catalogue'
import type { Product } from '../../../data/products/product'
import type { NewProduct } from '../../../data/products/productWrites'
import { type AdjustedStock, createStockAdjustment } from '../../../data/stock/recordMovement'
import type { ClaimOperation } from '../sharing/pendingClaims'
import { shareReceipt } from '../sharing/recovery'
import type { SharedImportClient } from '../sharing/sharedImportClient'
import { findSavedReceipt, lastClaimOf } from '../store/markers'
import { type RowDraft, sourceNoteOf } from './rowDraft'

/** What an import needs of the file around its row. The caller holds the file's lock. */
export interface ImportPorts {
  fileId: string
  destination: ImportDestination & { user_id: number }
  client: SharedImportClient
  /** As the server and this device know them now. */
  readProgress: () => Promise<{ progress: ImportProgress }>
  /** Never fails: the goods are booked, and a form that heard of a failure would book them again. */
  record: (receipt: ImportReceipt) => Promise<void>
}

interface Currency {
  foreignMode: boolean
  foreignCost: string
  currencyRate: string
}

/** The first import of a row into a branch. */
export async function importAsProduct(
  ports: ImportPorts,
  draft: RowDraft,
  { foreign_cost, currency_rate, ...product }: NewProduct,
  currency: Currency,
): Promise<Product> {
  const { destination } = ports
  const quantity = requireQuantity(product.initial_stock)
  const unitCost = readNumber(product.average_cost) ?? -1
  const typed = (text: string) => (isBlank(text) ? 0 : (readTypedFigure(text) ?? Number.NaN))
  const rate = currency.foreignMode ? typed(currency.currencyRate) : Number(draft.rates.exchangeRate)
  const price = currency.foreignMode ? typed(currency.foreignCost) : Number(draft.row.costs.foreign)
  if (unitCost < 0) throw new Refusal('Enter a valid average cost.')
  if (currency.foreignMode && !(rate > 0 && price >= 0 && Number.isFinite(rate + price)))
    throw new Refusal('Enter a valid exchange rate and foreign unit cost.')
  if (!Array.isArray(product.product_images) || product.product_images.length === 0)
    throw new Refusal('Keep a product image before saving this import.')

  const save = (import_operation: Claimed) => {
    const own = ownNotes(product.notes, draft)
    const notes = [
      ...(own ? [own, ''] : []),
      sourceNoteOf(draft, rate),
      `Source business: ${destination.source_business_id}`,
      `Destination business: ${destination.business_id}; branch: ${destination.branch_id}`,
      `Imported units in this receipt: ${quantity}`,
      formatReceiptLine(import_operation),
    ].join('\n')
    const foreign = currency.foreignMode && { foreign_cost: price, currency_rate: rate }
    return createLocalProduct({ ...product, ...foreign, notes, import_operation }, destination)
  }
  return bookOnce(ports, draft, { quantity, ...pricingOf(draft, unitCost, rate, price) }, save, made => made)
}

/** Every further import of the row. */
export async function importAsStock(
  ports: ImportPorts,
  draft: RowDraft,
  ...[productId, action, given, options = {}]: Parameters<typeof createStockAdjustment>
): Promise<AdjustedStock> {
  if (action !== 'add') throw new Refusal('Only Add stock is available for a load-list import.')
  const quantity = requireQuantity(given)
  const unitCost = readNumber(options.cost ?? draft.product?.average_cost) ?? 0
  const pricing = pricingOf(
    draft,
    unitCost,
    Number(draft.rates.exchangeRate),
    Number(draft.row.costs.foreign),
  )

  const save = (import_operation: Claimed) => {
    const lines = [ownNotes(options.notes, draft), sourceNoteOf(draft), formatReceiptLine(import_operation)]
    const notes = lines.filter(Boolean).join('\n')
    const expectedScope = ports.destination
    return createStockAdjustment(productId, 'add', quantity, {
      ...options,
      notes,
      expectedScope,
      import_operation,
    })
  }
  return bookOnce(ports, draft, { quantity, ...pricing }, save, stock => stock.updated_product)
}

function requireQuantity(given: unknown): number {
  const quantity = readNumber(given) ?? 0
  if (quantity <= 0) throw new Refusal('Enter a quantity greater than zero.')
  return quantity
}

const pricingOf = (draft: RowDraft, unit_cost: number, exchange_rate: number, foreign_cost: number) =>
  draft.useOriginalCost
    ? ({ unit_cost, pricing_mode: 'original', original_unit_cost: unit_cost } as const)
    : { unit_cost, exchange_rate, foreign_cost }

/** Both forms begin with the source note, which is written anew. */
const ownNotes = (notes: unknown, draft: RowDraft) =>
  String(notes ?? '')
    .replace(sourceNoteOf(draft).trim(), '')
    .trim()

type Claimed = ImportReceipt & ImportDestination & Record<string, unknown>

/**
 * Claim, save, record. The claim keeps other devices off the row until its receipt is shared, and its token is the id
 * of what is saved: wherever this breaks off, the next attempt can tell how far it came.
 */
async function bookOnce<Saved>(
  ports: ImportPorts,
  draft: RowDraft,
  fields: Partial<ImportReceipt> & { quantity: number },
  save: (receipt: Claimed) => Promise<Saved>,
  productOf: (saved: Saved) => Product,
): Promise<Saved> {
  const { fileId, destination, client } = ports
  const { row, product } = draft
  const { quantity } = fields
  await settleEarlierClaim(ports, row.id)
  await checkRowStands(ports, draft, quantity)

  const { business_id, branch_id } = destination
  const operation: ClaimOperation = product
    ? { mode: 'stock', product_id: productKey(product) ?? '' }
    : { mode: 'create' }
  const token = newLocalId()
  await lastClaim(ports, row.id).write(token)
  const id = await client.claim(fileId, row.id, quantity, { business_id, branch_id }, operation, token)
  const identity = { id, shared_claim: id, fileId, row_id: row.id, imported_at: new Date().toISOString() }
  const after = importedUnits(draft.entry) + quantity
  const extra = after > row.quantity + QUANTITY_TOLERANCE && {
    quantity_change: { before: row.quantity, after },
  }
  const receipt = { ...linkReceipt({ ...identity, ...fields, ...extra }, product), ...destination }
  const saved = await save(receipt).catch(async error => {
    await settleEarlierClaim(ports, row.id).catch(console.warn)
    throw error
  })
  await ports.record(linkReceipt(receipt, productOf(saved)))
  return saved
}

const lastClaim = ({ destination, fileId }: ImportPorts, rowId: string) =>
  lastClaimOf(destination.user_id, destination.source_business_id, fileId, rowId)

/** A claim that this device still holds: its goods are booked and the others must hear of it, or it is given back. */
async function settleEarlierClaim(ports: ImportPorts, rowId: string): Promise<void> {
  const { client, fileId } = ports
  for (const token of new Set([
    await lastClaim(ports, rowId).read(),
    client.pendingClaim(fileId, rowId)?.token,
  ])) {
    if (!token) continue
    const saved = await findSavedReceipt(token)
    if (!saved) await client.release(fileId, rowId, token)
    else if (!saved.isShared) await shareReceipt(client, saved.receipt)
  }
}

/**
 * The server refuses a claim only for receipts that this device has not heard of. Those that it has heard of since the
 * form opened are refused here: whoever typed the quantity has not seen them.
 */
async function checkRowStands({ readProgress, destination }: ImportPorts, draft: RowDraft, quantity: number) {
  const { progress } = await readProgress()
  const entry = progress[draft.row.id]
  const seen = new Set(draft.entry?.receipts?.map(({ id }) => id))
  const news = entry?.receipts?.filter(({ id }) => !seen.has(id)) ?? []
  if (!draft.product && news.some(receipt => receiptInScope(receipt, destination)))
    throw new Refusal('This item is already linked to a product. Return to the list and use Add stock.')
  if (news.length > 0)
    throw new Refusal('This item was imported in the meantime. Return to the list to see what remains.')
  checkImportQuantity(quantity, raiseRow(draft.row, importedUnits(entry) + quantity), entry)
}
