import {
  ACCOUNT_KINDS,
  type Balance,
  balanceBefore,
  balanceOf,
  customerPhoneKey,
  paymentTimeMs,
} from '../../../common/customers/balance'
import { creditCentsOf } from '../../../common/customers/credit'
import { readCents, sumOf, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { isRefundReceipt } from '../../../common/sale/classification'
import type { StoredSale } from '../../../common/sale/records'
import { readNumber } from '../../../common/text/numbers'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { areRecordsComing } from '../../storage/live/useRecordsComing'
import type { Identified } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import type { RecordRef } from '../records/saveRecords'
import type { Shop } from '../records/storedRows'
import { saleIdentity, saleTimeMs } from '../sales/newestSales'
import { countedFor, readAllEntries, readRowsNaming, type StoredEntry, toEntry } from './accountRows'
import { type Customer, findCustomer, listCustomers } from './findCustomers'

/** For `useLive`: whatever can change a balance. */
export const BALANCE_KINDS = ['customers', ...ACCOUNT_KINDS] as const

/** Whom a bill or payment names; null for nobody. */
export function customerOfRow(row: {
  customer_id?: unknown
  customer_local_id?: unknown
}): Identified | null {
  const id = isServerId(row.customer_id) ? row.customer_id : null
  const local_id = String(row.customer_local_id || (!id && row.customer_id) || '') || null
  return id || local_id ? { id, local_id } : null
}

interface Here extends Shop {
  /** This device is new, and earlier bills are still on their way to it. */
  areBillsComing?: boolean
}

async function readHere(): Promise<Here> {
  const [shop, areBillsComing] = await Promise.all([getCurrentUserContext(), areRecordsComing('bills')])
  return { ...shop, areBillsComing }
}

/**
 * The bills of another branch's customer are not on this device, and on a new one nobody's are: then the server's figure
 * stands, and on top of it what was bought and paid since.
 */
function balanceHere(customer: Customer, entries: readonly StoredEntry[], here: Here): Balance {
  const balance = balanceOf(customer.opening_balance, entries)
  if (!here.areBillsComing && matchesScope(customer, here.business_id, here.branch_id)) return balance
  const newEntries = entries.filter(entry => !entry.isInStoredBalance)
  const known = readCents(customer.current_balance ?? customer.opening_balance)
  const cents = known + sumOf(newEntries, ({ dueCents }) => dueCents)
  const balanceIfCompleted = toRupees(cents - readCents(balance.pendingPayments))
  return { ...balance, currentBalance: toRupees(cents), balanceIfCompleted }
}

/** Whose each number is: the oldest customer's who has it. */
function phoneHolders(customers: readonly Customer[]): Map<string, Customer> {
  const age = (customer: Customer) => serverIdOf(customer) || Number.POSITIVE_INFINITY
  const holders = new Map<string, Customer>()
  for (const customer of customers) {
    const key = customerPhoneKey(customer)
    const holder = holders.get(key)
    if (key && (!holder || age(customer) < age(holder))) holders.set(key, customer)
  }
  return holders
}

type Entry = StoredEntry & { row: TableRow }

async function readEntries(customer: Customer, shop: Shop): Promise<Entry[]> {
  const entries = (await readRowsNaming(customer)).flatMap(row => {
    const entry = toEntry(row)
    return entry ? [{ ...entry, row }] : []
  })
  const [id, key] = [serverIdOf(customer), customerPhoneKey(customer)]
  const holdsNumber =
    key !== '' &&
    entries.some(entry => entry.phoneKey === key) &&
    phoneHolders(await listCustomers()).get(key)?.pk === customer.pk
  const isHis = ({ customerId, customerLocalId, phoneKey }: Entry) => {
    if (phoneKey) return holdsNumber && phoneKey === key
    return id && customerId ? customerId === id : customerLocalId === customer.local_id
  }
  return countedFor(customer, entries.filter(isHis), shop)
}

async function readAccount(reference: RecordRef) {
  const [customer, here] = await Promise.all([findCustomer(reference), readHere()])
  if (!customer) return null
  const entries = await readEntries(customer, here)
  return { customer, entries, here, balance: balanceHere(customer, entries, here) }
}

/**
 * What he owes now, below 0 what he has paid in advance. Null when nobody here knows: there is no such customer, or he
 * may have bought and paid elsewhere while this device was away.
 */
export async function getCustomerDue(reference: RecordRef): Promise<number | null> {
  if (await areRecordsComing('changes')) return null
  return (await readAccount(reference))?.balance.currentBalance ?? null
}

/** A payment on an account: a customer payment, or a ledger transaction of income, which has its own writers. */
export type AccountPayment = RecordOf<'customer_payments'> & { _ledger_transaction?: true }

function toPayment({ kind, row }: Entry): AccountPayment {
  const ofLedger = kind === 'transactions' && {
    _ledger_transaction: true,
    payment_date: row.date ?? row.created_at,
    account_id: row.to_account_id,
    account_local_id: row.to_account_local_id,
  }
  // Rows are stored without types, and both kinds call the rest the same.
  return { ...row, ...ofLedger } as unknown as AccountPayment
}

// Rows are stored without types.
const toSale = ({ row }: Entry) => row as StoredSale

const timeOf = (entry: Entry) => (entry.isBill ? saleTimeMs(toSale(entry)) : paymentTimeMs(toPayment(entry)))

export type CustomerAccountSummary = NonNullable<Awaited<ReturnType<typeof getCustomerAccountSummary>>>

/** One customer's whole account, bills and payments newest first; null when there is no such customer. */
export async function getCustomerAccountSummary(reference: RecordRef) {
  const account = await readAccount(reference)
  if (!account) return null
  const { customer, balance } = account
  const entries = account.entries
    .map(entry => ({ ...entry, atMs: timeOf(entry) }))
    .sort((a, b) => b.atMs - a.atMs)
  const bills = entries.filter(entry => entry.isBill)
  const payments = entries.filter(entry => !entry.isBill)
  const creditSales = bills.filter(bill => bill.dueCents > 0).map(toSale)
  const creditLimit = readNumber(customer.credit_limit) ?? 0
  return {
    ...balance,
    customer,
    openingBalance: readNumber(customer.opening_balance) ?? 0,
    creditLimit,
    availableCredit: toRupees(Math.max(0, readCents(creditLimit) - readCents(balance.currentBalance))),
    totalBilled: toRupees(sumOf(bills, bill => readCents(bill.row.total_amount))),
    creditSalesSum: toRupees(sumOf(bills, bill => bill.dueCents)),
    creditSalesCount: creditSales.length,
    totalPaid: toRupees(0 - sumOf(payments, payment => payment.dueCents)),
    sales: bills.map(toSale),
    creditSales,
    payments: payments.map(toPayment),
  }
}

/** What its customer owed just before this bill; null when it stands on no account, or not all of it is here. */
async function getCustomerBalanceBeforeBill(sale: StoredSale): Promise<number | null> {
  const named = customerOfRow(sale)
  const account = named && (await readAccount(named))
  if (!account || account.here.areBillsComing) return null
  const entries = account.entries.map(entry => ({
    ...entry,
    atMs: timeOf(entry),
    order: String(entry.row.sale_number ?? ''),
  }))
  const bill = entries.find(entry => entry.identity === `sales:${saleIdentity(sale)}`)
  return bill ? balanceBefore(account.customer.opening_balance, entries, bill) : null
}

/** The figure that the till noted when the bill was paid, and elsewhere what the account tells. */
export async function readDueBefore(sale: StoredSale): Promise<number | null> {
  const noted = readNumber(sale.customer_due_before)
  const changesDebt = creditCentsOf(sale) !== 0 && !isRefundReceipt(sale)
  return noted ?? (changesDebt ? getCustomerBalanceBeforeBill(sale).catch(() => null) : null)
}

/** The balances of all customers of `listCustomers` in one pass: the returned function gives that of one. */
export async function loadCustomerListStats(
  customers: readonly Customer[],
): Promise<(customer: Customer) => Balance> {
  const [here, entries] = await Promise.all([readHere(), readAllEntries()])
  const byId = new Map<number | string, Customer>()
  for (const customer of customers) {
    byId.set(serverIdOf(customer) || customer.pk, customer)
    if (customer.local_id) byId.set(customer.local_id, customer)
  }
  const byPhone = entries.some(entry => entry.phoneKey) ? phoneHolders(customers) : null
  const accounts = new Map<string, StoredEntry[]>()
  for (const entry of entries) {
    const { customerId, customerLocalId, phoneKey } = entry
    const customer = byId.get(customerId) ?? byId.get(customerLocalId) ?? byPhone?.get(phoneKey)
    if (!customer) continue
    const own = accounts.get(customer.pk)
    if (own) own.push(entry)
    else accounts.set(customer.pk, [entry])
  }
  return customer => balanceHere(customer, countedFor(customer, accounts.get(customer.pk) ?? [], here), here)
}
