import { z } from 'zod'
import type { Database, Queries } from '../database/database'
import { digestOf, type Session } from './sessions'

/** Measured as it came: a piece of a long text keeps all of it in memory, here as long as a socket is open. */
export const deviceIdField = z.string().max(200).trim()

/**
 * Sign-in does not tell the device. Whoever learns its id (device access, heartbeat, push) binds the session to it
 * here. True when its person is blocked on this device: the session has then ended.
 */
export async function bindDevice(queries: Queries, session: Session, deviceId: string): Promise<boolean> {
  if (await isBlocked(queries, session.businessId, session.person.id, deviceId)) {
    await queries.query('update sessions set ended_at = now(), device_id = $2 where id = $1', [
      session.id,
      deviceId,
    ])
    return true
  }
  if (session.deviceId !== deviceId)
    await queries.query('update sessions set device_id = $2 where id = $1', [session.id, deviceId])
  return false
}

export async function isBlocked(
  queries: Queries,
  businessId: number | null,
  personId: number,
  deviceId: string,
): Promise<boolean> {
  const found = await queries.query(
    'select 1 from device_blocks where business_id = $1 and person_id = $2 and device_id = $3',
    [businessId, personId, deviceId],
  )
  return found.length > 0
}

/** Whether the block of this device is what ended the session of a token. */
export async function isEndedByBlock(queries: Queries, token: string, deviceId: string): Promise<boolean> {
  const found = await queries.query(
    `select 1 from sessions session join device_blocks block using (business_id, person_id)
      where token_digest = $1 and ended_at is not null and block.device_id = $2`,
    [digestOf(token), deviceId],
  )
  return found.length > 0
}

export interface DeviceBlock {
  businessId: number
  personId: number
  deviceId: string
  deviceLabel: string | null
  blockedBy: number
}

/** Keeps one person off one device and ends his sessions there. */
export async function blockDevice(database: Database, block: DeviceBlock): Promise<void> {
  await database.transaction(async tx => {
    await tx.query(
      `insert into device_blocks (business_id, person_id, device_id, device_label, blocked_by)
       values ($1, $2, $3, $4, $5) on conflict do nothing`,
      [block.businessId, block.personId, block.deviceId, block.deviceLabel, block.blockedBy],
    )
    await tx.query(
      `update sessions set ended_at = now()
        where business_id = $1 and person_id = $2 and device_id = $3 and ended_at is null`,
      [block.businessId, block.personId, block.deviceId],
    )
    const { businessId, personId, deviceId } = block
    await tx.query('select pg_notify($1, $2)', [
      BLOCKED_CHANNEL,
      JSON.stringify({ businessId, personId, deviceId }),
    ])
  })
}

/** Tells every server process about a new block, as JSON of these fields, so that it closes the device's sockets. */
export const BLOCKED_CHANNEL = 'device_blocked'
export type BlockedDevice = Pick<DeviceBlock, 'businessId' | 'personId' | 'deviceId'>

/** The device whose block has ended the session of this token. It may have been offline then and not know it yet. */
export async function findBlockedDevice(queries: Queries, token: string): Promise<string | null> {
  const [row] = await queries.query<{ device_id: string | null }>(
    `select device_id from sessions join device_blocks using (business_id, person_id, device_id)
      where token_digest = $1 and ended_at is not null`,
    [digestOf(token)],
  )
  return row?.device_id ?? null
}

export async function unblockDevice(
  queries: Queries,
  businessId: number,
  personId: number,
  deviceId: string,
): Promise<void> {
  await queries.query(
    'delete from device_blocks where business_id = $1 and person_id = $2 and device_id = $3',
    [businessId, personId, deviceId],
  )
}
