import { comparedLine, isIntegrityTable } from '../../common/fingerprints'
import type { Kind } from '../../common/kinds'
import type { Queries } from '../database/database'
import { type RecordRow, toRecord } from './read'

type Data = Record<string, unknown>

/** What JSON makes of these fields: times as text, and nothing where a field is undefined. */
const asStored = (data: Data): Data => JSON.parse(JSON.stringify(data))

/** The line by which devices compare a new record with their copy; null when it is not compared. */
export function lineOfNew(kind: Kind, id: number, data: Data): string | null {
  return isIntegrityTable(kind) ? comparedLine(kind, id, asStored(data)) : null
}

/** The same for records that are about to change, by their ids. Without a time they keep theirs. */
export async function linesAfter(
  queries: Queries,
  kind: Kind,
  businessId: number,
  updates: readonly { id: number; changes: Data }[],
  updated_at?: Date,
): Promise<Map<number, string | null>> {
  if (!isIntegrityTable(kind) || updates.length === 0) return new Map()
  const rows = await queries.query<RecordRow>(
    'select * from records where kind = $1 and business_id = $2 and id = any($3)',
    [kind, businessId, updates.map(update => update.id)],
  )
  const records = new Map(rows.map(row => [row.id, toRecord<'sales'>(row)]))
  return new Map(
    updates.map(({ id, changes }) => [
      id,
      comparedLine(kind, id, { ...records.get(id), ...asStored({ ...changes, updated_at }) }),
    ]),
  )
}
