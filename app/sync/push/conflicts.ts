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
  }
}

/** Keeps the newest conflicts and tells the person that his change did not stand. */
export async function recordSyncConflicts(given: readonly unknown[]): Promise<void> {
  const conflicts = given.filter(isRecord).map(toConflict)
  const [first] = conflicts
  const userId = authService.user?.id
  if (!first || !userId) return
  const key = `sync:${userId}:conflicts`
  const known = await getMeta<SyncConflict[]>(key, [])
  await setMeta(key, [...known, ...conflicts].slice(-MOST_KEPT))
  emitAppEvent('syncConflictsDetected', { conflicts })
  const subject =
    conflicts.length === 1 ? `${first.entity} #${first.entity_id}` : `${conflicts.length} records`
  showToast(`Sync conflict on ${subject} — the server version was kept.`, { duration: 8_000 })
}
