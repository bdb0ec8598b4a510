import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { plainText } from '../../../common/text/cleanText'
import type { Queries } from '../../database/database'
import { type RecordRow, toRecords } from '../read'
import type { Effects, Fields, Place } from './effects'

/**
 * The undeleted records whose fields read like these, in any case; none when a value
 * is missing. Of a branch, or of the whole business when the place names no branch. There may be tens of thousands: who
 * needs only some of them says so in SQL.
 */
export async function findAlike(
  queries: Queries,
  kind: Kind,
  { business_id, branch_id }: Place,
  match: Fields,
  which = 'order by id',
): Promise<ShopRecord[]> {
  const names = Object.keys(match)
  const values = Object.values(match).map(value => plainText(value))
  if (values.includes('')) return []
  const rows = await queries.query<RecordRow>(
    `select * from records
      where kind = $1 and business_id = $2 and ($3::bigint is null or branch_id = $3) and deleted_at is null
        ${names.map((name, index) => `and lower(data->>'${name}') = $${index + 4}`).join(' ')}
      ${which}`,
    [kind, business_id, branch_id, ...values],
  )
  return toRecords<'sales'>(rows)
}

export async function findFirst(queries: Queries, kind: Kind, place: Place, match: Fields) {
  const [first] = await findAlike(queries, kind, place, match, 'order by id limit 1')
  return first
}

/** Goods and money of one branch do not concern another. */
export const isOfOtherBranch = (one: Placed, other: Placed) =>
  Boolean(one.branch_id && other.branch_id) && one.branch_id !== other.branch_id

export type Placed = Partial<Pick<Place, 'branch_id'>>

/** For kinds of which staff know each record by one name: the second device that makes it gets the first one's id. */
export function knownBy(kind: Kind, ...names: string[]): Effects {
  const find: Effects['find'] = (records, data, place) =>
    findFirst(records, kind, place, Object.fromEntries(names.map(name => [name, data[name]])))
  return { find, findTwin: find }
}
