/*
 * Copies an existing IndexedDB database into the SQL tables inside one host transaction. Store by
 * store it notes the shape, writes the records in pages and, for generated keys, saves the next
 * number. The schema comes last and also marks the name as settled, so a copy that fails midway
 * leaves no mark. Without a browser database of that name nothing is written.
 */
import { answer } from '../requests'
import { PAGE, type SqlHost } from './host'
import { type Schema, type StorePlace, type StoreShape, saveSchema, saveSequence } from './tables'
import { writeRecords } from './writes'

/** Copies what the browser holds under this name, all of it or nothing. The browser keeps its copy. */
export async function takeOver(host: SqlHost, browser: IDBFactory | undefined, name: string): Promise<void> {
  const copy = browser && (await openCopy(browser, name))
  if (!copy) return
  try {
    await host.inTransaction(true, async () => {
      const schema: Schema = {}
      for (const st of copy.objectStoreNames) {
        const shape = shapeOf(copy.transaction(st).objectStore(st))
        const place = { db: name, st, shape }
        schema[st] = shape
        await copyRecords(host, copy, place)
        if (shape.autoIncrement) await host.run([saveSequence(place, await nextKeyOf(copy, st))])
      }
      await host.run(saveSchema(name, copy.version, schema))
    })
  } finally {
    // A connection left open would block later upgrades or deletion of the browser's database.
    copy.close()
  }
}

async function openCopy(browser: IDBFactory, name: string): Promise<IDBDatabase | null> {
  const listed = await browser.databases?.()
  // Where `databases` is not supported, opening has to show whether the database exists.
  if (listed && !listed.some(database => database.name === name)) return null
  return new Promise((resolve, reject) => {
    const opening = browser.open(name)
    opening.onupgradeneeded = () => {
      // An upgrade without a requested version means that the database is new. Aborting keeps an
      // empty one from being created. The error event that follows changes nothing, as the promise
      // is already resolved with null.
      opening.transaction?.abort()
      resolve(null)
    }
    opening.onblocked = () =>
      reject(new DOMException('Close other app windows before migrating local data', 'InvalidStateError'))
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
}

function shapeOf(store: IDBObjectStore): StoreShape {
  const indexes = Array.from(store.indexNames, name => {
    const { keyPath, unique, multiEntry } = store.index(name)
    return [name, { keyPath, unique, multiEntry }]
  })
  return { keyPath: store.keyPath, autoIncrement: store.autoIncrement, indexes: Object.fromEntries(indexes) }
}

async function copyRecords(host: SqlHost, copy: IDBDatabase, place: StorePlace): Promise<void> {
  const read = <T>(request: IDBRequest<T>) => answer(request, 'Could not read existing app data')
  for (let rest: IDBKeyRange | null = null; ; ) {
    // Each page needs a new transaction, because IndexedDB commits one that has no requests
    // pending while the host is writing. Both reads start in the same transaction, so keys and
    // values match by position.
    const store = copy.transaction(place.st).objectStore(place.st)
    const page: [IDBValidKey[], unknown[]] = await Promise.all([
      read(store.getAllKeys(rest, PAGE)),
      read(store.getAll(rest, PAGE)),
    ])
    const [keys, values] = page
    if (!keys.length) return
    const records = keys.map((key, at) => ({ key, value: values[at] }))
    await host.run(await writeRecords(place, records))
    // `true` leaves the last key out: after a page ending at 40 the next starts above 40. The loop
    // ends at an empty page.
    rest = IDBKeyRange.lowerBound(keys.at(-1), true)
  }
}

/** A browser tells its next key only by giving it away. The keys of deleted records must not come again. */
async function nextKeyOf(copy: IDBDatabase, store: string): Promise<number> {
  const transaction = copy.transaction(store, 'readwrite')
  const adding = transaction.objectStore(store).add({})
  const key = await answer(adding, 'Could not preserve the database key generator')
  // The key must be read first. The abort then takes back both the empty record and the number it
  // used up.
  transaction.abort()
  return Number(key)
}
