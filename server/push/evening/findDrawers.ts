import { readCents } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import { isFullRole } from '../../../common/staff/permissions'
import { firstText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { toEpochMs } from '../../../common/time/time'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { DAY_MS, isOfRecall } from '../../records/effects/closeFigures'
import { type RecordRow, toRecord } from '../../records/read'
import { hasNumberIn, isCounting, isWithin, type Span, type Stray, type Strays } from './strays'

/**
 * Drawers that were counted again: with less, nobody misses it from then on; with more, whoever closes them has to have it.
 * Owners know what they have counted.
 */
export async function findCountedAgain(queries: Queries, span: Span): Promise<Strays[]> {
  const [businessId, afterNo, untilNo] = span
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and change_no > $2 and ${hasNumberIn(`data->'count_changes'`, '$[*].no', '$2', '$3')}
      order by id`,
    span,
  )
  const found: Strays[] = []
  for (const row of rows) {
    const drawer = toRecord<'cash_registers'>(row)
    const changes = readStoredList<CountChange>(drawer.count_changes)
    const tell = async (cents: number, trouble: string, counted_by: unknown, by: unknown) => {
      if (isFullRole((await findMemberById(queries, Number(by), businessId))?.role)) return
      found.push({
        ...{ title: 'Counted again', done: 'counted', also: { done: 'then', people: [by] } },
        taken: [{ ...drawer, kind: 'cash_registers', cents, sent_by: counted_by, trouble }],
      })
    }
    for (const { cents, counted_by, by } of raisesOf(changes, span))
      await tell(cents, 'with more than before', counted_by, by)
    for (const [place, { held, counted_by }] of changes.entries()) {
      if (held === undefined) continue
      // What was mistyped may have been put right since.
      const next = changes.findIndex((one, later) => later > place && one.held !== undefined)
      const counts = changes.slice(place, next < 0 ? undefined : next)
      const lastUntil = (changeNo: number) => counts.findLast(({ no }) => Number(no) <= changeNo)
      const lessBy = (count?: CountChange) =>
        count ? Math.max(0, readCents(held) - readCents(count.cash_count)) : 0
      const last = lastUntil(untilNo)
      const cents = lessBy(last) - lessBy(lastUntil(afterNo))
      if (last && cents > 0) await tell(cents, 'with less than before', counted_by, last.by)
    }
  }
  return found
}

/** Where nobody finds a few rupees more. */
const SMALL_PART = 0.01

/** By how much each person has raised a count, whatever he made of it in between. */
function raisesOf(changes: readonly CountChange[], span: Span) {
  const raises: { cents: number; counted_by: unknown; by: unknown }[] = []
  let first: CountChange | undefined
  let counted_by: unknown
  for (const [place, change] of changes.entries()) {
    const { by, no, cash_count, held } = change
    const [previous, next] = [changes[place - 1], changes[place + 1]]
    if (held !== undefined || previous?.by !== by) {
      first = change
      counted_by = held === undefined ? previous?.by : change.counted_by
    }
    const goesOn = next?.by === by && next?.held === undefined && isWithin(span, next?.no)
    const formerCents = readCents(first?.former_count)
    const cents = readCents(cash_count) - formerCents
    if (!goesOn && isWithin(span, no) && first?.former_count != null && cents > SMALL_PART * formerCents)
      raises.push({ cents, counted_by, by })
  }
  return raises
}

const wasRecalled = hasNumberIn(`data->'count_changes'`, '$[*] ? (@.right == "recall").no', '$2', '$3')

/** Nobody counts what lies in a drawer that was left open. Tills close those of a former day before they sell. */
export async function findLeftOpen(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and change_no > $2
        and (change_no <= $3 or created_no > $2 and created_no <= $3 or ${wasRecalled})
        and deleted_at is null and data->>'status' is distinct from 'closed' and created_at < $4
      order by id`,
    [...span, new Date(Date.now() - DAY_MS)],
  )
  const taken: Stray[] = []
  for (const row of rows) {
    const drawer = toRecord<'cash_registers'>(row)
    // Whoever took it up again has counted it.
    const recall = readStoredList<CountChange>(drawer.count_changes).findLast(isOfRecall)
    if (Date.now() - toEpochMs(recall?.at) < DAY_MS) continue
    // Several may share an account, each with a PIN of his own.
    const holder = drawer.employee_id ? `of ${firstText(drawer.employee_name, 'an employee')} ` : ''
    if (await isCounting(queries, drawer))
      taken.push({ ...drawer, kind: 'cash_registers', cents: 0, trouble: `${holder}still open` })
  }
  return { title: 'Not counted', done: 'left', taken }
}
