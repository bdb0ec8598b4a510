import { isDeepStrictEqual } from 'node:util'
import { creditCentsOf, isCreditMethod } from '../../common/customers/credit'
import { isCustomerIncome } from '../../common/ledger/customerIncome'
import { formatQuantity, formatRupeesCompact, readCents, toRupees } from '../../common/money'
import type { NotificationCategory } from '../../common/notifications/preferences'
import { payOfTimecards } from '../../common/payroll/salaryReport'
import type { CashEntry } from '../../common/records/fields/registers'
import type { Kind, ShopRecord } from '../../common/records/kinds'
import {
  endKeyOf,
  entryKeyOf,
  GIVEN_BACK,
  isCardEntry,
  isTakenElsewhere,
  openingOf,
  readCashEntries,
} from '../../common/register/registerCash'
import { isRefundReceipt, splitPaymentAmount } from '../../common/sale/classification'
import { firstText, plainText } from '../../common/text/cleanText'
import { counted } from '../../common/text/counted'
import { readNumber } from '../../common/text/numbers'
import { readStoredList } from '../../common/text/storedJson'
import { formatBusinessDateYmd, toEpochMs } from '../../common/time/time'
import type { Added } from '../records/effects/billEdits'
import { isClosed, isUncounted } from '../records/effects/closeFigures'
import type { Fields } from '../records/effects/effects'
import { isListed } from '../records/effects/listed'
import { centsOfReplacedEdit, isEditedTwice } from '../records/effects/replacedEdit'
import type { Notice } from './deliver'
import { isSameName } from './evening/findOpened'
import { changedMoney, MONEY_RECORDS, type Names, sumOfMoney, supplierOf, whoseMoney } from './moneyRecords'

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
  names: Names
  /** Of what it was before. */
  formerNames: Names
  /** The numbers of the exchange tokens whose worth a bill pays out. */
  tokens: string
  /** How a refund was given back, where that has lowered a debt. */
  givenBack: string
  /** Whose session sent it. */
  sender: string
  /** The same, with whoever has the drawer, where somebody sells with a PIN, say. */
  doer: string
  /** Whether the sender is the employee whom it names. */
  isOwn: boolean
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
/** The name is only what a device says, if it says any. */
const byWhom = (name: string, { sender, isInOtherName }: Surroundings) =>
  `by ${name && isInOtherName ? `${name.slice(0, LONGEST_NAME)} at the till of ${sender}` : name || sender}`
export const clock = (time: unknown, timeZone: string) =>
  toEpochMs(time) > 0 &&
  new Date(toEpochMs(time)).toLocaleTimeString('en-US', { timeZone, timeStyle: 'short' })
const methodsOf = (method: unknown) =>
  Object.keys(splitPaymentAmount(method, 1)).join(' + ').replaceAll('_', ' ')
/** Two that come together have one time, and numbers of their own. */
const lastEditOf = ({ original_bill_data }: Fields) =>
  readStoredList<Fields>(Object(original_bill_data).edits).at(-1)
const addedBy = (edit: Fields | undefined) =>
  readStoredList<Added>(edit?.added)
    .map(({ name, quantity }) => `${formatQuantity(quantity)} × ${name}`)
    .join(', ')

/** Whose account it stands on, whomever else the bill names. */
const buyerOf = ({ employee_id, employee_name, customer_name, customer_phone }: Fields, names: Names) =>
  firstText(
    names.bookedOn,
    ...(employee_id ? [employee_name, 'an employee'] : [customer_name, employee_name, customer_phone]),
  )

/** How a bill was paid, and who owes what was not. */
function howPaid(sale: ShopRecord, names: Names) {
  const parts = Object.entries(splitPaymentAmount(sale.payment_method, sale.total_amount))
  const methods = parts.map(([method, sum]) => (parts[1] ? `${method} ${formatRupeesCompact(sum)}` : method))
  const debtorId = firstText(names.bookedOnId, sale.customer_local_id)
  return {
    methods: methods.join(' + ').replaceAll('_', ' '),
    ...(creditCentsOf(sale) !== 0 && { debtor: debtorId ? buyerOf(sale, names) : 'nobody', debtorId }),
  }
}

