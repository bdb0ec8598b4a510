import { readCents } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { formatNumericDate } from '../../common/time/dateDisplay'
import { getApiDateTimeMs } from '../../common/time/time'
import type { Queries } from '../database/database'
import { DAY_MS } from '../records/effects/closeFigures'
import { unowedCents } from '../records/effects/debtors'
import { ROUNDED_CENTS } from '../records/effects/returns'
import { type RecordRow, toRecord } from '../records/read'
import { readZone } from '../vouchers/store'
import type { Span, Stray, Strays } from './findStray'

/** What owners and admins give back to a server that has lost it, were paid elsewhere, or enter late. */
const OF_OFFICE = `(data->>'is_recovered' = 'true' or kind in ('customer_payments', 'expenses'))
  and coalesce(data->>'sent_by', data->>'created_by') in (
    select data->>'user_id' from business_users where business_id = $1 and data->>'role' in ('owner', 'admin'))`

/** By which names a bill was paid that are no way to pay in this shop: no drawer and no account expects that money. */
const UNKNOWN_METHODS = `(select string_agg(local_id, ' and ') from waiting_references waiting
  where business_id = $1 and waiting.id = records.id and refers_to = 'pos_v3_payment_methods')`

/** What is dated long before it came, so that no list of these days shows it, and what nobody owes or has really paid. */
export async function findUnseen(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow & { kind: string; changed_at: Date; paid_by: string | null }>(
    `select *, ${UNKNOWN_METHODS} as paid_by from records
      where business_id = $1 and kind in ('sales', 'customer_payments', 'cash_registers', 'expenses')
        and deleted_at is null
        and change_no > $2 and created_no > $2 and created_no <= $3
        and (kind in ('cash_registers', 'expenses') or created_at < changed_at - interval '7 days'
             or data->>'payment_method' ilike '%credit%' or ${UNKNOWN_METHODS} is not null)
        and (${OF_OFFICE}) is not true
      order by id`,
    span,
  )
  const zone = await readZone(queries, span[0])
  const taken: Stray[] = []
  for (const row of rows) {
    const { kind, changed_at, paid_by } = row
    const record: ShopRecord = { ...toRecord(row), kind }
    const { opened_at, expense_date } = record
    const datedAt = { cash_registers: opened_at, expenses: expense_date }[kind] || record.created_at
    const sum = kind === 'sales' ? record.total_amount : record.amount
    if (changed_at.getTime() - getApiDateTimeMs(datedAt) > 7 * DAY_MS)
      taken.push({
        ...record,
        cents: Math.max(0, readCents(sum)),
        trouble: `dated ${formatNumericDate(datedAt, zone)}`,
      })
    else if (kind === 'sales') {
      const cents = await unowedCents(queries, record)
      if (cents > ROUNDED_CENTS) taken.push({ ...record, cents, trouble: 'on credit that nobody owes' })
      else if (paid_by)
        taken.push({
          ...record,
          cents: readCents(sum),
          trouble: `paid by "${paid_by}", which the shop lacks`,
        })
    }
  }
  return { title: 'Please check', taken }
}
