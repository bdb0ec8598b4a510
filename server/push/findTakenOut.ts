import { formatRupeesCompact, readCents, toRupees } from '../../common/money'
import type { CashEntry } from '../../common/records/fields/registers'
import type { ShopRecord } from '../../common/records/kinds'
import {
  cashCentsOf,
  changeEntries,
  endKeyOf,
  isCardEntry,
  movedCents,
  movedMs,
  PART_PAYMENT,
  readCashEntries,
  reasonOfEdit,
} from '../../common/register/registerCash'
import { firstText } from '../../common/text/cleanText'
import { toEpochMs } from '../../common/time/time'
import type { Queries } from '../database/database'
import { countedMs } from '../records/effects/closeFigures'
import type { Fields } from '../records/effects/effects'
import { countedElsewhere } from '../records/effects/intoDrawers'
import { type RecordRow, toRecord } from '../records/read'
import { readBranchSwitches } from '../settings/routes'
import type { Span, Stray, Strays } from './findStray'
import { keysOf } from './findUncounted'

/** Cash that has left a drawer, as somebody says after its close: as much that was missing would not be any more. */
export async function findTakenOut(queries: Queries, [businessId, afterNo, untilNo]: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    'select * from cash_registers where business_id = $1 and change_no > $2 order by id',
    [businessId, afterNo],
  )
  const isNew = ({ late_no }: CashEntry) => Number(late_no) > afterNo && Number(late_no) <= untilNo
  const taken: Stray[] = []
  for (const row of rows) {
    const drawer = toRecord<'cash_registers'>(row)
    const outs = readCashEntries(drawer.cash_outs).filter(entry => isNew(entry) && !isCardEntry(entry))
    const ends = readCashEntries(drawer.ended_parts).filter(isNew)
    if (outs.length + ends.length === 0 || drawer.closed_uncounted) continue
    // There nobody counts.
    const switches = await readBranchSwitches(queries, businessId, Number(drawer.branch_id))
    if (switches.skip_cash_registry) continue
    for (const { amount, reason, sent_by } of [
      ...(await notMoved(queries, drawer, outs)),
      ...(await notSold(queries, drawer, ends)),
    ])
      taken.push({
        ...{ ...drawer, kind: 'cash_registers', cents: readCents(amount), sent_by },
        trouble: `${formatRupeesCompact(amount)} for "${firstText(reason, 'nothing')}"`,
      })
  }
  return { title: 'Cash out told after a close', taken }
}

/** Tills move money between two drawers where one has taken it for a bill of the other. */
function counterpartOf({ reason, local_id }: CashEntry): Parameters<typeof countedElsewhere>[2] {
  const isOfEdit = reason?.startsWith(reasonOfEdit(''))
  return isOfEdit ? ['reason', String(reason)] : ['local_id', String(local_id).replace(/-ended$/, '')]
}

/** Each takes a look at all drawers. */
const MOST_LOOKS = 50

/** What of it lies in no other drawer. */
async function notMoved(queries: Queries, drawer: ShopRecord, outs: readonly CashEntry[]) {
  const moved = new Map<string, number>()
  const found: CashEntry[] = []
  for (const out of outs.toSorted((a, b) => movedMs(a) - movedMs(b))) {
    const [name, value] = counterpartOf(out)
    // What came after the count explains nothing that was missing in it.
    const untilMs = movedMs(out) <= countedMs(drawer) ? countedMs(drawer) : Number.POSITIVE_INFINITY
    const isAlike = (entry: CashEntry) =>
      entry[name] === value && !outs.includes(entry) && movedMs(entry) <= untilMs
    const ownCents = movedCents(changeEntries(drawer, entries => entries.filter(isAlike)))
    const elsewhere =
      moved.get(value) ??
      (moved.size < MOST_LOOKS
        ? // A bill may be edited to and fro. Other money that was put in here was counted here.
          (name === 'reason' ? ownCents : Math.min(0, ownCents)) +
          (await countedElsewhere(queries, drawer, [name, value]))
        : 0)
    const cents = readCents(out.amount)
    moved.set(value, Math.max(0, elsewhere - cents))
    if (cents > elsewhere) found.push({ ...out, amount: toRupees(cents - Math.max(0, elsewhere)) })
  }
  return found
}

const MINUTE_MS = 60_000

/** Part payments that are said to have ended in the drawer that took them, where no bill did. */
async function notSold(queries: Queries, drawer: ShopRecord, ends: readonly CashEntry[]) {
  if (ends.length === 0) return []
  const bills = await queries.query<Fields>(
    `select created_at, change_no, data->'original_bill_data' as original from sales
      where business_id = $1 and branch_id = $2 and lower(data->>'cash_register_id') = $3 and created_at >= $4
        and change_no > $5 and deleted_at is null`,
    [...keysOf(drawer), Math.min(...ends.map(({ closed_no }) => Number(closed_no ?? 0)))],
  )
  const times = bills.flatMap(({ created_at, change_no, original }) => {
    const { edit_made_at, edited_at } = Object(original)
    return [created_at, edit_made_at, edited_at].map(time => ({ ms: toEpochMs(time), no: Number(change_no) }))
  })
  const found: CashEntry[] = []
  for (const end of ends) {
    const endedMs = toEpochMs(end.created_at)
    const isPart = ({ local_id, reason }: CashEntry) =>
      reason === PART_PAYMENT && endKeyOf(local_id) === end.local_id
    const cents = cashCentsOf(readCashEntries(drawer.cash_ins).filter(isPart))
    const isSold = times.some(
      ({ ms, no }) => no > Number(end.closed_no ?? 0) && Math.abs(ms - endedMs) < MINUTE_MS,
    )
    if (cents > 0 && !isSold) found.push({ ...end, amount: toRupees(cents) })
  }
  return found
}