const wordsOf = ({ methods, debtor }: ReturnType<typeof howPaid>) =>
  ['by', methods, debtor && `of ${debtor}`].filter(Boolean).join(' ')

/** The bill does not say it any more. */
const wordsOfReplaced = (cents: number) =>
  cents !== 0 &&
  `${formatRupeesCompact(toRupees(Math.abs(cents)))} cash ${cents < 0 ? 'given back' : 'taken'} at another till`

/** What a bill or a refund's receipt gives back, by each method. */
export const wordsOfGivenBack = (sale: ShopRecord, names: Names) =>
  Object.entries(splitPaymentAmount(sale.payment_method, sale.total_amount))
    .map(([method, sum]) => {
      const way = isCreditMethod(method)
        ? `off the debt of ${buyerOf(sale, names) || 'a customer'}`
        : method.replaceAll('_', ' ')
      return `${formatRupeesCompact(sum)} ${way}`
    })
    .join(' + ')

/** What a long name pushes out of sight, the sum of all ways has told before. */
const partsOfGivenBack = (sale: ShopRecord, names: Names): Part[] => {
  const isSplit = Object.keys(splitPaymentAmount(sale.payment_method, sale.total_amount)).length > 1
  return [isSplit && money(toRupees(-readCents(sale.total_amount))), wordsOfGivenBack(sale, names)]
}

function ofSale({ record: sale, before, sent }: Happening, surroundings: Surroundings): Told[] {
  const bill = named('Bill', text(sale.sale_number))
  const by = byWhom(text(sale.cashier_name), surroundings)
  if (before) {
    const edit = lastEditOf(sale)
    const isEdited = edit?.no !== lastEditOf(before)?.no
    // Not always who sold it.
    const editor = named('by', text(Object(sale.original_bill_data).edited_by_name)) || by
    const [now, was] = [sale, before].map(one => money(one.total_amount) || '')
    const [paid, wasPaid] = [howPaid(sale, surroundings.names), howPaid(before, surroundings.formerNames)]
    const isPaidAlike = isDeepStrictEqual(paid, wasPaid)
    const former = isPaidAlike ? now !== was && was : `${was} ${wordsOf(wasPaid)}`
    // The reports of its day have been read.
    const isReduced = readCents(sale.discount_amount) > readCents(before.discount_amount)
    const discount = isReduced && named('discount', money(sale.discount_amount))
    const other = isEditedTwice(before, sent) && wordsOfReplaced(centsOfReplacedEdit(before, sale))
    const sum = isPaidAlike ? now : `${now} ${wordsOf(paid)}`
    const goods = [items(sent.items), named('added', addedBy(edit))]
    const parts = [bill, named('now', sum), discount, named('was', former), other, ...goods, editor]
    return isEdited ? [['edited_bills', 'Bill edited', 'reports', parts]] : []
  }
  const forToken = named('for token', surroundings.tokens)
  // The refund itself is told of, if there is one.
  if (isRefundReceipt(sale) && !surroundings.linkedName) {
    const of = named('of bill', text(sale.refund_original_sale_number))
    const sums = partsOfGivenBack(sale, surroundings.names)
    return [['refunds', 'Refund', 'reports', [bill, ...sums, of, forToken, by]]]
  }
  if (isRefundReceipt(sale)) return []
  const methods = methodsOf(sale.payment_method)
  const buyer = buyerOf(sale, surroundings.names)
  const told: Told[] = [
    ['sales', 'New sale', 'reports', [bill, money(sale.total_amount), items(sent.items), methods, buyer, by]],
  ]
  // Nothing but a refund, whoever holds the token.
  if (readCents(sale.total_amount) < 0)
    told.push([
      'refunds',
      'Refund',
      'reports',
      [bill, ...partsOfGivenBack(sale, surroundings.names), forToken, by],
    ])
  const creditCents = creditCentsOf({ ...sale, payments: sent.payments })
  if (creditCents > 0)
    told.push(['credit_sales', 'Credit sale', 'customers', [buyer, money(toRupees(creditCents)), bill, by]])
  return told
}

/** What a list of a drawer has got by this change. */
function addedTo(list: 'cash_outs' | 'ended_parts' | 'other_takings', { record, before }: Happening) {
  const known = new Set(readCashEntries(before?.[list]).map(entryKeyOf))
  return readCashEntries(record[list]).filter(one => !known.has(entryKeyOf(one)))
}

