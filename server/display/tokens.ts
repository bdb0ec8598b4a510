import type { FastifyRequest } from 'fastify'
import { z } from 'zod'
import type { DeviceSocket } from '../accounts/deviceSockets'
import { requireSession } from '../accounts/gate'
import { digestOf } from '../accounts/sessions'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'

/** Not a person: one account often works at two tills, whose carts must not mix. */
export interface Till {
  businessId: number
  /** See `tillIdOf`. */
  deviceId: string
}

/**
 * The ids of devices stand in records and lists that all staff read. A key that the device tells nobody else goes with
 * it, so that whoever names another till gets none of its carts. It stays when the next person signs in.
 */
const tillIdOf = (deviceId: string, key: string | undefined) =>
  key ? `${deviceId} ${digestOf(key).toString('base64url')}` : deviceId

export const deviceOfTill = ({ deviceId }: Till) => deviceId.replace(/ [\w-]{43}$/, '')

export const tillKey = z.string().min(16).max(200).optional().catch(undefined)
const withTillKey = z.object({ till_key: tillKey }).catch({})

export function tillOfSocket({ place, deviceId, tillKey }: DeviceSocket): Till | null {
  if (place.businessId === null || !deviceId) return null
  return { businessId: place.businessId, deviceId: tillIdOf(deviceId, tillKey) }
}

export const NOT_PAIRED = 'This display is not connected to a POS. Please connect it again.'

const withToken = z.object({ token: z.string().catch('') })

export const displayTokenOf = (request: FastifyRequest) => withToken.parse(request.query).token

export function askingBusiness(request: FastifyRequest): number {
  const { businessId } = requireSession(request)
  if (businessId === null) throw new Refusal(403, 'Please choose a business first.')
  return businessId
}

export function askingTill(request: FastifyRequest): Till {
  const businessId = askingBusiness(request)
  const { deviceId } = requireSession(request)
  if (!deviceId)
    throw new Refusal(409, 'This device has not told its name yet. Please try again in a moment.')
  return { businessId, deviceId: tillIdOf(deviceId, withTillKey.parse(request.body).till_key) }
}

export async function keepOlderDisplays(queries: Queries, till: Till): Promise<void> {
  await queries.query(
    `update display_tokens set device_id = $3, awaits_key = false
      where business_id = $1 and device_id = $2 and awaits_key`,
    [till.businessId, deviceOfTill(till), till.deviceId],
  )
}

export async function bindToken(queries: Queries, digest: Buffer, till: Till): Promise<void> {
  await queries.query(
    `with forgotten as (delete from display_tokens where business_id = $2 and used_at < now() - interval '1 year')
     insert into display_tokens (token_digest, business_id, device_id) values ($1, $2, $3)`,
    [digest, till.businessId, till.deviceId],
  )
}

async function findToken(queries: Queries, token: string): Promise<Till | undefined> {
  const [till] = await queries.query<Till>(
    `update display_tokens set used_at = now() where token_digest = $1 and used_at > now() - interval '1 year'
     returning business_id as "businessId", device_id as "deviceId"`,
    [digestOf(token)],
  )
  return till
}

/** Staff compare it: the display shows it, and so does its till. */
export const displayCodeOf = (token: string) =>
  String(digestOf(token).readUInt32BE() % 10_000).padStart(4, '0')

/** Ends every pairing of a till, also those that are about to come about. */
export async function forgetDisplays(queries: Queries, { businessId, deviceId }: Till): Promise<void> {
  for (const table of ['discoverable_tills', 'display_links', 'display_tokens'])
    await queries.query(`delete from ${table} where business_id = $1 and device_id = $2`, [
      businessId,
      deviceId,
    ])
}

export async function storeLinkCode(queries: Queries, code: string, till: Till): Promise<void> {
  await queries.query(
    `with forgotten as (delete from display_links where made_at < now() - interval '10 minutes'),
          unused as (delete from display_tokens where business_id = $2 and used_at < now() - interval '1 year')
     insert into display_links (code_digest, business_id, device_id) values ($1, $2, $3)`,
    [digestOf(code), till.businessId, till.deviceId],
  )
}

/** A display that came by a link made its token itself: the link's code, a dot, and what only this display knows. */
async function takeLink(queries: Queries, token: string): Promise<void> {
  const [code, own] = token.split('.')
  if (!code || !own) return
  await queries.query(
    `with link as (delete from display_links where code_digest = $1 and made_at > now() - interval '10 minutes'
                   returning business_id, device_id)
     insert into display_tokens (token_digest, business_id, device_id) select $2, business_id, device_id from link`,
    [digestOf(code), digestOf(token)],
  )
}

/** The till of a display's token, which lives until it has not been used for a year. */
export async function tillOfToken(queries: Queries, token: string): Promise<Till | undefined> {
  const known = await findToken(queries, token)
  if (known) return known
  await takeLink(queries, token)
  // Also where another request of the same display has taken the link meanwhile.
  return findToken(queries, token)
}

export async function requireDisplay(queries: Queries, request: FastifyRequest): Promise<Till> {
  const till = await tillOfToken(queries, displayTokenOf(request))
  if (!till) throw new Refusal(401, NOT_PAIRED)
  return till
}
