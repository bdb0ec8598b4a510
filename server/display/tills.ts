import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { FastifyInstance } from 'fastify'
import { fieldsOf, itemsOf } from '../../common/display/cart'
import type { DeviceSocket } from '../accounts/deviceSockets'
import { type Database, prepared, type Queries } from '../database/database'
import { answererOf, limitPerMinute } from '../http/addressLimit'
import { turnsOfEach } from '../http/turns'
import { DISPLAY_CHANNEL, type DisplayNotice } from './notices'
import { type Till, tillOfSocket } from './tokens'

const PRESENCE_CHANNEL = 'display_presence'
/** Of two thousand lines. Each display gets it whole. */
const LONGEST_CART_BYTES = 1_000_000
/** Of all tills of one founder: a hundred of them with long bills, at every scan. */
const CART_BYTES_PER_MINUTE = 60_000_000

/** As many as a bill may have. */
const MOST_LINES = 2000

const CLEAR_EVERY_MS = 600_000
const TELL_EVERY_MS = 300

const forgetCarts = (queries: Queries) =>
  queries.query(`delete from display_carts where sent_at < now() - interval '1 hour'`)

/**
 * Gives the function that shows a cart on the displays of its till. The sender is known by its socket, never by what it
 * says. A till without a display leaves nothing here.
 */
export function cartRelay(app: FastifyInstance, queries: Queries) {
  const mayShow = limitPerMinute(app, CART_BYTES_PER_MINUTE)
  // Those of tills that show no other.
  const clearing = setInterval(() => forgetCarts(queries).catch(() => {}), CLEAR_EVERY_MS).unref()
  app.addHook('onClose', async () => clearInterval(clearing))
  return async (socket: DeviceSocket, sent: unknown): Promise<void> => {
    const till = tillOfSocket(socket)
    if (!till) return
    const cart = fieldsOf(sent)
    // The bill comes first, where it is found without reading all of it.
    const marks = { type: 'cart', delivery_id: randomUUID() }
    const message = JSON.stringify({ bill_id: cart.bill_id, ...cart, ...marks })
    const bytes = Buffer.byteLength(message)
    if (itemsOf(cart.items).length > MOST_LINES) return
    if (bytes > LONGEST_CART_BYTES || !mayShow(String(answererOf(socket.session.person)), bytes)) return
    const notice: DisplayNotice = { type: 'cart', ...till }
    await queries.query(
      prepared(`with old as (
       delete from display_carts where business_id = $1 and device_id = $2 and sent_at < now() - interval '1 minute'
     ), new as (
       insert into display_carts (business_id, device_id, is_paid, message) select $1, $2, $3, $4
        where exists (select from display_tokens where business_id = $1 and device_id = $2) returning id
     ) select set_config('synchronous_commit', 'off', true), pg_notify($5, $6) from new`),
      [
        till.businessId,
        till.deviceId,
        cart.completed === true,
        message,
        DISPLAY_CHANNEL,
        JSON.stringify(notice),
      ],
    )
  }
}

/** A display of this till has come or gone. */
export async function announcePresence(queries: Queries, till: Till): Promise<void> {
  await queries.query('select pg_notify($1, $2)', [PRESENCE_CHANNEL, JSON.stringify(till)])
}

/**
 * Tells the tills of this process when their displays come and go. Gives the function that tells one of them the
 * present state if that is news, which also mends what a server process left behind when it was killed.
 */
export async function tellTillsOfDisplays(database: Database, sockets: () => Iterable<DeviceSocket>) {
  const told = new WeakMap<DeviceSocket, string[]>()
  const listCodes = (businessId: number, deviceId: string | null = null) =>
    database.query<{ device_id: string; codes: string[] }>(
      `select device_id, array_agg(distinct code order by code) as codes from display_sockets
        where business_id = $1 and device_id = coalesce($2, device_id) and seen_at > now() - interval '1 minute'
        group by device_id`,
      [businessId, deviceId],
    )

  function tellCodes(socket: DeviceSocket, codes: string[] = []): void {
    if (isDeepStrictEqual(told.get(socket), codes)) return
    told.set(socket, codes)
    socket.send(
      codes.length > 0
        ? { type: 'customer_display_connected', codes }
        : { type: 'customer_display_disconnected' },
    )
  }

  async function tellTills(businessId: number): Promise<void> {
    const codesOf = new Map((await listCodes(businessId)).map(row => [row.device_id, row.codes]))
    for (const socket of sockets()) {
      const till = socket.place.businessId === businessId && tillOfSocket(socket)
      if (till) tellCodes(socket, codesOf.get(till.deviceId))
    }
  }

  // In turn, or an older answer could be told last. Once for all that change meanwhile, however many they are.
  const takeTurn = turnsOfEach(1)
  const waiting = new Set<number>()
  await database.listen(PRESENCE_CHANNEL, payload => {
    const { businessId }: Till = JSON.parse(payload)
    if (waiting.has(businessId)) return
    waiting.add(businessId)
    takeTurn(String(businessId), async () => {
      waiting.delete(businessId)
      await tellTills(businessId)
      await sleep(TELL_EVERY_MS)
    }).catch(error => console.error('Display presence', error))
  })

  return async (socket: DeviceSocket): Promise<void> => {
    const till = tillOfSocket(socket)
    const [found] = till ? await listCodes(till.businessId, till.deviceId) : []
    tellCodes(socket, found?.codes)
  }
}
