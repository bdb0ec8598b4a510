import { isServerId, newLocalId } from '../../../common/records/ids'
import type { Kind } from '../../../common/records/kinds'
import { type AskedRecord, figureHoldersOf, MOST_ASKED_RECORDS } from '../../../common/records/trueRecords'
import { authService } from '../../auth/authService'
import { callServer } from '../../foundation/api'
import { emitAppEvent } from '../../foundation/events'
import { getMeta } from '../../storage/database/meta'
import { serverIdOf } from '../../storage/database/records'
import type { OutboxEntry, TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { applyTrueRows } from '../apply/applyTrueRows'
import type { ServerRow } from '../apply/readIncoming'
import { kindOf } from './batches'

const KEY = 'sync:doubtful_records'

/** A record that may stand here with other values than on the server, and that no change will bring. */
interface Doubt extends AskedRecord {
  /** A record may come into doubt again while it is being fetched. */
  key: string
  business_id: number | null
  /** Its create was cancelled: unless the server has it, it goes. */
  isUnwanted?: boolean
  /** The other devices may have taken its change from a relay, and the server will never hear of it. */
  is_cancelled?: boolean
}

async function rewrite(tx: WriteTransaction, change: (doubts: Doubt[]) => Doubt[]): Promise<void> {
  const doubts = (await tx.get<{ value: Doubt[] }>('meta', KEY))?.value ?? []
  tx.put('meta', { key: KEY, value: change(doubts), updated_at: new Date().toISOString() })
}

/**
 * For changes that were refused, cancelled or overtaken. Stored together with their end, so that a device that dies
 * now fetches the records later.
 */
export async function noteDoubts(
  tx: WriteTransaction,
  entries: readonly OutboxEntry[],
  { is_cancelled = false } = {},
): Promise<void> {
  const noted = entries.flatMap(doubtsOf).map(doubt => ({ ...doubt, is_cancelled }))
  if (noted.length > 0) await rewrite(tx, doubts => [...doubts, ...noted])
}

/** For new records that the server has taken: only the stock and the balances that count them may be wrong here. */
export async function noteDoubtfulFigures(
  tx: WriteTransaction,
  entries: readonly OutboxEntry[],
): Promise<void> {
  const noted = entries.flatMap(entry => doubtsOf(entry).slice(1))
  if (noted.length > 0) await rewrite(tx, doubts => [...doubts, ...noted])
}

/** For a record that the server is known to have otherwise. */
export function noteDoubtfulRecord(tx: WriteTransaction, kind: Kind, record: TableRow): Promise<void> {
  const asked = { kind, id: serverIdOf(record), local_id: record.local_id ?? null }
  const doubt = { ...asked, business_id: Number(record.business_id) || null, key: newLocalId() }
  return rewrite(tx, doubts => [...doubts, doubt])
}

/** Brings the server's records in the place of this device's, or where it has none yet: a bill with its lines. */
export async function fetchRecords(kind: Kind, records: readonly TableRow[]): Promise<void> {
  await writeTogether(['meta'], async tx => {
    for (const record of records) await noteDoubtfulRecord(tx, kind, record)
  })
  await fetchTrueRecords()
}

function doubtsOf(entry: OutboxEntry): Doubt[] {
  const { action, entity_id, local_id = null, data } = entry
  const kind = kindOf(entry)
  if (!kind) return []
  const id = isServerId(entity_id) ? Number(entity_id) : null
  // What was sold is never dropped: a bill that has lost its place in the queue gets a new one.
  const own = { kind, id, local_id, isUnwanted: action === 'create' && kind !== 'sales' }
  const business_id = Number(data.business_id ?? entry.business_id) || null
  return [own, ...figureHoldersOf(kind, data)].map(record => ({ ...record, business_id, key: newLocalId() }))
}

/** Takes changes out of the queue for good. With the next push their records become what the server has, on all devices. */
export async function cancelChanges(ids: readonly number[]): Promise<void> {
  const count = await writeTogether(['outbox', 'meta'], async tx => {
    const stored = await Promise.all(ids.map(id => tx.get<OutboxEntry>('outbox', id)))
    const entries = stored.flatMap(entry => entry ?? [])
    for (const { id } of entries) tx.delete('outbox', id)
    await noteDoubts(tx, entries, { is_cancelled: true })
    return entries.length
  })
  if (count > 0) emitAppEvent('outboxChange', { deleted: true, count })
}

let last = Promise.resolve()

/** Never fails: without a connection the records stay in doubt until the next push. */
export function fetchTrueRecords(): Promise<void> {
  last = last.then(fetchDoubtful).catch(error => console.warn('[Outbox] Records are fetched later:', error))
  return last
}

async function fetchDoubtful(): Promise<void> {
  const business_id = authService.user?.business_id
  if (!business_id) return
  const isCurrent = () => authService.user?.business_id === business_id
  const doubts = (await getMeta<Doubt[]>(KEY, [])).filter(
    doubt => (doubt.business_id ?? business_id) === business_id,
  )
  for (let start = 0; start < doubts.length; start += MOST_ASKED_RECORDS) {
    const asked = doubts.slice(start, start + MOST_ASKED_RECORDS)
    const askedAt = performance.now()
    const answer = await callServer<{ rows: ServerRow[] }>('/api/v1/sync/records', {
      body: {
        business_id,
        records: asked.map(({ kind, id, local_id, is_cancelled }) => ({ kind, id, local_id, is_cancelled })),
      },
    })
    if (!answer.ok) return
    const unwanted = asked.filter(doubt => doubt.isUnwanted)
    const isWhole = await applyTrueRows(answer.data.rows, { unwanted, askedAt, isCurrent })
    const keys = new Set(asked.map(({ key }) => key))
    // The server sends a cancelled one round once: each further round could overtake the answer again.
    const whatRemains = (doubt: Doubt) =>
      !keys.has(doubt.key) ? doubt : isWhole ? [] : { ...doubt, is_cancelled: false }
    await writeTogether(['meta'], tx => rewrite(tx, all => all.flatMap(whatRemains)))
  }
}
