import { formatRupeesCompact, sumOf, toCents } from '../../../common/money'
import { isReportableSale } from '../../../common/sale/classification'
import { isRefundLine } from '../../../common/sale/lineKinds'
import { soldQuantityOf, unitPriceOf } from '../../../common/sale/returnValue'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import type { PriceDrop } from '../../records/effects/formerPrice'
import { ROUNDED_CENTS } from '../../records/effects/returns'
import { type RecordRow, toRecord } from '../../records/read'
import { hasNumberIn, isWithin, type Span, type Stray, type Strays } from './strays'

/** Prices go up and down by less than this each week, as those of vegetables do. */
const LOWERED_TO = 0.8

interface Sold {
  no: number
  price: number
  quantity: number
}

/** Lines that bills have sold of a product. */
async function soldLines(queries: Queries, productId: number, ...span: Span): Promise<Sold[]> {
  const rows = await queries.query<RecordRow & { bill: Fields; sold_no: number }>(
    `select line.*, bill.data as bill, bill.created_no as sold_no
       from sale_items line
       join sales bill on bill.business_id = $1 and bill.id::text = line.data->>'sale_id' and bill.deleted_at is null
      where line.business_id = $1 and line.deleted_at is null and line.data->>'product_id' = $4
        and line.change_no > $2 and bill.created_no > $2 and bill.created_no <= $3`,
    [...span, String(productId)],
  )
  return rows
    .filter(({ data, bill }) => !isRefundLine(data) && isReportableSale({ ...bill, total_amount: 1 }))
    .map(({ data, sold_no }) => ({
      no: sold_no,
      // What is less than the price of that day is told by itself.
      price: Math.max(unitPriceOf(data), readNumber(data.shelf_price) ?? 0),
      quantity: soldQuantityOf(data),
    }))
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
    const drops = readStoredList<PriceDrop>(product.price_drops)
      .filter(({ raised_no }) => raised_no && raised_no <= untilNo)
      .map(({ no, by, price, raised_no, raised_to = 0 }) => ({
        by,
        // What came earlier was told before, unless the price was still low.
        since: isWithin(span, raised_no) ? no : Math.max(no, afterNo),
        price: Math.min(price, raised_to),
      }))
      .sort((one, other) => other.price - one.price)
    const since = Math.min(...drops.map(drop => drop.since))
    const lines = await soldLines(queries, row.id, businessId, since, untilNo)
    for (const drop of drops) {
      const sold = lines.filter(
        ({ no, price }) => drop === drops.find(one => one.since < no) && price <= drop.price * LOWERED_TO,
      )
      const cents = sumOf(sold, ({ price, quantity }) => toCents((drop.price - price) * quantity))
      const [lowest, now] = [Math.min(...sold.map(({ price }) => price)), drop.price].map(formatRupeesCompact)
      const trouble = `sold at ${lowest}, now at ${now}`
      if (cents > ROUNDED_CENTS)
        taken.push({ ...product, kind: 'products', sent_by: drop.by, cents, trouble })
    }
  }
  return { title: 'Sold at a lowered price', done: 'lowered', taken }
}
