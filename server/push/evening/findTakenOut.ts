import { formatRupeesCompact, readCents, toRupees } from '../../../common/money'
import type { CashEntry } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { partEntryOf } from '../../../common/register/partPayments'
import {
  cashCentsOf,
  changeEntries,
  endKeyOf,
  GIVEN_BACK,
  hasFullList,
  isCardEntry,
  isOfEdit,
  isTakenElsewhere,
  movedCents,
  movedMs,
  PART_PAYMENT,
  partKeyOf,
  readCashEntries,
  TAKEN_ELSEWHERE,
} from '../../../common/register/registerCash'
import { firstText } from '../../../common/text/cleanText'
import { toEpochMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { countedMs, isClosed, isUncounted } from '../../records/effects/closeFigures'
import type { Fields } from '../../records/effects/effects'
import { findPartPayments } from '../../records/effects/heldBills'
import { countedElsewhere, entriesOf, moveOf } from '../../records/effects/intoDrawers'
import { type RecordRow, toRecord } from '../../records/read'
import { findMoved, type Half, halvesOf } from './findMoved'
import { keysOf } from './findUncounted'
import {
  COLUMNS,
  isCounting,
  isWithin,
  type Row,
  type Span,
  type Stray,
  type Strays,
  withCash,
} from './strays'

/**
 * Cash that has left a drawer, as somebody says after its close: as much that was missing would not be any more. What went
 * out for an edit that another one replaced is told by itself: nobody need have done wrong.
 */
export async function findTakenOut(queries: Queries, span: Span): Promise<Strays[]> {
  const rows = await queries.query<RecordRow>(
    'select * from cash_registers where business_id = $1 and change_no > $2 order by id',
    span.slice(0, 2),
  )
  const isNew = ({ late_no }: CashEntry) => isWithin(span, late_no)
  const [taken, replaced]: [Stray[], Stray[]] = [[], []]
  const [unsold, partly]: [Stray[], Stray[]] = [[], []]
  const full: Stray[] = []
  const halves: Half[] = []
  for (const row of rows) {
    const drawer = toRecord<'cash_registers'>(row)
    const outs = readCashEntries(drawer.cash_outs).filter(entry => isNew(entry) && !isCardEntry(entry))
    const ends = readCashEntries(drawer.ended_parts).filter(isNew)
    const itsHalves = halvesOf(drawer, span)
    const isCounted = isClosed(drawer) && isWithin(span, drawer.closed_no)
    const open = [
      ...readCashEntries(drawer.ended_parts).filter(({ reason }) => reason !== GIVEN_BACK),
      ...readCashEntries(drawer.cash_outs).filter(({ reason }) => reason === TAKEN_ELSEWHERE),
    ].filter(one => isCounted && !one.late_no && !one.bill_id && !isCardEntry(one))
    const isFull = isCounted && hasFullList(drawer)
    if (
      (!isFull && outs.length + ends.length + open.length + itsHalves.length === 0) ||
      !(await isCounting(queries, drawer))
    )
      continue
    if (isFull)
      full.push({
        ...{ ...drawer, kind: 'cash_registers', cents: 0, sent_by: drawer.closed_by },
        trouble: 'with more cash put in or out than it can list',
      })
    halves.push(...itsHalves)
    const told = outs.filter(out => !out.bill_id)
    const strayOf = ({ amount, reason, sent_by }: CashEntry): Stray => ({
      ...{ ...drawer, kind: 'cash_registers', cents: readCents(amount), sent_by },
      trouble: `${formatRupeesCompact(amount)} for "${firstText(reason, 'nothing')}"`,
    })
    taken.push(...(await notMoved(queries, drawer, told)).map(strayOf))
    const parts = await findPartPayments(
      queries,
      drawer,
      open.map(({ local_id }) => partKeyOf(String(local_id))),
    )
    const cashOf = (end: CashEntry) =>
      Math.max(
        end.reason === TAKEN_ELSEWHERE ? readCents(end.amount) : 0,
        ...parts
          .filter(part => endKeyOf(part.local_id) === end.local_id)
          .map(part => cashCentsOf([partEntryOf(part)])),
      )
    for (const { amount, sent_by, bill } of await notSold(queries, drawer, open, cashOf)) {
      const stray = { ...drawer, kind: 'cash_registers', cents: readCents(amount), sent_by } as const
      if (bill) partly.push({ ...stray, trouble: `with bill ${bill}` })
      else unsold.push(stray)
    }
    taken.push(...(await notSold(queries, drawer, ends)).map(strayOf))
    if (!isUncounted(drawer)) replaced.push(...outs.filter(out => out.bill_id).map(strayOf))
  }
  return [
    { title: 'Cash out told after a close', taken },
    // Its drawer expects it no more.
    { title: 'Part payment ended without a sale', done: 'told', taken: unsold },
    // Its customer has taken less than he had paid for.
    { title: 'Given back of a part payment', done: 'told', taken: partly },
    ...(await findMoved(queries, halves, span)),
    { title: 'Cash out for a bill that was edited at two tills', done: 'last edited', taken: replaced },
    { title: 'Please check', done: 'closed', taken: full },
  ]
}

/** Each takes a look at all drawers. */
const MOST_LOOKS = 50

/** What leaves a drawer for another one says so; all else has left the shop. */
const isHalf = (entry: CashEntry) => entry.reason === GIVEN_BACK || isTakenElsewhere(entry)

/** What of it lies in no other drawer. */
async function notMoved(queries: Queries, drawer: ShopRecord, outs: readonly CashEntry[]) {
  const moved = new Map<string, number>()
  const found = outs.filter(out => !isHalf(out))
  for (const out of outs.filter(isHalf).toSorted((a, b) => movedMs(a) - movedMs(b))) {
    const move = moveOf(out)
    const name = move.join()
    // What came after the count explains nothing that was missing in it.
    const untilMs = movedMs(out) <= countedMs(drawer) ? countedMs(drawer) : Number.POSITIVE_INFINITY
    const isOther = (entry: CashEntry) => !outs.includes(entry) && movedMs(entry) <= untilMs
    const ownCents = movedCents(changeEntries(entriesOf(drawer, move), entries => entries.filter(isOther)))
    const elsewhere =
      moved.get(name) ??
      (moved.size < MOST_LOOKS
        ? // A bill may be edited to and fro. Other money that was put in here was counted here.
          (move[0] === 'reason' ? ownCents : Math.min(0, ownCents)) +
          (await countedElsewhere(queries, drawer, move, { isCounted: true }))
        : 0)
    const cents = readCents(out.amount)
    moved.set(name, Math.max(0, elsewhere - cents))
    if (cents > elsewhere) found.push({ ...out, amount: toRupees(cents - Math.max(0, elsewhere)) })
  }
  return found
}

const MINUTE_MS = 60_000
/** In changes: a till tells one after the other. */
const TOGETHER = 100

/** Part payments that are said to have ended in the drawer that took them, where no bill did, or only a smaller one. */
async function notSold(
  queries: Queries,
  drawer: ShopRecord,
  ends: readonly CashEntry[],
  /** What is known of a part payment that its drawer need not list. */
  toldCentsOf: (end: CashEntry) => number = () => 0,
): Promise<(CashEntry & { bill?: unknown })[]> {
  if (ends.length === 0) return []
  const bills = await queries.query<Row & Fields>(
    `select ${COLUMNS}, change_no, data->'original_bill_data' as original from sales
      where business_id = $1 and branch_id = $2 and lower(data->>'cash_register_id') = $3 and created_at >= $4
        and change_no > $5 and deleted_at is null`,
    [...keysOf(drawer), Math.min(...ends.map(({ closed_no }) => Number(closed_no ?? 0)))],
  )
  const sold = bills.map(bill => {
    const { edit_made_at, edited_at } = Object(bill.original)
    return {
      ...withCash(bill),
      no: Number(bill.change_no),
      bill: bill.sale_number,
      times: [bill.made_at, bill.created_at, edit_made_at, edited_at].map(toEpochMs).filter(ms => ms > 0),
    }
  })
  // An older bill lies in its own drawer, and only what its edit brought in this one.
  const edits = readCashEntries(drawer.cash_ins).filter(isOfEdit)
  const paid = [
    ...sold,
    ...edits.map(one => ({
      cents: cashCentsOf([one]),
      no: Infinity,
      bill: one.reason,
      times: [movedMs(one)],
    })),
  ]
  const found: (CashEntry & { bill?: unknown })[] = []
  for (const end of ends) {
    const endedMs = movedMs(end)
    // No count has expected one that came together with its end.
    const isPart = ({ local_id, reason, late_no }: CashEntry) =>
      reason === PART_PAYMENT &&
      endKeyOf(local_id) === end.local_id &&
      !(late_no && Number(end.late_no) - late_no < TOGETHER)
    const cents = Math.max(toldCentsOf(end), cashCentsOf(readCashEntries(drawer.cash_ins).filter(isPart)))
    const near = paid.filter(
      one => one.no > Number(end.closed_no ?? 0) && one.times.some(ms => Math.abs(ms - endedMs) < MINUTE_MS),
    )
    const bill = near.find(one => one.cents >= cents) ?? near.toSorted((a, b) => b.cents - a.cents)[0]
    const soldCents = Math.min(cents, bill?.cents ?? 0)
    if (bill) bill.cents -= soldCents
    if (cents > soldCents)
      found.push({ ...end, amount: toRupees(cents - soldCents), ...(soldCents > 0 && { bill: bill?.bill }) })
  }
  return found
}
