/*
 * Keeps a second set of accounts beside the tills, to compare with what the server stored.
 * Books.step has a worker do one action picked by chance, and notes its effect only when the
 * worker reports success. expectBooksKept then works out dues, expenses, tokens and account
 * balances from these notes, checks the stored rows against them, and returns the figures a device
 * should show. Names and ids are random, so records made at different tills do not collide.
 */
import { randomUUID } from 'node:crypto'
import { sumOf } from '../../common/money'
import { expect } from './test'

export const VOUCHER_VALUE = 500

export type MoneyService =
  | 'addCustomer'
  | 'sellOnCredit'
  | 'takePayment'
  | 'spendToken'
  | 'makeVouchers'
  | 'sellVoucher'
  | 'spendVoucher'
  | 'refreshVouchers'
  | 'linkMethods'
  | 'addAccount'
  | 'transfer'
  | 'correctPayment'
  | 'correctTransfer'
  | 'payExpense'
  | 'closeDay'
  | 'cashToken'
  | 'openSecondDrawer'
  | 'figures'

/** Somebody at a device. */
interface Worker {
  branch: string
  /**
   * A falsy result means that the action did not take place, and the books then leave their
   * figures alone.
   */
  use<Result = void>(name: MoneyService, ...given: unknown[]): Promise<Result>
  upTo(most: number): number
  pick<T>(from: readonly T[]): T | undefined
}

interface Balance {
  branch: string
  amount: number
}

/** A payment or transfer as it was entered or last corrected. */
interface Entry {
  worker: Worker
  way: 'takePayment' | 'transfer'
  name: string
  /**
   * The same object that dues or accounts holds, not a copy, so a change made through an entry
   * shows there too.
   */
  balance: Balance
  amount: number
  method: string
}

export interface StoredRow {
  kind: string
  id: number
  business_id: number
  branch_id: number | null
  fingerprint: string | null
  local_id: string
  data: Record<string, unknown>
}

/** What staff did with dues, vouchers, accounts and drawers, kept outside of the system under test. */
export class Books {
  /** These move no stock. */
  readonly bills = new Set<string>()
  /**
   * Keyed by the customer's name, which is the random id it was made with. Credit sales raise the
   * amount and payments lower it.
   */
  readonly dues = new Map<string, Balance>()
  /** Those that staff made: each got what was transferred from the branch's "Cash". */
  readonly accounts = new Map<string, Balance>()
  readonly entries = new Map<string, Entry>()
  /** Tills that cannot hear each other may sell one twice and spend more than it holds. */
  readonly vouchers = new Map<string, { isSold: boolean; spent: number }>()
  /**
   * Keyed by the id given to the worker, which is looked for in the notes of the stored expense.
   */
  readonly expenses = new Map<string, number>()
  /** The tokens that a till has made and not spent, and those that were spent. */
  readonly openTokens = new Map<string, Worker>()
  readonly spentTokens = new Set<string>()

  /**
   * The chance falls into bands tested from the lowest up: 0.25 sells on credit, 0.74 cashes a
   * token, 0.78 spends one, and 0.92 or more closes the day. A band with nothing to act on, such
   * as a payment before there are customers, does nothing.
   */
  async step(worker: Worker, chance: number): Promise<void> {
    const [id, amount] = [randomUUID(), worker.upTo(300)]
    // Picks within the worker's own branch. The empty array lets callers destructure when there is
    // nothing to pick.
    const pick = (from: Map<string, Balance>) =>
      worker.pick([...from].filter(([, { branch }]) => branch === worker.branch)) ?? []
    const book = async (from: Map<string, Balance>, way: Entry['way']) => {
      const [name, balance] = pick(from)
      if (!name || !balance || !(await worker.use<boolean>(way, id, name, amount))) return
      this.enter(id, { worker, way, name, balance, amount, method: 'Cash' })
      // May correct the entry just made or an older one of this worker; the picked account is used
      // if that turns out to be a transfer.
      await this.correct(worker, pick(this.accounts))
    }
    const open = async (among: Map<string, Balance>, way: 'addCustomer' | 'addAccount') => {
      await worker.use(way, id)
      among.set(id, { branch: worker.branch, amount: 0 })
    }

    if (chance < 0.08) await open(this.dues, 'addCustomer')
    else if (chance < 0.14) await open(this.accounts, 'addAccount')
    else if (chance < 0.3) {
      const [name, due] = pick(this.dues)
      if (due && (await this.sell(worker, 'sellOnCredit', name, amount))) due.amount += amount
    } else if (chance < 0.42) await book(this.dues, 'takePayment')
    else if (chance < 0.54) await book(this.accounts, 'transfer')
    else if (chance < 0.72) await this.useVoucher(worker, amount)
    else if (chance < 0.8) await this.spendToken(worker, chance < 0.76 ? 'cashToken' : 'spendToken')
    else if (chance < 0.83) await worker.use('openSecondDrawer', id)
    else if (chance < 0.92) {
      if (await worker.use<boolean>('payExpense', id, amount)) this.expenses.set(id, amount)
    } else await worker.use('closeDay', amount)
  }

