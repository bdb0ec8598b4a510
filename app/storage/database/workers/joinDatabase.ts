import { getIndexedDBFactory } from '../../../foundation/indexedDb'

/**
 * A worker's own connection, opened at first need. The page creates and upgrades the database, and no worker may stand
 * in its way. `missing` is said when there is none yet.
 */
export function joinDatabase(missing: string): (name: string) => Promise<IDBDatabase> {
  let connection: Promise<IDBDatabase> | null = null
  const forget = () => {
    connection = null
  }
  const open = (name: string) =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = getIndexedDBFactory().open(name)
      let isMissing = false
      request.onupgradeneeded = () => {
        isMissing = true
        request.transaction?.abort()
      }
      request.onerror = () => {
        forget()
        reject(isMissing ? new Error(missing) : request.error)
      }
      request.onsuccess = () => {
        const db = request.result
        db.onclose = forget
        db.onversionchange = () => {
          db.close()
          forget()
        }
        resolve(db)
      }
    })
  return name => {
    connection ??= open(name)
    return connection
  }
}
