/*
 * Parses one posted portion of rows, stores it in a single transaction and answers with the
 * portion's id, by which the page finds the promise to settle.
 */
import { putRows } from '../putRows'
import type { WriteMessage, WriteReply } from './importMessages'
import { joinDatabase } from './joinDatabase'

/** Writes the rows of a first download, so that the till stays fluid meanwhile. */

const connect = joinDatabase('Import database is not initialized')

async function write({ database, store, buffer, preserveNewer }: WriteMessage): Promise<void> {
  const db = await connect(database)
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
    // The reply carries plain strings, from which the page builds an error of the same name; a
    // thrown non-error is wrapped first.
    const { message, name } = error instanceof Error ? error : new Error(String(error))
    reply = { id: data.id, ok: false, error: message, name }
  }
  postMessage(reply)
})