  private enter(id: string, entry: Entry): void {
    // A transfer adds to its account, while a payment takes from the customer's due. A sign of -1
    // undoes either.
    const move = ({ way, balance, amount }: Entry, sign: number) => {
      balance.amount += way === 'transfer' ? sign * amount : -sign * amount
    }
    // Takes the former version back before applying the new one, as the two may differ in balance
    // as well as amount. With a due of 200 after a payment of 100, a correction to 50 gives 200 +
    // 100 - 50 = 250.
    const former = this.entries.get(id)
    if (former) move(former, -1)
    move(entry, 1)
    this.entries.set(id, entry)
  }

  /** By whoever entered it: of corrections that cross, nobody here could tell the last. */
  private async correct(worker: Worker, [account, balance]: [string, Balance] | []): Promise<void> {
    const [id, entry] = worker.pick([...this.entries].filter(([, one]) => one.worker === worker)) ?? []
    if (!id || !entry) return
    const isTransfer = entry.way === 'transfer'
    // A transfer may move to another account, but a payment stays with its customer.
    const other = isTransfer && account && balance ? { name: account, balance } : {}
    const amount = worker.upTo(300)
    // An odd amount goes to cash and an even one to card, so corrections also change the method.
    const next = { ...entry, ...other, amount, method: amount % 2 ? 'Cash' : 'Credit Card' }
    const way = isTransfer ? 'correctTransfer' : 'correctPayment'
    if (await worker.use<boolean>(way, id, next.name, amount, next.method)) this.enter(id, next)
  }

  private async useVoucher(worker: Worker, amount: number): Promise<void> {
    const [code, voucher] = worker.pick([...this.vouchers]) ?? []
    if (!voucher) return
    if (amount % 3 === 0) await worker.use('refreshVouchers')
    // Tries to sell first and spends only if the sale is refused. What is spent is added without a
    // limit here; voucherBalances stops at zero.
    if (await this.sell(worker, 'sellVoucher', code)) voucher.isSold = true
    else if (await this.sell(worker, 'spendVoucher', code, amount)) voucher.spent += amount
  }

  private async spendToken(worker: Worker, way: 'spendToken' | 'cashToken'): Promise<void> {
    // A Map keeps the order of insertion, so this is the oldest open token that the worker made.
    const [token] = [...this.openTokens].find(([, maker]) => maker === worker) ?? []
    if (!token || !(await this.sell(worker, way, token))) return
    this.openTokens.delete(token)
    this.spentTokens.add(token)
  }

  private async sell(worker: Worker, way: MoneyService, ...given: unknown[]) {
    // A new id for each attempt, kept as a bill only if the sale went through.
    const id = randomUUID()
    const isSold = await worker.use<boolean>(way, id, ...given)
    if (isSold) this.bills.add(id)
    return isSold
  }
}

const sum = (rows: StoredRow[]) => rows.reduce((total, { data }) => total + Number(data.amount), 0)

