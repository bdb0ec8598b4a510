import { toLedgerPaymentMethod } from '../ledger/vocabulary'
import { readCents, sumOf, toRupees } from '../money'
import type { AnyPaymentMethod } from '../records/fields/paymentMethods'
import type { RegisterSession } from '../records/fields/registers'
import { payerOf, planExpenseDeductions } from './deductions'
import {
  commissionCentsOf,
  linkedAccountId,
  normalizeCommissionPercent,
  parseExtraLedgerAccounts,
} from './methodAccounts'
import { type Booked, type DrawerPayment, type Posting, plainRupees } from './posting'
import { openingOf } from './registerCash'

type Method = AnyPaymentMethod & { method_code: string; method_name: string }

/** All that decides what a close books, but the count. */
export interface CloseFacts {
  register: RegisterSession
  /** In their order of display, each code once. */
  methods: readonly Method[]
  /** Of the accounts in use, by server id. */
  accountNames: ReadonlyMap<number, string>
  /** What the drawer should hold by its records. */
  expectedCents: number
  /** What the whole session took, in rupees by method code. */
  takings: Readonly<Record<string, number>>
  /** Both oldest first. */
  salaries: readonly DrawerPayment[]
  supplierPayments: readonly DrawerPayment[]
}

/** What a close with this count books, in order. After a recall it is only what earlier closes have not booked. */
export function planClose(facts: CloseFacts, countedCents: number): Posting[] {
  const linked = facts.methods.filter(
    method => linkedAccountId(method) && !/^credit[_ ]sale$/.test(method.method_code),
  )
  const cash = linked.find(method => method.method_code === 'cash')
  const { extras = [], main = [] } = cash ? splitCountedCash(cash, facts, countedCents) : {}
  const incomes = linked.flatMap(method => (method === cash ? extras : incomeOf(method, linked, facts)))
  const paid = cash ? spentOf(deductionsOf(cash, facts), main, facts) : []
  return [...incomes, ...paid, ...main].filter(({ cents }) => cents > 0)
}

/**
 * What lay in a recalled drawer is in the account already: what is missing of it was paid out of that, and comes in no
 * second time. What went to nobody whom the ledger knows leaves the account, too.
 */
function spentOf(paid: Posting[], [rest]: Posting[], facts: CloseFacts): Posting[] {
  let leftCents = facts.register.recalled_at && rest ? Math.max(0, -rest.cents) : 0
  const postings = paid.map(posting => {
    if (posting.type !== 'Income') return posting
    const cents = Math.min(leftCents, Math.max(0, posting.cents))
    leftCents -= cents
    return { ...posting, cents: posting.cents - cents }
  })
  if (!rest || leftCents === 0) return postings
  const { toAccountId: fromAccountId, toAccountId, ...others } = rest
  const cents = Math.min(leftCents, bookedCents(facts, rest.key))
  return [...postings, { ...others, type: 'Expense', cents, fromAccountId, text: `${rest.text} · Taken out` }]
}

/** A posting whose account was deleted or put to rest is shown, but cannot be booked. */
export const hasAccounts = ({ fromAccountId, toAccountId }: Posting, { accountNames }: CloseFacts) =>
  [fromAccountId, toAccountId].every(id => id === undefined || accountNames.has(id))

/**
 * For the register's `close_postings`. It travels with the close, so that whichever device recalls the register knows
 * what is booked without having the ledger.
 */
export function bookedAfter(register: RegisterSession, postings: readonly Posting[]): Booked {
  const booked = { ...bookedOf(register) }
  const add = (key: string, cents: number) => {
    booked[key] = toRupees(readCents(booked[key]) + cents)
  }
  for (const { key, type, cents, commissionCents } of postings) {
    add(key, type === 'Expense' ? -cents : cents)
    // Also 0: what has cost none will cost none later.
    if (commissionCents !== undefined) add(commissionKey(key), commissionCents)
  }
  return booked
}

const commissionKey = (key: string) => `${key}:commission`
const bookedOf = (register: RegisterSession): Booked => register.close_postings ?? {}
const bookedCents = ({ register }: CloseFacts, key: string) => readCents(bookedOf(register)[key])

/** Bills of this morning may name a method by the code that it had before somebody corrected it. */
function formerCodesOf({ former_codes }: Method, { methods }: CloseFacts): string[] {
  const codes = new Set(Array.isArray(former_codes) ? former_codes.map(String) : [])
  for (const { method_code } of methods) codes.delete(method_code)
  return [...codes]
}

const ALIASES: Partial<Record<string, string>> = {
  mobile: 'mobile_payment',
  mobile_payment: 'mobile',
  bank: 'bank_transfer',
  bank_transfer: 'bank',
}

