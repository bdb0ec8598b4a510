import { readCents, sumOf } from '../../../common/money'
import type { CashEntry } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import {
  cashCentsOf,
  countedEntries,
  isCardEntry,
  movedMs,
  readCashEntries,
  reasonOfEdit,
} from '../../../common/register/registerCash'
import { firstText, plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import {
  changedSinceCount,
  countedMs,
  DAY_MS,
  isClosed,
  isUncounted,
  madeMs,
} from '../../records/effects/closeFigures'
import type { Fields } from '../../records/effects/effects'
import { countedElsewhere, ofEdits } from '../../records/effects/intoDrawers'
import { type RecordRow, toRecord } from '../../records/read'
import {
  COLUMNS,
  hasNumberIn,
  isCounting,
  type Row,
  type Span,
  type Stray,
  type Strays,
  wasEdited,
  withCash,
} from './strays'

/** Of what came later. */
const SMALL = 0.1
const IN_NO_COUNT = 'Money in no count'

/** Cash that the count of its drawer has not held, by drawer. */
export async function findUncounted(queries: Queries, span: Span): Promise<Strays[]> {
  const found: Strays[] = []
  for (const drawer of await findClosed(queries, span)) {
    const strays = [
      await findUncountedIn(queries, drawer, span),
      await findChangedIn(queries, drawer, span),
    ].filter(one => one?.taken.length)
    if (strays.length > 0 && (await isCounting(queries, drawer))) found.push(...strays.filter(one => !!one))
  }
  return found
}

/** Those that have changed since. Older ones may share the number of a newer one, which has the cash. */
async function findClosed(queries: Queries, [businessId, afterNo, untilNo]: Span): Promise<ShopRecord[]> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers drawer
      where business_id = $1 and change_no > $2
        and not exists (
          select from cash_registers newer
           where business_id = $1 and branch_id = drawer.branch_id
             and lower(data->>'register_number') = lower(drawer.data->>'register_number')
             and data->>'opened_at' > drawer.data->>'opened_at')
      order by id`,
    [businessId, afterNo],
  )
  return rows
    .map(row => toRecord<'cash_registers'>(row))
    .filter(drawer => isClosed(drawer) && Number(drawer.closed_no ?? 0) <= untilNo)
}

/** Its records have its number, and are no older than its opening, whose clock may run ahead. */
export const keysOf = ({ business_id, branch_id, register_number, opened_at }: ShopRecord) => [
  ...[business_id, branch_id, plainText(register_number)],
  new Date(getApiDateTimeMs(opened_at) - DAY_MS),
]

/**
 * What came into it after the count, and what was sold before that, told after the close, and was not there. Each is found
 * once: when both it and the close have come.
 */
async function findUncountedIn(
  queries: Queries,
  drawer: ShopRecord,
  [, afterNo, untilNo]: Span,
): Promise<Strays | undefined> {
  const closedNo = Number(drawer.closed_no ?? 0)
  // There nobody counted what came later, whatever its time.
  const isWithoutCount = isUncounted(drawer)
  const sinceCents = isWithoutCount
    ? Number.POSITIVE_INFINITY
    : Math.max(0, readCents(drawer.cash_after_close))
  const missingAtRecall = missingAtRecallOf(drawer)
  const missingAtClose = Math.max(0, -readCents(drawer.difference))
  if (sinceCents + missingAtRecall + missingAtClose === 0) return undefined
  const fromNo = closedNo > afterNo ? 0 : Math.max(afterNo, closedNo)
  const rows = await queries.query<Row>(
    `select ${COLUMNS} from records
      where business_id = $1 and branch_id = $2 and kind in ('sales', 'customer_payments') and deleted_at is null
        and lower(data->>'cash_register_id') = $3 and created_at >= $4
        and change_no > $5 and created_no > $5 and created_no <= $6
      order by id`,
    [...keysOf(drawer), fromNo, untilNo],
  )
  const isLater = ({ created_no }: Row) => Number(created_no) > closedNo
  const isSince = (row: Row) => (isWithoutCount ? isLater(row) : madeMs(row) > countedMs(drawer))
  const putIn = putInLate(drawer, [fromNo, untilNo])
  const since = sinceCents > 0 ? [...rows.filter(isSince).map(withCash), ...putIn.since] : []
  // Cash of a bill that somebody else has put under this drawer may never have been there.
  const holders = [drawer.cashier_id, drawer.created_by].map(String)
  const isOthers = (row: Row) => !holders.includes(String(row.sent_by ?? row.created_by))
  // A recall has counted what was paid before it.
  const isRecalled = (row: Row) =>
    Number(row.created_no) > recalledNo(drawer) && madeMs(row) <= getApiDateTimeMs(drawer.recalled_at)
  const isLate = (row: Row) => isLater(row) || isRecalled(row)
  const before = rows.filter(row => !isSince(row))
  const late = [...before.filter(isLate).map(withCash), ...putIn.before]
  const missingCents = missingAtClose + (before.some(isRecalled) ? missingAtRecall : 0)
  const lackingCents = lackingOf(late, missingCents, SMALL)
  const others = before.filter(row => !isLate(row) && isOthers(row)).map(withCash)
  // A little that is missing may be her own wrong change, though a colleague has helped.
  const isMuch = sumOf(others, ({ cents }) => cents) > SMALL * readCents(drawer.expected_balance)
  const lackingOthersCents = isMuch ? lackingOf(others, missingCents - lackingCents, 0.5) : 0
  return {
    title: IN_NO_COUNT,
    drawer: String(drawer.register_number),
    taken: [...since, ...(lackingCents ? late : []), ...(lackingOthersCents ? others : [])],
    mostCents: sinceCents + lackingCents + lackingOthersCents,
  }
}

/** How much of it is missing. A count that lacks a smaller part has held it. */
function lackingOf(strays: readonly Stray[], missingCents: number, part: number): number {
  const cents = sumOf(strays, one => one.cents)
  return missingCents < cents * part ? 0 : Math.min(missingCents, cents)
}

/** What somebody says after the close was put in, since its count or before. */
function putInLate(drawer: ShopRecord, [afterNo, untilNo]: [number, number]) {
  const toStray = (entry: CashEntry): Stray => ({
    ...{ ...drawer, kind: 'cash_registers', sent_by: entry.sent_by },
    cents: cashCentsOf(isCardEntry(entry) ? [] : [entry]),
    trouble: `"${firstText(entry.reason, 'cash in')}"`,
  })
  const late = countedEntries(drawer, 'cash_ins').filter(
    ({ late_no }) => Number(late_no) > afterNo && Number(late_no) <= untilNo,
  )
  const isSince = (entry: CashEntry) => isUncounted(drawer) || movedMs(entry) > countedMs(drawer)
  // Before it, an edit has taken as much off its bill.
  const isOfEdit = ({ reason }: CashEntry) => reason?.startsWith(reasonOfEdit('')) === true
  return {
    since: late.filter(isSince).map(toStray),
    before: late.filter(entry => !isSince(entry) && !isOfEdit(entry)).map(toStray),
  }
}

const recallOf = ({ count_changes }: ShopRecord) =>
  readStoredList<Fields>(count_changes).findLast(({ right }) => right === 'recall')

/** By which change it was taken up again last. */
const recalledNo = (drawer: ShopRecord) => Number(recallOf(drawer)?.no ?? Number.POSITIVE_INFINITY)

/** Without what was taken out between the close and the recall: that is told by itself. */
function missingAtRecallOf(drawer: ShopRecord): number {
  const { before, cash_count } = recallOf(drawer) ?? {}
  const takenOut = Math.max(0, readCents(Object(before).closing_cash) - readCents(cash_count))
  return Math.max(0, -readCents(drawer.recall_cash_adjustment) - takenOut)
}

/**
 * A till puts what an edit brings into the drawer that is open then, and takes as much out of this one. That, and what went
 * out for an edit that another one replaced, makes up for a bill once, and not anew each evening.
 */
async function notElsewhere(queries: Queries, drawer: ShopRecord, bill: ShopRecord, newCents: number) {
  const all = changedSinceCount(drawer, 'sales', bill, 0)
  // The count has held what was there before it, unless all of this came late.
  const isSince = (entry: CashEntry) => (all.cents ? movedMs(entry) > countedMs(drawer) : entry.late_no)
  const replacedCents = cashCentsOf(
    readCashEntries(drawer.cash_outs).filter(entry => entry.bill_id === bill.id && isSince(entry)),
  )
  const elsewhere = (await countedElsewhere(queries, drawer, ofEdits(bill))) + replacedCents
  const cents = (all.cents || all.late) - elsewhere
  return Math.max(0, cents) - Math.max(0, cents - newCents)
}

interface Changed extends RecordRow {
  kind: 'expenses' | 'customer_payments' | 'sales'
  change_no: number
}

/**
 * What an expense that was lowered after the count has given back to the drawer, and a payment or bill that was raised has
 * brought: nobody counted that. A sum that was mistyped before it was there, as an excess.
 */
async function findChangedIn(
  queries: Queries,
  drawer: ShopRecord,
  [, afterNo, untilNo]: Span,
): Promise<Strays | undefined> {
  const closedNo = Number(drawer.closed_no ?? 0)
  const rows = await queries.query<Changed>(
    `select * from records
      where business_id = $1 and branch_id = $2
        and lower(data->>'cash_register_id') = $3 and created_at >= $4 and change_no > $5
        and (kind in ('expenses', 'customer_payments')
             and (${hasNumberIn(`data->'earlier_sums'`, '$[*].no', '$5', '$6')}
                  or deleted_at is not null and coalesce((data->>'deleted_no')::bigint, change_no) between $5 + 1 and $6)
             or kind = 'sales' and deleted_at is null and ${wasEdited('$5', '$6')})
      order by id`,
    [...keysOf(drawer), closedNo > afterNo ? 0 : afterNo, untilNo],
  )
  const [since, late]: [Stray[], Stray[]] = [[], []]
  // One sum that was mistyped may make up for another.
  let sinceCents = 0
  for (const row of rows) {
    const { kind, change_no } = row
    const record: ShopRecord = { ...toRecord(row), kind }
    const changed = changedSinceCount(drawer, kind, { ...record, change_no }, afterNo)
    const cents = changed.cents || changed.late
    const stray = {
      ...record,
      cents: kind === 'sales' && cents > 0 ? await notElsewhere(queries, drawer, record, cents) : cents,
      sent_by: changed.by,
      deleted_by: null,
    }
    const isSince = changed.cents !== 0 || isUncounted(drawer)
    if (isSince) sinceCents += stray.cents
    if (stray.cents > 0) (isSince ? since : late).push(stray)
  }
  // A device may name one without a count.
  const difference = isUncounted(drawer) ? 0 : readCents(drawer.difference)
  const lackingCents = lackingOf(late, Math.max(0, -difference), SMALL)
  const taken = lackingCents ? [...since, ...late] : since
  const mostCents = Math.max(0, sinceCents - Math.max(0, difference)) + lackingCents
  // A count that lacks a little has held it.
  if (mostCents <= SMALL * sumOf(taken, ({ cents }) => cents)) return undefined
  return {
    title: IN_NO_COUNT,
    drawer: String(drawer.register_number),
    done: 'changed after it',
    taken,
    mostCents,
  }
}
