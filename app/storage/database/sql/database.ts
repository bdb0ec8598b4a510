/*
 * Gives out transactions on one open database and holds its schema in memory. A transaction is
 * returned at once and collects requests, while its run waits in the line shared with all other
 * work of the factory. An upgrade does not join that line: it runs inside the opening, changes the
 * schema in memory as stores are created or deleted, and saves it as its last act before the
 * commit.
 */
import { NativeSqliteEventTarget, type NativeSqliteRequest, nameList } from './events'
import { type SqlHost, statement } from './host'
import { RequestQueue } from './queue'
import { NativeSqliteObjectStore } from './store'
import { type Schema, saveSchema } from './tables'

/** Puts work at the end of the one line in which everything waits for the shell. */
type Serial = (work: () => Promise<void>) => Promise<void>

class NativeSqliteTransaction extends RequestQueue {
  constructor(
    readonly db: NativeSqliteDatabase,
    mode: IDBTransactionMode,
    /** An upgrade has every store. */
    private readonly names?: readonly string[],
  ) {
    super(db.host, mode)
  }

  get objectStoreNames() {
    return nameList(this.names ?? Object.keys(this.db.schema))
  }

  objectStore(name: string): NativeSqliteObjectStore {
    const shape = this.db.schema[name]
    if (!shape || this.names?.includes(name) === false)
      throw new DOMException(`Store ${name} is unavailable`, 'NotFoundError')
    return new NativeSqliteObjectStore(this, { db: this.db.name, st: name, shape })
  }

  /** What other windows have changed since: the next keys, and with a newer version the indexes. */
  async catchUp(): Promise<void> {
    // A readonly transaction can queue no writes, so it needs no next keys and is spared the call.
    if (this.mode === 'readonly') return
    const { name, version, schema } = this.db
    const [sequences = [], newer = []] = await this.host.run([
      statement('SELECT st, n FROM n_sequences WHERE db = ?', name),
      statement('SELECT schema_json FROM n_databases WHERE name = ? AND version > ?', name, version),
    ])
    for (const { st, n } of sequences) this.sequences.set(String(st), Number(n))
    for (const { schema_json } of newer) {
      const shapes: Schema = JSON.parse(String(schema_json))
      // Merged into the connection's own shapes, so later transactions have them too. A store that
      // the newer schema lacks gives undefined, which Object.assign passes over.
      for (const [st, shape] of Object.entries(schema)) Object.assign(shape.indexes, shapes[st]?.indexes)
    }
  }
}

const closed = () => new DOMException('Database connection is closed', 'InvalidStateError')

export class NativeSqliteDatabase extends NativeSqliteEventTarget {
  private isClosed = false
  /**
   * Set only while upgradeFrom runs; its presence is what permits schema changes.
   */
  private upgrade: NativeSqliteTransaction | null = null

  constructor(
    readonly host: SqlHost,
    private readonly serial: Serial,
    readonly name: string,
    readonly version: number,
    readonly schema: Schema,
    /** True once the database has been deleted under this connection. */
    private readonly isGone: () => boolean,
  ) {
    super()
  }

  get objectStoreNames() {
    return nameList(Object.keys(this.schema))
  }

  transaction(stores: string | Iterable<string>, mode: IDBTransactionMode = 'readonly') {
    if (this.isClosed) throw closed()
    // The string is tested first because it is iterable too: "bills" would fall apart into
    // letters. A name given twice counts once.
    const names = typeof stores === 'string' ? [stores] : [...new Set(stores)]
    if (!names.length || names.some(name => !this.schema[name]))
      throw new DOMException('Unknown database store', 'NotFoundError')
    if (mode !== 'readonly' && mode !== 'readwrite') throw new TypeError('Invalid transaction mode')

    const transaction = new NativeSqliteTransaction(this, mode, names)
    const run = async () => {
      // Asked when the turn comes and not on the call, since a deletion may stand earlier in the
      // line.
      if (!this.isGone()) return transaction.run(() => transaction.catchUp())
      // Its rows would belong to no database, and turn up in the next one of this name.
      this.close()
      this.announce('close')
      throw closed()
    }
    // The transaction's own run reports its failures itself and never rejects. What arrives here
    // failed before it, such as a deleted database or tables that could not be prepared, and still
    // has to reach the waiting requests.
    this.serial(run).catch(error => transaction.fail(error))
    return transaction
  }

  createObjectStore(name: string, { keyPath = null, autoIncrement = false }: IDBObjectStoreParameters = {}) {
    const upgrade = this.runningUpgrade()
    if (this.schema[name]) throw new DOMException('Store already exists', 'ConstraintError')
    this.schema[name] = { keyPath, autoIncrement, indexes: {} }
    return upgrade.objectStore(name)
  }

  deleteObjectStore(name: string): void {
    const upgrade = this.runningUpgrade()
    // Needs the schema entry, which is therefore deleted last. An unknown name throws here, before
    // anything is changed.
    upgrade.objectStore(name).clear()
    upgrade.enqueue(this, 'write', () => {
      // Done in the queued step, so that writes asked for earlier still find their number.
      upgrade.sequences.delete(name)
      return { statements: [statement('DELETE FROM n_sequences WHERE db = ? AND st = ?', this.name, name)] }
    })
    delete this.schema[name]
  }

  close(): void {
    // Refuses new transactions only; those already in the line still run.
    this.isClosed = true
  }

  /** Runs within the turn of its opening. When it fails, the stored version and schema stay. */
  async upgradeFrom(oldVersion: number, opening: NativeSqliteRequest): Promise<void> {
    // Sent through the line, it would wait for the opening that is waiting for it.
    const upgrade = new NativeSqliteTransaction(this, 'versionchange')
    this.upgrade = opening.transaction = upgrade
    // Set before success, because the upgradeneeded listener already needs the database to create
    // its stores.
    opening.result = this
    await upgrade.run(
      async () => {
        await upgrade.catchUp()
        // Emitted and not announced: a listener that throws must roll the upgrade back.
        opening.emit('upgradeneeded', { oldVersion, newVersion: this.version })
      },
      () => this.host.run(saveSchema(this.name, this.version, this.schema)),
    )
    this.upgrade = opening.transaction = null
    // run does not reject, so the failure is fetched here and thrown on to fail the opening
    // request.
    if (!upgrade.failure) return
    this.close()
    throw upgrade.failure
  }

  private runningUpgrade(): NativeSqliteTransaction {
    if (!this.upgrade) throw new DOMException('Schema changes require an upgrade', 'InvalidStateError')
    return this.upgrade
  }
}
