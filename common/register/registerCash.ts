import { readCents, sumOf } from '../money'
import type { CashEntry, RegisterSession } from '../records/fields/registers'
import type { StoredSale } from '../sale/records'
import { cutText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { readStoredList } from '../text/storedJson'
import { getApiDateTimeMs } from '../time/time'

/** The float, in rupees. Registers of different ages keep it under different names. */
export const openingOf = ({ opening_balance, opening_cash }: RegisterSession): number | null =>
  readNumber(opening_balance) ?? readNumber(opening_cash)

/** Each device at a drawer adds to these lists of its register. */
export const ENTRY_LISTS = ['cash_ins', 'cash_outs', 'other_takings', 'ended_parts'] as const

/** The entries of one of them. */
export const readCashEntries = (stored: unknown) => readStoredList<CashEntry>(stored)

/** Why money lies in a drawer for a bill that is not finished, or was finished at another one. */
export const PART_PAYMENT = 'Paid on a bill not finished here'
/** Why the drawer that ends such a bill lacks it. */
export const TAKEN_ELSEWHERE = 'Part payment taken at another drawer'
const ENDED = '-ended'
export const endKeyOf = (partKey: unknown) => `${partKey}${ENDED}`
export const partKeyOf = (key: string): string =>
  key.endsWith(ENDED) ? partKeyOf(key.slice(0, -ENDED.length)) : key
const MINUTE_MS = 60_000

/** The last end of each part payment: somebody may have told of one before its bill had ended. */
const endsIn = ({ ended_parts }: RegisterSession) =>
  new Map(
    readCashEntries(ended_parts)
      .toSorted((a, b) => movedMs(a) - movedMs(b))
      .map(end => [end.local_id, end]),
  )

function endOf({ local_id, reason, held_until }: CashEntry, ends: ReturnType<typeof endsIn>) {
  const end = reason === PART_PAYMENT ? ends.get(endKeyOf(local_id)) : undefined
  return end && movedMs(end) > getApiDateTimeMs(held_until) - MINUTE_MS ? end : undefined
}

/**
 * Those of them that count. A close lists what lies there for bills that are not finished; once such a bill has ended in
 * the same drawer, its sale says it all. What has left the drawer always counts.
 */
export function countedEntries(register: RegisterSession, list: (typeof ENTRY_LISTS)[number]): CashEntry[] {
  const entries = readCashEntries(register[list])
  if (list === 'cash_outs') return entries
  const ends = endsIn(register)
  return entries.filter(entry => !endOf(entry, ends))
}

export const GIVEN_BACK = 'Part payment given back'

/** For whoever reads what moved: a part payment that no sale ended was given back, and has left the drawer like a cash-out. */
export function withGivenBack(register: RegisterSession, sales: readonly StoredSale[]): RegisterSession {
  const sold = sales.map(sale => ({ ms: movedMs({ ...sale }), cents: readCents(sale.total_amount) }))
  const hasEdits = sales.some(sale => sale.is_edited_sale)
  // A sale ends its parts at its own time; the server keeps no keys of what paid for it.
  const isSold = (end: CashEntry, partCents: number) =>
    end.reason !== GIVEN_BACK &&
    (hasEdits || sold.some(({ ms, cents }) => cents >= partCents && Math.abs(ms - movedMs(end)) < MINUTE_MS))
  const ends = endsIn(register)
  const takings = [register.cash_ins, register.other_takings].flatMap(readCashEntries)
  const givenBack = takings.flatMap(entry => {
    const { amount, method } = entry
    const end = endOf(entry, ends)
    if (!end || isSold(end, readCents(amount))) return []
    ends.delete(end.local_id)
    return { ...end, amount, method, reason: GIVEN_BACK }
  })
  const cash_outs = [...readCashEntries(register.cash_outs), ...givenBack]
  return { ...register, cash_outs, ended_parts: [...ends.values()] }
}

/** The lists that are there, each with its entries changed. */
export const changeEntries = (
  register: RegisterSession,
  change: (entries: CashEntry[]) => CashEntry[],
): Pick<RegisterSession, (typeof ENTRY_LISTS)[number]> =>
  Object.fromEntries(
    ENTRY_LISTS.filter(name => register[name] !== undefined).map(name => [
      name,
      change(readCashEntries(register[name])),
    ]),
  )

export const movedMs = ({ made_at, created_at }: Pick<CashEntry, 'made_at' | 'created_at'>) =>
  getApiDateTimeMs(made_at ?? created_at)

/** What a count of that time has found. */
export const movedUntil = (register: RegisterSession, timeMs: number) =>
  changeEntries(register, entries => entries.filter(entry => movedMs(entry) <= timeMs))

/** What a count has found was moved before it, also where a clock was set back in between. */
export const foundBy = (register: RegisterSession, time: string) =>
  changeEntries(register, entries =>
    entries.map(entry => (movedMs(entry) > getApiDateTimeMs(time) ? { ...entry, made_at: time } : entry)),
  )

/** Whoever knows a part payment can tell of its end before it comes: that must not stand in place of the true one. */
export const entryKeyOf = ({ local_id, created_at, amount, reason }: CashEntry) => {
  if (!local_id) return `${created_at}|${Number(amount)}|${reason ?? ''}`
  return String(local_id).endsWith(ENDED) ? `${local_id}|${created_at}` : String(local_id)
}

/**
 * Each of several devices at one drawer may lack what another one has moved. What is `known` stays as it is: nobody moves
 * less money afterwards. A device knows the entries of the server.
 */
export function mergeCashEntries(known: unknown, added: unknown): CashEntry[] {
  const entries = new Map<string, CashEntry>()
  for (const entry of [...readCashEntries(known), ...readCashEntries(added)].map(shortened))
    if (!entries.has(entryKeyOf(entry))) entries.set(entryKeyOf(entry), entry)
  return withinRoom([...entries.values()])
}

/** What a register lists now and did not before. */
export const newEntries = (before: RegisterSession, after: RegisterSession): CashEntry[] =>
  ENTRY_LISTS.flatMap(name => {
    const known = new Set(readCashEntries(before[name]).map(entryKeyOf))
    return readCashEntries(after[name]).filter(entry => !known.has(entryKeyOf(entry)))
  })

/** In letters. Every sale reads the drawer, with all that anybody ever wrote into it. */
const LONGEST_TEXT = 1000
const LONGEST_ENTRY = 2000
const LONGEST_LIST = 500_000

const lengthOf = (stored: unknown) => JSON.stringify(stored ?? null).length

const KEPT = [
  ...(['local_id', 'amount', 'reason', 'method', 'notes', 'cash_breakdown', 'created_by'] as const),
  ...(['created_at', 'made_at', 'late_no', 'closed_no', 'sent_by', 'bill_id', 'held_until'] as const),
]

function shortened(entry: CashEntry): CashEntry {
  if (lengthOf(entry) <= LONGEST_ENTRY) return entry
  const short = KEPT.map(name => {
    const value = entry[name]
    if (typeof value === 'string') return [name, cutText(value, LONGEST_TEXT)]
    return [name, lengthOf(value) <= LONGEST_TEXT ? value : null]
  })
  return Object.fromEntries(short)
}

/** Part payments count only until their bill ends. */
const weightOf = (entry: CashEntry) =>
  isCardEntry(entry) || entry.reason === PART_PAYMENT ? 0 : readCents(entry.amount)

/** Then some of what was put in may stand there no more. */
export const hasFullList = (register: RegisterSession) =>
  ENTRY_LISTS.some(name => lengthOf(register[name]) > 0.9 * LONGEST_LIST)

/** There is room for some 2,000. The least go first, so that nobody hides money behind entries of nothing. */
function withinRoom(entries: CashEntry[]): CashEntry[] {
  let length = lengthOf(entries)
  if (length <= LONGEST_LIST) return entries
  const kept = new Set(entries)
  for (const entry of entries.toReversed().sort((a, b) => weightOf(a) - weightOf(b))) {
    if (length <= LONGEST_LIST) break
    kept.delete(entry)
    length -= lengthOf(entry) + 1
  }
  return [...kept]
}

/** Under this reason lies what another drawer than that of the sale has taken or given back for an edit. */
export const reasonOfEdit = (saleNumber: unknown) => `Edited bill #${saleNumber}`

export const isOfEdit = ({ reason }: CashEntry) => String(reason ?? '').startsWith(reasonOfEdit(''))

/** What a drawer lacks since another one has taken it, and not because it went out of the shop. */
export const isTakenElsewhere = (entry: CashEntry) => entry.reason === TAKEN_ELSEWHERE || isOfEdit(entry)

export const isCardEntry = ({ method }: CashEntry) => String(method ?? '').toLowerCase() === 'card'

/** Less than nothing was never moved: it would hide money that is missing. */
export const cashCentsOf = (entries: readonly CashEntry[]) =>
  sumOf(entries, entry => Math.max(0, readCents(entry.amount)))

/** What the movements of a register have added to its drawer. */
export function movedCents(register: RegisterSession): number {
  const paidOut = readCashEntries(register.cash_outs).filter(entry => !isCardEntry(entry))
  return cashCentsOf(countedEntries(register, 'cash_ins')) - cashCentsOf(paidOut)
}
