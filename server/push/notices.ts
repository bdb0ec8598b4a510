import { isDeepStrictEqual } from 'node:util'
import { creditCentsOf } from '../../common/customers/credit'
import { isCustomerIncome } from '../../common/ledger/customerIncome'
import { formatQuantity, formatRupeesCompact, readCents, toRupees } from '../../common/money'
import type { NotificationCategory } from '../../common/notifications/preferences'
import type { Kind, ShopRecord } from '../../common/records/kinds'
import { extractRegisterNumber } from '../../common/register/registers'
import { isRefundReceipt, splitPaymentAmount } from '../../common/sale/classification'
import { firstText } from '../../common/text/cleanText'
import { counted } from '../../common/text/counted'
import { readNumber } from '../../common/text/numbers'
import { readStoredList } from '../../common/text/storedJson'
import { toEpochMs } from '../../common/time/time'
import { isClosed, isUncounted } from '../records/effects/closeFigures'
import type { Fields } from '../records/effects/effects'
import { centsOfReplacedEdit, isEditedTwice } from '../records/effects/replacedEdit'
import type { Notice } from './deliver'

/** A record that a device has made, or changed from what it was `before`. */
export interface Happening {
  kind: Kind
  record: ShopRecord
  before?: ShopRecord
  /** What the device sent: a bill's lines are not in its record. */
  sent: Fields
  /** When staff did it. */
  at: string
}

/** What the record itself does not say. */
export interface Surroundings {
  timeZone: string
  /** The name of the supplier, employee or customer that it links to, or the number of its bill or refund. */
  linkedName: string
  /** Whose session sent it. */
  sender: string
  /** Whether it names somebody else who has an account. */
  isInOtherName: boolean
}

type Part = string | false | null | undefined
type Told = [category: NotificationCategory, title: string, page: string, parts: Part[]]

const text = (value: unknown) => firstText(value)
const money = (amount: unknown) => readNumber(amount) !== null && formatRupeesCompact(amount)
const named = (name: string, value: Part) => value && `${name} ${value}`
const items = (list: unknown) => Array.isArray(list) && counted(list.length, 'item')
export const cashierOf = (record: Fields) => firstText(record.cashier_name, record.employee_name)
/** A made-up name leaves room for the true one. */
const LONGEST_NAME = 40
/** The name is only what a device says. */
const byWhom = (name: string, { sender, isInOtherName }: Surroundings) =>
  named('by', name && isInOtherName ? `${name.slice(0, LONGEST_NAME)} at the till of ${sender}` : name)
const clock = (time: unknown, timeZone: string) =>
  toEpochMs(time) > 0 &&
  new Date(toEpochMs(time)).toLocaleTimeString('en-US', { timeZone, timeStyle: 'short' })
const methodsOf = (method: unknown) =>
  Object.keys(splitPaymentAmount(method, 1)).join(' + ').replaceAll('_', ' ')
/** Two that come together have one time, and numbers of their own. */
const lastEditOf = ({ original_bill_data }: Fields) =>
  readStoredList<Fields>(Object(original_bill_data).edits).at(-1)?.no

/** Staff who buy on credit owe it themselves, whomever else the bill names. */
const buyerOf = ({ employee_id, employee_name, customer_name, customer_phone }: Fields) =>
  employee_id
    ? firstText(employee_name, 'an employee')
    : firstText(customer_name, employee_name, customer_phone)

/** How a bill was paid, and who owes what was not. */
function howPaid(sale: ShopRecord) {
  const parts = Object.entries(splitPaymentAmount(sale.payment_method, sale.total_amount))
  const methods = parts.map(([method, sum]) => (parts[1] ? `${method} ${formatRupeesCompact(sum)}` : method))
  const debtors = [sale.employee_id, sale.customer_id, sale.customer_local_id]
  return {
    methods: methods.join(' + ').replaceAll('_', ' '),
    ...(creditCentsOf(sale) > 0 && {
      debtor: buyerOf(sale),
      ids: debtors.map(id => String(id || '')),
    }),
  }
}

const wordsOf = ({ methods, debtor }: ReturnType<typeof howPaid>) =>
  ['by', methods, debtor && `of ${debtor}`].filter(Boolean).join(' ')

/** The bill does not say it any more. */
const wordsOfReplaced = (cents: number) =>
  cents !== 0 &&
  `${formatRupeesCompact(toRupees(Math.abs(cents)))} cash ${cents < 0 ? 'given back' : 'taken'} at another till`

