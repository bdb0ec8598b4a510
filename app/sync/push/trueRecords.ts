import { getMeta } from '../../storage/database/meta'
import type { OutboxEntry } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { repairRowsByIds } from '../integrity/repairRows'
import { kindOf } from './batches'

const KEY = 'sync:overtaken_records'

/** The records whose newest values only the server knows, by table. */
type Overtaken = Record<string, number[]>

const read = async (tx: WriteTransaction) => (await tx.get<{ value: Overtaken }>('meta', KEY))?.value ?? {}

const write = (tx: WriteTransaction, value: Overtaken) =>
  tx.put('meta', { key: KEY, value, updated_at: new Date().toISOString() })

/** Stored with the end of the edits, so that a device that dies now fetches the records later. */
export async function noteToRefresh(tx: WriteTransaction, edits: readonly OutboxEntry[]): Promise<void> {
  if (edits.length === 0) return
  const noted = await read(tx)
  for (const edit of edits) {
    const table = kindOf(edit)
    const id = Number(edit.entity_id)
    if (table && id > 0) noted[table] = [...new Set([...(noted[table] ?? []), id])]
  }
  write(tx, noted)
}

/** Without a connection they stay noted for the next push. */
export async function refreshOvertaken(): Promise<void> {
  const noted = await getMeta<Overtaken>(KEY, {})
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
