import { formatRupeesCompact, sumOf, toCents } from '../../../common/money'
import { isReportableSale } from '../../../common/sale/classification'
import { isRefundLine } from '../../../common/sale/lineKinds'
import { soldQuantityOf, unitPriceOf } from '../../../common/sale/returnValue'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import type { PriceDrop } from '../../records/effects/formerPrice'
import { findOrderOf } from '../../records/effects/intoDrawers'
import { ROUNDED_CENTS } from '../../records/effects/returns'
import { type RecordRow, toRecord } from '../../records/read'
import { hasNumberIn, isWithin, type Span, type Stray, type Strays } from './strays'

/** Prices go up and down by less than this each week, as those of vegetables do. */
const LOWERED_TO = 0.8

interface Sold {
  no: number
  /** When its price was agreed. */
  at: string
  price: number
  quantity: number
}

/** Lines that bills have sold of a product. */
async function soldLines(queries: Queries, productId: number, ...span: Span): Promise<Sold[]> {
  const rows = await queries.query<RecordRow & { bill: Fields; sold_no: number }>(
    `select line.*, bill.created_no as sold_no, bill.data || jsonb_build_object(
              'business_id', bill.business_id, 'id', bill.id, 'local_id', bill.local_id) as bill
       from sale_items line
       join sales bill on bill.business_id = $1 and bill.id::text = line.data->>'sale_id' and bill.deleted_at is null
      where line.business_id = $1 and line.deleted_at is null and line.data->>'product_id' = $4
        and line.change_no > $2 and bill.created_no > $2 and bill.created_no <= $3`,
    [...span, String(productId)],
  )
  const sold: Sold[] = []
  for (const { data, bill, sold_no } of rows) {
    if (isRefundLine(data) || !isReportableSale({ ...bill, total_amount: 1 })) continue
    const order = bill.original_bill_data ? undefined : await findOrderOf(queries, bill)
    sold.push({
      no: sold_no,
      at: (order?.created_at ?? new Date()).toISOString(),
      // What is less than the price of that day is told by itself, but for what was ordered on another.
      price: Math.max(unitPriceOf(data), (!order && readNumber(data.shelf_price)) || 0),
      quantity: soldQuantityOf(data),
    })
  }
  return sold
}

/** What was sold while somebody had lowered its price for some hours or days: no report shows that it was ever another. */
export async function findLowered(queries: Queries, span: Span): Promise<Strays> {
  const [businessId, afterNo, untilNo] = span
  const rows = await queries.query<RecordRow>(
    `select * from products where business_id = $1 and change_no > $2
        and ${hasNumberIn(`data->'price_drops'`, '$[*].raised_no', '0', '$3')} order by id`,
    span,
  )
  const taken: Stray[] = []
  for (const row of rows) {
    const product = toRecord<'products'>(row)
    const stored = readStoredList<PriceDrop>(product.price_drops)
    const isRaised = ({ raised_no }: PriceDrop) => Boolean(raised_no && raised_no <= untilNo)
    const standing = stored.find(drop => !isRaised(drop))
    const drops = stored
      .filter(isRaised)
      .map(({ no, by, day, price, raised_no, raised_to = 0, known_until = '' }) => ({
        ...{ by, day, known_until },
        // What came earlier was told before, unless the price was still low.
        since: isWithin(span, raised_no) ? no : Math.max(no, afterNo),
        price: Math.min(price, raised_to),
      }))
      .sort((one, other) => other.price - one.price)
    const since = Math.min(...drops.map(drop => drop.since))
    const sinceThen = await soldLines(queries, row.id, businessId, since, untilNo)
    // What is still low may be the price of the shop.
    const lines = sinceThen.filter(
      ({ no, price }) => !(standing && standing.no < no && price >= Number(product.selling_price)),
    )
    const dropOf = ({ no, at }: Sold) =>
      drops.find(({ since, day, known_until }) => since < no && day <= at && at <= known_until)
    for (const drop of drops) {
      const sold = lines.filter(line => drop === dropOf(line) && line.price <= drop.price * LOWERED_TO)
      const cents = sumOf(sold, ({ price, quantity }) => toCents((drop.price - price) * quantity))
      const [lowest, now] = [Math.min(...sold.map(({ price }) => price)), drop.price].map(formatRupeesCompact)
      const trouble = `sold at ${lowest}, now at ${now}`
      if (cents > ROUNDED_CENTS)
        taken.push({ ...product, kind: 'products', sent_by: drop.by, cents, trouble })
    }
  }
  return { title: 'Sold at a lowered price', done: 'lowered', taken }
}
