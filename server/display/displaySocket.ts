import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import type { WebSocket } from 'ws'
import { DISPLAY_PATH } from '../../common/display/media'
import type { DisplaySettings } from '../../common/display/prefs'
import { findFounder } from '../accounts/people'
import { prepared, type Queries } from '../database/database'
import { limitOpen, limitOpenOfEach } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { countTogether } from '../http/socketMessages'
import { socketWork } from '../http/socketWork'
import { isDeviceAway } from '../presence/visits'
import { DISPLAY_CHANNEL, type DisplayNotice } from './notices'
import { readSettings } from './settings'
import { announcePresence } from './tills'
import { deviceOfTill, displayCodeOf, displayTokenOf, NOT_PAIRED, type Till, tillOfToken } from './tokens'

const PING_EVERY_MS = 20_000
/** A display comes back three seconds after every close, for ever. */
const KEEP_REFUSED_MS = 60_000
/** More displays than one shop has. Each costs the server something, and these may be anybody's. */
const MOST_REFUSED_PER_ADDRESS = 50
/** They are looked up. After a power cut hundreds come back at once, and those that are sent away in a moment again. */
const MOST_COMING_FROM_AN_ADDRESS = 300

/** Of one till, in each server process. */
const MOST_DISPLAYS = 20
/** Those of a chain come back while their former sockets still count. */
const MOST_OF_A_FOUNDER = 1000
const SETTINGS_EVERY_MS = 300
/** Whoever reads none of his carts would have the server keep them. */
const MOST_UNREAD_BYTES = 4_000_000

interface CartRow {
  id: number
  message: string
}

