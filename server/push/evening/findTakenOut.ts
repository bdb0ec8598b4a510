import { groupBy } from '../../../common/groupBy'
import { formatRupeesCompact, readCents, sumOf, toRupees } from '../../../common/money'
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
  movedCents,
  movedMs,
  PART_PAYMENT,
  partKeyOf,
  readCashEntries,
  reasonOfEdit,
  TAKEN_ELSEWHERE,
} from '../../../common/register/registerCash'
import { wasSoldAtRegister } from '../../../common/register/registers'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { isStillToCome } from '../../../common/sale/returnValue'
import { firstText } from '../../../common/text/cleanText'
import { toEpochMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { countedMs, isClosed, isUncounted } from '../../records/effects/closeFigures'
import type { Fields } from '../../records/effects/effects'
import { findPersonName } from '../../records/effects/firstSum'
import { findPartPayments } from '../../records/effects/heldBills'
import {
  countedElsewhere,
  entriesOf,
  isOfOrder,
  missingForEdits,
  moveOf,
  sumsOfMoves,
} from '../../records/effects/intoDrawers'
import { type RecordRow, toRecord } from '../../records/read'
import { keysOf } from './findUncounted'
import {
  COLUMNS,
  changesOf,
  isCounting,
  isWithin,
  type Row,
  type Span,
  type Stray,
  type Strays,
  WITH_CHANGES,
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
  const { looked, crowds } = withoutCrowds(halves)
  const { lacking, givenBack } = await findLacking(queries, looked, span)
  return [
    { title: 'Cash out told after a close', taken },
    // Its drawer expects it no more.
    { title: 'Part payment ended without a sale', done: 'told', taken: unsold },
    // Its customer has taken less than he had paid for.
    { title: 'Given back of a part payment', done: 'told', taken: partly },
    { title: 'Taken at another drawer, but in none', done: 'told', taken: lacking },
    // By bank, say, it may have been paid ahead, or never.
    { title: 'Given back for an online order', done: 'told', taken: givenBack },
    { title: 'Cash out for a bill that was edited at two tills', done: 'last edited', taken: replaced },
    { title: 'Please check', done: 'closed', taken: full },
    { title: 'Please check', done: 'told', taken: crowds },
  ]
}

/** What has left a drawer since another one took it for the same bill, or because that ended where it was taken. */
interface Half {
  drawer: ShopRecord
  entry: CashEntry
  isEnd: boolean
}

function halvesOf(drawer: ShopRecord, span: Span): Half[] {
  const isCounted = isClosed(drawer) && isWithin(span, drawer.closed_no)
  const outs = readCashEntries(drawer.cash_outs).filter(
    out =>
      isCounted &&
      !(out.late_no || out.bill_id || isCardEntry(out)) &&
      (out.reason === TAKEN_ELSEWHERE || out.reason?.startsWith(reasonOfEdit(''))),
  )
  const ends = readCashEntries(drawer.ended_parts).filter(({ late_no }) =>
    late_no ? isWithin(span, late_no) : isCounted,
  )
  return [...ends, ...outs].map(entry => ({ drawer, entry, isEnd: ends.includes(entry) }))
}

/** Of each person: no till moves as much in a day. */
const MOST_HALVES = 1000

/** Among thousands that balance, nobody would see the one that does not: then owners hear who has told of so many. */
function withoutCrowds(halves: readonly Half[]) {
  const crowds: Stray[] = []
  const looked = [...groupBy(halves, ({ entry }) => entry.sent_by).values()].flatMap(own => {
    for (const { drawer, entry } of own.slice(MOST_HALVES, MOST_HALVES + 1))
      crowds.push({
        ...{ ...drawer, kind: 'cash_registers', cents: 0, sent_by: entry.sent_by },
        trouble: 'and others, between which more was moved than can be looked through',
      })
    return own.slice(0, MOST_HALVES)
  })
  return { looked, crowds }
}

/** It must have come into the other one, and once: nobody would miss it in either. */
async function findLacking(queries: Queries, halves: readonly Half[], span: Span) {
  const [lacking, givenBack]: [Stray[], Stray[]] = [[], []]
  for (const ofBranch of groupBy(halves, ({ drawer }) => drawer.branch_id).values()) {
    const [first] = ofBranch
    if (!first) continue
    // What went out tells more than the end.
    const known = ofBranch.toSorted((a, b) => Number(b.isEnd) - Number(a.isEnd))
    const moves = new Map(known.map(half => [moveOf(half.entry).join(), half]))
    const sums = await sumsOfMoves(
      queries,
      first.drawer,
      [...moves.values()].map(({ entry }) => moveOf(entry)),
    )
    const gone = await goneAgain(queries, first.drawer, [...moves.values()])
    for (const [move, { drawer, entry }] of moves) {
      const sum = sums.get(move)
      const cents = Math.max(0 - (sum?.cents ?? 0), gone.get(entry.reason) ?? 0)
      if (!sum || cents <= 0) continue
      const bill = await findOfNoDrawer(queries, span, drawer, entry, cents)
      if (bill && !bill.isOrder) continue
      // Then whoever has told of the payment has kept it.
      const [part] = sum.isTaken ? [] : await findPartPayments(queries, drawer, [moveOf(entry)[1]])
      const names: string[] = []
      for (const ender of sum.enders) names.push((await findPersonName(queries, Number(ender))) ?? 'somebody')
      const ended = names.length > 0 ? `, where ${names.join(' and ')} had ended it` : ''
      for (const sent_by of part?.sent_by ? [part.sent_by] : sum.claimants)
        (bill ? givenBack : lacking).push({
          ...{ ...drawer, kind: 'cash_registers', cents, sent_by },
          trouble: `"${firstText(entry.reason)}"${ended}`,
        })
    }
  }
  return { lacking, givenBack }
}

/** The cash that has paid for online orders and is in no drawer any more, on whatever day it came: by the reasons of its moves. */
async function goneAgain(queries: Queries, { business_id, branch_id }: ShopRecord, halves: readonly Half[]) {
  const gone = new Map<unknown, number>()
  const reasons = halves.flatMap(({ entry }) => entry.reason ?? [])
  const bills = await queries.query<Row>(
    `select ${WITH_CHANGES} from sales
      where business_id = $1 and branch_id = $2 and deleted_at is null and data->>'sale_number' = any($3)
        and coalesce(data->>'cash_register_id', '') = ''`,
    [business_id, branch_id, reasons.map(reason => reason.slice(reasonOfEdit('').length))],
  )
  for (const bill of bills)
    if (await isOfOrder(queries, bill))
      gone.set(reasonOfEdit(bill.sale_number), new Map(await missingForEdits(queries, bill)).get('cash') ?? 0)
  return gone
}

/** The bill that edits have lowered by as much, where no drawer has taken its money: that of an online order, say. */
async function findOfNoDrawer(
  queries: Queries,
  span: Span,
  { business_id, branch_id }: ShopRecord,
  { reason }: CashEntry,
  cents: number,
) {
  if (!reason?.startsWith(reasonOfEdit(''))) return undefined
  const bills = await queries.query<Row & Fields>(
    `select ${WITH_CHANGES}, data->>'cash_register_id' as cash_register_id, data->'is_undelivered' as is_undelivered
       from sales
      where business_id = $1 and branch_id = $2 and data->>'sale_number' = $3`,
    [business_id, branch_id, reason.slice(reasonOfEdit('').length)],
  )
  for (const bill of bills) {
    if (wasSoldAtRegister(bill)) continue
    // What was ordered online may have been paid otherwise.
    const isOrder = await isOfOrder(queries, bill)
    // Of a new one nobody has heard that its money is in no drawer: there may have been none.
    if (!isOrder && isWithin(span, bill.created_no)) continue
    const centsOf = (row: Row) => (isOrder ? paidCentsOf(row) : withCash(row).cents)
    // Anybody can send a small one of that number, or name one that no edit has lowered.
    const changes = changesOf(bill, centsOf)
    // What an edit has raised first had to come in.
    const lowered = (changes[0]?.before ?? 0) - (changes.at(-1)?.after ?? 0)
    if (lowered >= cents) return { isOrder }
  }
  return undefined
}

/** Nobody can give back what was still to come with the goods. */
const paidCentsOf = (bill: Row) =>
  sumOf(Object.entries(splitPaymentAmount(bill.payment_method, bill.total_amount)), ([method, amount]) =>
    isStillToCome(bill, method) ? 0 : readCents(amount),
  )

/** Each takes a look at all drawers. */
const MOST_LOOKS = 50

/** What of it lies in no other drawer. */
async function notMoved(queries: Queries, drawer: ShopRecord, outs: readonly CashEntry[]) {
  const moved = new Map<string, number>()
  const found: CashEntry[] = []
  for (const out of outs.toSorted((a, b) => movedMs(a) - movedMs(b))) {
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
  const edits = readCashEntries(drawer.cash_ins).filter(one => one.reason?.startsWith(reasonOfEdit('')))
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
