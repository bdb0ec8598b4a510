/*
 * Adds writing and index upkeep to the shared reads, for one object store. Values are cloned when
 * the call is made, while the statements of puts are built inside the queued action, where the
 * transaction's key sequences are at hand. Writes pass through one helper that also counts them on
 * the transaction. The shape in `source` is shared and changed in place, so creating or deleting
 * an index affects statements built from then on, even for puts queued earlier.
 */
import { nameList } from './events'
import { PAGE, pagesOf, places, statement } from './host'
import { boundsOf, encodeKey, valueAt } from './keys'
import type { Action } from './queue'
import { NativeSqliteIndex } from './reader'
import { type Row, readRecordValue, selectRows } from './reads'
import type { IndexShape } from './tables'
import { buildWriteStatements, deleteRecords, entryRows, insertEntries, writeRecords } from './writes'

export class NativeSqliteObjectStore extends NativeSqliteIndex {
  get keyPath() {
    return this.source.shape.keyPath
  }

  get autoIncrement(): boolean {
    return this.source.shape.autoIncrement
  }

  get indexNames() {
    return nameList(Object.keys(this.source.shape.indexes))
  }

  index(name: string): NativeSqliteIndex {
    const shape = this.source.shape.indexes[name]
    if (!shape) throw new DOMException(`Index ${name} is unavailable`, 'NotFoundError')
    const reader = new NativeSqliteIndex(this.transaction, { ...this.source, ix: name })
    // The shape's fields land on the reader itself. A shape must not hold a `name`, because the
    // reader has that as a getter without a setter and the assignment would throw.
    return Object.assign(reader, shape, { objectStore: this })
  }

  put(value: unknown, key?: unknown) {
    return this.store(value, key, false)
  }

  add(value: unknown, key?: unknown) {
    return this.store(value, key, true)
  }

  delete(query: unknown) {
    if (query == null) throw new DOMException('A database key is required for deletion', 'DataError')
    // Built before queueing, so that an error in the bounds reaches the caller at once.
    const statements = deleteRecords(this.source, boundsOf(query))
    return this.write(() => ({ statements }))
  }

  clear() {
    // Empty bounds cover the whole store. The key sequence stays, so numbers given out before do
    // not return.
    return this.write(() => ({ statements: deleteRecords(this.source, {}) }))
  }

  /** The values of the keys that exist, by key. */
  getMany(keys: readonly unknown[]) {
    const { source, transaction } = this
    // Equal keys fall together here, and the map leads from a row's `pk` back to the key as the
    // caller gave it.
    const wanted = new Map(keys.map(key => [encodeKey(key), key]))
    const sql = 'SELECT pk, data FROM n_records WHERE db = ? AND st = ? AND pk IN'
    const result = async () => {
      const found = new Map<unknown, unknown>()
      for (const page of pagesOf([...wanted.keys()])) {
        const rows = await transaction.host.select<{ pk: string; data: string }>(
          statement(`${sql} ${places(page.length)}`, source.db, source.st, ...page),
        )
        // IN promises no order, so the rows are put back into the order of the keys asked for.
        rows.sort((one, other) => page.indexOf(one.pk) - page.indexOf(other.pk))
        for (const row of rows)
          found.set(wanted.get(row.pk), await readRecordValue(transaction.host, source, row))
      }
      return found
    }
    return transaction.enqueue(this, 'read', () => ({ result }))
  }

  /** False where the order of the single puts would matter. */
  putMany(values: readonly unknown[]) {
    const { keyPath, autoIncrement, indexes } = this.source.shape
    if (keyPath === null || autoIncrement || Object.values(indexes).some(({ unique }) => unique)) return false
    const records = structuredClone(values).map(value => ({ value, key: valueAt(value, keyPath) }))
    // The last value of a key wins, as with single puts: ids 1, 2, 1 leave the third and the
    // second record. Keeping both would break the rule of `writeRecords` that no key comes twice.
    const newest = [...new Map(records.map(record => [encodeKey(record.key), record])).values()]
    return this.write(async () => ({
      statements: (await Promise.all(pagesOf(newest).map(page => writeRecords(this.source, page)))).flat(),
    }))
  }

  createIndex(name: string, keyPath: string | string[], options: IDBIndexParameters = {}) {
    this.transaction.requireUpgrade()
    const { indexes } = this.source.shape
    if (indexes[name]) throw new DOMException('Index already exists', 'ConstraintError')
    const index = { keyPath, unique: !!options.unique, multiEntry: !!options.multiEntry }
    // The shape changes at once so that `index` below finds it, though the entries are filled in
    // later.
    indexes[name] = index
    // Entries are emptied first because filling uses a plain INSERT, which fails on rows already
    // there. For a unique index it also fails when two records share a key.
    this.transaction.enqueue(this, 'exclusive', () => ({
      statements: [this.emptyIndex(name)],
      result: () => this.fillIndex(name, index),
    }))
    return this.index(name)
  }

  deleteIndex(name: string): void {
    this.transaction.requireUpgrade()
    delete this.source.shape.indexes[name]
    this.write(() => ({ statements: [this.emptyIndex(name)] }))
  }

  private emptyIndex(name: string) {
    const { db, st } = this.source
    return statement('DELETE FROM n_entries WHERE db = ? AND st = ? AND ix = ?', db, st, name)
  }

  /**
   * Walks the store page by page in the order of `pk`, starting after the last row of the page
   * before. A full page may not be the last, so it leads to another read.
   */
  private async fillIndex(name: string, index: IndexShape, after?: Row): Promise<void> {
    const { source } = this
    const { host } = this.transaction
    const rows = await host.select<Row>(
      selectRows(source, { bounds: {}, keysOnly: false, limit: PAGE, after }),
    )
    const entries = []
    for (const row of rows)
      entries.push(...entryRows(source, name, index, row.pk, await readRecordValue(host, source, row)))
    await host.run(insertEntries(entries))
    if (rows.length === PAGE) return this.fillIndex(name, index, rows.at(-1))
  }

  private store(value: unknown, given: unknown, isAddOnly: boolean) {
    // Cloning shields the queued write from later changes by the caller, and a generated key is
    // written into the clone, not into the caller's object.
    const record = structuredClone({ value, key: given })
    return this.write(async () => {
      const { sequences } = this.transaction
      const { key, statements } = await buildWriteStatements(this.source, sequences, record, isAddOnly)
      return { statements, result: () => key }
    })
  }

  private write(action: Action) {
    return this.transaction.enqueue(this, 'write', () => {
      // Counted before the action runs, so a write whose action throws counts too.
      this.transaction.writes++
      return action()
    })
  }
}
