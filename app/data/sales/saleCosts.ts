/*
 * Finds what the goods on a bill's lines have cost. A charge costs 0, goods given back in an
 * exchange take the cost from the bill that sold them, and other lines use their own unit cost or
 * else that of their product. For a return, the exchange token leads to the number of the old
 * bill, whose stored lines are narrowed down to the ones sold. A failed lookup ends in a fallback
 * figure instead of an error, and the lines keep their order.
 */
import { sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { type ReturnedProduct, readReturnedProducts } from '../../../common/sale/exchangeLines'
import { isCharge, isExchangeReturn } from '../../../common/sale/lineKinds'
import { type BillLine, type CostedLine, costAt } from '../../../common/sale/lines'
import type { SalePayloadItem, StoredSaleLine } from '../../../common/sale/records'
import { unitCostOf } from '../../../common/sale/returnValue'
import { readNumber } from '../../../common/text/numbers'
import { getTableRowsByCompoundIndex } from '../../storage/reads/rows'
import { findProductRow } from '../products/productLookups'
import { getSaleByNumber } from './billLookup'

/** What the goods of each line have cost. A cost that can't be found is 0 and never stops a sale. */
export async function costLines(lines: readonly BillLine[]): Promise<CostedLine[]> {
  // Holds promises, not figures, and is filled before anything is awaited, so lines with the same
  // product id share one read although they are costed at the same time.
  const costs = new Map<unknown, Promise<number>>()
  const costOfProduct = (id: unknown) => {
    const known = costs.get(id) ?? readProductCost(id)
    costs.set(id, known)
    return known
  }
  return Promise.all(
    lines.map(async line => {
      if (isCharge(line.given)) return { ...line, ...costAt(line, 0) }
      if (isExchangeReturn(line.given)) return { ...line, ...costAt(line, await readReturnedCost(line)) }
      // A unit cost of 0 counts as unknown and sends the line to its product.
      return { ...line, ...costAt(line, line.unitCost || (await costOfProduct(line.given.product_id))) }
    }),
  )
}

async function readProductCost(id: unknown): Promise<number> {
  if (!isServerId(id)) return 0
  const product = await findProductRow(id).catch(() => null)
  // An average cost of 0 gives way to the cost price, just as a missing one does.
  return readNumber(product?.average_cost) || readNumber(product?.cost_price) || 0
}

/** Goods come back at what they cost on the bill that sold them, whatever they cost today. */
async function readReturnedCost({ given, unitCost, unitPrice }: BillLine): Promise<number> {
  try {
    const token = given.exchange_token_id ? await readToken(given.exchange_token_id) : null
    const number = token?.original_bill_number || given.exchange_original_bill
    const sale = await getSaleByNumber(number)
    const products = (token && readReturnedProducts(token.products)) ?? []
    const sold = findSoldLines(given, Math.abs(unitPrice), sale?.items ?? [], products)
    if (sold.length > 0) return averageCostOf(sold)
    console.warn('[Sales] The line that an exchange gives back is not on this device:', number)
  } catch (error) {
    console.warn('[Sales] Could not read the cost of an exchanged product:', error)
  }
  return unitCost
}

async function readToken(tokenId: unknown) {
  const [token] = await getTableRowsByCompoundIndex(
    ['exchange_tokens', 'exchange_token'],
    'table_token_id',
    tokenId,
  )
  return token ?? null
}

function findSoldLines(
  given: SalePayloadItem,
  unitPrice: number,
  lines: readonly StoredSaleLine[],
  products: readonly ReturnedProduct[],
): StoredSaleLine[] {
  const isSameProduct = (other: { product_id?: unknown }) =>
    isServerId(given.product_id) && Number(other.product_id) === Number(given.product_id)
  // This code marks a return whatever the product is, so matching by it could pick the line of
  // other goods.
  const code = given.item_code === 'EXCH-RETURN' ? '' : (given.item_code ?? '').trim()
  const isSameCode = (other: { item_code?: unknown }) =>
    code !== '' && String(other.item_code ?? '').trim() === code

  // The unit price must agree as well: a token entry with a line total of 200 for 2 pieces fits a
  // return at 100.
  const returned = products.find(
    product =>
      (isSameProduct(product) || isSameCode(product)) && Math.abs(unitPriceOf(product) - unitPrice) <= 0.01,
  )
  const lineId = given.exchange_sale_item_id ?? returned?.sale_item_id
  const source = lines.find(
    line => isServerId(lineId) && Number(line.server_id ?? line.id) === Number(lineId),
  )
  if (source) return [source]
  // With no line id that fits, all lines of the product count. Codes are compared only when the
  // product id finds nothing.
  const sameProduct = lines.filter(isSameProduct)
  return sameProduct.length > 0 ? sameProduct : lines.filter(isSameCode)
}

const unitPriceOf = (product: ReturnedProduct) =>
  (readNumber(product.line_total) ?? 0) / (readNumber(product.quantity) || 1)

function averageCostOf(lines: readonly StoredSaleLine[]): number {
  // A quantity of 0 weighs as 1, which keeps the divisor above 0. Two pieces at 40 and one at 70
  // give 150 / 3 = 50.
  const quantityOf = (line: StoredSaleLine) => Math.abs(readNumber(line.quantity) ?? 0) || 1
  return sumOf(lines, line => (unitCostOf(line) ?? 0) * quantityOf(line)) / sumOf(lines, quantityOf)
}
