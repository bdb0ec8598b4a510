import { isLegacyNumericWm, normalizeSinceWm } from '../../../common/positions'
import { getMeta, setMetas } from '../../storage/meta'
import { isRecord } from '../../storage/payloadTimes'
import { type StreamUser, v3Keys } from './streamKeys'

export const SYNC_V3_STREAM_VERSION = 10
export const CHANGES_WM_HISTORY_MAX = 5

/** A position in the change feed that was reached, newest first in the history. */
export interface ReachedPosition {
  since: string
  cursor_id: number
  saved_at: string | null
}

/** How far an unfinished snapshot has come, as the server said it. */
export interface SnapshotWatermark {
  epoch?: number
  [field: string]: unknown
}

/** Cursors are whole numbers from 0 on, whatever was stored. */
export function toCursorId(value: unknown): number {
  const cursor = Math.trunc(Number(value))
  return Number.isFinite(cursor) && cursor > 0 ? cursor : 0
}

export async function readChangesWmHistory(user: StreamUser): Promise<ReachedPosition[]> {
  try {
    const stored = await getMeta(v3Keys(user).changesWmHistory, null, { strict: true })
    if (!Array.isArray(stored)) return []
    const positions = stored.filter(isRecord).flatMap(({ since, cursor_id, saved_at }) => {
      const normalized = normalizeSinceWm(since)
      if (normalized === null) return []
      return [
        { since: normalized, cursor_id: toCursorId(cursor_id), saved_at: saved_at ? String(saved_at) : null },
      ]
    })
    return positions.slice(0, CHANGES_WM_HISTORY_MAX)
  } catch {
    return []
  }
}

/** The server is answered only after this is stored: what it takes for received is never sent again. */
export async function writeSnapWm(user: StreamUser, watermark: SnapshotWatermark): Promise<void> {
  const keys = v3Keys(user)
  const epoch = watermark.epoch == null ? [] : [[keys.epoch, watermark.epoch] as const]
  const isStored = await setMetas([[keys.snapWm, watermark], ...epoch])
  if (!isStored) throw new Error('writeSnapWm: durable meta write failed')
}

/**
 * Brings the stored state of an older version to the present one; true when there was something to do. Very old ones
 * take a new snapshot. An unreadable state fails: taken for none, it would cost a full download.
 */
export async function ensureStreamVersion(user: StreamUser): Promise<boolean> {
  const keys = v3Keys(user)
  const version = Number(await getMeta(keys.streamVer, 0, { strict: true }))
  if (version === SYNC_V3_STREAM_VERSION) return false
  const changes: [string, unknown][] = [[keys.streamVer, SYNC_V3_STREAM_VERSION]]
  if (isLegacyNumericWm(await getMeta(keys.changesWm, null, { strict: true }))) {
    changes.push([keys.changesWm, null])
  }
  if (version >= 1 && version <= 7) {
    changes.push([keys.initialDone, false], [keys.finishedAt, null], [keys.snapWm, null])
  }
  const isStored = await setMetas(changes)
  if (!isStored) throw new Error('ensureStreamVersion: durable meta write failed')
  return true
}

/** Many old rows beside few new ones are no leftovers but a snapshot that came in incomplete. */
export function isSafeEpochSweep(freshCount: number, staleCount: number): boolean {
  return staleCount < 40 || staleCount <= 8 * freshCount
}
