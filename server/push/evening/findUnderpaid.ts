import { formatRupeesCompact, readCents, sumOf, toCents, toRupees } from '../../../common/money'
import { MARKS_WITHOUT_STOCK, takesStock } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import { isCountedSale, isRefundReceipt, isReportableSale } from '../../../common/sale/classification'
import { isRefundLine } from '../../../common/sale/lineKinds'
import { lineValueCents, soldQuantityOf, unitPriceOf } from '../../../common/sale/returnValue'
import { parseSaleGiftVoucherSales } from '../../../common/sale/vouchers'
import { plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { TakenOff } from '../../records/effects/billEdits'
import type { Fields } from '../../records/effects/effects'
import { tokensOn } from '../../records/effects/exchangeTokens'
import { findPersonName } from '../../records/effects/firstSum'
import { findRecords, type RecordRow, toRecord } from '../../records/read'
import {
  goodsCents,
  OF_OFFICE,
  type Span,
  type Stray,
  type Strays,
  wasEdited,
  withoutRounded,
} from './strays'

interface Sold extends RecordRow {
  created_no: number
  change_no: number
  lines: Fields[] | null
}

/** At a time: a shop may send the bills of years on one day, and each may have thousands of lines. */
const BILLS = 100
/** What is asked of each line. */
const TEXTS = [
  ...['line_total', 'quantity', 'qty', 'unit_price', 'selling_price', 'price', 'discount_amount'],
  ...['shelf_price', 'item_code', 'exchange_token_id', 'gift_voucher_code'],
]
const OF_LINE = [
  ...TEXTS.map(name => `'${name}', left(${name}, 100)`),
  // Set by whatever they say, as long as it is not empty.
  ...MARKS_WITHOUT_STOCK.map(
    name => `'${name}', coalesce(${name}, 'null') not in ('null', 'false', '0', '""')`,
  ),
]
/** What was given back for it. */
const REFUNDED = `'refunded', case when line.data->>'is_refund' = 'true' then (
  select json_agg(json_build_object('sum', left(data->>'line_total', 100), 'quantity', left(data->>'quantity', 100))) from refund_items
   where business_id = $1 and data->>'sale_item_id' = line.id::text and deleted_at is null) end`
/** Each line is read once, however long it is. */
const FIELDS = `jsonb_to_record(line.data) as fields(${TEXTS.join(' text, ')} text, ${MARKS_WITHOUT_STOCK.join(' jsonb, ')} jsonb)`

/**
 * Bills whose goods came to more than was asked for them, at the price that they say or at that of the shop: reports show
 * an ordinary sale.
 */
export async function findUnderpaid(queries: Queries, span: Span): Promise<Strays[]> {
  const taken: Stray[] = []
  let lastNo = span[1]
  let rows: Sold[]
  do {
    rows = await queries.query<Sold>(
      `select *, (select json_agg(json_build_object(${OF_LINE}, ${REFUNDED})) from sale_items line, ${FIELDS}
                   where business_id = $1 and line.data->>'sale_id' = records.id::text and deleted_at is null) as lines
         from records
        where business_id = $1 and kind = 'sales' and deleted_at is null
          and change_no > $4 and (created_no > $2 and created_no <= $3 or ${wasEdited('$2', '$3')}) and (${OF_OFFICE}) is not true
        order by change_no limit ${BILLS}`,
      [...span, lastNo],
    )
    const tokens = await worthOfTokens(queries, span[0], rows)
    const takenIds = [...new Set(rows.flatMap(row => takenOffOf(row, span).map(one => one.product_id)))]
    const products = await findProducts(queries, span[0], takenIds)
    const firstNo = Math.min(span[1], ...rows.map(row => row.created_no))
    const cameBack = await quantitiesBack(queries, span, takenIds, firstNo)
    for (const row of rows)
      for (const stray of underpaid(row, tokens, missingCentsOf(row, span, cameBack, products))) {
        const earlier = await findEarlierUse(queries, row)
        taken.push(earlier ? { ...stray, trouble: `${stray.trouble} (${earlier})` } : stray)
      }
    lastNo = rows.at(-1)?.change_no ?? 0
  } while (rows.length === BILLS)
  return [
    { title: 'Please check', taken: withoutRounded(taken) },
    { title: 'Please check', done: 'last edited', taken: await findTakenOff(queries, span) },
  ]
}

/** Bills whose goods were taken off them by an edit, and have paid for others all the same: a customer had their token. */
async function findTakenOff(queries: Queries, span: Span): Promise<Stray[]> {
  const rows = await queries.query<RecordRow & { editor: number; worth: unknown; number: string }>(
    `select bill.*, token.data->'taken_off_by' as editor, spent.data->>'sale_number' as number,
            coalesce(token.data->'amount', token.data->'exchange_value') as worth
       from exchange_tokens token
       join sales bill on bill.business_id = $1 and bill.local_id = token.data->>'local_sale_id'
       join sales spent on spent.business_id = $1 and spent.local_id = token.data->>'spent_on'
      where token.business_id = $1 and token.change_no > $2 and token.data->>'sale_id' is null
        and token.data->>'taken_off_by' is not null and spent.created_no > $2 and spent.created_no <= $3
      order by token.id`,
    span,
  )
  return rows.map(({ editor, worth, number, ...row }) => ({
    ...toRecord<'sales'>(row),
    ...{ kind: 'sales', sent_by: editor, cents: readCents(worth) },
    trouble: `whose token has paid for bill ${number}`,
  }))
}

/**
 * What edits have put back on the shelf, as their movements say: by the number of their bill and the product. A line that
 * breaks may part a movement from its edit by days, so what an earlier evening has seen counts too, as far as no edit that
 * it has seen had taken it off. Before `firstNo` it was another bill of the same number.
 */
async function quantitiesBack(
  queries: Queries,
  [businessId, afterNo]: Span,
  productIds: readonly string[],
  firstNo: number,
) {
  const rows = await queries.query<
    Record<'notes' | 'product_id', string> & { quantity: unknown; is_new: boolean }
  >(
    `select data->>'notes' as notes, data->>'product_id' as product_id, data->'quantity' as quantity,
            change_no > $3 as is_new
       from stock_movements
      where business_id = $1 and data->>'product_id' = any($2) and deleted_at is null
        and change_no > $4 and data->>'movement_type' = 'in' and starts_with(data->>'notes', 'Edited - Bill #')`,
    [businessId, productIds, afterNo, firstNo],
  )
  const keyOf = (notes: string, productId: string, isNew: boolean) =>
    `${isNew} ${productId} ${/^Edited - Bill #.*? - /s.exec(notes)}`
  const back = new Map<string, number>()
  for (const { notes, product_id, quantity, is_new } of rows) {
    const key = keyOf(notes, product_id, is_new)
    back.set(key, (back.get(key) ?? 0) + (readNumber(quantity) ?? 0))
  }
  return (saleNumber: unknown, productId: string, seen: readonly TakenOff[]) => {
    const [before = 0, since = 0] = [false, true].map(isNew =>
      back.get(keyOf(`Edited - Bill #${saleNumber} - `, productId, isNew)),
    )
    const taken = sumOf(seen, ({ product_id, quantity }) => (product_id === productId ? quantity : 0))
    return since + Math.max(0, before - taken)
  }
}

/** What its edits took off a bill, since the last evening or before. */
const takenOffOf = ({ data }: Sold, [, afterNo]: Span, isSeen = false) =>
  readStoredList<Fields>(Object(data.original_bill_data).edits)
    .filter(({ no }) => Number(no) <= afterNo === isSeen)
    .flatMap(({ taken_off }) => readStoredList<TakenOff>(taken_off))

async function findProducts(queries: Queries, businessId: number, ids: readonly string[]) {
  const products = await findRecords(queries, 'products', businessId, ids.filter(isServerId).map(Number))
  return new Map(products.map(product => [String(product.id), product]))
}

/** The worth of what nobody has put back of it, also where it was sold at a lowered price: its lines are gone. */
function missingCentsOf(
  row: Sold,
  span: Span,
  cameBack: Awaited<ReturnType<typeof quantitiesBack>>,
  products: Awaited<ReturnType<typeof findProducts>>,
): number {
  const left = new Map<string, number>()
  const seen = takenOffOf(row, span, true)
  return sumOf(takenOffOf(row, span), ({ product_id, quantity, price }) => {
    const back = left.get(product_id) ?? cameBack(row.data.sale_number, product_id, seen)
    left.set(product_id, Math.max(0, back - quantity))
    const missing = Math.max(0, quantity - back)
    const product = products.get(product_id)
    return Math.max(toCents(price * missing), product ? goodsCents(product, missing) : 0)
  })
}

function underpaid({ lines, ...row }: Sold, tokens: Map<string, Worth>, missingCents: number): Stray[] {
  const bill = toRecord<'sales'>(row)
  // What was voided is for nobody to pay. A total of 0 is no reason: the goods are gone all the same.
  if (!isReportableSale({ ...bill, total_amount: 1 })) return []
  const total = readCents(bill.total_amount)
  const asked = Math.max(0, total) - Math.max(0, readCents(bill.tax_amount))
  const handedIn = new Map<string, number>()
  const values = sumOf(lines ?? [], line => Math.max(0, lineValueCents(line)))
  const onBill = sumOf(lines ?? [], line => {
    const cents = lineValueCents(line)
    if (isRefundLine(line)) {
      if (isRefundReceipt(bill)) return 0
      // It came back for what it had cost, not for next to nothing.
      const paid = values > 0 ? Math.round((Math.max(0, cents) * asked) / values) : 0
      const refunded = readStoredList<{ sum: unknown; quantity: number }>(line.refunded)
      if (paid > 0 && sumOf(refunded, ({ sum }) => readCents(sum)) * 2 > paid) return paid
      // Whether it is in stock again its refund is asked.
      if (cents === 0 && sumOf(refunded, soldQuantityOf) >= soldQuantityOf(line)) return 0
    }
    if (cents < 0 && !takesStock(line)) {
      const token = `${plainText(line.exchange_token_id)} ${bill.local_id}`
      const worth = tokens.get(token) ?? { leftCents: 0, paidShare: 1 }
      const taken = Math.min(worth.leftCents, -cents)
      worth.leftCents -= taken
      handedIn.set(token, (handedIn.get(token) ?? 0) + taken)
      return -taken
    }
    // Before its own discount, which is part of the bill's.
    const price = Math.max(unitPriceOf(line), readNumber(line.shelf_price) ?? 0)
    return Math.max(cents, toCents(price * soldQuantityOf(line)))
  })
  // Older tills have no line for them.
  const vouchers = sumOf(
    parseSaleGiftVoucherSales({ gift_voucher_sales: bill.gift_voucher_sales }),
    ({ amount }) => readCents(amount),
  )
  const voucherLines = (lines ?? []).filter(line => line.gift_voucher_code && !takesStock(line))
  const unlisted = Math.max(0, vouchers - sumOf(voucherLines, line => lineValueCents(line)))
  const goods = onBill + missingCents + unlisted
  // Reports sum up the discounts of these.
  const discount = isCountedSale(bill) ? Math.max(0, readCents(bill.discount_amount)) : 0
  // What a token pays out buys nothing, too. With tax, that is more than its goods had cost.
  const isPaidOut = total < 0 && handedIn.size > 0
  const leftCents = sumOf([...handedIn.keys()], token => tokens.get(token)?.leftCents ?? 0)
  // Nor has anybody paid the discount that its goods had.
  const discounted = sumOf(
    [...handedIn],
    ([token, taken]) => taken * (1 - (tokens.get(token)?.paidShare ?? 1)),
  )
  const share = Math.max(0, -onBill) / (sumOf([...handedIn.values()], taken => taken) || 1)
  const paidOut = isPaidOut ? -total - leftCents + Math.round(discounted * share) : 0
  const cents = goods - asked - discount + paidOut
  if (cents <= 0) return []
  const [worth, price, excess] = [goods, asked, cents].map(sum => formatRupeesCompact(toRupees(sum)))
  const trouble = isPaidOut ? `which pays out ${excess} too much` : `with goods of ${worth} for ${price}`
  return [{ ...bill, kind: 'sales', cents, trouble }]
}

/** Whoever takes a customer's token need not know that somebody else has used it already. */
async function findEarlierUse(queries: Queries, { business_id, local_id, lines }: Sold) {
  const ids = tokensOn(lines)
  if (ids.length === 0) return undefined
  const [first] = await queries.query<{ number: string; sender: unknown; editor: unknown }>(
    `select sale.data->>'sale_number' as number, coalesce(sale.data->'sent_by', sale.data->'created_by') as sender,
            sale.data->'original_bill_data'->'edited_by' as editor
       from exchange_tokens token join sales sale
         on sale.business_id = token.business_id and sale.local_id = token.data->>'spent_on'
      where token.business_id = $1 and lower(token.data->>'token_id') = any($2) and sale.local_id <> $3
      order by sale.id limit 1`,
    [business_id, ids, local_id],
  )
  if (!first) return undefined
  const [sender, editor] = await Promise.all(
    [first.sender, first.editor].map(id => id && findPersonName(queries, Number(id))),
  )
  return [`token used before on bill ${first.number} by ${sender}`, editor && `edited by ${editor}`]
    .filter(Boolean)
    .join(', ')
}

interface Worth {
  leftCents: number
  /** Of its price, where its goods had a discount. */
  paidShare: number
}

/** What each token was worth on the bill that it was spent on. Goods that no bill has sold pay for nothing. */
export async function worthOfTokens(
  queries: Queries,
  businessId: number,
  bills: readonly Pick<RecordRow, 'local_id'>[],
): Promise<Map<string, Worth>> {
  const ids = bills.flatMap(({ local_id }) => local_id ?? [])
  const tokens = await queries.query<{ name: string; worth: unknown; paid: unknown }>(
    `select concat_ws(' ', lower(data->>'token_id'), data->>'spent_on') as name,
            coalesce(data->'amount', data->'exchange_value') as worth, data->'paid_amount' as paid
       from exchange_tokens
      where business_id = $1 and data->>'spent_on' = any($2)
        and (data->>'sale_id' is not null or data->>'taken_off_by' is not null)`,
    [businessId, ids],
  )
  return new Map(
    tokens.map(({ name, worth, paid }) => {
      const [price, paidCents] = [worth, paid ?? worth].map(readCents) as [number, number]
      const leftCents = Math.max(price, paidCents)
      return [name, { leftCents, paidShare: leftCents > 0 ? paidCents / leftCents : 1 }]
    }),
  )
}
