import { randomUUID } from 'node:crypto'
import { readCents } from '../../../common/money'
import { moveStock, soldProductId, takesStock } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { withFewNames, withinSize } from '../../../common/records/soundRecord'
import { isRefundReceipt, namesRefundedBill } from '../../../common/sale/classification'
import { readNumber } from '../../../common/text/numbers'
import { oneOf, prepared, type Queries } from '../../database/database'
import { bookVouchers, handedInCents, readTokens } from '../../vouchers/bookVouchers'
import { findRecords } from '../read'
import { without } from '../without'
import type { NewRow, RecordWriter } from '../write'
import type { Fields } from './effects'
import { askedPriceOf, shelfPriceOf } from './formerPrice'
import { ROUNDED_CENTS } from './returns'

/** A bill that has its id already. */
type Bill = Pick<ShopRecord, 'business_id' | 'branch_id' | 'id' | 'local_id' | 'created_at'> & Fields

/**
 * Books new bills of one business: their lines, payments, vouchers and what they take from stock. All of them together need as
 * many statements as one. A paid bill is never refused, so what cannot be booked (goods of another branch) is left out.
 */
export async function bookSales(records: RecordWriter, rows: NewRow[]): Promise<ShopRecord[]> {
  const ids = await records.newIds(rows.length)
  const bills = rows.map((row, index) => {
    const bill: Bill & NewRow = Object.assign({}, row, {
      id: ids[index] as number, // as many as there are rows
      created_at: row.created_at ?? records.time.toISOString(),
      branch_id: row.branch_id ?? null,
      local_id: row.local_id ?? null,
    })
    const lines = linesOf(bill, bill.items)
    if (readCents(bill.total_amount) > 0) Object.assign(bill, PAID_IN)
    return { bill, lines }
  })
  const booked = bills.map(({ bill }) => bill)
  await nameRefunds(records, booked)
  await bookVouchers(records, booked)
  const allLines = bills.flatMap(({ lines }) => lines)
  const [shelf] = await Promise.all([Shelf.read(records, allLines), giveOwnIds(records, allLines)])
  const movements = bills.flatMap(({ bill, lines }) => shelf.sell(bill, lines))
  // The database is at work on one statement while the next is put into words.
  const [, stored] = await Promise.all([
    shelf.store(),
    records.createAll(bills.map(({ bill: { items, ...bill } }) => bill)),
    records.createAll(movements),
    records.createAll(bills.flatMap(({ bill, lines }) => [...lines, ...paymentsOf(bill, bill.payments)])),
  ])
  return stored
}

/** A bill that has brought in money pays none back, whichever it names: its drawer would hold twice its total too much. */
const PAID_IN = { refund_original_sale_id: null, refund_original_sale_number: null }

/** The total of a refund's receipt once it is changed: reports go by the sign, and drawers by the bill that it names. */
export const paidBack = (bill: Fields): Fields =>
  namesRefundedBill(bill) ? { total_amount: -Math.abs(readNumber(bill.total_amount) ?? 0) } : {}

/** Money that goes out for no goods that came back is a refund, which reports and registers name. */
async function nameRefunds(records: RecordWriter, bills: Bill[]): Promise<void> {
  const paying = bills.filter(bill => readCents(bill.total_amount) < 0 && !isRefundReceipt(bill))
  if (!paying[0]) return
  const tokens = await readTokens(records, paying[0].business_id, paying)
  for (const bill of paying) {
    const handedIn = handedInCents(bill, tokens)
    // Only the price of goods that came back is rounded.
    if (readCents(bill.total_amount) + handedIn < (handedIn > 0 ? -ROUNDED_CENTS : 0))
      Object.assign(bill, { is_refund: true, is_exchange: false })
  }
}

/** What is read first of new bills. */
export function readsOfSales(queries: Queries, businessId: number, bills: Fields[]) {
  const lines = bills.flatMap(bill => listOf(bill.items))
  return Promise.all([productsOf(queries, businessId, lines), findTakenIds(queries, businessId, lines)])
}

async function findTakenIds(queries: Queries, businessId: number, lines: Fields[]): Promise<Set<unknown>> {
  if (lines.length === 0) return new Set()
  const rows = await queries.query<{ local_id: string }>(
    prepared(`select local_id from sale_items where business_id = $1 and local_id ${oneOf('$2', 'text')}`),
    [businessId, lines.map(line => line.local_id)],
  )
  return new Set(rows.map(({ local_id }) => local_id))
}

/** Whoever knows the id of a line can send it with another bill first. No bill is refused for that. */
export async function giveOwnIds(records: RecordWriter, lines: (NewRow & Fields)[]): Promise<void> {
  const [businessId = 0] = records.businessIds
  const taken = await findTakenIds(records, businessId, lines)
  for (const line of lines) {
    if (taken.has(line.local_id)) line.local_id = randomUUID()
    taken.add(line.local_id)
  }
}

