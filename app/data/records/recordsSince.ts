import type { Kind } from '../../../common/records/kinds'
import { singularEntityName } from '../../../common/records/tableNames'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import type { StoredOf } from './recordOf'
import { daysRange } from './storedRows'

const DAY_MS = 86_400_000

/**
 * A branch's rows of a kind that grows daily, deleted ones too, from a day before the given time on: the clocks of
 * other tills may be off.
 */
export async function readRowsSince<K extends Kind>(
  kind: K,
  branchId: number,
  sinceMs: number,
  source: Pick<WriteTransaction, 'getAllByIndex'> = { getAllByIndex },
): Promise<StoredOf<K>[]> {
  const from = sinceMs - DAY_MS
  // An empty battery has set the clock back, and what was made since looks older than that.
  const isSetBack = Date.now() < from
  const lists = await Promise.all(
    [kind, singularEntityName(kind)].map(name => {
      const range = from > 0 && !isSetBack ? daysRange(name, branchId, from, Date.now() + DAY_MS) : null
      return range
        ? source.getAllByIndex<StoredOf<K>>('tables', 'table_branch_created', range)
        : source.getAllByIndex<StoredOf<K>>('tables', 'table_branch', [name, branchId])
    }),
  )
  return lists.flat()
}