function incomeOf(method: Method, linked: readonly Method[], facts: CloseFacts): Posting {
  const code = method.method_code
  const alias = ALIASES[code]
  // Takings are booked once: under their own code where that is linked too.
  const aliases = alias && !linked.some(other => other.method_code === alias) ? [alias] : []
  const ownCodes = [code, ...formerCodesOf(method, facts)]
  const keys = ownCodes.map(one => `income:${one}`)
  const grossCents = sumOf([...new Set([...ownCodes, ...aliases])], one => readCents(facts.takings[one]))
  const percent = normalizeCommissionPercent(method.commission_percent)
  const bookedBefore = sumOf(keys, key => bookedCents(facts, key))
  const keptBefore = sumOf(keys, key => bookedCents(facts, commissionKey(key)))
  const grossBefore = bookedBefore + keptBefore
  // What was booked at another commission stays as it is. Entries of the ledger name none.
  const isKnown = keys.some(key => commissionKey(key) in bookedOf(facts.register))
  const isOther = isKnown && Math.abs(commissionCentsOf(grossBefore, percent) - keptBefore) > 1
  const keptCents = isOther
    ? keptBefore + commissionCentsOf(grossCents - grossBefore, percent)
    : commissionCentsOf(grossCents, percent)
  const cents = grossCents - keptCents - bookedBefore
  const commissionCents = keptCents - keptBefore
  const income = { key: `income:${code}`, method: toLedgerPaymentMethod(code), commissionCents }
  // A bill was corrected after the close, or more was paid back than came in.
  if (cents < 0)
    return {
      ...income,
      type: 'Expense',
      cents: -cents,
      fromAccountId: linkedAccountId(method),
      text: `Total ${method.method_name} · ${bookedBefore > 0 ? 'Corrected' : 'Refunded'}`,
    }
  const commission =
    commissionCents > 0 ? ` · Commission ${percent}% (Rs ${plainRupees(commissionCents)})` : ''
  return {
    ...income,
    type: 'Income',
    cents,
    toAccountId: linkedAccountId(method),
    text: `Total ${method.method_name}${commission}`,
  }
}

/** What lay in the drawer and is in no need of an account: its float, or all that was booked before it was recalled. */
export function floatCents(register: RegisterSession): number {
  if (!register.recalled_at) return Math.max(0, readCents(openingOf(register)))
  return Math.max(0, readCents(register.recall_counted_cash)) - readCents(register.recall_unbooked_cash)
}

/**
 * What an account should get of a count. More than a drawer should have held when it was taken up again came into none: as much
 * that is missing now was mistyped then.
 */
export function takenCents(register: RegisterSession, countedCents: number, expectedCents: number): number {
  const excessCents = register.recalled_at ? readCents(register.recall_excess_cash) : 0
  const mistypedCents = Math.min(excessCents, Math.max(0, expectedCents - countedCents))
  return countedCents - floatCents(register) + mistypedCents
}

/** Extra accounts get their fixed amounts whatever was counted, and only once; the main account gets the rest. */
function splitCountedCash(cash: Method, facts: CloseFacts, countedCents: number) {
  const { register, salaries, accountNames, expectedCents } = facts
  const salaryPayer = payerOf(cash, 'salary')?.accountId
  const shares = (register.recalled_at ? [] : parseExtraLedgerAccounts(cash))
    .map(({ ledger_account_id: accountId, fixed_amount }) => {
      const fixed = readCents(fixed_amount)
      const salary = accountId === salaryPayer ? sumOf(salaries, ({ cents }) => cents) : 0
      const parts = Object.entries({ Fixed: fixed, Salary: salary, Income: fixed - salary })
      const words = parts.flatMap(([name, cents]) => (cents > 0 ? `${name} Rs ${plainRupees(cents)}` : []))
      return { accountId, cents: fixed - salary, words }
    })
    .filter(({ cents }) => cents > 0)
  const restCents = takenCents(register, countedCents, expectedCents) - sumOf(shares, ({ cents }) => cents)
  const isDivided = shares.length + Number(restCents > 0) > 1

  const income = ({ accountId, cents, words }: (typeof shares)[number]): Posting => ({
    key: `cash:${accountId}`,
    type: 'Income',
    cents,
    toAccountId: accountId,
    method: 'Cash',
    text: [`Total ${cash.method_name}`, isDivided && accountNames.get(accountId), ...words]
      .filter(Boolean)
      .join(' · '),
  })
  const rest = { accountId: linkedAccountId(cash), cents: restCents, words: [] }
  return { extras: shares.map(income), main: [income(rest)] }
}

function deductionsOf(cash: Method, facts: CloseFacts): Posting[] {
  const nameOf = (accountId: number) => facts.accountNames.get(accountId) ?? ''
  return [
    ...planExpenseDeductions(cash, 'salary', facts.salaries, nameOf),
    ...planExpenseDeductions(cash, 'supplier', facts.supplierPayments, nameOf),
  ]
    .map(posting => ({ ...posting, cents: posting.cents - bookedCents(facts, posting.key) }))
    .flatMap(posting => (isPaidFromTakings(posting, cash) ? [takenFor(posting), posting] : posting))
}

const isPaidFromTakings = ({ type, fromAccountId }: Posting, cash: Method) =>
  type === 'Payment' && fromAccountId === linkedAccountId(cash)

/** The cash that a supplier got was gone when the drawer was counted: the account has to get it before it can pay it. */
const takenFor = ({ key, cents, fromAccountId, method, text }: Posting): Posting => ({
  key: `taken:${key}`,
  type: 'Income',
  cents,
  toAccountId: fromAccountId,
  method,
  text,
})
