import { accountDetailsOf, isSuppliersAccount } from '../../common/banks/payees'
import { accountEntryOf } from '../../common/customers/balance'
import { sideOfPayment, sidesOfTransaction } from '../../common/ledger/accountBalance'
import { formatQuantity, formatRupeesCompact, readCents, sumOf, toRupees } from '../../common/money'
import type { NotificationCategory } from '../../common/notifications/preferences'
import { isCancelled } from '../../common/payroll/loans'
import { getEmployeePayRates, getEmployeePaySettings } from '../../common/payroll/payRates'
import { sumToCents } from '../../common/payroll/rounding'
import { KINDS, type Kind, localIdField } from '../../common/records/kinds'
import { mainDeductionsOf, parseExtraLedgerAccounts } from '../../common/register/methodAccounts'
import { extractRegisterNumber } from '../../common/register/registers'
import { normalizePaymentMethod } from '../../common/sale/classification'
import { cutText, firstText, plainText } from '../../common/text/cleanText'
import type { Fields } from '../records/effects/effects'
import { isListed } from '../records/effects/listed'

/** What a record refers to, by the fields that do. */
export type Names = Readonly<Record<string, string>>
type Named = [Fields, Names]

interface MoneyRecord {
  told: [category: NotificationCategory, title: string, page: string]
  /** By which owners know it; else it is known by whose it is. */
  name?: string
  sum?: string
  /** How it was paid, and what else decides whether it counts. */
  facts: ((one: Fields) => string)[]
  /** By the rules of the accounts. Two records may read the same, and one of them count. */
  countsIn?: (one: Fields) => string[]
}

/** Notices are cut, and what a long word hides is told to nobody. */
const inShort = (word: unknown) => cutText(plainText(word), 30)
/** Both stand there for a cheque, mostly with the same word. One with another letter would only look like "completed". */
const statusOf = ({ status, cheq_status }: Fields) =>
  [...new Set([status, cheq_status].map(inShort))]
    .filter(Boolean)
    .map(word => (/^[a-z_ ]+$/.test(word) ? word : 'without a known status'))
    .join(' ')
/** As drawers read them. An expense without a method came out of one, a payment went into none. */
const paidBy = (usual: string) => (one: Fields) => {
  const method = one.payment_method ? normalizePaymentMethod(one.payment_method) : usual
  return [inShort(method.replaceAll('_', ' ')), extractRegisterNumber(one)].filter(Boolean).join(' ')
}
/** Of these categories, expenses come off somebody's pay, or off what a supplier gets. */
const payOf = ({ category }: Fields) =>
  ['salary', 'supplier payment'].includes(plainText(category)) ? `as ${plainText(category)}` : ''
const toAccount = ({ cheque_account_number: number }: Fields) => (number ? `to account ${number}` : '')
const ofLedger = [paidBy(''), ({ type }: Fields) => inShort(type), statusOf, toAccount]

const named = (name: string, value: unknown) => (value ? `${name} ${value}` : '')

/** Whom a bank account pays. */
export function supplierOf(profile: Fields): string {
  const details = accountDetailsOf(profile)
  return isSuppliersAccount(details) ? `for ${firstText(details.supplier_name, 'a supplier')}` : ''
}

/** His hours are counted by it. */
function workDayOf(employee: Fields): string {
  const { regularHours, breakEnabled, breakHours, otEnabled, calculateOtAfter } =
    getEmployeePayRates(employee)
  const pause = breakEnabled && breakHours > 0 && `less ${formatQuantity(breakHours)} h break`
  const overtime = otEnabled && `and overtime after ${formatQuantity(calculateOtAfter)} h`
  return [`${formatQuantity(regularHours)} h a day`, pause, overtime].filter(Boolean).join(' ')
}

