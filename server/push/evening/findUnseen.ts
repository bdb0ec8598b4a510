import { creditCentsOf } from '../../../common/customers/credit'
import { phoneKey } from '../../../common/customers/mobile'
import { readCents } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { getBillPaymentParts, normalizePaymentMethodKey } from '../../../common/sale/paymentParts'
import { getEmployeeDisplayName } from '../../../common/staff/employees'
import { firstText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { formatNumericDate } from '../../../common/time/dateDisplay'
import { getApiDateTimeMs } from '../../../common/time/time'
import { compactVoucherCode } from '../../../common/vouchers/codes'
import type { Queries } from '../../database/database'
import { MOST_EDITS } from '../../records/effects/billEdits'
import { DAY_MS } from '../../records/effects/closeFigures'
import { findDebtor, unowedCents } from '../../records/effects/debtors'
import type { Fields } from '../../records/effects/effects'
import { isOfOrder } from '../../records/effects/intoDrawers'
import { ROUNDED_CENTS } from '../../records/effects/returns'
import { missingCents } from '../../records/effects/unpaid'
import { numberIn, type RecordRow, toRecord } from '../../records/read'
import { findVouchersByCode, readZone } from '../../vouchers/store'
import { isSameName } from './findOpened'
import { unsoldCents, vouchersByCode } from './findUnsold'
import {
  changerOf,
  isCounting,
  nameOf,
  OF_OFFICE,
  type Span,
  type Stray,
  type Strays,
  wasChanged,
} from './strays'

/** Its drawer was counted when it came, or it names none: only Reports of a day that is long read have it. */
const IS_LATE = `kind = 'sales' and created_at < changed_at - interval '8 hours'
  and exists (select from cash_registers where business_id = $1 and branch_id = records.branch_id)
  and not exists (
    select from cash_registers drawer
     where business_id = $1 and branch_id = records.branch_id
       and lower(drawer.data->>'register_number') = lower(records.data->>'cash_register_id')
       and (data->>'status' is distinct from 'closed' or (data->>'closed_no')::bigint > records.created_no))`

/** When the evening before this one has looked: whoever reads Reports has read those of its day. */
async function findToldAt(queries: Queries, [businessId, afterNo]: Span): Promise<string | null> {
  const [last] = await queries.query<{ changed_at: Date }>(
    'select changed_at from records where business_id = $1 and change_no <= $2 order by change_no desc limit 1',
    [businessId, afterNo],
  )
  return last ? new Date(last.changed_at.getTime() - HOUR_MS).toISOString() : null
}
const HOUR_MS = 3_600_000

/** Goods that were given away: only the discounts in Reports would say so. */
const IS_GIVEN_AWAY = `kind = 'sales' and ${numberIn(`data->>'discount_amount'`)} > abs(${numberIn(`data->>'total_amount'`)})`

/** What a bill says has paid for it, and is not here. */
const AWAITED = `(select array_agg(refers_to) from waiting_references waiting
  where business_id = $1 and waiting.id = records.id and kind = 'sales'
    and (refers_to = 'pos_v3_payment_methods' or refers_to = 'gift_vouchers' and local_id = ''))`

/** Reports add these to cash and credit sales, but no drawer expects their money, and nobody owes it. */
const isDisguised = (method: string) =>
  !['cash', 'credit_sale'].includes(method) &&
  getBillPaymentParts({ payment_method: method, total_amount: 1 }).some(({ key }) =>
    /^(cash|credit)$/.test(key),
  )

/** How money comes in for what was sold before, by the keys of its ways. */
const PAYS_DEBTS = ['cash', 'card', 'mobile', 'bank', 'cheque', 'other']

/** The way to pay that nobody can have paid by, or not as much. */
async function findFalseMethod(
  queries: Queries,
  bill: ShopRecord & { kind: string },
  awaited: readonly string[],
): Promise<{ method: string; cents: number } | undefined> {
  const { kind, business_id, payment_method, total_amount, gift_vouchers } = bill
  const cents = readCents(kind === 'sales' ? total_amount : bill.amount)
  if (kind === 'customer_payments')
    return PAYS_DEBTS.includes(normalizePaymentMethodKey(payment_method))
      ? undefined
      : { method: firstText(payment_method, 'no method'), cents }
  const methods = Object.keys(splitPaymentAmount(payment_method, total_amount))
  const disguised = methods.find(isDisguised)
  if (disguised || awaited.includes('pos_v3_payment_methods'))
    return { method: disguised ?? methods.join(' and '), cents }
  if (awaited.length === 0) return undefined
  const codes = readStoredList<Fields>(gift_vouchers).map(({ code }) => compactVoucherCode(code))
  const known = codes.length > 0 ? await findVouchersByCode(queries, business_id, codes) : []
  // Those that were never sold are told by themselves.
  const missing = (await missingCents(queries, bill)) - unsoldCents(bill, vouchersByCode(known))
  return missing > ROUNDED_CENTS ? { method: 'gift voucher', cents: missing } : undefined
}

/** Whoever got the number or the local id on a bill only later owes it, too. A till may know him by a former name. */
function isNamed(debtor: ShopRecord & { kind: string }, bill: ShopRecord): boolean {
  const isStaff = debtor.kind === 'employees'
  const told = isStaff ? bill.employee_name : bill.customer_name
  const name = isStaff ? getEmployeeDisplayName(debtor) : firstText(debtor.customer_name, debtor.name)
  const former = readStoredList<Fields>(isStaff ? debtor.renames : debtor.opening_changes)
  const names = [name, ...former.map(one => one.customer_name)]
  return !told || phoneKey(told) !== '' || names.some(one => isSameName(one, told))
}

interface Row extends RecordRow {
  kind: string
  changed_at: Date
  created_no: number
  awaited: string[] | null
  is_late: boolean
}

/** What is dated long before it came, so that no list of these days shows it, and what nobody owes or has really paid. */
export async function findUnseen(queries: Queries, span: Span): Promise<Strays> {
  const toldAt = await findToldAt(queries, span)
  const rows = await queries.query<Row>(
    `select *, ${AWAITED} as awaited, (${IS_LATE}) as is_late from records
      where business_id = $1 and kind in ('sales', 'customer_payments', 'cash_registers', 'expenses')
        and deleted_at is null
        and change_no > $2 and (created_no > $2 and created_no <= $3
             or kind in ('sales', 'customer_payments') and ${wasChanged('$2', '$3')})
        and (kind in ('cash_registers', 'expenses') or created_at < changed_at - interval '7 days' or ${IS_LATE}
             or created_at < $4 and created_no > $2 and ${IS_GIVEN_AWAY}
             or kind = 'sales' and (lower(data->>'payment_method') not in ('', 'cash', 'card')
                                    or jsonb_array_length(data->'original_bill_data'->'edits') >= ${MOST_EDITS})
             or kind = 'customer_payments' and data->>'payment_method' is distinct from 'Cash')
        and (${OF_OFFICE}) is not true
      order by id`,
    [...span, toldAt],
  )
  const zone = await readZone(queries, span[0])
  const taken: Stray[] = []
  for (const row of rows) {
    const { kind, changed_at, created_no, awaited, is_late } = row
    const record: ShopRecord & { kind: string } = { ...toRecord(row), kind }
    record.sent_by = changerOf(record) ?? record.sent_by
    const { opened_at, expense_date } = record
    const datedAt = { cash_registers: opened_at, expenses: expense_date }[kind] || record.created_at
    const sum = kind === 'sales' ? record.total_amount : record.amount
    const isNew = created_no > span[1]
    const isOld = changed_at.getTime() - getApiDateTimeMs(datedAt) > 7 * DAY_MS
    const isLate = is_late && !(await isOfOrder(queries, record)) && (await isCounting(queries, record))
    if (isNew && (isOld || isLate))
      taken.push({
        ...record,
        // Goods that were given away are none the cheaper.
        cents: Math.max(0, readCents(sum) + (kind === 'sales' ? readCents(record.discount_amount) : 0)),
        trouble: `dated ${formatNumericDate(datedAt, zone)}`,
      })
    else if (kind === 'sales' || kind === 'customer_payments') {
      const cents = kind === 'sales' ? await unowedCents(queries, record) : 0
      const isOwed = kind === 'sales' && creditCentsOf(record) > 0
      const debtor = isOwed ? await findDebtor(queries, record) : undefined
      const unpaid = await findFalseMethod(queries, record, awaited ?? [])
      const { edits } = Object(record.original_bill_data)
      const troubles: [cents: number, trouble: string][] = []
      if (readStoredList(edits).length >= MOST_EDITS)
        troubles.push([readCents(sum), `edited ${MOST_EDITS} times`])
      if (cents > ROUNDED_CENTS) troubles.push([cents, 'on credit that nobody owes'])
      const discountCents = kind === 'sales' ? readCents(record.discount_amount) : 0
      if (isNew && record.created_at < (toldAt ?? '') && discountCents > Math.abs(readCents(sum)))
        troubles.push([
          discountCents,
          `dated ${formatNumericDate(datedAt, zone)} and given away by a discount`,
        ])
      if (debtor?.deleted_at) troubles.push([creditCentsOf(record), 'on credit of somebody deleted'])
      else if (debtor && !isNamed(debtor, record)) {
        const name = nameOf({ ...debtor, cents })
        troubles.push([creditCentsOf(record), `on credit of ${name}, whom it does not name`])
      }
      if (unpaid) troubles.push([unpaid.cents, `paid by "${unpaid.method}", which no drawer expects`])
      // A small one hides no large one.
      const [largest] = troubles.sort(([one], [other]) => other - one)
      if (largest) taken.push({ ...record, cents: largest[0], trouble: largest[1] })
    }
  }
  return { title: 'Please check', taken }
}
