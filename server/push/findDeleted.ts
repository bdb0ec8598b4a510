import { formatQuantity, readCents, toCents } from '../../common/money'
import { stockOf, unitCostOf } from '../../common/products/summary'
import type { ShopRecord } from '../../common/records/kinds'
import type { Queries } from '../database/database'
import { type RecordRow, toRecord } from '../records/read'
import type { Span, Stray, Strays } from './findStray'

/** Debts and goods that have left all totals with their customer or product. */
export async function findDeleted(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow & { kind: string }>(
    `select * from records
      where business_id = $1 and kind in ('customers', 'products') and deleted_at is not null
        and data ? 'deleted_by' and change_no > $2 and change_no <= $3
      order by id`,
    span,
  )
  const taken = rows.map((row): Stray => {
    const record: ShopRecord = { ...toRecord(row), kind: row.kind }
    const isOwing = row.kind === 'customers'
    const cents = isOwing ? readCents(record.current_balance) : toCents(stockOf(record) * unitCostOf(record))
    const trouble = isOwing ? 'who owed money' : `with ${formatQuantity(stockOf(record))} in stock`
    return { ...record, cents: Math.max(0, cents), trouble }
  })
  return { title: 'Please check', done: 'deleted', taken }
}
