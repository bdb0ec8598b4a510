/*
 * Looks for debts and goods that vanish from the books without a payment or sale: through a
 * customer's opening balance in findOpened, through deletion in findDeleted. Both pick rows by
 * change number in SQL, work out the cents in code, and drop rows where nothing is lost.
 */
import { formatQuantity, readCents, toCents } from '../../common/money'
import { stockOf, unitCostOf } from '../../common/products/summary'
import type { ShopRecord } from '../../common/records/kinds'
import { readNumber } from '../../common/text/numbers'
import type { Queries } from '../database/database'
import { type RecordRow, toRecord } from '../records/read'
import type { Span, Stray, Strays } from './findStray'
import { ARE_OWNERS, hasNumberIn } from './findUnseen'

/**
 * The last change of the opening balance names its person first; the closing '' leaves a text to
 * compare where nobody is named.
 */
const OPENED_BY = `coalesce(data->'first_sum'->>'changed_by', data->>'sent_by', data->>'created_by', '')`

/** What customers are said to have paid ahead, or not to owe any more: no drawer has had it. */
export async function findOpened(queries: Queries, span: Span): Promise<Strays> {
  // `change_no` has no upper bound, so a customer changed again after the span is still found. `is
  // not true` also keeps rows for which the comparison with the owners gives null.
  const rows = await queries.query<RecordRow>(
    `select * from customers
      where business_id = $1 and deleted_at is null and change_no > $2
        and (created_no > $2 and created_no <= $3
             or ${hasNumberIn(`data->'first_sum'->'nos'`, '$', '$2', '$3')}) and (array[${OPENED_BY}] ${ARE_OWNERS}) is not true
      order by id`,
    span,
  )
  const taken = rows.flatMap((row): Stray[] => {
    const customer: ShopRecord = { ...toRecord<'customers'>(row), kind: 'customers' }
    const { amount = 0, changed_by = customer.sent_by } = Object(customer.first_sum)
    // First 5,000 and now 2,000 gives 3,000 owed less. A new customer without `first_sum` starts
    // from 0, so an opening balance of -2,000 gives 2,000, and one of 5,000 is negative and
    // dropped.
    const cents = readCents(amount) - readCents(customer.opening_balance)
    return cents > 0 ? [{ ...customer, cents, sent_by: changed_by, trouble: 'by the opening balance' }] : []
  })
  return { title: 'Owed less', taken }
}

/** Debts and goods that have left all totals with their customer or product. */
export async function findDeleted(queries: Queries, span: Span): Promise<Strays> {
  // Without a `deleted_no` the number of the last change stands in for it. With one, later changes
  // do not move the deletion into another evening.
  const rows = await queries.query<RecordRow & { kind: string }>(
    `select * from records
      where business_id = $1 and kind in ('customers', 'products') and deleted_at is not null
        and data ? 'deleted_by' and change_no > $2
        and coalesce((data->>'deleted_no')::bigint, change_no) > $2
        and coalesce((data->>'deleted_no')::bigint, change_no) <= $3
      order by id`,
    span,
  )
  const taken = rows.flatMap((row): Stray[] => {
    const record: ShopRecord = { ...toRecord(row), kind: row.kind }
    const stock = stockOf(record)
    // Also what a changed opening balance has taken off it before.
    const { amount = record.opening_balance } = Object(record.first_sum)
    // With 0 owed now and an opening balance lowered from 5,000 to 0, this still gives 5,000.
    // Without `first_sum` the two opening amounts cancel out and the current balance remains.
    const owedCents =
      readCents(record.current_balance) + readCents(amount) - readCents(record.opening_balance)
    if (row.kind === 'customers')
      return owedCents > 0 ? [{ ...record, cents: owedCents, trouble: 'who owed money' }] : []
    // Not every shop enters its costs.
    const cents = toCents(stock * (unitCostOf(record) || (readNumber(record.selling_price) ?? 0)))
    // Goods with neither cost nor price are still told, at 0 cents, as long as some are in stock.
    return stock > 0 ? [{ ...record, cents, trouble: `with ${formatQuantity(stock)} in stock` }] : []
  })
  return { title: 'Please check', done: 'deleted', taken }
}
