import type { Kind } from '../../../common/records/kinds'
import { singularEntityName } from '../../../common/records/tableNames'
import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import { daysRange } from './storedRows'

const DAY_MS = 86_400_000

/**
 * A branch's rows of a kind that grows daily, deleted ones too, from a day before the given time on: the clocks of
 * other tills may be off.
 */
export async function readRowsSince<Row extends object = TableRow>(
  kind: Kind,
  branchId: number,
  sinceMs: number,
  source: Pick<WriteTransaction, 'getAllByIndex'> = { getAllByIndex },
): Promise<Row[]> {
  const from = sinceMs - DAY_MS
  const lists = await Promise.all(
    [kind, singularEntityName(kind)].map(name => {
      const range = from > 0 ? daysRange(name, branchId, from, Date.now() + DAY_MS) : null
      return range
        ? source.getAllByIndex<Row>('tables', 'table_branch_created', range)
        : source.getAllByIndex<Row>('tables', 'table_branch', [name, branchId])
    }),
  )
  return lists.flat()
}
