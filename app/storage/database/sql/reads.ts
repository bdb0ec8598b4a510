/*
 * Builds the SELECT statements for stores and indexes and turns a stored record back into its
 * value. Both kinds of source get the table alias `e`, so counting and paging share one way of
 * building their SQL. Paging goes by the last row read instead of an offset. Placeholders are
 * positional: source, range, last row and limit must enter the parameters in the order in which
 * the SQL names them.
 */
import type { SqlStatement } from '../../../foundation/shells/contract'
import { type Params, type SqlHost, statement } from './host'
import { type Bounds, isSingleKey, keyRangeCondition } from './keys'
import { MANIFEST, type StorePlace } from './tables'
import { fromJson } from './values'

/**
 * With parts of at most 131072 characters, one reply carries at most 4 × 131072 = 524288
 * characters of data.
 */
const CHUNKS_PER_CALL = 4

/**
 * `k` is the encoded key in the source that was read, `pk` that of the record. In a store both are
 * the same, as are the two JSON keys. `data` is absent from reads with `keysOnly`.
 */
export type Row = { pk: string; k: string; primary_json: string; key_json: string; data?: string }

/** The records of a store, or with `ix` those of one of its indexes. */
export interface Source extends StorePlace {
  ix?: string
}

export interface Reading {
  bounds: Bounds
  limit: number
  keysOnly: boolean
  direction?: IDBCursorDirection
  /** The row that was read last. */
  after?: Row
}

function rowsOf({ db, st, ix }: Source) {
  const params: Params = ix === undefined ? [db, st] : [db, st, ix]
  return ix === undefined
    ? { params, table: 'n_records e', key: 'e.pk', where: 'e.db = ? AND e.st = ?' }
    : { params, table: 'n_entries e', key: 'e.k', where: 'e.db = ? AND e.st = ? AND e.ix = ?' }
}

export function countRows(source: Source, bounds: Bounds): SqlStatement {
  const { params, table, key, where } = rowsOf(source)
  const range = keyRangeCondition(bounds, key, params)
  return { sql: `SELECT count(*) AS n FROM ${table} WHERE ${where}${range}`, params }
}

export function selectRows(source: Source, reading: Reading): SqlStatement {
  const { bounds, limit, keysOnly, direction = 'next', after } = reading
  const { params, table, key, where } = rowsOf(source)
  const isIndex = source.ix !== undefined
  const isBackwards = direction.startsWith('prev')
  const beyond = isBackwards ? '<' : '>'

  // The last row takes the place of the range's beginning, or SQLite might start there again for every page.
  const rest = { ...bounds, [isBackwards ? 'upper' : 'lower']: undefined }
  // A single key keeps its bounds, since dropping one side would let other keys in.
  let range = keyRangeCondition(after && !isSingleKey(bounds) ? rest : bounds, key, params)
  // In a store `pk` alone tells rows apart. For a unique direction, going beyond `k` skips the
  // remaining entries with the same key.
  if (after && (!isIndex || direction.endsWith('unique'))) {
    range += ` AND ${key} ${beyond} ?`
    params.push(after.k)
  } else if (after && isSingleKey(bounds)) {
    range += ` AND e.pk ${beyond} ?`
    params.push(after.pk)
  } else if (after) {
    // After ('b', '2') this goes on with ('b', '3') or ('c', '1'), but not with ('b', '1'). One
    // sign serves both columns, so both must be sorted the same way, as they are for "next" and
    // "prev".
    range += ` AND (e.k, e.pk) ${beyond} (?, ?)`
    params.push(after.k, after.pk)
  }

  const record = isIndex ? 'r' : 'e'
  const data = keysOnly ? '' : `, ${record}.data AS data`
  // SQLite does not reorder a CROSS JOIN, so the entries stay the outer loop. Reads of keys need
  // the join too, for the record's own key.
  const join = isIndex ? ' CROSS JOIN n_records r ON r.db = e.db AND r.st = e.st AND r.pk = e.pk' : ''
  // As in a browser, "prevunique" gives the first record of each key, not its last.
  const amongEqual = isIndex ? `, e.pk${direction === 'prev' ? ' DESC' : ''}` : ''
  return statement(
    `SELECT e.pk AS pk, ${key} AS k, ${record}.key_json AS primary_json, e.key_json AS key_json${data}
      FROM ${table}${join} WHERE ${where}${range} ORDER BY ${key}${isBackwards ? ' DESC' : ''}${amongEqual} LIMIT ?`,
    ...params,
    limit,
  )
}

const damaged = (message: string) => new DOMException(message, 'DataError')

export async function readRecordValue(
  host: SqlHost,
  { db, st }: StorePlace,
  { pk, data = '' }: Pick<Row, 'pk' | 'data'>,
): Promise<unknown> {
  // A row read with `keysOnly` must not come here: its missing data becomes '', which JSON.parse
  // refuses.
  if (!data.startsWith(MANIFEST)) return fromJson(data)
  const { parts, length } = JSON.parse(data.slice(MANIFEST.length))
  if (!Number.isSafeInteger(parts) || parts < 1) throw damaged('Invalid native payload manifest')

  const sql = 'SELECT part, data FROM n_chunks WHERE db = ? AND st = ? AND pk = ? AND part >= ? ORDER BY part'
  let text = ''
  // The inner loop moves `next` on. With 6 parts the first call gives 0 to 3, and the second
  // starts at 4.
  for (let next = 0; next < parts; ) {
    const chunks = await host.select<{ part: number; data: string }>(
      statement(`${sql} LIMIT ${CHUNKS_PER_CALL}`, db, st, pk, next),
    )
    if (!chunks.length) throw damaged('Native payload is incomplete; original records were not cleared')
    for (const chunk of chunks) {
      if (chunk.part !== next++ || chunk.part >= parts)
        throw damaged('Native payload fragment order is invalid')
      text += chunk.data
    }
  }
  // The length is null where SQLite did the cutting, and then goes unchecked.
  if (length != null && length !== text.length) throw damaged('Native payload length mismatch')
  return fromJson(text)
}