function ofSale({ record: sale, before, sent }: Happening, surroundings: Surroundings): Told[] {
  const bill = named('Bill', text(sale.sale_number))
  const by = byWhom(text(sale.cashier_name), surroundings)
  if (before) {
    const isEdited = lastEditOf(sale) !== lastEditOf(before)
    // Not always who sold it.
    const editor = named('by', text(Object(sale.original_bill_data).edited_by_name)) || by
    const [now, was] = [sale, before].map(one => money(one.total_amount) || '')
    const isPaidAlike = isDeepStrictEqual(howPaid(sale), howPaid(before))
    const former = isPaidAlike ? now !== was && was : `${was} ${wordsOf(howPaid(before))}`
    // The reports of its day have been read.
    const isReduced = readCents(sale.discount_amount) > readCents(before.discount_amount)
    const discount = isReduced && named('discount', money(sale.discount_amount))
    const other = isEditedTwice(before, sent) && wordsOfReplaced(centsOfReplacedEdit(before, sale))
    const parts = [bill, named('now', now), discount, named('was', former), other, items(sent.items), editor]
    return isEdited ? [['edited_bills', 'Bill edited', 'reports', parts]] : []
  }
  // The refund itself is told of, if there is one.
  if (isRefundReceipt(sale) && !surroundings.linkedName) {
    const of = named('of bill', text(sale.refund_original_sale_number))
    return [['refunds', 'Refund', 'reports', [bill, money(sale.total_amount), of, by]]]
  }
  if (isRefundReceipt(sale)) return []
  const methods = methodsOf(sale.payment_method)
  const buyer = buyerOf(sale)
  const told: Told[] = [
    ['sales', 'New sale', 'reports', [bill, money(sale.total_amount), items(sent.items), methods, buyer, by]],
  ]
  const creditCents = creditCentsOf({ ...sale, payments: sent.payments })
  if (creditCents > 0)
    told.push(['credit_sales', 'Credit sale', 'customers', [buyer, money(toRupees(creditCents)), bill, by]])
  return told
}

function ofRegister({ record, before }: Happening, surroundings: Surroundings): Told[] {
  const register = text(record.register_number)
  const by = byWhom(cashierOf(record), surroundings)
  const told: Told[] = []
  if (!before) {
    const parts = [register, named('opening cash', money(record.opening_balance)), by]
    told.push(['cash_register_opened', 'Cash register opened', 'cashRegistry', parts])
  }
  if (record.status === 'closed' && before?.status !== 'closed') {
    // Where nobody has counted, its cash is what the records say.
    const count = isUncounted(record)
      ? ['cash not counted']
      : [named('cash', money(record.closing_cash)), named('difference', money(record.difference))]
    const parts = [register, named('sales', money(record.total_sales_amount)), ...count, by]
    told.push(['cash_register_closed', 'Cash register closed', 'cashRegistry', parts])
  }
  return told
}

function ofChangedSum(
  [category, title, page, name]: [NotificationCategory, string, string, string],
  before: ShopRecord,
  changed: ShopRecord,
  sender: string,
): Told[] {
  if (changed.deleted_at) {
    const parts = [name, money(before.amount), methodsOf(before.payment_method), named('by', sender)]
    return [[category, `${title} deleted`, page, parts]]
  }
  const sourceOf = (one: ShopRecord) => [methodsOf(one.payment_method), extractRegisterNumber(one)]
  const isPaidAlike = isDeepStrictEqual(sourceOf(before), sourceOf(changed))
  if (readNumber(changed.amount) === readNumber(before.amount) && isPaidAlike) return []
  const sums = [changed, before].map(one =>
    [money(one.amount), ...(isPaidAlike ? [] : sourceOf(one))].filter(Boolean).join(' '),
  )
  const by = named('by', text(Object(changed.first_sum).changed_by_name))
  const parts = [name, `now ${sums[0]}`, `was ${sums[1]}`, by]
  return [[category, `${title} changed`, page, parts]]
}

function ofTimecard({ record, before }: Happening, name: string, timeZone: string): Told[] {
  if (record.status === before?.status) return []
  if (record.status === 'clocked_in')
    return [
      ['employee_clock', 'Clocked in', 'employees', [name, named('in at', clock(record.clock_in, timeZone))]],
    ]
  const hours = readNumber(record.working_hours) !== null && `${formatQuantity(record.working_hours)} h`
  const parts = [
    name,
    named('out at', clock(record.clock_out, timeZone)),
    hours,
    money(record.total_earnings),
  ]
  return [['employee_clock', 'Clocked out', 'employees', parts]]
}

/** With tax, more goes back in money than its goods had cost. */
const worthOfToken = ({ amount, exchange_value, paid_amount }: Fields) =>
  toRupees(Math.max(...[amount, exchange_value, paid_amount].map(readCents)))

