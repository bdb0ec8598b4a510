import { readCents } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { type RecordRow, toRecord } from '../../records/read'
import { ARE_OWNERS, hasNumberIn, isWithin, type Span, type Stray, type Strays } from './strays'

/** What customers are said to have paid ahead, or not to owe any more: no drawer has had it. */
export async function findOpened(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow & { created_no: number; is_of_office: boolean }>(
    `select *, array[coalesce(data->>'sent_by', data->>'created_by', '')] ${ARE_OWNERS} as is_of_office
       from customers
      where business_id = $1 and change_no > $2
        and (created_no > $2 and created_no <= $3
             or ${hasNumberIn(`data->'opening_changes'`, '$[*].no', '$2', '$3')})
      order by id`,
    span,
  )
  const isNew = (no: unknown) => isWithin(span, no)
  const taken = rows.flatMap((row): Stray[] => {
    const customer: ShopRecord = { ...toRecord<'customers'>(row), kind: 'customers' }
    const changes = readStoredList<Fields>(customer.opening_changes)
    // What it was from each change on.
    const sums = [...changes.map(({ amount }) => readCents(amount)), readCents(customer.opening_balance)]
    const opened = -(sums[0] ?? 0)
    const lessBy = new Map<unknown, number>()
    if (isNew(row.created_no) && !row.is_of_office)
      lessBy.set(customer.sent_by ?? customer.created_by, opened)
    for (const [place, { no, by }] of changes.entries())
      if (isNew(no)) lessBy.set(by, (lessBy.get(by) ?? 0) + (sums[place] ?? 0) - (sums[place + 1] ?? 0))
    return [...lessBy].flatMap(([sent_by, cents]) =>
      cents > 0 ? [{ ...customer, cents, sent_by, deleted_by: null, trouble: 'by the opening balance' }] : [],
    )
  })
  return { title: 'Owed less', taken }
}