/** A display may ask for a long one again and again. */
const billOf = ({ message }: CartRow) => /^{"bill_id":("[^"]*")/.exec(message)?.[1]

/** The last cart, and before it its payment of a moment ago: the customer may still wait for his change. */
async function presentCarts(queries: Queries, { businessId, deviceId }: Till): Promise<CartRow[]> {
  const newest = `select id, message from display_carts where business_id = $1 and device_id = $2`
  const [last, paid] = await queries.query<CartRow>(
    `(${newest} order by id desc limit 1)
     union (${newest} and is_paid and sent_at > now() - interval '1 minute' order by id desc limit 1)
     order by id desc`,
    [businessId, deviceId],
  )
  if (!last) return []
  return paid && billOf(paid) === billOf(last) ? [paid, last] : [last]
}

/** After a crash of the database the carts are gone, and their numbers begin anew. */
const cartsAfter = (queries: Queries, { businessId, deviceId }: Till, id: number) =>
  queries.query<CartRow>(
    prepared(
      `select id, message from display_carts where business_id = $1 and device_id = $2
          and (id > $3 or $3 > (select last_value from display_carts_id_seq)) order by id`,
    ),
    [businessId, deviceId, id],
  )

/** The end of their message, put into words once for all displays of a business. */
const restOf = (settings: DisplaySettings) => JSON.stringify(settings).slice(1)

/** A display only listens. Nothing that it sends is read. */
export async function displaySocket(app: FastifyInstance, { database }: Ground): Promise<void> {
  const listeners = new Set<(notice: DisplayNotice, settings?: string) => void>()
  const workOf = socketWork(app, 'Display socket')
  const unfinished = new Set<Promise<unknown>>()
  app.addHook('onClose', async () => void (await Promise.all(unfinished)))
  // Read once for all displays of a business, however many it has and however often they change.
  const reading = new Map<number, Promise<void>>()
  function tellSettings(notice: DisplayNotice & { type: 'settings' }): void {
    const { businessId } = notice
    if (reading.has(businessId)) return
    const told = sleep(SETTINGS_EVERY_MS)
      .then(() => {
        reading.delete(businessId)
        return readSettings(database, businessId)
      })
      .then(settings => {
        const rest = restOf(settings)
        for (const hear of listeners) hear(notice, rest)
      })
      .catch(error => console.error('Display settings', error))
    reading.set(businessId, told)
    unfinished.add(told)
    void told.finally(() => unfinished.delete(told))
  }
  await database.listen(DISPLAY_CHANNEL, payload => {
    const notice: DisplayNotice = JSON.parse(payload)
    if (notice.type === 'settings') return tellSettings(notice)
    for (const hear of listeners) hear(notice)
  })

  function serve(
    socket: WebSocket,
    paired: Till,
    { token, who, leave }: { token: string; who: string; leave: () => void },
  ): void {
    let till = paired
    countTogether(socket, who)
    const id = randomUUID()
    const code = displayCodeOf(token)
    const send = (message: object) => socket.send(JSON.stringify(message))
    let lastCartId: number | undefined
    let hasAnswered = true
    /** It will read all that have come by then. */
    let isCartAwaited = false

    // One after the other: a paid cart is followed at once by an empty one.
    const next = workOf(socket, [who], leave)

    const sendSettings = (rest: string) =>
      socket.send(`{"type":"settings","code":${JSON.stringify(code)},${rest}`)

    async function sendCarts(): Promise<void> {
      const carts = await (lastCartId === undefined
        ? presentCarts(database, till)
        : cartsAfter(database, till, lastCartId))
      if (socket.bufferedAmount > MOST_UNREAD_BYTES) return socket.terminate()
      for (const { message } of carts) socket.send(message)
      lastCartId = carts.at(-1)?.id ?? lastCartId ?? 0
    }

    const markPresent = () =>
      database.query(
        `with gone as (delete from display_sockets where business_id = $2 and id <> $1 and seen_at < now() - interval '1 hour')
         insert into display_sockets (id, business_id, device_id, code) values ($1, $2, $3, $4)
         on conflict (id) do update set device_id = excluded.device_id, seen_at = now()`,
        [id, till.businessId, till.deviceId, code],
      )

    async function isPaired(): Promise<boolean> {
      const known = await tillOfToken(database, token)
      // Its till may have told its key meanwhile.
      if (known) till = known
      else socket.close(1008, NOT_PAIRED)
      return known !== undefined
    }

    function hear(notice: DisplayNotice, settings?: string): void {
      if (notice.businessId !== till.businessId) return
      if (notice.type === 'settings') next(async () => settings && sendSettings(settings))
      else if (notice.type === 'celebrate_preview') send({ type: notice.type, theme: notice.theme })
      else if (notice.deviceId !== till.deviceId) return
      else if (notice.type === 'unpaired') next(isPaired)
      else if (!isCartAwaited) {
        isCartAwaited = true
        next(() => {
          isCartAwaited = false
          return sendCarts()
        })
      }
    }

    const pings = setInterval(() => {
      if (!hasAnswered) return socket.terminate()
      hasAnswered = false
      // The browser answers the first by itself; only the second reaches its page.
      socket.ping()
      next(async () => {
        if (!(await isPaired())) return
        await markPresent()
        // A notice is lost while the database restarts.
        await sendCarts()
        send({
          type: 'ping',
          is_till_away: await isDeviceAway(database, till.businessId, deviceOfTill(till)),
        })
      })
    }, PING_EVERY_MS)

    socket.on('pong', () => {
      hasAnswered = true
    })
    socket.on('close', () => {
      clearInterval(pings)
      listeners.delete(hear)
      next(async () => {
        await database.query('delete from display_sockets where id = $1', [id])
        await announcePresence(database, till)
      })
    })
    listeners.add(hear)
    next(async () => {
      sendSettings(restOf(await readSettings(database, till.businessId)))
      await sendCarts()
      await markPresent()
      await announcePresence(database, till)
    })
  }

  const takePlace = limitOpenOfEach(MOST_DISPLAYS)
  const takePlaceOfFounder = limitOpenOfEach(MOST_OF_A_FOUNDER)
  const arrive = limitOpen(MOST_COMING_FROM_AN_ADDRESS)
  const waitHere = limitOpen(MOST_REFUSED_PER_ADDRESS)
  app.get(`${DISPLAY_PATH}/ws`, { websocket: true, config: { public: true } }, async (socket, request) => {
    const token = displayTokenOf(request)
    const arrived = arrive(request)
    if (!arrived) return socket.terminate()
    const till = await tillOfToken(database, token).finally(arrived)
    const who = till && `displays of ${await findFounder(database, till.businessId)}`
    if (socket.readyState !== socket.OPEN) return
    if (till && who) {
      const places = [takePlaceOfFounder(who), takePlace(JSON.stringify([till.businessId, till.deviceId]))]
      const leave = () => {
        for (const one of places) one?.()
      }
      if (places.every(Boolean)) return serve(socket, till, { token, who, leave })
      leave()
      return socket.close(1008, NOT_PAIRED)
    }
    const leave = waitHere(request)
    if (!leave) return socket.terminate()
    socket.send(JSON.stringify({ type: 'error', message: NOT_PAIRED }))
    const end = setTimeout(() => socket.close(1008, NOT_PAIRED), KEEP_REFUSED_MS)
    socket.on('close', () => {
      clearTimeout(end)
      leave()
    })
  })
}
