import { randomUUID } from 'node:crypto'
import { formatRupeesCompact, readCents, toRupees } from '../../../common/money'
import type { CashEntry, CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { named } from '../../../common/register/closeFields'
import { stretchOf } from '../../../common/register/posting'
import {
  changeEntries,
  ENTRY_LISTS,
  entryKeyOf,
  mergeCashEntries,
  movedCents,
  movedMs,
  newEntries,
} from '../../../common/register/registerCash'
import { storedCashOf } from '../../../common/register/registerReport'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import { Refusal } from '../../http/refusal'
import { without } from '../without'
import type { RecordWriter } from '../write'
import { countedMs, DAY_MS, figuresOfClose, isClosed, readTaken, timeOrNone } from './closeFigures'
import type { Effects, Fields } from './effects'
import { knownBy } from './find'
import { bookOncePaid } from './oncePaid'

/** Changes that devices make while a register is open, and that may arrive after it was closed. */
const RUNNING_FIELDS: string[] = [
  ...ENTRY_LISTS,
  'expected_balance',
  'expected_balance_change',
  'opened_device_id',
  'opened_device_name',
]
/** Written by the routes that ask for the rights to recall and to edit. A device must not get round them. */
const OF_THE_OFFICE = [
  'recalled_at',
  'recall_counted_cash',
  'recall_cash_adjustment',
  'recall_unbooked_cash',
  'recall_excess_cash',
  'count_changes',
  'deleted_entries',
  'other_closes',
  'held_sums',
]
/** What was booked, only a close says: one that knows of more than there is books as much less. */
const BOOKED = new Set(['close_postings', 'booked_from'])
/** What a close that knew no ledger has left out of it stays out. */
const bookedFrom = ({ close_postings, booked_from, recalled_at }: ShopRecord) =>
  (close_postings ? booked_from : recalled_at) ?? null

/** Counted once, when the drawer was opened: with a smaller float, money could be taken and nothing would be missing. */
const OPENING = ['opening_balance', 'opening_cash']
/** By these its bills are found: with others the drawer would expect none of their money. */
const FINDS_BILLS = ['register_number', 'opened_at']
/** Who answers for its cash. */
const HOLDER = ['cashier_id', 'cashier_name', 'user_id', 'opened_by', 'employee_id', 'employee_name']

export const cashRegisters: Effects = {
  ...knownBy('cash_registers', 'register_number'),
  isWhole: data => Boolean(data.register_number && data.opened_at),
  async create(records, rows) {
    const registers = await records.createAll(
      rows.map(({ expected_balance_change, closed_no, held_sums, ...register }) => ({
        ...Object.assign(register, withOneCount(inShort(register), records.time)),
        ...(!!register.close_postings &&
          !isClosed(register) &&
          !register.recalled_at && { close_postings: null }),
        // Only where a recall has left out what was booked before it.
        ...(!!register.booked_from && !register.recalled_at && { booked_from: null }),
        ...(isClosed(register) && {
          closed_by: Number(register.sent_by ?? register.created_by),
          ...markedSinceCount(
            register,
            lateMarks(records, register, register.sent_by ?? register.created_by),
            // Older ones are given back to a server that has lost them.
            records.time.getTime() - 7 * DAY_MS,
          ),
        }),
        // Its bills are found by both, whatever a later change says.
        register_number: register.register_number || `REG-${randomUUID()}`,
        opened_at: timeOrNone(register.opened_at) || (register.created_at ?? records.time.toISOString()),
      })),
    )
    return Promise.all(registers.map(register => bookEarlier(records, register)))
  },

  /** Its takings are booked once, by the close that stands. */
  clashOf(register, { status, closed_at }) {
    if (!isClosed(register) || !isClosed({ status, closed_at }) || closed_at === register.closed_at)
      return undefined
    return `Register ${register.register_number} had been closed already, with ${formatRupeesCompact(register.closing_cash)} counted. That close stands: please check the cash and its bookings.`
  },

  async change(records, register, { expected_balance_change, ...sent }, personId) {
    const isCounted = OPENING.some(name => readNumber(register[name]) !== null)
    const kept = [
      ...OF_THE_OFFICE,
      ...(isCounted ? OPENING : []),
      ...FINDS_BILLS.filter(name => register[name]),
      ...(HOLDER.some(name => register[name]) ? HOLDER : []),
    ]
    // A device that was away may close what was closed and recalled meanwhile.
    const isOutdated = Boolean(sent.closed_stretch) && sent.closed_stretch !== stretchOf(register)
    const isNext = !isClosed(register) && !isOutdated
    const isOfFormer = isNext && isClosed(sent) && namesFormerClose(register, sent)
    const time = isOfFormer ? { closed_at: records.time.toISOString() } : {}
    const closing = isClosed(sent)
      ? { ...sent, ...time, booked_from: bookedFrom(register) }
      : without(sent, BOOKED)
    const changes = withOneCount(without(inShort(closing), new Set(kept)), records.time)
    const late = lateMarks(records, register, personId)
    const merged = mergeCash(register, changes, late)
    if (isNext) {
      const { closed_at } = changes
      const closed = { ...register, ...changes, ...merged }
      const figures = isClosed(changes) && (await figuresOfClose(records, closed))
      return {
        ...changes,
        ...merged,
        ...(figures
          ? {
              ...figures,
              ...markedSinceCount({ ...closed, ...figures }, late),
              status: 'closed',
              closed_by: personId,
            }
          : runningBalance(register, merged, expected_balance_change)),
        ...(closed_at !== undefined && { closed_at: timeOrNone(closed_at) }),
      }
    }
    if (Object.keys(changes).every(name => RUNNING_FIELDS.includes(name))) return merged
    if (!isClosed(changes)) throw new Refusal(409, 'Use Cash Registry API to change a closed register')
    if (changes.closed_at === register.closed_at) return merged
    // Two devices closed it. The first count stands, and the other one is kept for whoever looks into it.
    const others = Array.isArray(register.other_closes) ? register.other_closes : []
    return { ...merged, ...inShort({ other_closes: [...others, without(changes, LISTS)] }) }
  },
}

/** By its time the ledger finds what a close has booked: no other one may have it. */
const namesFormerClose = ({ count_changes }: ShopRecord, { closed_at }: Fields) =>
  readStoredList<CountChange>(count_changes).some(({ before }) => before?.closed_at === closed_at)

/** A close has one count, whatever its device calls it, and a time: the books and the evening read them. */
function withOneCount(changes: Fields, now: Date): Fields {
  if (!isClosed(changes)) return changes
  const { counted } = storedCashOf(changes)
  return {
    ...changes,
    // Where nobody has counted, that of a former close is none.
    ...named(counted, 'closing_cash', 'closing_balance', 'actual_balance', 'actual_cash'),
    closed_at: getApiDateTimeMs(changes.closed_at) ? changes.closed_at : now.toISOString(),
  }
}

const LISTS = new Set<string>(ENTRY_LISTS)
/** In letters; far more than the close of a busy day has. */
const LONGEST = 100_000

/**
 * Every sale reads its register: what would make that slow is left out, and so the work with it goes on. A float below
 * nothing would hide as much of the takings.
 */
const inShort = (fields: Fields): Fields =>
  Object.fromEntries(
    Object.entries(fields).map(([name, value]) => {
      if (OPENING.includes(name) && readCents(value) < 0) return [name, 0]
      if (JSON.stringify(value ?? null).length <= LONGEST) return [name, value]
      return [name, LISTS.has(name) ? mergeCashEntries(null, value) : undefined]
    }),
  )

/** Another till may have sold into a drawer before this one could tell of it. */
async function bookEarlier(records: RecordWriter, register: ShopRecord): Promise<ShopRecord> {
  const { sales } = await readTaken(records, register)
  records.postpone(
    bookOncePaid,
    sales.map(({ id }) => id),
  )
  return isClosed(register)
    ? records.update('cash_registers', register, {
        ...(await figuresOfClose(records, register)),
        status: 'closed',
      })
    : register
}

/** Of entries that come to a closed drawer. */
export const lateMarks = (
  records: RecordWriter,
  drawer: Pick<ShopRecord, 'business_id'> & Fields,
  personId: unknown,
) => ({
  late_no: records.lastNumber(drawer.business_id) + 1,
  closed_no: Number(drawer.closed_no ?? 0),
  sent_by: Number(personId),
})

/** Of those that the server itself writes for somebody. */
export const marksOf = (records: RecordWriter, drawer: ShopRecord, personId: unknown) =>
  isClosed(drawer) ? lateMarks(records, drawer, personId) : { sent_by: Number(personId) }

/** Each of two devices may lack what the other one paid in or out. What comes after the close is marked as `late`. */
function mergeCash(register: ShopRecord, changes: Fields, late: Partial<CashEntry>): Fields {
  const sent = ENTRY_LISTS.filter(name => changes[name] !== undefined)
  const merged = Object.fromEntries(sent.map(name => [name, mergeCashEntries(register[name], changes[name])]))
  const added = new Set(newEntries(register, merged))
  const marked = changeEntries(merged, entries =>
    entries.map(entry => (isClosed(register) && added.has(entry) ? { ...entry, ...late } : entry)),
  )
  return isClosed(changes) && !isClosed(register) ? timedBy(changes, marked) : marked
}

/** What is dated after the count lay in none, though it came before the close or with it. */
const markedSinceCount = (closed: Fields, late: Partial<CashEntry>, fromMs = 0) =>
  changeEntries(closed, entries =>
    entries.map(entry =>
      !entry.late_no && movedMs(entry) > Math.max(countedMs(closed), fromMs) ? { ...entry, ...late } : entry,
    ),
  )

/** What its count has held, the till that closes a drawer knows best: its own times tell. */
function timedBy(close: Fields, merged: Fields): Fields {
  const times = new Map(newEntries({}, close).map(entry => [entryKeyOf(entry), entry.made_at]))
  return changeEntries(merged, entries =>
    entries.map(entry => {
      const made_at = times.get(entryKeyOf(entry))
      // A slow clock takes what was moved long ago for later than its close.
      return made_at && movedMs({ made_at }) < movedMs(entry) ? { ...entry, made_at } : entry
    }),
  )
}

/** Several devices move money at one drawer, so each one's own figure lacks what the others did: differences count. */
function runningBalance(register: ShopRecord, merged: Fields, change: unknown): Fields {
  const isMoved = Object.keys(merged).length > 0 || change !== undefined
  if (!isMoved || readNumber(register.expected_balance) === null) return {}
  const moved = movedCents({ ...register, ...merged }) - movedCents(register)
  return { expected_balance: toRupees(readCents(register.expected_balance) + moved + readCents(change)) }
}
