import { accountEntryOf } from '../../common/customers/balance'
import { formatRupeesCompact, readCents, sumOf, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { splitPaymentAmount } from '../../common/sale/classification'
import { isFullRole } from '../../common/staff/permissions'
import { firstText, plainText } from '../../common/text/cleanText'
import { getApiDateTimeMs } from '../../common/time/time'
import { findMemberById } from '../accounts/rights'
import type { Queries } from '../database/database'
import { countedMs, DAY_MS, isClosed, madeMs } from '../records/effects/closeFigures'
import type { Fields } from '../records/effects/effects'
import { isOfOrder } from '../records/effects/intoDrawers'
import { findRecord, type RecordRow, toRecord } from '../records/read'
import { readBranchSwitches } from '../settings/routes'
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

const COLUMNS = [
  'kind, business_id, branch_id, id, local_id, created_at, created_no',
  ...[
    ...['payment_method', 'total_amount', 'amount', 'sale_number', 'customer_name', 'made_at'],
    ...['names_no_register', 'is_recovered', 'created_by', 'sent_by', 'type', 'status'],
  ].map(name => `data->'${name}' as ${name}`),
].join(', ')

/** Of what the business got between two change numbers. */
type Span = [businessId: number, afterNo: number, untilNo: number]

const findStray = (queries: Queries, span: Span) =>
  queries.query<Stray>(
    `select ${COLUMNS} from records taken
      where business_id = $1 and kind in ('sales', 'customer_payments', 'transactions') and deleted_at is null
        and change_no > $2 and created_no > $2 and created_no <= $3
        and ((${IN_NO_DRAWER}) or (${IN_NO_ACCOUNT}))
      order by id`,
    span,
  )

/** Closed drawers that have changed since. Older ones may share the number of a newer one, which has the cash. */
async function findCounted(queries: Queries, [businessId, afterNo]: Span): Promise<ShopRecord[]> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers drawer
      where business_id = $1 and change_no > $2
        and not exists (
          select from cash_registers newer
           where business_id = $1 and branch_id = drawer.branch_id
             and lower(data->>'register_number') = lower(drawer.data->>'register_number')
             and data->>'opened_at' > drawer.data->>'opened_at')
      order by id`,
    [businessId, afterNo],
  )
  return rows.map(row => toRecord<'cash_registers'>(row)).filter(isClosed)
}

/**
 * What came into a drawer after its count, and what was sold before it but told later, and was not there. Each is found
 * once: when both it and the close have come.
 */
async function findUncounted(queries: Queries, drawer: ShopRecord, [businessId, afterNo, untilNo]: Span) {
  const closedNo = Number(drawer.closed_no ?? 0)
  const sinceCents = Math.max(0, readCents(drawer.cash_after_close))
  const missingCents = Math.max(0, -readCents(drawer.difference))
  if (closedNo > untilNo || sinceCents + missingCents === 0) return { taken: [], mostCents: 0 }
  const firstAt = new Date(getApiDateTimeMs(drawer.opened_at) - DAY_MS)
  const fromNo = sinceCents > 0 && closedNo > afterNo ? 0 : Math.max(afterNo, closedNo)
  const rows = await queries.query<Stray>(
    `select ${COLUMNS} from records
      where business_id = $1 and branch_id = $2 and kind in ('sales', 'customer_payments') and deleted_at is null
        and lower(data->>'cash_register_id') = $3 and created_at >= $4
        and change_no > $5 and created_no > $5 and created_no <= $6
      order by id`,
    [businessId, drawer.branch_id, plainText(drawer.register_number), firstAt, fromNo, untilNo],
  )
  const isSince = (one: Stray) => madeMs(one) > countedMs(drawer)
  const since = sinceCents > 0 ? rows.filter(isSince) : []
  const late = rows.filter(one => !isSince(one) && Number(one.created_no) > closedNo)
  const lateCents = sumOf(late, centsOf)
  const lackingCents = Math.min(missingCents, lateCents)
  // A count that lacks a little of them has held them.
  if (lackingCents * 2 < lateCents) return { taken: since, mostCents: sinceCents }
  return { taken: [...since, ...late], mostCents: sinceCents + lackingCents }
}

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

/** Money that no count will ever miss: a notice for each person who has sent some, by branch and drawer. */
export async function strayCashNotices(queries: Queries, ...span: Span): Promise<Notice[]> {
  const [businessId] = span
  const notices = await noticesOf(queries, businessId, await findStray(queries, span))
  for (const drawer of await findCounted(queries, span)) {
    const { taken, mostCents } = await findUncounted(queries, drawer, span)
    if (taken.length === 0) continue
    // There nobody counts.
    const { skip_cash_registry } = await readBranchSwitches(queries, businessId, Number(drawer.branch_id))
    if (skip_cash_registry) continue
    const number = String(drawer.register_number)
    notices.push(...(await noticesOf(queries, businessId, taken, { number, mostCents })))
  }
  return notices
}

async function noticesOf(
  queries: Queries,
  businessId: number,
  found: Stray[],
  drawer?: { number: string; mostCents: number },
): Promise<Notice[]> {
  const groups = new Map<string, Stray[]>()
  for (const one of found) {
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
    const cents = Math.min(sumOf(taken, centsOf), drawer?.mostCents ?? Number.POSITIVE_INFINITY)
    const sender = firstText(person?.full_name, person?.username, 'somebody')
    const parts = [formatRupeesCompact(toRupees(cents)), drawer?.number, `sent by ${sender}`]
    const title = drawer ? 'Money in no count' : 'Money in no drawer'
    notices.push({
      title: [title, branch?.branch_name].filter(Boolean).join(' · '),
      body: [...parts, taken.map(nameOf).join(', ')].filter(Boolean).join(' · '),
      url: '?page=reports',
    })
  }
  return notices
}
