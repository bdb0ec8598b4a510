import type { OutboxEntry } from '../../storage/schema'
import { type WriteTransaction, writeTogether } from '../../storage/writeTogether'
import { repairRowsByIds } from '../integrity/repairRows'
import { kindOf } from './batches'

const KEY = 'sync:overtaken_records'

/** The records whose newest values only the server knows, by table. */
type Overtaken = Record<string, number[]>

const read = async (tx: WriteTransaction) => (await tx.get<{ value: Overtaken }>('meta', KEY))?.value ?? {}

const write = (tx: WriteTransaction, value: Overtaken) =>
  tx.put('meta', { key: KEY, value, updated_at: new Date().toISOString() })

/** Stored with the end of the edit, so that a device that dies now fetches the record later. */
export async function noteToRefresh(tx: WriteTransaction, entry: OutboxEntry): Promise<void> {
  const table = kindOf(entry)
  const id = Number(entry.entity_id)
  const known = await read(tx)
  if (table && id > 0) write(tx, { ...known, [table]: [...new Set([...(known[table] ?? []), id])] })
}

/** Without a connection they stay noted for the next push. */
export async function refreshOvertaken(): Promise<void> {
  const noted = await writeTogether(['meta'], read)
  for (const [table, ids] of Object.entries(noted)) {
    const { reason } = await repairRowsByIds(table, ids)
    if (reason === 'no_token') return
    await writeTogether(['meta'], async tx => {
      const known = await read(tx)
      const left = (known[table] ?? []).filter(id => !ids.includes(id))
      const { [table]: _done, ...others } = known
      write(tx, left.length ? { ...others, [table]: left } : others)
    })
  }
}
