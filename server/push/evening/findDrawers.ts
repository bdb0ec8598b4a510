import { readCents } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { readStoredList } from '../../../common/text/storedJson'
import { toEpochMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { DAY_MS, isClosed, missingBetween } from '../../records/effects/closeFigures'
import { type RecordRow, toRecord } from '../../records/read'
import { hasNumberIn, isCounting, isMuch, isWithin, type Span, type Stray, type Strays } from './strays'

/** Drawers that were counted again, with less than they should have held: from then on nobody misses it. */
export async function findCountedLess(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and change_no > $2 and ${hasNumberIn(`data->'count_changes'`, '$[*].no', '$2', '$3')}
      order by id`,
    span,
  )
  const taken = rows.flatMap((row): Stray[] => {
    const drawer = toRecord<'cash_registers'>(row)
    const changes = readStoredList<CountChange>(drawer.count_changes)
    return changes.flatMap((change, place) => {
      const cents = lessBy(change, drawer)
      const next = changes[place + 1]
      // What was mistyped may have been put right since.
      const isCorrected = next?.right === 'edit' && isWithin(span, next.no) && isOfRecall(next)
      if (isCorrected || cents <= 0 || !isWithin(span, change.no)) return []
      const trouble = 'with less than it should have held'
      return [{ ...drawer, kind: 'cash_registers', cents, deleted_by: change.by, trouble }]
    })
  })
  return { title: 'Counted again', done: 'counted', taken }
}

/** Its sum says what the drawer should hold from then on; that of a closed one only what it held. */
const isOfRecall = ({ right, adjustment }: CountChange) => right === 'recall' || adjustment !== undefined

function lessBy(change: CountChange, drawer: ShopRecord): number {
  const { closing_cash, recall_cash_adjustment } = change.before ?? {}
  const lessCents = readCents(closing_cash) - readCents(change.cash_count)
  if (isOfRecall(change)) {
    const thenCents = readCents(recall_cash_adjustment) - readCents(change.adjustment)
    return Math.max(lessCents, Math.min(thenCents, -readCents(drawer.recall_cash_adjustment)))
  }
  if (!isClosed(drawer) || Number(change.no) <= Number(drawer.closed_no)) return 0
  const missingCents = missingBetween(drawer, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY)
  return isMuch(missingCents, drawer) ? Math.min(lessCents, missingCents) : 0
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
