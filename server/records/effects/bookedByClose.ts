import { isDeepStrictEqual } from 'node:util'
import { readCents, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { type CloseFacts, hasAccounts, planClose } from '../../../common/register/planClose'
import { extractRegisterNumber } from '../../../common/register/registers'
import { plainText } from '../../../common/text/cleanText'
import type { Queries } from '../../database/database'
import { readBooked, sumsByKey } from './closeEntries'
import { isClosed } from './closeFigures'
import { findAlike } from './find'
import { payeeFields, readFacts } from './lateTakings'
import { paymentOf, readPaid } from './paidAtClose'

/** What the server would book of a drawer that has closed, but for what `earlier` entries have brought. */
export async function factsOfClose(
  queries: Queries,
  register: ShopRecord,
  earlier: readonly ShopRecord[],
): Promise<CloseFacts> {
  const paid = await readPaid(queries, register)
  const paidTo = (kind: string) =>
    paid.flatMap(one => (one.paid.kind === kind ? paymentOf(one.id, one.paid) : []))
  return {
    ...(await readFacts(queries, register)),
    // Its device says of them what it likes.
    register: { ...register, close_postings: register.recalled_at ? sumsByKey(earlier) : {} },
    ...{ salaries: paidTo('salaries'), supplierPayments: paidTo('supplierPayments') },
  }
}

/** As the ledger would have them. */
export const plannedBy = (facts: CloseFacts, countedCents: number) =>
  planClose(facts, countedCents)
    .filter(posting => hasAccounts(posting, facts))
    .map(({ key, type, cents, fromAccountId, toAccountId, payee }) => ({
      ...{ posting_key: key, type, amount: toRupees(cents) },
      ...{ from_account_id: fromAccountId, to_account_id: toAccountId },
      ...payeeFields(type, payee),
    }))

/**
 * The ids of those entries of a close that say no more than what the server would have booked. Only them: one push may name
 * hundreds of closes, and no request waits for what is read of them.
 */
async function findPlanned(queries: Queries, entry: ShopRecord): Promise<Set<number>> {
  const { register_closed_at } = entry
  const register_number = extractRegisterNumber(entry)
  const [register] = await findAlike(queries, 'cash_registers', entry, { register_number })
  if (!register || !isClosed(register) || register.closed_at !== register_closed_at) return new Set()
  const rows = (await readBooked(queries, register)).filter(row => !row.deleted_at)
  const isOfThis = (row: ShopRecord) => row.register_closed_at === register_closed_at
  const booked = rows.filter(isOfThis)
  const facts = await factsOfClose(
    queries,
    register,
    rows.filter(row => !isOfThis(row)),
  )
  const [is, should] = [booked, plannedBy(facts, readCents(register.closing_cash))].map(sumsOf)
  const isPlanned = (key: string) =>
    [key, `taken:${key}`].every(one => isDeepStrictEqual(is?.get(one), should?.get(one)))
  // A close may have tens of thousands under one key.
  const keys = new Set([...new Set(booked.map(({ posting_key }) => String(posting_key)))].filter(isPlanned))
  return new Set(booked.flatMap(({ id, posting_key }) => (keys.has(String(posting_key)) ? id : [])))
}

/**
 * Tells of entries of the ledger whether the close of a drawer has made them by itself. They say so, but that is only the
 * word of their device: the ledger must have of each just what the server would have booked. One close makes many, and all
 * bills of its drawer are read for it.
 */
export function knowsCloses(queries: Queries): (entry: ShopRecord) => Promise<boolean> {
  const closes = new Map<string, ReturnType<typeof findPlanned>>()
  return async entry => {
    const { closed_stretch, posting_key, branch_id, register_closed_at } = entry
    if (!closed_stretch || !posting_key) return false
    // "REG-a" and "REG-A" are one drawer.
    const name = [branch_id, plainText(extractRegisterNumber(entry)), register_closed_at].join()
    const planned = closes.get(name) ?? findPlanned(queries, entry)
    closes.set(name, planned)
    // One that names its drawer otherwise is in none of these sums.
    return (await planned).has(entry.id)
  }
}

/** By key, for each way between accounts or to a supplier; what has left an account again has not come into it. */
function sumsOf(rows: readonly Record<string, unknown>[]): Map<string, Map<string, number>> {
  const byKey = new Map<string, Map<string, number>>()
  for (const { posting_key, type, amount, from_account_id, to_account_id, supplier_id } of rows) {
    const key = String(posting_key)
    const sums = byKey.get(key) ?? new Map<string, number>()
    const isBack = type === 'Expense'
    const way = isBack ? ['Income', '', from_account_id] : [type, from_account_id ?? '', to_account_id ?? '']
    // Whom it does not name is still owed what he got.
    if (type === 'Payment') way.push(supplier_id)
    const cents = (sums.get(way.join(' ')) ?? 0) + (isBack ? -1 : 1) * readCents(amount)
    sums.set(way.join(' '), cents)
    if (cents === 0) sums.delete(way.join(' '))
    byKey.set(key, sums)
    if (sums.size === 0) byKey.delete(key)
  }
  return byKey
}
