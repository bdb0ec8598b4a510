import { groupBy } from '../../../common/groupBy'
import { formatRupeesCompact, readCents, sumOf } from '../../../common/money'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { type RecordRow, toRecord } from '../../records/read'
import type { Span, Stray, Strays } from './strays'
import { isWithin, OF_OFFICE, wasEdited } from './strays'

/** Owners hear of each edit at once. Nobody reads more than so many of a day, and phones keep no more. */
const MOST_READ = 40

/** What bills have lost by the edits of somebody who has made very many. */
export async function findManyEdits(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    `select * from records
      where business_id = $1 and kind = 'sales' and deleted_at is null and change_no > $2
        and ${wasEdited('$2', '$3')} and (${OF_OFFICE}) is not true
      order by id`,
    span,
  )
  const edited = rows.map(row => {
    const bill = toRecord<'sales'>(row)
    const { edits, edited_by } = Object(bill.original_bill_data)
    const isNew = ({ no }: Fields) => isWithin(span, no)
    return { bill, edited_by, edits: readStoredList<Fields>(edits).filter(isNew) }
  })
  const many = [...groupBy(edited, ({ edited_by }) => edited_by).values()].filter(
    own => sumOf(own, ({ edits }) => edits.length) > MOST_READ,
  )
  const taken = many.flat().flatMap(({ bill, edited_by, edits }): Stray[] => {
    const was = edits[0]?.total_amount
    const cents = readCents(was) - readCents(bill.total_amount)
    if (cents <= 0) return []
    return [{ ...bill, kind: 'sales', sent_by: edited_by, cents, trouble: `was ${formatRupeesCompact(was)}` }]
  })
  return { title: 'Many edited bills', done: 'taken off', taken }
}
