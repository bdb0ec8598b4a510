import { readCents } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import { isFullRole } from '../../../common/staff/permissions'
import { readStoredList } from '../../../common/text/storedJson'
import { toEpochMs } from '../../../common/time/time'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { DAY_MS, isOfRecall } from '../../records/effects/closeFigures'
import { type RecordRow, toRecord } from '../../records/read'
import { hasNumberIn, isCounting, type Span, type Stray, type Strays } from './strays'

/** Drawers that were counted again, with less: from then on nobody misses it. Owners know what they have counted. */
export async function findCountedLess(queries: Queries, span: Span): Promise<Strays[]> {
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
      if (!last || cents <= 0) continue
      if (isFullRole((await findMemberById(queries, Number(last.by), businessId))?.role)) continue
      const trouble = 'with less than before'
      found.push({
        ...{ title: 'Counted again', done: 'counted', also: { done: 'then', people: [last.by] } },
        taken: [{ ...drawer, kind: 'cash_registers', cents, sent_by: counted_by, trouble }],
      })
    }
  }
  return found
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
    if (await isCounting(queries, drawer))
      taken.push({ ...drawer, kind: 'cash_registers', cents: 0, trouble: 'still open' })
  }
  return { title: 'Not counted', done: 'left', taken }
}
