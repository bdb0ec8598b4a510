/*
 * Finds sale lines that carry an `asked_price` and turns each into one entry on its bill, with the
 * shortfall in cents and the words that tell of it.
 */
import { formatRupeesCompact, toCents } from '../../../common/money'
import { soldQuantityOf, unitPriceOf } from '../../../common/sale/returnValue'
import { firstText } from '../../../common/text/cleanText'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { type RecordRow, toRecord } from '../../records/read'
import { BILL_OF_LINE, type Span, type Stray, type Strays } from './strays'

/** Goods that were sold at the price of an offer that had ended more than a day before. */
export async function findAtFormerPrice(queries: Queries, span: Span): Promise<Strays> {
  // The span is open below and closed above on the bill's `created_no`, so spans that follow on
  // from each other tell no bill twice.
  const rows = await queries.query<RecordRow & { line: Fields }>(
    `select bill.*, line.data as line from sale_items line
       join ${BILL_OF_LINE}
      where line.business_id = $1 and line.change_no > $2 and line.deleted_at is null
        and line.data->>'asked_price' is not null and bill.created_no > $2 and bill.created_no <= $3
      order by line.id`,
    span,
  )
  const taken = rows.map(({ line, ...row }): Stray => {
    const [asked, price] = [Number(line.asked_price), unitPriceOf(line)]
    // Asked 120, sold at 100, three pieces: (120 - 100) * 3 is a shortfall of 60 rupees.
    const cents = toCents((asked - price) * soldQuantityOf(line))
    const trouble = `with ${firstText(line.product_name)} at ${formatRupeesCompact(price)}, now ${formatRupeesCompact(asked)}`
    return { ...toRecord<'sales'>(row), kind: 'sales', cents, trouble }
  })
  return { title: 'Sold at an earlier price', taken }
}
