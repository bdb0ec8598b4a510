import { accountEntryOf } from '../../common/customers/balance'
import { formatRupeesCompact, readCents, sumOf, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { splitPaymentAmount } from '../../common/sale/classification'
import { isFullRole } from '../../common/staff/permissions'
import { firstText } from '../../common/text/cleanText'
import { findMemberById } from '../accounts/rights'
import type { Queries } from '../database/database'
import type { Fields } from '../records/effects/effects'
import { isOfOrder } from '../records/effects/intoDrawers'
import { findRecord } from '../records/read'
import type { Notice } from './deliver'

type Stray = Pick<ShopRecord, 'id' | 'branch_id'> & Fields

/** A drawer finds its bills by its number, from the day before its opening on. A shop may have none at all. */
const IN_NO_DRAWER = `kind in ('sales', 'customer_payments')
  and (data->>'cash_register_id' <> '' or data->>'names_no_register' = 'true')
  and exists (select from cash_registers where business_id = $1 and branch_id = taken.branch_id)
  and not exists (
    select from cash_registers
     where business_id = $1 and branch_id = taken.branch_id
       and lower(data->>'register_number') = lower(taken.data->>'cash_register_id')
       and coalesce(data->>'opened_at', '')
           < to_char((taken.created_at + interval '1 day') at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS'))`

/** What a customer has paid into an account that never came, or that is another branch's. */
const IN_NO_ACCOUNT = `kind = 'transactions'
  and coalesce(data->>'customer_id', data->>'customer_local_id') <> ''
  and not exists (
    select from accounts
     where business_id = $1 and id::text = taken.data->>'to_account_id'
       and coalesce(branch_id, taken.branch_id) = taken.branch_id)`

const FIELDS = [
  ...['payment_method', 'total_amount', 'amount', 'sale_number', 'customer_name'],
  ...['names_no_register', 'is_recovered', 'created_by', 'sent_by', 'type', 'status'],
].map(name => `data->'${name}' as ${name}`)

/** Of what the business got between two change numbers. */
const findStray = (queries: Queries, businessId: number, afterNo: number, untilNo: number) =>
  queries.query<Stray>(
    `select kind, business_id, branch_id, id, local_id, ${FIELDS} from records taken
      where business_id = $1 and kind in ('sales', 'customer_payments', 'transactions') and deleted_at is null
        and change_no > $2 and created_no > $2 and created_no <= $3
        and ((${IN_NO_DRAWER}) or (${IN_NO_ACCOUNT}))
      order by id`,
    [businessId, afterNo, untilNo],
  )

function centsOf(stray: Stray): number {
  const { kind, payment_method, total_amount, amount } = stray
  if (kind === 'transactions') return -(accountEntryOf(kind, stray)?.dueCents ?? 0)
  const sum = kind === 'sales' ? total_amount : amount
  return readCents(sum) > 0 ? readCents(splitPaymentAmount(payment_method, sum).cash) : 0
}

/** Of an owner or admin: what he was paid elsewhere, or an old bill that he gives back to a server that has lost it. */
const isOfOffice = ({ kind, is_recovered, names_no_register }: Stray) =>
  names_no_register && (is_recovered || kind === 'customer_payments')

const nameOf = ({ kind, sale_number, customer_name }: Stray) =>
  kind === 'sales' ? `Bill ${sale_number}` : `Payment of ${customer_name || 'a customer'}`

/** Money that no count will ever miss: a notice for each person who has sent some, by branch. */
export async function strayCashNotices(
  queries: Queries,
  businessId: number,
  afterNo: number,
  untilNo: number,
): Promise<Notice[]> {
  const groups = new Map<string, Stray[]>()
  for (const one of await findStray(queries, businessId, afterNo, untilNo)) {
    if (centsOf(one) === 0 || (await isOfOrder(queries, one))) continue
    const key = `${one.branch_id} ${one.sent_by ?? one.created_by ?? 0}`
    groups.set(key, groups.get(key) ?? [])
    groups.get(key)?.push(one)
  }
  const notices: Notice[] = []
  for (const [key, all] of groups) {
    const [branchId = 0, personId = 0] = key.split(' ').map(Number)
    const member = await findMemberById(queries, personId, businessId)
    const taken = isFullRole(member?.role) ? all.filter(one => !isOfOffice(one)) : all
    if (taken.length === 0) continue
    const branch = await findRecord(queries, 'branches', businessId, branchId)
    const person = await findRecord(queries, 'users', businessId, personId)
    const sum = formatRupeesCompact(toRupees(sumOf(taken, centsOf)))
    const sender = firstText(person?.full_name, person?.username, 'somebody')
    notices.push({
      title: ['Money in no drawer', branch?.branch_name].filter(Boolean).join(' · '),
      body: [sum, `sent by ${sender}`, taken.map(nameOf).join(', ')].join(' · '),
      url: '?page=reports',
    })
  }
  return notices
}
