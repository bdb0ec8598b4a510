import type { Queries } from '../database/database'
import { RECORD_JSON } from './read'

/** Everybody's sales wait while the server sends a portion off. */
const PORTION_BYTES = 4_000_000
/** What was written together is larger than this only if somebody means harm. */
export const MOST_BYTES = 16_000_000

/** A record as JSON text. `next_time`: when the next one was changed, null for the last of all. */
type InPortion<Row = { id: number }> = Row & { json: string; next_time: Date | null }

interface Asked {
  order?: 'id' | 'change_no'
  columns?: string
  rows?: number
  bytes?: number
}

/**
 * The first records of which this is true: at least one, and no more than there is room for. In the order of changes,
 * those that were written together are not parted for their size. The business is $1.
 */
export function readPortion<Row = { id: number }>(
  queries: Queries,
  condition: string,
  params: [businessId: number, ...unknown[]],
  { order = 'id', columns = 'id', rows = 1000, bytes = PORTION_BYTES }: Asked = {},
): Promise<InPortion<Row>[]> {
  const window = `window so_far as (order by ${order} rows unbounded preceding)`
  const mayPart = order === 'id' ? 'true' : `(changed_at > former_time or bytes_before >= ${MOST_BYTES})`
  // The database writes out no more rows than it needs to find one that is `beyond`, as long as it has to sort none
  // of them after that: hence the same order at every level.
  const sql = `select ${columns}, json, next_time from (
       select *, count(*) filter (where bytes_before >= ${bytes} and ${mayPart}) over so_far as beyond from (
         select *, lag(changed_at) over so_far as former_time, lead(changed_at) over so_far as next_time,
                sum(octet_length(json)) over so_far - octet_length(json) as bytes_before
           from (select *, ${RECORD_JSON} as json
                   from (select * from records where ${condition} order by ${order} limit ${rows + 1}) asked
                  order by ${order}) written
         ${window}) measured
       ${window}) counted
     where beyond < 1 order by ${order} limit ${rows}`
  return queries.query<InPortion<Row>>(sql, params)
}

/** All of them by their ids, portion by portion, so that few are in memory at a time. */
export async function* readPortions(
  queries: Queries,
  condition: string,
  params: [businessId: number, ...unknown[]],
  { after = 0, ...asked }: Pick<Asked, 'rows' | 'bytes'> & { after?: number } = {},
): AsyncGenerator<InPortion[]> {
  const isNext = `${condition} and id > $${params.length + 1}`
  const readAfter = (id: number) => readPortion(queries, isNext, [...params, id], asked)
  for (let portion = await readAfter(after); ; ) {
    const last = portion.at(-1)
    if (!last) return
    yield portion
    if (!last.next_time) return
    portion = await readAfter(last.id)
  }
}
