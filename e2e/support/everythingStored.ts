/*
 * Collects `localStorage` and then the records of each store in each IndexedDB database, and gives
 * them as JSON in which a test can look for a text.
 */
import type { Page } from '@playwright/test'

/** Every database of the window and its settings, as one text. */
export const everythingStored = (page: Page) =>
  page.evaluate(async () => {
    const result = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>(resolve => request.addEventListener('success', () => resolve(request.result)))
    const found: unknown[] = [{ ...localStorage }]
    for (const { name = '' } of await indexedDB.databases()) {
      const db = await result(indexedDB.open(name))
      for (const store of db.objectStoreNames)
        found.push(await result(db.transaction(store).objectStore(store).getAll()))
      // A connection left open would block a later upgrade or deletion of the database.
      db.close()
    }
    return JSON.stringify(found)
  })
