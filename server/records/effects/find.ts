import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { plainText } from '../../../common/text/cleanText'
import type { Queries } from '../../database/database'
import { type RecordRow, toRecord } from '../read'
import type { Effects, Fields, Place } from './effects'

/**
 * The undeleted records whose fields read like these, in any case; none when a value
 * is missing. Of a branch, or of the whole business when the place names no branch.
 */
export async function findAlike(
  queries: Queries,
  kind: Kind,
  { business_id, branch_id }: Place,
  match: Fields,
): Promise<ShopRecord[]> {
  const names = Object.keys(match)
  const values = Object.values(match).map(value => plainText(value))
  if (values.includes('')) return []
  const rows = await queries.query<RecordRow>(
    `select * from records
      where kind = $1 and business_id = $2 and ($3::bigint is null or branch_id = $3) and deleted_at is null
        ${names.map((name, index) => `and lower(data->>'${name}') = $${index + 4}`).join(' ')}
      order by id`,
    [kind, business_id, branch_id, ...values],
  )
  return rows.map(row => toRecord<'sales'>(row))
}

/** For kinds of which staff know each record by one name: the second device that makes it gets the first one's id. */
export function knownBy(kind: Kind, ...names: string[]): Effects {
  const find: Effects['find'] = async (records, data, place) =>
    (await findAlike(records, kind, place, Object.fromEntries(names.map(name => [name, data[name]]))))[0]
  return { find, findTwin: find }
}
