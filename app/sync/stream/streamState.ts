import { isLegacyNumericWm, normalizeSinceWm } from '../../../common/records/positions'
import { nowIsoUtc } from '../../../common/time/time'
import { getMeta, setMetas } from '../../storage/database/meta'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { startingWith } from '../../storage/reads/queries'
import { queueKey, type StreamUser, stageCacheKey, v3Keys } from './streamKeys'

const SYNC_V3_STREAM_VERSION = 10

/** A place in the change feed: everything up to it is here. */
export interface ChangesPosition {
  since: string
  cursor_id: number
}

/** How far an unfinished first download has come, as the server said it. It gets it back unchanged. */
export interface SnapshotWatermark {
  epoch?: number
  staged?: boolean
  stage?: number
  /** How many of the next stage's frames are stored. Only this device counts them. */
  frames?: number
  changes_wm0?: string
  [field: string]: unknown
}

export interface V3State {
  initialDone: boolean
  finishedAt: string | null
  snapWm: SnapshotWatermark | null
  position: ChangesPosition | null
  epoch: number
}

/** Cursors are whole numbers from 0 on, whatever was stored. */
function toCursorId(value: unknown): number {
  const cursor = Math.trunc(Number(value))
  return Number.isFinite(cursor) && cursor > 0 ? cursor : 0
}

export function toPosition(since: unknown, cursorId: unknown): ChangesPosition | null {
  const normalized = normalizeSinceWm(since)
  return normalized === null ? null : { since: normalized, cursor_id: toCursorId(cursorId) }
}

/** An unreadable state fails: taken for none, it would cost a full download. */
export async function readV3State(user: StreamUser): Promise<V3State> {
  const keys = v3Keys(user)
  const read = (key: string) => getMeta(key, null, { strict: true })
  const [initialDone, finishedAt, snapWm, since, cursorId, epoch] = await Promise.all([
    read(keys.initialDone),
    read(keys.finishedAt),
    read(keys.snapWm),
    read(keys.changesWm),
    read(keys.changesCursorId),
    read(keys.epoch),
  ])
  return {
    initialDone: initialDone === true,
    finishedAt: typeof finishedAt === 'string' ? finishedAt : null,
    snapWm: isRecord(snapWm) ? snapWm : null,
    position: toPosition(since, cursorId),
    epoch: Number(epoch) || 0,
  }
}

/** When the server was last heard of in this scope; null when never. */
export async function readLastPullAt(user: StreamUser): Promise<string | null> {
  const time = await getMeta(v3Keys(user).lastPullAt)
  return typeof time === 'string' ? time : null
}

/** Stored with the last change before it, so that no change is ever left out. */
export function putPosition(tx: WriteTransaction, user: StreamUser, position: ChangesPosition): void {
  const keys = v3Keys(user)
  putMetas(tx, [
    [keys.changesWm, position.since],
    [keys.changesCursorId, position.cursor_id],
  ])
}

export function putMetas(tx: WriteTransaction, entries: [key: string, value: unknown][]): void {
  const updated_at = nowIsoUtc()
  for (const [key, value] of entries) tx.put('meta', { key, value, updated_at })
}

/** The server is answered only after this is stored: what it takes for received is never sent again. */
export async function writeSnapWm(user: StreamUser, watermark: SnapshotWatermark): Promise<void> {
  const keys = v3Keys(user)
  await writeTogether(['meta'], tx =>
    putMetas(tx, [
      [keys.snapWm, watermark],
      [keys.epoch, watermark.epoch],
    ]),
  )
}

/** The first download is complete, and the changes go on where it was cut. Gives the time. */
export async function markInitialDone(
  user: StreamUser,
  epoch: number,
  position: ChangesPosition,
): Promise<string> {
  const keys = v3Keys(user)
  const finishedAt = nowIsoUtc()
  await writeTogether(['meta'], tx => {
    putPosition(tx, user, position)
    putMetas(tx, [
      [keys.initialDone, true],
      [keys.finishedAt, finishedAt],
      [keys.lastPullAt, finishedAt],
      [keys.epoch, epoch],
      [keys.snapWm, null],
    ])
    deleteReceived(tx, user)
  })
  return finishedAt
}

/** Forgets how far this device is, so that it downloads everything anew. Its rows and unsent changes stay. */
export async function clearForResync(user: StreamUser): Promise<void> {
  const keys = v3Keys(user)
  await writeTogether(['meta'], tx => {
    deleteReceived(tx, user)
    putMetas(tx, [
      [keys.initialDone, false],
      [keys.finishedAt, null],
      [keys.snapWm, null],
      [keys.changesWm, null],
      [keys.changesCursorId, 0],
    ])
  })
}

/** What was loaded and not yet applied belongs to the former state. */
function deleteReceived(tx: WriteTransaction, user: StreamUser): void {
  for (const key of [stageCacheKey(user), queueKey(user)]) tx.delete('meta', startingWith(`${key}:`))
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