/** All that says how much money it is, how it was paid and whether it counts. Whose it is, its references say. */
export const MONEY_RECORDS: Partial<Record<Kind, MoneyRecord>> = {
  expenses: {
    told: ['expenses', 'Expense', 'expenses'],
    name: 'category',
    sum: 'amount',
    facts: [paidBy('cash'), payOf],
  },
  customer_payments: {
    told: ['credit_payments', 'Payment', 'customers'],
    sum: 'amount',
    facts: ofLedger,
    countsIn: one => [
      ...(sideOfPayment(one).cents ? ['its account'] : []),
      ...(accountEntryOf('customer_payments', one)?.dueCents ? ['the debt'] : []),
    ],
  },
  transactions: {
    told: ['expenses', 'Ledger entry', 'accounts'],
    sum: 'amount',
    facts: ofLedger,
    countsIn: one => (sidesOfTransaction(one)[0].cents ? ['its account'] : []),
  },
  supplier_bills: {
    told: ['supplier_bills', 'Supplier bill', 'bills'],
    name: 'bill_number',
    sum: 'bill_amount',
    facts: [],
  },
  // Each salary pays a part of it, the last one the rest.
  employee_loans: {
    told: ['employee_loans', 'Employee loan', 'employees'],
    sum: 'total_amount',
    facts: [
      loan => (isCancelled(loan) ? 'cancelled' : ''),
      ({ paid_by_nobody: sum }) => (sum ? `with ${formatRupeesCompact(sum)} paid by no salary` : ''),
    ],
  },
  salary_payments: {
    told: ['salary_paid', 'Salary payment', 'employees'],
    sum: 'advance_payment',
    facts: [],
  },
  // By these each of his days is paid.
  employees: {
    told: ['new_employees', 'Pay', 'employees'],
    facts: [
      employee => `${formatRupeesCompact(employee.basic_pay ?? employee.salary)} a month`,
      employee => `${formatRupeesCompact(getEmployeePayRates(employee).rate)} an hour`,
      employee => `${formatRupeesCompact(getEmployeePayRates(employee).otRate)} for overtime`,
      employee => {
        const paid = getEmployeePaySettings(employee).allowancesList
        return `${formatRupeesCompact(sumToCents(paid, one => one.amount))} allowances`
      },
      workDayOf,
      ({ leave_per_month }) => `${Number(leave_per_month) || 0} days of leave a month`,
      employee => (getEmployeePayRates(employee).epfEtfEnabled ? 'with EPF / ETF' : 'without EPF / ETF'),
    ],
  },
  employee_earnings_items: {
    told: ['new_employees', 'Piece rate', 'employees'],
    name: 'product_name',
    sum: 'rate',
    facts: [],
  },
  accounts: {
    told: ['expenses', 'Account', 'accounts'],
    name: 'account_name',
    facts: [
      // Much more may lie in it by now.
      ({ opening_balance: sum }) => `opening balance ${formatRupeesCompact(sum)}`,
      // Only some hold money.
      ({ account_type }) => plainText(account_type),
      // While it is on none, closes book nothing there, and whoever has closed seems to have kept it.
      account => (isListed('accounts', account) ? '' : 'on no list'),
      // Whoever counts the safe goes by it.
      ({ account_name }) => `called "${firstText(account_name)}"`,
    ],
  },
  // Whom a payment names is known by his name alone.
  suppliers: {
    told: ['new_suppliers', 'Supplier', 'suppliers'],
    name: 'supplier_name',
    facts: [({ supplier_name }) => `called "${firstText(supplier_name)}"`],
  },
  // A transfer to a supplier goes there.
  bank_account_profiles: {
    told: ['new_suppliers', 'Bank account', 'suppliers'],
    facts: [
      profile => {
        const { account_number, account_holder_name } = accountDetailsOf(profile)
        return `account ${firstText(account_number)} of ${firstText(account_holder_name)}`
      },
      supplierOf,
      profile => named('supplier no.', accountDetailsOf(profile).supplier_id),
    ],
  },
  // By it closes know where their takings go.
  pos_v3_payment_methods: {
    told: ['expenses', 'Payment method', 'accounts'],
    name: 'method_name',
    facts: [
      ({ commission_percent: percent }) => (Number(percent) ? `less ${Number(percent)}%` : ''),
      method => {
        const fixed = sumOf(parseExtraLedgerAccounts(method), one => readCents(one.fixed_amount))
        return fixed > 0 ? `with ${formatRupeesCompact(toRupees(fixed))} for other accounts` : ''
      },
      method => {
        const ids = parseExtraLedgerAccounts(method).map(one => one.ledger_account_id)
        return named('beside account no.', ids.join(' and '))
      },
      method => {
        const paying = (name: 'deduct_salary' | 'deduct_supplier_payment') =>
          parseExtraLedgerAccounts(method).flatMap(one => (one[name] ? one.ledger_account_id : []))
        const [salaries, suppliers] = [paying('deduct_salary'), paying('deduct_supplier_payment')]
        return [
          named('with salaries by account no.', salaries.join(' and ')),
          named('with suppliers by account no.', suppliers.join(' and ')),
        ]
          .filter(Boolean)
          .join(' ')
      },
      method => (mainDeductionsOf(method).deduct_supplier_payment ? 'less payments to suppliers' : ''),
      method => (mainDeductionsOf(method).deduct_salary ? 'less salaries' : ''),
      // Cashiers press a key by its name, and count only what was paid by cash.
      ({ method_name, method_code }) => `"${firstText(method_name)}" for ${firstText(method_code)}`,
    ],
  },
}

