import { readCents } from '../../../common/money'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import { DAY_MS } from '../../records/effects/closeFigures'
import type { Fields } from '../../records/effects/effects'
import { type RecordRow, toRecord } from '../../records/read'
import { hasNumberIn, isCounting, isWithin, type Span, type Stray, type Strays } from './strays'

/** Drawers that were taken up again with less than they should have held: from then on nobody misses it. */
export async function findRecalledShort(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and change_no > $2 and ${hasNumberIn(`data->'count_changes'`, '$[*].no', '$2', '$3')}
      order by id`,
    span,
  )
  const taken = rows.flatMap((row): Stray[] => {
    const drawer = toRecord<'cash_registers'>(row)
    // What was mistyped may have been put right since.
    const stillCents = -readCents(drawer.recall_cash_adjustment)
    return readStoredList<Fields>(drawer.count_changes).flatMap(
      ({ no, right, by, cash_count, ...change }) => {
        const { closing_cash, recall_cash_adjustment } = Object(change.before)
        const thenCents = readCents(recall_cash_adjustment) - readCents(change.adjustment)
        const missingCents = Math.min(thenCents, stillCents)
        const cents = Math.max(readCents(closing_cash) - readCents(cash_count), missingCents)
        if (right !== 'recall' || cents <= 0 || !isWithin(span, no)) return []
        return [
          {
            ...drawer,
            kind: 'cash_registers',
            cents,
            deleted_by: by,
            trouble: 'with less than it should have held',
          },
        ]
      },
    )
  })
  return { title: 'Taken up again', done: 'recalled', taken }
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
    if (await isCounting(queries, drawer))
      taken.push({ ...drawer, kind: 'cash_registers', cents: 0, trouble: 'still open' })
  }
  return { title: 'Not counted', done: 'left', taken }
}
