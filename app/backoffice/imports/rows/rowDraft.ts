/*
 * Decides whether a row of a load list may be imported, and with which quantity, unit cost and
 * product its form begins. The checks run in a fixed order and the first that fails throws a
 * refusal with words for the user. A row with a linked product yields a draft that adds stock;
 * without one, the draft creates a product and has to pass further checks. The source note built
 * from a draft is used again when the import is saved.
 */
import { type ColumnSample, isMappingConfirmed } from '../../../../common/imports/columnMapping'
import {
  computeLandedCosts,
  type RowRateSettings,
  shouldUseOriginalCost,
} from '../../../../common/imports/landedCosts'
import type { LoadListRow } from '../../../../common/imports/loadList'
import { isEarlierImport } from '../../../../common/imports/rebuildProgress'
import {
  findLinkedProduct,
  type ImportDestination,
  type ImportProgressEntry,
  receiptInScope,
  remainingUnits,
} from '../../../../common/imports/receipts'
import { buildSourceNote } from '../../../../common/imports/sourceNote'
import { Refusal } from '../../../../common/refusal'
import type { Product } from '../../../data/products/product'

/** A row that may be imported, as it stood when its form opened. Nothing is stored yet. */
export interface RowDraft {
  row: LoadListRow
  entry: ImportProgressEntry | undefined
  rates: RowRateSettings
  fileName: string
  /** What the form begins with. */
  quantity: number
  unitCost: number
  useOriginalCost: boolean
  /** An earlier import has made it: this one adds stock. */
  product?: Product
}

export interface RowFacts extends Pick<RowDraft, 'row' | 'entry' | 'rates' | 'fileName'> {
  columns: readonly ColumnSample[]
  products: readonly Product[]
  destination: ImportDestination
  /**
   * Lets a row be created anew although a product from an earlier import of it exists.
   */
  resetHistory?: boolean
}

export function draftRowImport(facts: RowFacts): RowDraft {
  const { row, entry, rates, fileName, products, destination } = facts
  const receipts = entry?.receipts ?? []
  // Written as a negated comparison so that NaN is refused along with zero and negative
  // quantities.
  if (!row.code || !row.product_name || !(row.quantity > 0))
    throw new Refusal('Select valid item code, name and total quantity columns in Column mapping.')
  // A missing cost counts as −1 and is refused, while a cost of 0 is accepted.
  if (!((row.costs.foreign ?? -1) >= 0))
    throw new Refusal('This row has no valid original foreign unit cost.')
  if (receipts.length === 0 && row.importSummary.imported > 0)
    throw new Refusal(
      'This Excel row has saved import totals but no detailed receipt. View its saved product code in History and recover its import history before adding more stock.',
    )
  const cost = chooseCost(facts)
  if (entry?.removed) throw new Refusal('This item was removed from the load list.')

  // More may arrive than the list says, so that a row with nothing left can be imported again.
  const draft = { row, entry, rates, fileName, ...cost, quantity: remainingUnits(row, entry) || 1 }
  // This comes before the checks below because they concern only new products: added stock needs
  // no image and cannot duplicate an earlier import.
  const product = findLinkedProduct(entry, products, destination)
  if (product) return { ...draft, product }
  // A receipt in this branch proves that the product exists, even if this device does not have it.
  // Going on would create a second product for the same item. Receipts of other branches do not
  // stop the row.
  if (receipts.some(receipt => receiptInScope(receipt, destination)))
    throw new Refusal(
      'The linked product is not available locally. Refresh/sync Products before adding the remaining stock.',
    )
  if (!facts.resetHistory && products.some(one => isEarlierImport(one, row, fileName)))
    throw new Refusal(
      'An earlier import of this source item exists, but its opening quantity cannot be confirmed. Resolve its import history before creating another product.',
    )
  if (!row.imagePath) throw new Refusal('A product image is required for this item.')
  return draft
}

function chooseCost({ row, entry, rates, columns }: RowFacts) {
  const costs = computeLandedCosts(row, rates.exchangeRate, rates.calculator)
  // A column that was only guessed may hold a price, and nobody has asked for a cost made from that.
  const isSound =
    entry?.useOriginalCost ||
    costs.estimatedClearance ||
    isMappingConfirmed('clearanceTotal', row.columnMapping ?? {}, columns)
  // When the clearance is not sound, the converted price is used even if there is no exchange
  // rate, and the row is then refused below instead of getting a cost from a guessed column.
  const useOriginalCost = isSound && shouldUseOriginalCost(entry, rates.exchangeRate, costs)
  const unitCost = useOriginalCost ? costs.originalUnitCost : costs.convertedPrice
  // Zero is a valid cost. Null means that it could not be worked out, and the refusal names the
  // inputs of whichever cost was chosen.
  if (unitCost !== null && unitCost >= 0) return { useOriginalCost, unitCost }
  throw new Refusal(
    useOriginalCost
      ? 'Check the original exchange rate, sheet quantity, and clearance amount or T.CBM before importing original cost.'
      : 'Enter a positive exchange rate after all costs.',
  )
}

/**
 * The import strips this note from the form's text by exact match and writes it again, so the same
 * draft must give the same words each time. The rate can be passed in because the user may have
 * typed another one; at original cost it is left out.
 */
export const sourceNoteOf = (draft: RowDraft, rate = Number(draft.rates.exchangeRate)) =>
  buildSourceNote(
    draft.row,
    draft.fileName,
    draft.useOriginalCost ? 'Not applied (original unit cost)' : String(rate),
  )