const isInTime = ({ late_no }: CashEntry) => !late_no

/** Only what is below 0 leaves cash in its place. After a close, too, it goes out of the account of its method. */
const movedTakings = (happening: Happening) =>
  addedTo('other_takings', happening).filter(({ amount }) => readCents(amount) < 0)

/**
 * What somebody has just taken out of a drawer. What other drawers and the count say of it is told in the evening, and what
 * came after a close.
 */
function newCashOuts(happening: Happening): CashEntry[] {
  const { record } = happening
  const parts = readCashEntries(record.cash_ins)
  return [
    ...addedTo('cash_outs', happening).filter(one => isInTime(one) && !isTakenElsewhere(one)),
    ...addedTo('ended_parts', happening)
      .filter(isInTime)
      .flatMap(end => {
        const { local_id, reason } = end
        const part = parts.find(one => endKeyOf(one.local_id) === local_id)
        return reason === GIVEN_BACK ? { ...end, ...part, reason } : []
      }),
  ].filter(one => !isCardEntry(one))
}

function ofRegister(happening: Happening, surroundings: Surroundings): Told[] {
  const { record, before } = happening
  const register = text(record.register_number)
  // Whoever counts the drawer of a colleague is no guest at his own till.
  const by = surroundings.isInOtherName ? `by ${surroundings.doer}` : byWhom(cashierOf(record), surroundings)
  const told = newCashOuts(happening).map(({ amount, reason }): Told => {
    const parts = [money(amount), text(reason), register, `by ${surroundings.doer}`]
    return ['expenses', 'Cash out', 'cashRegistry', parts]
  })
  for (const { amount, method, reason } of movedTakings(happening)) {
    const parts = [
      money(toRupees(-readCents(amount))),
      text(method),
      text(reason),
      register,
      `by ${surroundings.doer}`,
    ]
    told.push(['expenses', 'Takings given back or moved', 'cashRegistry', parts])
  }
  if (!before) {
    const parts = [register, named('opening cash', money(openingOf(record))), by]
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

function ofChangedMoney(
  { kind, record }: Happening,
  before: ShopRecord,
  linkedName: string,
  { names, formerNames, sender }: Surroundings,
): Told[] {
  const money = MONEY_RECORDS[kindOf({ kind, record })]
  if (!money) return []
  const [category, title, page] = money.told
  const name = firstText(money.name && record[money.name], linkedName)
  if (record.deleted_at) {
    const parts = [name, sumOfMoney(money, before), money.facts[0]?.(before), `by ${sender}`]
    return [[category, `${title} deleted`, page, parts]]
  }
  const changed = changedMoney(kind, money, [record, names], [before, formerNames])
  const parts = changed && [name, named('now', changed.now), named('was', changed.was), `by ${sender}`]
  return parts ? [[category, `${title} changed`, page, parts]] : []
}

/** Money that has left an account, or moved to another one. */
const isPaidOut = ({ from_account_id, from_account_local_id }: Fields) =>
  Boolean(from_account_id || from_account_local_id)

function ofLedger(entry: ShopRecord, { names, timeZone, sender }: Surroundings): Told[] {
  const day = text(entry.date).slice(0, 10)
  const isOfToday = day === formatBusinessDateYmd(Date.now(), timeZone)
  const status = plainText(entry.status)
  // A cancelled one has paid nobody.
  const parts = [money(entry.amount), text(entry.type), status !== 'completed' && status]
  const whose = whoseMoney('transactions', entry, names)
  return [
    [
      'expenses',
      'Ledger entry',
      'accounts',
      [...parts, ...whose, !isOfToday && named('dated', day), `by ${sender}`],
    ],
  ]
}

function ofTimecard(
  { record, before }: Happening,
  name: string,
  { timeZone, sender, isOwn }: Surroundings,
): Told[] {
  const till = !isOwn && named('at the till of', sender)
  // By a whole stay that another till has sent.
  const [isEnded, wasEnded] = [record, before].map(card => Boolean(card?.clocked_in_again))
  if (record.status === before?.status && isEnded === wasEnded) return []
  if (record.status === 'clocked_in')
    return [
      [
        'employee_clock',
        'Clocked in',
        'employees',
        [name, named('in at', clock(record.clock_in, timeZone)), till],
      ],
    ]
  const worked = readNumber(record.working_hours)
  const hours = worked !== null && `${formatQuantity(worked + (readNumber(record.ot_hours) ?? 0))} h`
  const { grossPay, netPay } = payOfTimecards([record])
  const parts = [
    name,
    named('out at', clock(record.clock_out, timeZone)),
    hours,
    money(Math.max(grossPay, netPay) || record.total_earnings),
    isEnded && !wasEnded ? `by ${sender}` : till,
  ]
  return [['employee_clock', 'Clocked out', 'employees', parts]]
}

/** With tax, more goes back in money than its goods had cost. */
const worthOfToken = ({ amount, exchange_value, paid_amount }: Fields) =>
  toRupees(Math.max(...[amount, exchange_value, paid_amount].map(readCents)))

const PAYEES: Readonly<Record<string, string>> = { salary: 'employee_id', 'supplier payment': 'supplier_id' }

/** Only what is linked comes off his pay, or off what a supplier gets. */
const linked = (name: string, isLinked: unknown) => (isLinked ? name : `${name} (not in your lists)`.trim())

/** Of another category nothing comes off, though it may be called nearly as one of these. */
function payeeOf({ category, vendor_name }: Fields, name: string, names: Names): string {
  const field = PAYEES[plainText(category)]
  const payee = firstText(name, vendor_name)
  if (field) return linked(payee, names[field])
  const isLikePaid = payee || Object.keys(PAYEES).some(paid => isSameName(category, paid))
  return isLikePaid ? `${payee} (on nobody's account)`.trim() : ''
}

// biome-ignore format: one to a line, as a table
const OF_NEW: Partial<Record<Kind, (one: Fields, name: string, surroundings: Surroundings) => Told | undefined>> = {
  exchange_tokens: (one, _, { linkedName }) => ['exchange_tokens', 'Exchange token', 'reports', [named('Token', text(one.token_number)), money(worthOfToken(one)), items(one.products), named('from bill', firstText(linkedName, one.original_bill_number))]],
  refunds: (one, bill, { givenBack, doer }) => ['refunds', 'Refund', 'reports', [text(one.refund_number), money(one.amount), named('of bill', bill), text(one.reason), givenBack || methodsOf(one.payment_method), named('at the till of', doer)]],
  held_bills: (one, _, { doer }) => ['held_bills', 'Bill held', 'pos', [money(one.total), items(one.cart), text(one.notes), `by ${doer}`]],
  bank_account_profiles: (one, _, { sender }) => (supplierOf(one) ? ['new_suppliers', 'New bank account', 'suppliers', [MONEY_RECORDS.bank_account_profiles?.facts[0]?.(one), supplierOf(one), `by ${sender}`]] : undefined),
  pos_v3_payment_methods: (one, _, { names, sender }) => ['expenses', 'New payment method', 'accounts', [...(MONEY_RECORDS.pos_v3_payment_methods?.facts ?? []).toReversed().map(wordsOf => wordsOf(one)), ...whoseMoney('pos_v3_payment_methods', one, names), `by ${sender}`]],
  suppliers: one => ['new_suppliers', 'New supplier', 'suppliers', [one.supplier_name, one.supplier_code, one.phone, one.email].map(text)],
  supplier_bills: (one, name) => ['supplier_bills', 'Supplier bill', 'bills', [text(one.bill_number), money(one.bill_amount), name, text(one.bill_date)]],
  expenses: (one, name, { names }) => ['expenses', 'Expense', 'expenses', [text(one.category), money(one.amount), payeeOf(one, name, names), firstText(one.notes, one.description)]],
  employees: one => ['new_employees', 'New employee', 'employees', [firstText(one.full_name, one.name), (one.basic_pay ?? one.salary) ? MONEY_RECORDS.employees?.facts[0]?.(one) : '', ...[one.employee_code, one.position, one.phone].map(text)]],
  accounts: (one, _, { doer }) => ['expenses', 'New account', 'accounts', [...[one.account_name, one.account_type].map(text), money(one.opening_balance), !isListed('accounts', one) && 'on no list', `by ${doer}`]],
  employee_earnings_items: (one, name) => ['new_employees', 'New piece rate', 'employees', [text(one.product_name), money(one.rate), name]],
  employee_loans: (one, name, { names }) => ['employee_loans', 'Employee loan', 'employees', [linked(name, names.employee_id), money(one.total_amount), named('principal', money(one.principal_amount)), Number(one.installment_count) > 0 && counted(Number(one.installment_count), 'installment'), named('due', text(one.due_date))]],
  employee_dayoffs: (one, name) => ['employee_dayoffs', 'Employee day-off', 'employees', [name, text(one.dayoff_type), [...new Set([one.start_date, one.end_date].map(text))].filter(Boolean).join(' to '), text(one.status)]],
  salary_payments: (one, name, { names }) => ['salary_paid', 'Salary paid', 'employees', [linked(name, names.employee_id), money(one.advance_payment), text(one.paid_on), text(one.notes)]],
  customers: one => ['new_customers', 'New customer', 'customers', [one.customer_name, one.customer_code, one.phone, one.email].map(text)],
  customer_payments: (one, name) => ['credit_payments', 'Payment received', 'customers', [name, money(one.amount), methodsOf(one.payment_method)]],
}

const WITH_CHANGES: readonly Kind[] = ['sales', 'cash_registers', 'timecards']

/** A customer pays at the till, or into an account of the ledger. What leaves another account is not his money. */
export const kindOf = ({ kind, record }: { kind: Kind; record: Fields }) =>
  kind === 'transactions' && isCustomerIncome(record) && !isPaidOut(record) ? 'customer_payments' : kind

/** Whether it may be worth a message, before anything is looked up for it. */
export function mayBeNews(happening: Happening): boolean {
  const kind = kindOf(happening)
  if (WITH_CHANGES.includes(kind)) return !happening.record.deleted_at
  if (!happening.before)
    return (
      !happening.record.deleted_at &&
      (kind in OF_NEW || (kind === 'transactions' && isPaidOut(happening.record)))
    )
  // What a deleted account or supplier still held is told in the evening, and what a deleted employee owed.
  const isHolder = ['accounts', 'suppliers', 'employees'].includes(kind)
  return kind in MONEY_RECORDS && !(isHolder && happening.record.deleted_at)
}

const COMES_BACK: readonly Kind[] = ['refunds', 'exchange_tokens']

/** Whatever may take money or a debt away is told however late it comes: its time is only what its device says. */
export const isToldLate = (happening: Happening) =>
  kindOf(happening) in MONEY_RECORDS ||
  COMES_BACK.includes(happening.kind) ||
  (happening.kind === 'cash_registers' &&
    (isClosed(happening.record) || [...newCashOuts(happening), ...movedTakings(happening)].length > 0)) ||
  (happening.kind === 'sales' &&
    (!!happening.before ||
      readCents(happening.record.total_amount) < 0 ||
      creditCentsOf(happening.record) > 0))

function tell(happening: Happening, surroundings: Surroundings): Told[] {
  const { timeZone, linkedName, doer } = surroundings
  const { record, before, at } = happening
  const kind = kindOf(happening)
  const { employee_name, customer_name, full_name } = record
  const name = firstText(linkedName, employee_name, customer_name, full_name, record.name)
  if (kind === 'sales') return ofSale(happening, surroundings)
  if (kind === 'cash_registers') return ofRegister(happening, surroundings)
  if (kind === 'timecards') return ofTimecard(happening, name, surroundings)
  // Bank accounts come back, and are as good as new.
  if (before && !before.deleted_at) return ofChangedMoney(happening, before, name, surroundings)
  if (kind === 'transactions') return ofLedger(record, surroundings)
  const paid_on = new Date(at).toLocaleDateString('en-CA', { timeZone })
  const told = OF_NEW[kind]?.({ ...record, paid_on }, name, surroundings)
  if (!told) return []
  const [category, title, page, parts] = told
  const isMoney = MONEY_RECORDS[kind]?.sum || kind === 'exchange_tokens'
  return [[category, title, page, isMoney ? [...parts, `by ${doer}`] : parts]]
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
