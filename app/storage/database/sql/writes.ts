/*
 * Turns keyed values into the statements that store them: a record row, parts for long text and a
 * row for each index key. Single writes first settle the key and the store's sequence, then use
 * the same path as pages of records. Replacing a record means deleting its old parts and entries
 * before inserting the new ones, so the returned statements must run in order and as a unit.
 * Nothing here runs SQL itself.
 */
import type { SqlStatement } from '../../../foundation/shells/contract'
import { type Params, packMultiRowInserts, places, statement } from './host'
import { type Bounds, encodeKey, keyRangeCondition, setValueAt, tryKey, valueAt } from './keys'
import { CHUNK, type IndexShape, manifestOf, type StorePlace, saveSequence } from './tables'
import { encodeValue, keyToJson } from './values'

/** The next generated key of each store. */
export type Sequences = Map<string, number>

export interface KeyedValue {
  key: unknown
  value: unknown
}

/** By their encodings. A record that lacks the key, or a part of it, is not in the index. */
function indexKeysOf(value: unknown, { keyPath, multiEntry }: IndexShape): Map<string, unknown> {
  const found = valueAt(value, keyPath)
  const keys = new Map<string, unknown>()
  // For a multi-entry index, ['a', 'b', 'a'] gives two keys, not three. A repeated key would clash
  // in the primary key of `n_entries`.
  for (const key of multiEntry && Array.isArray(found) ? found : [found]) {
    const encoded = tryKey(key)
    if (encoded) keys.set(encoded, key)
  }
  return keys
}

/**
 * The order of the fields is that of the table's columns, and `+` makes the flag the 1 or 0 that
 * the partial unique index tests.
 */
export const entryRows = (
  { db, st }: StorePlace,
  ix: string,
  index: IndexShape,
  pk: string,
  value: unknown,
) => Array.from(indexKeysOf(value, index), ([k, key]) => [db, st, ix, k, pk, keyToJson(key), +index.unique])

export const insertEntries = (rows: Params[]) => packMultiRowInserts('INSERT INTO n_entries', rows)

/** Half a character would not survive the way to the shell. */
function cut(text: string): string[] {
  const parts: string[] = []
  for (let start = 0, end = 0; start < text.length; start = end) {
    // If a surrogate pair starts at unit 131071, the part ends before it and the next one begins
    // with the whole pair. Past the end of the text `codePointAt` gives undefined, and `slice`
    // stops at the end.
    end = start + CHUNK - ((text.codePointAt(start + CHUNK - 1) ?? 0) > 0xffff ? 1 : 0)
    parts.push(text.slice(start, end))
  }
  return parts
}

async function buildRecordRows(place: StorePlace, { key, value }: KeyedValue) {
  const { db, st, shape } = place
  const pk = encodeKey(key)
  const text = JSON.stringify(await encodeValue(value))
  // Text of exactly CHUNK units stays whole. Parts are numbered from 0 without gaps, which reading
  // them back insists on.
  const parts = text.length > CHUNK ? cut(text) : []
  return {
    pk,
    record: [db, st, pk, keyToJson(key), parts.length ? manifestOf(parts.length, text.length) : text],
    chunks: parts.map((data, part) => [db, st, pk, part, data]),
    entries: Object.entries(shape.indexes).flatMap(([ix, index]) => entryRows(place, ix, index, pk, value)),
  }
}

/** Left to itself SQLite may walk through all entries of the store for a few records. */
const byRecord = (table: string) =>
  table === 'n_entries' ? `${table} INDEXED BY n_entries_by_record` : table

/** At most a page of records, no key twice. */
export async function writeRecords(
  place: StorePlace,
  records: readonly KeyedValue[],
  isAddOnly = false,
): Promise<SqlStatement[]> {
  const rows = await Promise.all(records.map(record => buildRecordRows(place, record)))
  const where = `WHERE db = ? AND st = ? AND pk IN ${places(rows.length)}`
  const keys = rows.map(({ pk }) => pk)
  // An add uses a plain INSERT, which fails if the key exists. By then the old record's parts and
  // entries are deleted, so a failure has to undo the whole list.
  return [
    ...['n_chunks', 'n_entries'].map(table =>
      statement(`DELETE FROM ${byRecord(table)} ${where}`, place.db, place.st, ...keys),
    ),
    ...packMultiRowInserts(
      isAddOnly ? 'INSERT INTO n_records' : 'INSERT OR REPLACE INTO n_records',
      rows.map(({ record }) => record),
    ),
    ...packMultiRowInserts(
      'INSERT INTO n_chunks',
      rows.flatMap(({ chunks }) => chunks),
    ),
    ...insertEntries(rows.flatMap(({ entries }) => entries)),
  ]
}

/** One put or add. A generated key is written into `value`. */
export async function buildWriteStatements(
  place: StorePlace,
  sequences: Sequences,
  { key: given, value }: KeyedValue,
  isAddOnly: boolean,
): Promise<{ key: unknown; statements: SqlStatement[] }> {
  const { keyPath, autoIncrement } = place.shape
  if (keyPath !== null && given !== undefined)
    throw new DOMException('Inline keys cannot have an explicit key', 'DataError')
  let key = keyPath === null ? given : valueAt(value, keyPath)
  // A store without a saved sequence starts at 1.
  const next = sequences.get(place.st) ?? 1
  if (key === undefined && autoIncrement) {
    if (next > Number.MAX_SAFE_INTEGER)
      throw new DOMException('Database key generator exhausted', 'ConstraintError')
    key = next
    // A key path in the form of a list gets nothing written into the value.
    if (typeof keyPath === 'string') setValueAt(value, keyPath, next)
  }
  const statements = await writeRecords(place, [{ key, value }], isAddOnly)
  // A number given by the caller also moves the sequence: with 3 next, key 7.5 makes 8 the next,
  // while key 2 changes nothing. Huge keys are capped, after which generating another key throws.
  // The sequence moves only once the statements are built, so a value that cannot be encoded uses
  // up no number.
  if (autoIncrement && typeof key === 'number' && key >= next) {
    const following = Math.min(Math.floor(key), Number.MAX_SAFE_INTEGER) + 1
    sequences.set(place.st, following)
    statements.push(saveSequence(place, following))
  }
  return { key, statements }
}

export function deleteRecords({ db, st }: StorePlace, bounds: Bounds): SqlStatement[] {
  // `keyRangeCondition` gets this array for the range's values, so it must run before the
  // statements spread it.
  const params: Params = [db, st]
  const where = `WHERE db = ? AND st = ?${keyRangeCondition(bounds, 'pk', params)}`
  return ['n_chunks', 'n_entries', 'n_records'].map(table =>
    statement(`DELETE FROM ${byRecord(table)} ${where}`, ...params),
  )
}
