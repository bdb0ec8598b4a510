import { authService } from '../../auth/authService'
import { emitAppEvent, showToast } from '../../foundation/events'
import { getMeta, setMeta } from '../../storage/database/meta'
import { isRecord } from '../../storage/outbox/payloadTimes'

const MOST_KEPT = 100

/** A change that the server took only in part, because somebody else had changed the same field since. */
export interface SyncConflict {
  entity: string
  entity_id: string | null
  local_version: unknown
  server_version: unknown
  server_data: unknown
  local_data: unknown
  timestamp: string
  resolution: 'server-wins'
  /** The server's own sentence, for a new record that it had to store against what it knows. */
  message?: string
}

function toConflict(given: Record<string, unknown>): SyncConflict {
  const { entity, entity_id, local_version, server_version, server_data, local_data, timestamp } = given
  return {
    entity: String(entity || 'unknown'),
    entity_id: entity_id == null ? null : String(entity_id),
    local_version: local_version ?? null,
    server_version: server_version ?? null,
    server_data: server_data ?? null,
    local_data: local_data ?? null,
    timestamp: String(timestamp || new Date().toISOString()),
    resolution: 'server-wins',
    ...(typeof given.message === 'string' && { message: given.message }),
  }
}

/** Keeps the newest conflicts and tells the person that his change did not stand. */
export async function recordSyncConflicts(given: readonly unknown[]): Promise<void> {
  const conflicts = given.filter(isRecord).map(toConflict)
  const userId = authService.user?.id
  if (conflicts.length === 0 || !userId) return
  const key = `sync:${userId}:conflicts`
  const known = await getMeta<SyncConflict[]>(key, [])
  await setMeta(key, [...known, ...conflicts].slice(-MOST_KEPT))
  emitAppEvent('syncConflictsDetected', { conflicts })
  const [first, ...more] = conflicts.filter(conflict => !conflict.message)
  const subject = more.length === 0 ? `${first?.entity} #${first?.entity_id}` : `${more.length + 1} records`
  const sentences = new Set(conflicts.flatMap(conflict => conflict.message ?? []))
  if (first) sentences.add(`Sync conflict on ${subject} — the server version was kept.`)
  showToast([...sentences].slice(0, 3).join(' '), { duration: 8_000 })
}