// biome-ignore format: one to a line, as a table
const OF_NEW: Partial<Record<Kind, (one: Fields, name: string, sender: string) => Told>> = {
  exchange_tokens: one => ['exchange_tokens', 'Exchange token', 'reports', [named('Token', text(one.token_number)), money(worthOfToken(one)), items(one.products), named('from bill', text(one.original_bill_number))]],
  refunds: (one, bill, sender) => ['refunds', 'Refund', 'reports', [text(one.refund_number), money(one.amount), named('of bill', bill), text(one.reason), methodsOf(one.payment_method), named('at the till of', sender)]],
  held_bills: one => ['held_bills', 'Bill held', 'pos', [money(one.total), items(one.cart), text(one.notes)]],
  suppliers: one => ['new_suppliers', 'New supplier', 'suppliers', [one.supplier_name, one.supplier_code, one.phone, one.email].map(text)],
  supplier_bills: (one, name) => ['supplier_bills', 'Supplier bill', 'bills', [text(one.bill_number), money(one.bill_amount), name, text(one.bill_date)]],
  expenses: (one, name) => ['expenses', 'Expense', 'expenses', [text(one.category), money(one.amount), firstText(one.vendor_name, name), firstText(one.notes, one.description)]],
  employees: one => ['new_employees', 'New employee', 'employees', [firstText(one.full_name, one.name), ...[one.employee_code, one.position, one.phone].map(text)]],
  employee_loans: (one, name) => ['employee_loans', 'Employee loan', 'employees', [name, money(one.total_amount), named('principal', money(one.principal_amount)), Number(one.installment_count) > 0 && counted(Number(one.installment_count), 'installment'), named('due', text(one.due_date))]],
  employee_dayoffs: (one, name) => ['employee_dayoffs', 'Employee day-off', 'employees', [name, text(one.dayoff_type), [...new Set([one.start_date, one.end_date].map(text))].filter(Boolean).join(' to '), text(one.status)]],
  salary_payments: (one, name) => ['salary_paid', 'Salary paid', 'employees', [name, money(one.advance_payment), text(one.paid_on), text(one.notes)]],
  customers: one => ['new_customers', 'New customer', 'customers', [one.customer_name, one.customer_code, one.phone, one.email].map(text)],
  customer_payments: (one, name) => ['credit_payments', 'Payment received', 'customers', [firstText(one.customer_name, name), money(one.amount), methodsOf(one.payment_method)]],
}

const SUMS: readonly Kind[] = ['expenses', 'customer_payments', 'supplier_bills']
const CHANGES_TOO: readonly Kind[] = ['sales', 'cash_registers', 'timecards', ...SUMS]

/** A customer pays at the till, or into an account of the ledger. */
const kindOf = ({ kind, record }: { kind: Kind; record: object }) =>
  kind === 'transactions' && isCustomerIncome(record) ? 'customer_payments' : kind

/** Whether it may be worth a message, before anything is looked up for it. */
export const mayBeNews = (happening: Happening) =>
  (happening.record.deleted_at ? SUMS : CHANGES_TOO).includes(kindOf(happening)) ||
  (!happening.before && kindOf(happening) in OF_NEW)

const MONEY_OUT: readonly Kind[] = ['refunds', 'exchange_tokens', 'expenses', 'customer_payments']

/** Whatever may take money or a debt away is told however late it comes: its time is only what its device says. */
export const isToldLate = (happening: Happening) =>
  MONEY_OUT.includes(kindOf(happening)) ||
  (happening.kind === 'cash_registers' && isClosed(happening.record)) ||
  (happening.kind === 'sales' &&
    (!!happening.before || isRefundReceipt(happening.record) || creditCentsOf(happening.record) > 0))

function tell(happening: Happening, surroundings: Surroundings): Told[] {
  const { timeZone, linkedName, sender } = surroundings
  const { record, before, at } = happening
  const kind = kindOf(happening)
  const name = firstText(record.employee_name, linkedName)
  if (kind === 'sales') return ofSale(happening, surroundings)
  if (kind === 'cash_registers') return ofRegister(happening, surroundings)
  if (kind === 'timecards') return ofTimecard(happening, name, timeZone)
  if (kind === 'expenses' && before)
    return ofChangedSum(['expenses', 'Expense', 'expenses', text(record.category)], before, record, sender)
  if (kind === 'supplier_bills' && before) {
    const [was, now] = [before, record].map(one => ({ ...one, amount: one.bill_amount }))
    const number = text(record.bill_number)
    return was && now
      ? ofChangedSum(['supplier_bills', 'Supplier bill', 'bills', number], was, now, sender)
      : []
  }
  if (kind === 'customer_payments' && before) {
    const buyer = firstText(record.customer_name, name)
    return ofChangedSum(['credit_payments', 'Payment', 'customers', buyer], before, record, sender)
  }
  const paid_on = new Date(at).toLocaleDateString('en-CA', { timeZone })
  const told = OF_NEW[kind]?.({ ...record, paid_on }, name, sender)
  return told ? [told] : []
}

/** A made-up number would push the sum out of sight. */
const LONGEST_PART = 100

export function toNotice(
  [category, title, page, parts]: Told,
  place: string,
  timestamp = Date.now(),
): Notice {
  return {
    title: [title, place].filter(Boolean).join(' · '),
    body: parts.flatMap(part => (part ? part.slice(0, LONGEST_PART) : [])).join(' · '),
    notification_type: category,
    url: `?page=${page}`,
    timestamp,
  }
}

export const noticesOf = (happening: Happening, surroundings: Surroundings, branchName: string): Notice[] =>
  tell(happening, surroundings).map(told => toNotice(told, branchName, toEpochMs(happening.at)))
