import { creditCentsOf } from '../../../common/customers/credit'
import { formatQuantity, readCents, sumOf, toCents } from '../../../common/money'
import { stockOf, unitCostOf } from '../../../common/products/summary'
import type { ShopRecord } from '../../../common/records/kinds'
import { readNumber } from '../../../common/text/numbers'
import type { Queries } from '../../database/database'
import { type RecordRow, toRecord } from '../../records/read'
import type { Span, Stray, Strays } from './strays'

/** Nobody takes what they have bought on credit off their pay any more. */
async function owedByEmployee(queries: Queries, { business_id, id }: RecordRow): Promise<number> {
  const rows = await queries.query<RecordRow>(
    `select * from sales where business_id = $1 and deleted_at is null and data->>'employee_id' = $2`,
    [business_id, String(id)],
  )
  return sumOf(rows, row => creditCentsOf(toRecord<'sales'>(row)))
}

/** Debts, goods and money that have left all totals with their customer, employee, product or account. */
export async function findDeleted(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow & { kind: string }>(
    `select * from records
      where business_id = $1 and kind in ('customers', 'employees', 'products', 'accounts') and deleted_at is not null
        and data ? 'deleted_by' and change_no > $2
        and coalesce((data->>'deleted_no')::bigint, change_no) > $2
        and coalesce((data->>'deleted_no')::bigint, change_no) <= $3
      order by id`,
    span,
  )
  const bought = new Map<number, number>()
  for (const row of rows) if (row.kind === 'employees') bought.set(row.id, await owedByEmployee(queries, row))
  const taken = rows.flatMap((row): Stray[] => {
    const record: ShopRecord = { ...toRecord(row), kind: row.kind }
    const boughtCents = bought.get(row.id)
    if (boughtCents !== undefined)
      return boughtCents > 0 ? [{ ...record, cents: boughtCents, trouble: 'who bought on credit' }] : []
    const stock = stockOf(record)
    const balanceCents = readCents(record.current_balance)
    if (row.kind === 'customers' || row.kind === 'accounts') {
      const trouble = row.kind === 'customers' ? 'who owed money' : 'with money in it'
      return balanceCents > 0 ? [{ ...record, cents: balanceCents, trouble }] : []
    }
    // Not every shop enters its costs.
    const cents = toCents(stock * (unitCostOf(record) || (readNumber(record.selling_price) ?? 0)))
    return stock > 0 ? [{ ...record, cents, trouble: `with ${formatQuantity(stock)} in stock` }] : []
  })
  return { title: 'Please check', done: 'deleted', taken }
}