export function productsOf(queries: Queries, businessId: number, lines: Fields[]): Promise<ShopRecord[]> {
  const ids = new Set(lines.filter(takesStock).map(soldProductId).filter(isServerId))
  return findRecords(queries, 'products', businessId, [...ids].map(Number))
}

/** What the device keeps for itself; and what was in stock is known better here. */
const NOT_TAKEN = new Set([
  'id',
  'server_id',
  'pk',
  'table',
  'entity',
  'local_sale_id',
  'updated_at',
  'stock_before',
  'stock_after',
  'shelf_price',
  'asked_price',
])

const FIGURES = ['quantity', 'qty', 'unit_price', 'selling_price', 'price', 'line_total', 'discount_amount']

/** One record for each line, in the order of the bill. */
export function linesOf(bill: Bill, items: unknown): (NewRow & Fields)[] {
  const used = new Set<unknown>()
  return listOf(items).map((item, position) => {
    const sent = without(withFewNames(item), NOT_TAKEN)
    const line = withinSize('sale_items', {}, sent, sent)
    // Some devices send numbers as text.
    for (const name of FIGURES)
      if (typeof line[name] === 'string') line[name] = readNumber(line[name]) ?? line[name]
    const ownId = typeof line.local_id === 'string' && !used.has(line.local_id) ? line.local_id : null
    const local_id = ownId ?? `${bill.local_id}-item-${position}`
    used.add(local_id)
    return Object.assign(line, placeOf(bill), {
      kind: 'sale_items' as const,
      local_id,
      sale_id: bill.id,
      sale_number: bill.sale_number,
      product_id: isServerId(line.product_id) ? Number(line.product_id) : (line.product_id ?? null),
    })
  })
}

export function paymentsOf(bill: Bill, payments: unknown): (NewRow & Fields)[] {
  return listOf(payments).map(payment => {
    const method = payment.method ?? payment.payment_method ?? 'cash'
    return {
      kind: 'sale_payments',
      ...placeOf(bill),
      sale_id: bill.id,
      amount: readNumber(payment.amount_applied ?? payment.amount) ?? 0,
      method,
      payment_method: method,
      ...(payment.voucher_code ? { voucher_code: payment.voucher_code } : {}),
    }
  })
}

const placeOf = ({ business_id, branch_id, created_at }: Bill) => ({ business_id, branch_id, created_at })

function listOf(value: unknown): Fields[] {
  return Array.isArray(value) ? value.filter(item => typeof item === 'object' && item !== null) : []
}

/** All shops wait while the rows of one statement are put into words. */
const AT_ONCE = 200

/** The products of some bills, whose stock goes down line by line and is stored once. */
class Shelf {
  private readonly stock = new Map<ShopRecord, number>()
  private constructor(
    private readonly records: RecordWriter,
    private readonly products: Map<string, ShopRecord>,
  ) {}

  static async read(records: RecordWriter, lines: (NewRow & Fields)[]): Promise<Shelf> {
    const [businessId = 0] = records.businessIds
    const products = await productsOf(records, businessId, lines)
    return new Shelf(records, new Map(products.map(product => [String(product.id), product])))
  }

  /** Takes the goods of a bill, notes on its lines what was there, and gives the movements. */
  sell(bill: Bill, lines: (NewRow & Fields)[]): (NewRow & Fields)[] {
    const movements: (NewRow & Fields)[] = []
    for (const line of lines) {
      const product = takesStock(line) && this.products.get(soldProductId(line))
      if (!product || (product.branch_id ?? bill.branch_id) !== bill.branch_id) continue
      const quantity = Number(line.quantity)
      const stock_before = this.stock.get(product) ?? readNumber(product.stock) ?? 0
      const stock_after = moveStock(stock_before, -quantity)
      const average_cost = readNumber(product.average_cost) ?? 0
      this.stock.set(product, stock_after)
      const { time } = this.records
      const asked = { ...shelfPriceOf(line, product, time), ...askedPriceOf(line, product, time) }
      Object.assign(line, { stock_before, stock_after }, asked)
      movements.push({
        kind: 'stock_movements',
        business_id: bill.business_id,
        branch_id: bill.branch_id,
        created_at: bill.created_at,
        product_id: product.id,
        movement_type: 'out',
        quantity,
        cost: readNumber(line.cost_price) ?? average_cost,
        stock_before,
        stock_after,
        average_cost_before: average_cost,
        average_cost_after: average_cost,
        movement_id: `SALE-${bill.id}-${movements.length + 1}`,
        notes: `POS Sale #${bill.sale_number}`,
        created_by: bill.created_by ?? null,
      })
    }
    return movements
  }

  async store(): Promise<void> {
    const _stock_updated_at = this.records.time.toISOString()
    const updates = [...this.stock].map(([record, stock]) => ({
      record,
      changes: { stock, _stock_updated_at },
    }))
    for (let at = 0; at < updates.length; at += AT_ONCE)
      await this.records.updateAll('products', updates.slice(at, at + AT_ONCE), { keepUpdatedAt: true })
  }
}
