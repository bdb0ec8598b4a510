/*
 * Defines the tables and the shapes of stores and indexes, and gives the statements that save
 * schemas, key sequences and migration marks. Preparing creates what is absent, then cuts long
 * values that are still stored whole, one per transaction, until a marker says that none is left.
 * The marker sits in the same table as the names of settled databases. Other code can rely on the
 * tables, and on long values being in parts, once preparing has finished.
 */
import { type SqlHost, statement } from './host'
import type { KeyPath } from './keys'

/** A longer value is cut into parts of this many characters. */
export const CHUNK = 128 * 1_024
/**
 * Encoded values are JSON arrays and start with '[', so the '@' tells a manifest from a whole
 * value.
 */
export const MANIFEST = '@tavro:chunks:1:'
const SPLIT_MARKER = '@storage:chunked-values:1'

export interface IndexShape {
  keyPath: string | string[]
  unique: boolean
  multiEntry: boolean
}

export interface StoreShape {
  keyPath: KeyPath
  autoIncrement: boolean
  indexes: Record<string, IndexShape>
}

export type Schema = Record<string, StoreShape>

/** One store of one database. */
export interface StorePlace {
  db: string
  st: string
  shape: StoreShape
}

const texts = (...columns: string[]) => columns.map(column => `${column} TEXT NOT NULL`).join(', ')

/**
 * Entries have `pk` in their primary key, so many records may share an index key. The partial
 * index forbids that just for rows with `uq` = 1. Inserts name no columns, so their rows must
 * follow the column order given here.
 */
const OBJECTS = [
  `TABLE IF NOT EXISTS n_databases (${texts('name')} PRIMARY KEY, version INTEGER NOT NULL, ${texts('schema_json')})`,
  `TABLE IF NOT EXISTS n_records (${texts('db', 'st', 'pk', 'key_json', 'data')},
    PRIMARY KEY (db, st, pk)) WITHOUT ROWID`,
  `TABLE IF NOT EXISTS n_entries (${texts('db', 'st', 'ix', 'k', 'pk', 'key_json')}, uq INTEGER DEFAULT 0,
    PRIMARY KEY (db, st, ix, k, pk)) WITHOUT ROWID`,
  'UNIQUE INDEX IF NOT EXISTS n_unique_entry ON n_entries (db, st, ix, k) WHERE uq = 1',
  'INDEX IF NOT EXISTS n_entries_by_record ON n_entries (db, st, pk)',
  `TABLE IF NOT EXISTS n_sequences (${texts('db', 'st')}, n INTEGER NOT NULL, PRIMARY KEY (db, st)) WITHOUT ROWID`,
  `TABLE IF NOT EXISTS n_migrations (${texts('name')} PRIMARY KEY)`,
  `TABLE IF NOT EXISTS n_chunks (${texts('db', 'st', 'pk')}, part INTEGER NOT NULL, ${texts('data')},
    PRIMARY KEY (db, st, pk, part)) WITHOUT ROWID`,
]

export const manifestOf = (parts: number, length: number | null) =>
  MANIFEST + JSON.stringify({ parts, length })

/** A settled database is never taken over from the browser again. */
export const settle = (name: string) => statement('INSERT OR IGNORE INTO n_migrations VALUES (?)', name)

export const isSettled = async (host: SqlHost, name: string) =>
  (await host.select(statement('SELECT name FROM n_migrations WHERE name = ?', name))).length > 0

/**
 * Saving a schema also settles the name.
 */
export const saveSchema = (name: string, version: number, schema: Schema) => [
  statement('INSERT OR REPLACE INTO n_databases VALUES (?,?,?)', name, version, JSON.stringify(schema)),
  settle(name),
]

/**
 * `next` is the number to be given out next, not the last one used.
 */
export const saveSequence = ({ db, st }: StorePlace, next: number) =>
  statement('INSERT OR REPLACE INTO n_sequences VALUES (?,?,?)', db, st, next)

export async function prepareTables(host: SqlHost): Promise<void> {
  let isDone = await host.inTransaction(true, async () => {
    await host.run(OBJECTS.map(object => statement(`CREATE ${object}`)))
    return isSettled(host, SPLIT_MARKER)
  })
  // A transaction for each value means that an interruption loses only the cut under way; the next
  // start goes on with the values left.
  while (!isDone) isDone = await host.inTransaction(true, () => splitNextValue(host))
}

/** Earlier versions stored long values whole. SQLite cuts them, since they may be too long to cross to the page. */
async function splitNextValue(host: SqlHost): Promise<boolean> {
  // A value that was cut now holds a short manifest, so it no longer matches and the search comes
  // to an end.
  const [long] = await host.select<{ db: string; st: string; pk: string; size: number }>(
    statement(
      `SELECT db, st, pk, length(data) AS size FROM n_records
        WHERE length(data) > ${CHUNK} AND substr(data, 1, 1) = '[' LIMIT 1`,
    ),
  )
  if (!long) {
    await host.run([settle(SPLIT_MARKER)])
    return true
  }
  const key = [long.db, long.st, long.pk]
  const where = 'WHERE db = ? AND st = ? AND pk = ?'
  // A size of 300000 gives ceil(300000 / 131072) = 3 parts, which start at 1, 131073 and 262145,
  // since substr counts from 1.
  const parts = Math.ceil(long.size / CHUNK)
  const cut = `INSERT INTO n_chunks SELECT db, st, pk, ?, substr(data, ?, ${CHUNK}) FROM n_records ${where}`
  // Leftover parts would clash with the INSERTs, so they go first. The UPDATE comes last because
  // the cuts read the whole value from the record. The length is null: SQLite counts code points,
  // whereas a JavaScript length counts UTF-16 units.
  await host.run([
    statement(`DELETE FROM n_chunks ${where}`, ...key),
    ...Array.from({ length: parts }, (_, part) => statement(cut, part, part * CHUNK + 1, ...key)),
    statement(`UPDATE n_records SET data = ? ${where}`, manifestOf(parts, null), ...key),
  ])
  return false
}
