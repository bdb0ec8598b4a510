import { groupBy } from '../../../common/groupBy'
import {
  formatQuantity,
  formatRupeesCompact,
  readCents,
  sumOf,
  toCents,
  toRupees,
} from '../../../common/money'
import { soldProductId, takesStock } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { lineValueCents, partOf, soldQuantityOf, unitPriceOf } from '../../../common/sale/returnValue'
import { firstText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { tokensOn } from '../../records/effects/exchangeTokens'
import { isUnpaidOrder, UNPAID_ORDER } from '../../records/effects/intoDrawers'
import { linesOfSale, productsOf, refundItems, sellsVoucher } from '../../records/effects/returns'
import { findByLocalIds } from '../../records/localIds'
import { findRecords, numberIn, type RecordRow, toRecord } from '../../records/read'
import { worthOfTokens } from './findUnderpaid'
import { isWithin, type Span, type Stray, type Strays, withoutRounded } from './strays'

type NewRow = RecordRow & { kind: string; created_no: number }

/** Goods that came back, as a device says. */
interface Return {
  /** Whoever has sent it says so. */
  row: NewRow
  /** So the movements of its refund or token begin. */
  name: string
  goods: readonly Fields[]
}

/** With its tax, more is paid back than a thing had cost. */
const MOST_WITH_TAX = 1.25
/** Tills pay back a little more where a bill has a charge and a discount. */
const ROUNDED_TIMES = 1.01

/** What the goods of a bill had cost, and what was paid for all of them. */
async function readPaid(queries: Queries, bill: ShopRecord) {
  const lines = await linesOfSale(queries, bill.business_id, bill.id)
  const tokens = tokensOn(lines).length > 0 ? await worthOfTokens(queries, bill.business_id, [bill]) : []
  const handedIn = sumOf([...tokens.values()], ({ leftCents, paidShare }) => leftCents * paidShare)
  const goodsCents = sumOf(lines, line => Math.max(0, lineValueCents(line)))
  return { goodsCents, paidCents: readCents(bill.total_amount) + handedIn }
}

/** What may be paid back for goods that had cost as much: their share of that. */
function mostBack(
  { goodsCents, paidCents }: Awaited<ReturnType<typeof readPaid>>,
  soldCents: number,
): number {
  // An edit may have taken it off the bill.
  const share = goodsCents > 0 ? Math.min(1, soldCents / goodsCents) : 0
  return Math.max(0, Math.round(share * paidCents))
}

/** Money and tokens for goods that are not in stock again: no count will ever miss them. */
export async function findNotBack(queries: Queries, span: Span): Promise<Strays> {
  const refunds = await readRefunds(queries, span)
  const returns = [...refunds.flatMap(one => one.returns), ...(await readTokens(queries, span))]
  const goods = returns.flatMap(one => one.goods)
  const describe = await readGoods(queries, span[0], goods)
  const back = await readBack(
    queries,
    span[0],
    goods.flatMap(one => describe(one).products.map(({ id }) => id)),
  )
  const billIds = new Set(goods.flatMap(one => describe(one).billId ?? []))
  const allBills = byIds(await findRecords(queries, 'sales', span[0], [...billIds]))
  // Its refund was right as long as the bill stood, and owners have heard who took that away.
  const isDeletedSince = ({ created_no }: NewRow, billId: number | null) => {
    const bill = allBills.get(Number(billId))
    return Boolean(bill?.deleted_at) && Number(bill?.deleted_no) > created_no
  }
  const taken: Stray[] = await findWithoutRefund(queries, span)
  const unshelvedItems = returns.filter(
    ({ row, goods }) =>
      row.kind === 'refund_items' &&
      isWithin(span, row.created_no) &&
      goods.map(describe).some(one => one.unshelved && !isDeletedSince(row, one.billId)),
  )
  const excessOf = await readExcess(
    queries,
    unshelvedItems.map(({ row }) => toRecord<'refund_items'>(row)),
  )
  for (const { row, name, goods } of returns)
    for (const one of goods) {
      const { products, quantity, price, unshelved } = describe(one)
      // For tokens the server itself asks that, before anything is paid with them.
      if (unshelved && name.startsWith(REFUND) && isWithin(span, row.created_no)) {
        const excess = sellsVoucher(unshelved) ? quantity : Math.min(quantity, excessOf.get(row.id) ?? 0)
        const trouble = sellsVoucher(unshelved)
          ? 'for a gift voucher that stays good'
          : `for ${formatQuantity(excess)} × ${firstText(unshelved.product_name, 'something')} more than were sold`
        taken.push({ ...strayOf(row, name), cents: toCents(price * excess), trouble })
      }
      for (const { id, product_name } of products) {
        const key = `${name} ${id}`
        const left = back.get(key) ?? 0
        back.set(key, Math.max(0, left - quantity))
        const missing = Math.max(0, quantity - left)
        const trouble = `for ${formatQuantity(missing)} × ${product_name} not back in stock`
        if (isWithin(span, row.created_no))
          taken.push({ ...strayOf(row, name), cents: toCents(price * missing), trouble })
      }
    }
  // A bill may have come back in hundreds of parts.
  const paidFor = new Map<number, ReturnType<typeof readPaid>>()
  for (const { row, name, returns } of refunds) {
    if (!isWithin(span, row.created_no)) continue
    // Once the bill is here, so is what names its lines.
    const described = returns.flatMap(({ row: { kind }, goods }) =>
      goods.map(describe).filter(({ billId }) => kind === 'refund_items' || billId === null),
    )
    const byBill = groupBy(described, one => one.billId)
    const ids = [...byBill.keys()].flatMap(id => id ?? [])
    const bills = ids.flatMap(id => allBills.get(id) ?? [])
    // What names no line is worth what it costs now, if a shelf can miss it.
    let worth =
      MOST_WITH_TAX *
      sumOf(byBill.get(null) ?? [], one => (one.products[0] ? toCents(one.price * one.quantity) : 0))
    for (const bill of bills) {
      const soldCents = sumOf(byBill.get(bill.id) ?? [], one => one.soldCents)
      if (isDeletedSince(row, bill.id)) {
        worth += soldCents * MOST_WITH_TAX
        continue
      }
      const whole = paidFor.get(bill.id) ?? readPaid(queries, bill)
      paidFor.set(bill.id, whole)
      worth += mostBack(await whole, soldCents)
    }
    const paid = readCents(row.data.amount)
    if (paid > worth * ROUNDED_TIMES)
      taken.push({
        ...strayOf(row, name),
        cents: paid - worth,
        trouble: `for goods of ${formatRupeesCompact(toRupees(worth))}`,
      })
    // Of the bill that it names owners have heard.
    for (const bill of bills)
      if (bill.id !== Number(row.data.sale_id) && (await isUnpaidOrder(queries, bill)))
        taken.push({
          ...strayOf(row, name),
          cents: paid,
          trouble: `for goods of bill ${bill.sale_number}${UNPAID_ORDER}`,
        })
  }
  return { title: 'Please check', taken: withoutRounded(taken) }
}

const REFUND = 'Refund #'
const TOKEN = 'Exchange return - Token: '

const strayOf = (row: NewRow, name: string) => ({
  ...toRecord<'refunds'>(row),
  ...{ kind: 'refunds', name: name.replace(TOKEN, 'Token ').replace(REFUND, 'Refund ') },
})

/** Also older ones of the same number: what has come back for one of them speaks for no other. */
async function readRefunds(queries: Queries, span: Span): Promise<(Return & { returns: Return[] })[]> {
  const refunds = await queries.query<NewRow>(
    `select * from refunds where business_id = $1 and coalesce(data->>'refund_number', '') in (
       select coalesce(data->>'refund_number', '') from refunds
        where business_id = $1 and (created_no > $2 and created_no <= $3 or id::text in (
          select data->>'refund_id' from refund_items
           where business_id = $1 and created_no > $2 and created_no <= $3)))
      order by id`,
    span,
  )
  const items = await queries.query<NewRow>(
    `select * from refund_items where business_id = $1 and data->>'refund_id' = any($2) order by id`,
    [span[0], refunds.map(({ id }) => String(id))],
  )
  const itemsOf = groupBy(items, ({ data }) => Number(data.refund_id))
  return refunds.map(row => {
    const name = `${REFUND}${row.data.refund_number ?? ''}`
    const own = itemsOf.get(row.id) ?? []
    const refund = { row, name, goods: readStoredList<Fields>(row.data.items) }
    // They wait on their device until the bill is here.
    const returns = own.length > 0 ? own.map(item => ({ row: item, name, goods: [item.data] })) : [refund]
    return { ...refund, returns }
  })
}

async function readTokens(queries: Queries, span: Span): Promise<Return[]> {
  const rows = await queries.query<NewRow>(
    `select * from exchange_tokens where business_id = $1 and coalesce(data->>'token_number', '') in (
       select coalesce(data->>'token_number', '') from exchange_tokens
        where business_id = $1 and created_no > $2 and created_no <= $3)
      order by id`,
    span,
  )
  return rows.map(row => ({
    row,
    name: `${TOKEN}${row.data.token_number ?? ''}`,
    goods: productsOf(row.data),
  }))
}

/** By which a refund, or a token, names the line that was sold. */
const localIdOf = (one: Fields) => String(one.local_sale_item_id ?? one.sale_item_local_id ?? '')

const byIds = <One extends { id: number }>(list: readonly One[]) => new Map(list.map(one => [one.id, one]))

/** The products, quantity and price of such goods, as the line says that has sold them, and not only the device. */
async function readGoods(queries: Queries, businessId: number, goods: readonly Fields[]) {
  const byLocalId = await findByLocalIds(queries, 'sale_items', businessId, goods.map(localIdOf))
  const ids = goods.map(one => one.sale_item_id).filter(isServerId)
  const byId = byIds(await findRecords(queries, 'sale_items', businessId, ids.map(Number)))
  const findLine = (one: Fields) => byLocalId.get(localIdOf(one)) ?? byId.get(Number(one.sale_item_id))
  const lineOf = (one: Fields): Fields => findLine(one) ?? {}
  const productIdsOf = (one: Fields) => [
    ...new Set([soldProductId(lineOf(one)), one.product_id].filter(isServerId).map(Number)),
  ]
  const products = byIds(
    await findRecords(queries, 'products', businessId, [...new Set(goods.flatMap(productIdsOf))]),
  )
  return (one: Fields) => {
    const line = lineOf(one)
    const isGoods = takesStock({ ...line, is_refund: false })
    const sold = isGoods ? products.get(Number(soldProductId(line))) : undefined
    // What the shop has given up since the sale goes back to no shelf.
    const known = productIdsOf(one).flatMap(id => products.get(id) ?? [])
    const prices = [line.shelf_price, ...known.map(({ selling_price }) => selling_price)]
    return {
      products: known.filter(({ deleted_at }) => !deleted_at),
      /** The line of what no count would miss: a repair, say. */
      unshelved: sold && !sold.deleted_at ? undefined : findLine(one),
      quantity: Math.abs(soldQuantityOf(one)),
      billId: isServerId(line.sale_id) ? Number(line.sale_id) : null,
      soldCents: partOf(lineValueCents(line), soldQuantityOf(line), 0, Math.abs(soldQuantityOf(one))),
      price: Math.max(unitPriceOf(line), ...prices.map(price => readNumber(price) ?? 0)),
    }
  }
}

/** How much more has come back by these than was sold, also for a token or by the line of a former edit. */
async function readExcess(queries: Queries, items: ShopRecord[]): Promise<Map<number, number>> {
  const conflicts = (await refundItems.conflictsOf?.(queries, items)) ?? []
  return new Map(
    items.map(({ id }, place) => {
      const { stored, wanted }: Fields = { ...conflicts[place] }
      return [id, Number(Object(wanted).refunded_quantity ?? 0) - Number(Object(stored).quantity ?? 0)]
    }),
  )
}

/** What movements have brought back, by what it came back for and the product. */
async function readBack(queries: Queries, businessId: number, productIds: number[]) {
  const rows = await queries.query<{ name: string; quantity: unknown }>(
    `select concat_ws(' ', substring(data->>'notes' from '^(?:Refund #|Exchange return - Token: )[^ ,]+'),
                      data->>'product_id') as name, sum(${numberIn(`data->>'quantity'`)}) as quantity
       from stock_movements
      where business_id = $1 and data->>'product_id' = any($2) and data->>'movement_type' = 'in'
        and data->>'notes' ~ '^(Refund #|Exchange return - )'
      group by 1`,
    [businessId, [...new Set(productIds)].map(String)],
  )
  return new Map(rows.map(({ name, quantity }) => [name, readNumber(quantity) ?? 0]))
}

/** Receipts of refunds that nobody has sent: they take money out of a drawer, and name no goods. */
async function findWithoutRefund(queries: Queries, span: Span): Promise<Stray[]> {
  const rows = await queries.query<RecordRow & { amount: unknown; is_new: boolean | null }>(
    `select sale.*, refund.data->'amount' as amount, refund.created_no > $2 as is_new
       from sales sale
       left join refunds refund on refund.business_id = $1 and refund.local_id = sale.data->>'refund_id'
      where sale.business_id = $1 and sale.created_no > $2 and sale.created_no <= $3 and sale.deleted_at is null
        and coalesce(sale.data->>'refund_id', sale.data->>'refund_original_sale_id',
                     sale.data->>'refund_original_sale_number') is not null
      order by sale.id`,
    span,
  )
  const unpaid = new Map<unknown, number>()
  return rows.map(({ amount, is_new, ...row }) => {
    const receipt = toRecord<'sales'>(row)
    const paid = -readCents(receipt.total_amount)
    // Each refund is paid once. The receipt of an older one came with it.
    const left = unpaid.get(receipt.refund_id) ?? (is_new ? readCents(amount) : 0)
    unpaid.set(receipt.refund_id, Math.max(0, left - Math.max(0, paid)))
    const name = `Bill ${receipt.sale_number}`
    return { ...receipt, kind: 'refunds', name, cents: paid - left, trouble: 'with money back for no goods' }
  })
}
