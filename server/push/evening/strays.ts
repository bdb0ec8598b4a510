import { accountEntryOf } from '../../../common/customers/balance'
import { readCents } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { splitPaymentAmount } from '../../../common/sale/classification'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { readBranchSwitches } from '../../settings/routes'

// What the searches of the evening share.

/** A bill or payment. */
export type Row = Pick<ShopRecord, 'id' | 'branch_id'> & Fields
/** With what of it concerns the owner. */
export type Stray = Row & { cents: number; trouble?: string }

/** Of one kind or drawer. */
export interface Strays {
  title: string
  drawer?: string
  /** By the person that is named. */
  done?: 'sent' | 'last edited' | 'left' | 'recalled' | 'deleted' | 'taken off' | 'changed after it'
  taken: Stray[]
  /** In all. */
  mostCents?: number
}

/** Of what the business got between two change numbers. */
export type Span = [businessId: number, afterNo: number, untilNo: number]

export const isWithin = ([, afterNo, untilNo]: Span, no: unknown) =>
  Number(no) > afterNo && Number(no) <= untilNo

/** Whether anybody counts the drawers of its branch. */
export async function isCounting(queries: Queries, { business_id, branch_id }: ShopRecord): Promise<boolean> {
  return !(await readBranchSwitches(queries, business_id, Number(branch_id))).skip_cash_registry
}

export const COLUMNS = [
  'kind, business_id, branch_id, id, local_id, created_at, created_no',
  ...[
    ...['payment_method', 'total_amount', 'amount', 'sale_number', 'customer_name', 'made_at'],
    ...['names_no_register', 'is_recovered', 'created_by', 'sent_by', 'type', 'status'],
  ].map(name => `data->'${name}' as ${name}`),
].join(', ')

export const withCash = (row: Row): Stray => ({ ...row, cents: cashCentsOf(row) })

function cashCentsOf(row: Row): number {
  const { kind, payment_method, total_amount, amount } = row
  if (kind === 'transactions') return -(accountEntryOf(kind, row)?.dueCents ?? 0)
  const sum = kind === 'sales' ? total_amount : amount
  return readCents(sum) > 0 ? readCents(splitPaymentAmount(payment_method, sum).cash) : 0
}

export const ARE_OWNERS = `<@ (select array_agg(data->>'user_id') from business_users
  where business_id = $1 and data->>'role' in ('owner', 'admin'))`
/** What owners and admins give back to a server that has lost it, were paid elsewhere, or enter late. */
export const OF_OFFICE = `(data->>'is_recovered' = 'true' or kind in ('customer_payments', 'expenses'))
  and array_remove(array[coalesce(data->>'sent_by', data->>'created_by', ''),
                         data->'original_bill_data'->>'edited_by'], null) ${ARE_OWNERS}`

/** What an edit has made of an older bill counts as well, whatever was changed of it since. */
export const wasEdited = (after: string, until: string) =>
  hasNumberIn(`data->'original_bill_data'->'edits'`, '$[*].no', after, until)

/** Whether a list says that something was done by a change between two numbers. */
export const hasNumberIn = (list: string, path: string, after: string, until: string) =>
  `jsonb_path_exists(${list}, '${path} ? (@ > $after && @ <= $until)',
    jsonb_build_object('after', ${after}::bigint, 'until', ${until}::bigint))`
