import { putRows } from '../putRows'
import type { WriteMessage, WriteReply } from './importMessages'

/** Writes the rows of a first download, so that the till stays fluid meanwhile. */

let connection: Promise<IDBDatabase> | null = null

/** The page creates and upgrades the database; this only writes into it. */
function open(name: string): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name)
    let isMissing = false
    request.onupgradeneeded = () => {
      isMissing = true
      request.transaction?.abort()
    }
    request.onerror = () =>
      reject(isMissing ? new Error('Import database is not initialized') : request.error)
    request.onsuccess = () => {
      const db = request.result
      const forget = () => {
        connection = null
      }
      db.onclose = forget
      db.onversionchange = () => {
        db.close()
        forget()
      }
      resolve(db)
    }
  })
}

async function write({ database, store, buffer, preserveNewer }: WriteMessage): Promise<void> {
  connection ??= open(database)
  const db = await connection
  const rows: object[] = JSON.parse(new TextDecoder().decode(buffer))
  const transaction = db.transaction(store, 'readwrite', { durability: 'relaxed' })
  await putRows(transaction, store, rows, preserveNewer, 'Import transaction aborted')
}

addEventListener('message', async ({ data }: MessageEvent<WriteMessage>) => {
  let reply: WriteReply
  try {
    await write(data)
    reply = { id: data.id, ok: true }
  } catch (error) {
    const { message, name } = error instanceof Error ? error : new Error(String(error))
    reply = { id: data.id, ok: false, error: message, name }
  }
  postMessage(reply)
})