/** As it is told. */
export const sumOfMoney = ({ sum }: MoneyRecord, one: Fields) => (sum ? formatRupeesCompact(one[sum]) : '')

/** Whether a change concerns the money of a record at all. */
export function movesMoney(kind: Kind, before: Fields, after: Fields): boolean {
  const money = MONEY_RECORDS[kind]
  return (
    !!money &&
    (before.deleted_at !== after.deleted_at || !!changedMoney(kind, money, [after, {}], [before, {}]))
  )
}

const OWNERS: readonly Kind[] = ['customers', 'suppliers', 'employees', 'accounts']
const ownersOf = (kind: Kind) =>
  Object.entries(KINDS[kind].refersTo ?? {}).flatMap(([name, referred]) =>
    OWNERS.includes(referred) ? [name] : [],
  )

/**
 * The server's id may come later than the local one, and never goes again. It must mean the same: anybody can name a local id
 * that nobody has, and put an id beside it afterwards.
 */
function isSameOwner(name: string, [now, names]: Named, [before, formerNames]: Named): boolean {
  if (before[name]) return String(now[name]) === String(before[name])
  const [local, formerLocal] = [now, before].map(({ [localIdField(name)]: id }) => id || null)
  return local === formerLocal && (!now[name] || (Boolean(local) && names[name] === formerNames[name]))
}

const ownerWords = (name: string, one: Fields, names: Names) => {
  const called = one[name.replace(/_id$/, '_name')]
  // A device may name an account or a supplier that the shop never had, also by nothing but a name.
  const isUnknown =
    !names[name] && Boolean(one[name] || one[localIdField(name)] || (called && name !== 'customer_id'))
  const given = firstText(called, isUnknown ? 'somebody' : '')
  const owner = firstText(names[name], isUnknown ? `${given} (not in your lists)` : given)
  const word =
    { from_account_id: 'from', to_account_id: 'into', account_id: 'into', ledger_account_id: 'into' }[name] ??
    'of'
  return owner && `${word} ${owner}`
}

export const whoseMoney = (kind: Kind, one: Fields, names: Names) =>
  ownersOf(kind).map(name => ownerWords(name, one, names))

/** What a change has made of a record and what it was, each in words; null where it is the same money. */
export function changedMoney(
  kind: Kind,
  money: MoneyRecord,
  [record, names]: Named,
  [before, formerNames]: Named,
): { now: string; was: string } | null {
  const sums = [record, before].map(one => sumOfMoney(money, one))
  const others = [
    ...money.facts.map(wordsOf => [wordsOf(record), wordsOf(before)]).filter(([now, was]) => now !== was),
    ...ownersOf(kind)
      .filter(name => !isSameOwner(name, [record, names], [before, formerNames]))
      // The name may still stand in a record that is nobody's any more.
      .map(name => [
        before[name] && !record[name] ? '' : ownerWords(name, record, names),
        ownerWords(name, before, formerNames),
      ]),
  ]
  if (sums[0] === sums[1] && others.length === 0) {
    const places = [record, before].map(
      one => `counted in ${money.countsIn?.(one).join(' and ') || 'nothing'}`,
    )
    if (places[0] === places[1]) return null
    others.push(places)
  }
  const [now = '', was = ''] = [0, 1].map(side =>
    [sums[side], ...others.map(words => words[side])].filter(Boolean).join(' '),
  )
  return { now, was }
}
