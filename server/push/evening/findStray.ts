import { isCreditMethod } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { isPaidWithGoods } from '../../../common/sale/returnValue'
import { isFullRole } from '../../../common/staff/permissions'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { countedElsewhere, missingForEdits, ofEdits } from '../../records/effects/intoDrawers'
import { isVoucherMethod } from '../../records/effects/paidBy'
import {
  addedIn,
  cashCentsOf,
  changerOf,
  changesOf,
  isCounting,
  isWithin,
  type Row,
  type Span,
  type Stray,
  type Strays,
  WITH_CHANGES,
  wasChanged,
  wasEdited,
} from './strays'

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

/** Money in no drawer or account. */
export async function findStray(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<Row>(
    `select ${WITH_CHANGES} from records taken
      where business_id = $1 and kind in ('sales', 'customer_payments', 'transactions') and deleted_at is null
        and change_no > $2 and (created_no > $2 and created_no <= $3 or ${wasChanged('$2', '$3')})
        and ((${IN_NO_DRAWER}) or (${IN_NO_ACCOUNT}))
      order by id`,
    span,
  )
  const taken: Stray[] = []
  for (const row of rows) {
    // Cash that is sold as "card" would be missing in the drawer's takings by card.
    const measure = row.kind === 'sales' && (await isSoldByStaff(queries, row)) ? paidAtTill : cashCentsOf
    const [first] = changesOf(row, measure)
    const cents = measure(row)
    if (isWithin(span, row.created_no))
      taken.push({ ...row, original_bill_data: null, cents: Math.min(first?.before ?? cents, cents) })
    const { edited_by } = Object(row.original_bill_data)
    taken.push({
      ...{ ...row, sent_by: edited_by ?? changerOf(row), trouble: 'by an edit' },
      cents: Math.min(addedIn(span, row, cashCentsOf), await addedToNone(queries, row)),
    })
  }
  taken.push(...(await findPaidToNone(queries, span)))
  return { title: 'Money in no drawer', taken: taken.filter(one => one.cents > 0) }
}

/** Owners and admins may be paid elsewhere. */
async function isSoldByStaff(queries: Queries, row: Row): Promise<boolean> {
  const seller = await findMemberById(queries, Number(row.sent_by ?? row.created_by) || 0, row.business_id)
  return !isFullRole(seller?.role) && (await isCounting(queries, row))
}

/** What a till has been paid, by whatever method: the rest is owed, was paid ahead or comes with the goods. */
const paidAtTill = ({ payment_method, total_amount }: Row) =>
  readCents(total_amount) <= 0
    ? 0
    : sumOf(Object.entries(splitPaymentAmount(payment_method, total_amount)), ([method, amount]) =>
        isPaidToTill(method) ? readCents(amount) : 0,
      )

const isPaidToTill = (method: string) =>
  !(isCreditMethod(method) || isVoucherMethod(method) || isPaidWithGoods(method))

/** The bill of an online order is of no drawer, and whoever is paid for it edits it: that money lies where it was edited. */
async function findPaidToNone(queries: Queries, span: Span): Promise<Stray[]> {
  const rows = await queries.query<Row>(
    `select ${WITH_CHANGES} from sales
      where business_id = $1 and deleted_at is null and change_no > $2 and ${wasEdited('$2', '$3')}
        and coalesce(data->>'cash_register_id', '') = '' and data->>'names_no_register' is distinct from 'true'
        and exists (select from cash_registers where business_id = $1 and branch_id = sales.branch_id)
      order by id`,
    span,
  )
  const taken: Stray[] = []
  for (const row of rows) {
    const added = addedIn(span, row, paidAtTill)
    if (added === 0 || !(await isCounting(queries, row))) continue
    const missing = await missingForEdits(queries, row)
    const { edited_by } = Object(row.original_bill_data)
    const cents = Math.min(
      added,
      sumOf(missing, ([method, part]) => (isPaidToTill(method) ? part : 0)),
    )
    taken.push({ ...row, sent_by: edited_by, trouble: 'by an edit', cents })
  }
  return taken
}

/** A till puts what it takes for an edit into its own drawer. */
async function addedToNone(queries: Queries, row: Row): Promise<number> {
  const added = sumOf(changesOf(row, cashCentsOf), ({ before, after }) => Math.max(0, after - before))
  if (added === 0 || row.kind !== 'sales') return added
  if (!(await isCounting(queries, row))) return 0
  const taken = await countedElsewhere(queries, { ...row, id: 0 }, ofEdits(row), { isPaidIn: true })
  return Math.max(0, added - taken)
}