/** What a record has put into this drawer, less what it has taken out. */
function cashMoved({ kind, data }: StoredRow, register: unknown): number {
  // A record may name its drawer in either field. Others count as zero, so the caller can pass in
  // rows of any kind.
  if (![data.cash_register_id, data.register_number].includes(register)) return 0
  if (kind === 'expenses') return -Number(data.amount)
  if (kind === 'customer_payments') return data.payment_method === 'Cash' ? Number(data.amount) : 0
  if (kind !== 'sales') return 0
  // All of these bills were paid in cash.
  if (data.refund_id) return Number(data.total_amount)
  const payments = data.payments as { method: string; amount: number }[] | null
  const given = sumOf(payments ?? [], ({ method, amount }) => (method === 'cash' ? amount : 0))
  // Cash handed over less the change: 1,000 given with 250 back leaves 750 in the drawer.
  return given - Number(data.change_amount)
}

/** The server holds what staff did, and each close once. Gives what every device of the branch must show. */
export function expectBooksKept(books: Books, rows: StoredRow[], branch: { name: string; id?: number }) {
  const all = (kind: string) => rows.filter(row => row.kind === kind)
  const here = (kind: string) => all(kind).filter(row => row.branch_id === branch.id)
  const byName = (of: StoredRow[], name: string, value: string) =>
    Object.fromEntries(of.map(({ data }) => [data[name], data[value]]))
  const amounts = (from: Map<string, Balance>) =>
    Object.fromEntries(
      [...from].flatMap(([name, one]) => (one.branch === branch.name ? [[name, one.amount]] : [])),
    )

  const dues = amounts(books.dues)
  expect(byName(here('customers'), 'customer_name', 'current_balance'), 'dues').toEqual(dues)
  // Compared over all branches, since the books note no branch for an expense. Both sides are
  // sorted because rows may come in another order.
  const expenses = all('expenses').map(({ data }) => [data.notes, data.amount])
  expect(expenses.sort(), 'expenses').toEqual([...books.expenses].sort())
  const spent = all('exchange_tokens').filter(({ data }) => data.status === 'completed')
  expect(new Set(spent.map(token => token.local_id)), 'spent tokens').toEqual(books.spentTokens)

  let cash = 0
  for (const { data: register } of here('cash_registers')) {
    const isClosed = register.status === 'closed'
    // A drawer opened with 500 and counted at 740 took 240, and its postings must add up to that;
    // a close posted twice would give 480. An open drawer must have postings that add up to zero.
    const takings = isClosed ? Number(register.actual_balance) - Number(register.opening_balance) : 0
    const postings = here('transactions').filter(row => row.data.register_number === register.register_number)
    expect(sum(postings), `postings of ${register.register_number}`).toBe(takings)
    cash += takings
  }
  // Card payments lie in no drawer, so no close brings them in; they are added to the Cash account
  // here, at their last corrected amount.
  for (const { way, balance, method, amount } of books.entries.values())
    if (way === 'takePayment' && balance.branch === branch.name && method === 'Credit Card') cash += amount
  const drawers = Object.fromEntries(
    here('cash_registers').map(({ data: { register_number, opening_balance } }) => [
      register_number,
      Number(opening_balance) + sumOf(rows, row => cashMoved(row, register_number)),
    ]),
  )
  const made = amounts(books.accounts)
  // Cash paid for each transfer: takings of 240 with 100 and 40 moved to other accounts leave 100.
  const accounts = { ...made, Cash: Object.values<number>(made).reduce((rest, moved) => rest - moved, cash) }
  expect(byName(here('accounts'), 'account_name', 'current_balance'), 'accounts').toEqual(accounts)
  return {
    dues,
    drawers,
    vouchers: voucherBalances(books),
    accounts: Object.fromEntries(Object.entries(accounts).map(([name, amount]) => [name, [amount, amount]])),
  }
}

/**
 * An unsold voucher is worth nothing. A sold one starts at 500 and stops at zero, so 620 spent at
 * separate tills gives 0 and not -120.
 */
export function voucherBalances({ vouchers }: Books): Record<string, number> {
  return Object.fromEntries(
    [...vouchers].map(([code, { isSold, spent }]) => [code, isSold ? Math.max(0, VOUCHER_VALUE - spent) : 0]),
  )
}
