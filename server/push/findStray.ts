import { accountEntryOf } from '../../common/customers/balance'
import { readCents } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { splitPaymentAmount } from '../../common/sale/classification'
import type { Queries } from '../database/database'
import type { Fields } from '../records/effects/effects'

/** A bill or payment. */
export type Row = Pick<ShopRecord, 'id' | 'branch_id'> & Fields
/** With what of it concerns the owner. */
export type Stray = Row & { cents: number; trouble?: string }

/** Of one kind or drawer. */
export interface Strays {
  title: string
  drawer?: string
  /** By the person that is named. */
  done?: 'sent' | 'left' | 'recalled' | 'deleted' | 'taken off' | 'changed after it'
  taken: Stray[]
  /** In all. */
  mostCents?: number
}

/** A drawer finds its bills by its number, from the day before its opening on. A shop may have none at all. */
const IN_NO_DRAWER = `kind in ('sales', 'customer_payments')
  and (data->>'cash_register_id' <> '' or data->>'names_no_register' = 'true')
  and exists (select from cash_registers where business_id = $1 and branch_id = taken.branch_id)
  and not exists (
    select from cash_registers
     where business_id = $1 and branch_id = taken.branch_id and deleted_at is null
       and lower(data->>'register_number') = lower(taken.data->>'cash_register_id')
       and coalesce(data->>'opened_at', '')
           < to_char((taken.created_at + interval '1 day') at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS'))`

/** What a customer has paid into an account that never came, or that is another branch's. */
const IN_NO_ACCOUNT = `kind = 'transactions'
  and coalesce(data->>'customer_id', data->>'customer_local_id') <> ''
  and not exists (
    select from accounts
     where business_id = $1 and deleted_at is null and id::text = taken.data->>'to_account_id'
       and coalesce(branch_id, taken.branch_id) = taken.branch_id)`

export const COLUMNS = [
  'kind, business_id, branch_id, id, local_id, created_at, created_no',
  ...[
    ...['payment_method', 'total_amount', 'amount', 'sale_number', 'customer_name', 'made_at'],
    ...['names_no_register', 'is_recovered', 'created_by', 'sent_by', 'type', 'status'],
  ].map(name => `data->'${name}' as ${name}`),
].join(', ')

/** Of what the business got between two change numbers. */
export type Span = [businessId: number, afterNo: number, untilNo: number]

/** Money in no drawer or account. */
export async function findStray(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<Row>(
    `select ${COLUMNS} from records taken
      where business_id = $1 and kind in ('sales', 'customer_payments', 'transactions') and deleted_at is null
        and change_no > $2 and created_no > $2 and created_no <= $3
        and ((${IN_NO_DRAWER}) or (${IN_NO_ACCOUNT}))
      order by id`,
    span,
  )
  return { title: 'Money in no drawer', taken: rows.map(withCash) }
}

export const withCash = (row: Row): Stray => ({ ...row, cents: cashCentsOf(row) })

function cashCentsOf(row: Row): number {
  const { kind, payment_method, total_amount, amount } = row
  if (kind === 'transactions') return -(accountEntryOf(kind, row)?.dueCents ?? 0)
  const sum = kind === 'sales' ? total_amount : amount
  return readCents(sum) > 0 ? readCents(splitPaymentAmount(payment_method, sum).cash) : 0
}
