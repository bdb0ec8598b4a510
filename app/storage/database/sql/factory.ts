/*
 * Opens, deletes and lists databases through a single line of work. Each call joins the end of the
 * line, waits for the tables to be prepared, and then holds a lock shared by the windows while it
 * works. Connections get the same line for their transactions, so an opening, a deletion and a
 * transaction never overlap. A count of deletions per name tells a connection that its database is
 * gone.
 */
import type { SqlCall } from '../../../foundation/shells/contract'
import { NativeSqliteDatabase } from './database'
import { NativeSqliteRequest } from './events'
import { createBatchingHost, type SqlHost, statement } from './host'
import { encodeKey } from './keys'
import { isSettled, prepareTables, settle } from './tables'
import { takeOver } from './takeOver'

/** The shell has one connection for all of its windows. */
const LOCK = 'tavro:native_sql'

/**
 * Without the Locks API the work runs at once, and only the line of this factory keeps order.
 */
const alone = async <T>(work: () => Promise<T>): Promise<T> =>
  navigator.locks ? navigator.locks.request(LOCK, work) : work()

/** The databases of a browser, kept in the desktop shell's SQLite. Everything runs one after another. */
class NativeSqliteIDBFactory {
  private readonly host: SqlHost
  private readonly ready: Promise<void>
  private tail: Promise<unknown>
  private readonly deletions = new Map<string, number>()

  constructor(
    call: SqlCall,
    private readonly legacy: IDBFactory | undefined,
  ) {
    this.host = createBatchingHost(call)
    this.ready = alone(() => prepareTables(this.host))
    this.tail = this.ready.catch(() => {}) // Everything that follows fails with it.
  }

  open(name: string, version?: number): NativeSqliteRequest {
    if (!/^TavroTest[\w:-]*$/.test(name))
      throw new DOMException('Only TAVRO Test databases may use native storage', 'SecurityError')
    return this.request(opening => this.connect(name, version, opening))
  }

  deleteDatabase(name: string): NativeSqliteRequest {
    const statements = [
      ...['n_chunks', 'n_records', 'n_entries', 'n_sequences'].map(table =>
        statement(`DELETE FROM ${table} WHERE db = ?`, name),
      ),
      statement('DELETE FROM n_databases WHERE name = ?', name),
      settle(name),
    ]
    return this.request(async () => {
      await this.host.inTransaction(true, () => this.host.run(statements))
      // Counted after the commit, so a failed deletion leaves connections usable. One opened at a
      // count of 1 finds 2 and knows that it is gone.
      this.deletions.set(name, (this.deletions.get(name) ?? 0) + 1)
    })
  }

  databases(): Promise<IDBDatabaseInfo[]> {
    const query = statement('SELECT name, version FROM n_databases')
    return this.serial(() => this.host.inTransaction(false, () => this.host.select(query)))
  }

  cmp(first: unknown, second: unknown): number {
    // Encoded texts sort as the keys do: 2 gives "1c000…" and 10 gives "1c024…", so the answer is
    // -1. What is no key throws.
    const [one, other] = [encodeKey(first), encodeKey(second)]
    return one === other ? 0 : one < other ? -1 : 1
  }

  /**
   * An arrow function, because it is handed to each database as a bare value and must keep its
   * this.
   */
  private readonly serial = <T>(work: () => Promise<T>): Promise<T> => {
    const done = this.tail.then(() => this.ready).then(() => alone(work))
    // The tail swallows the failure, so the next work still gets its turn; the caller receives it
    // through done.
    this.tail = done.catch(() => {})
    return done
  }

  private request(work: (request: NativeSqliteRequest) => Promise<unknown>): NativeSqliteRequest {
    const request = new NativeSqliteRequest()
    // Both handlers go into one then: a success listener that throws must not turn a finished
    // request into a failed one.
    this.serial(() => work(request)).then(
      result => request.success(result),
      error => request.failure(error),
    )
    return request
  }

  private async connect(name: string, asked: number | undefined, opening: NativeSqliteRequest) {
    const { host, deletions } = this
    // Comes before the version is read, so that what was taken over counts for this opening.
    if (!(await host.inTransaction(false, () => isSettled(host, name))))
      await takeOver(host, this.legacy, name)
    const query = statement('SELECT version, schema_json FROM n_databases WHERE name = ?', name)
    const [stored = { version: 0, schema_json: '{}' }] = await host.inTransaction(false, () =>
      host.select<{ version: number; schema_json: string }>(query),
    )
    // With 3 stored, asking for nothing opens 3, asking for 5 upgrades from 3, and asking for 2 is
    // refused. With nothing stored the version is 0, so a first opening without a number becomes 1
    // and runs an upgrade.
    const version = asked ?? (stored.version || 1)
    if (!Number.isInteger(version) || version < Math.max(1, stored.version))
      throw new DOMException('Invalid database version', 'VersionError')

    const deletionsBefore = deletions.get(name)
    const isGone = () => deletions.get(name) !== deletionsBefore
    const schema = JSON.parse(stored.schema_json)
    const database = new NativeSqliteDatabase(host, this.serial, name, version, schema, isGone)
    // Awaited within the opening's turn: success comes only after the upgrade has committed, and
    // its failure fails the request.
    if (version > stored.version) await database.upgradeFrom(stored.version, opening)
    return database
  }
}

/** `legacy` holds the databases that are taken over when they are first opened. */
export function createSqlFactory(call: SqlCall, legacy?: IDBFactory): IDBFactory {
  // It has all that the application uses of a browser's factory, which a test compares.
  return new NativeSqliteIDBFactory(call, legacy) as unknown as IDBFactory
}
