import type { Socket } from 'node:net'
import type { FastifyInstance, FastifyRequest, RouteOptions } from 'fastify'
import { askFor, workerOf } from '../database/askers'
import { answererOf, askersOf, limitAddresses, networkOf } from '../http/addressLimit'
import { bytesOf } from '../http/boundMemory'
import { beginWork, endAnswered, endWorkLater, LONG_BYTES, type Work } from '../http/fullMemory'
import type { Ground } from '../http/ground'
import { cut } from '../http/heldBytes'
import { TOO_MUCH_AT_ONCE } from '../http/jsonLimit'
import { Refusal } from '../http/refusal'
import { awaitShare } from '../http/threadShare'
import { SENDER_HAS_GONE, turnsOfEach } from '../http/turns'
import { untilAnswered } from '../http/untilAnswered'
import { digestOf, findSession, type Session } from './sessions'

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Anybody may call this route. Every other route is for signed-in people only. */
    public?: boolean
    /** Where lists of tens of thousands of values come: as many, and its form must not note a fault for each. */
    mostParts?: number
    /** What it takes is compared, and stays nowhere. */
    storesNothing?: boolean
    /** The rest of what it takes lies on the disk while it comes. */
    mostBytesInMemory?: number
  }
  interface FastifyRequest {
    session: Session | null
  }
}

/** All tills wait while one body is read, and this one may come from anybody. A route that needs more says so itself. */
const MAX_PUBLIC_BODY_BYTES = 100_000
/** A whole shop comes from one address, with the log entries of a day offline. A large body counts as many small ones. */
const PUBLIC_PORTIONS_PER_MINUTE = 1200
const PORTION_BYTES = 20_000
/** What one reads stays in memory until it is answered, and anybody may ask for the same long list thousands of times. */
export const OF_A_PERSON = 5
export const OF_A_FOUNDER = 12
/** Many may share it. */
const OF_AN_ADDRESS = 200

const portionsOf = (request: FastifyRequest) => Math.max(1, Math.ceil(bytesOf(request) / PORTION_BYTES))

function keepSmall(route: RouteOptions): void {
  route.bodyLimit ??= MAX_PUBLIC_BODY_BYTES
}

/**
 * Every route asks for a session, unless it says `{ config: { public: true } }`. A new route is therefore closed
 * until somebody opens it:
 *
 *     app.get('/api/v1/things', async request => {
 *       const { businessId, person } = requireSession(request)
 *
 * That tells who asks. What he may do with a row is asked about the row's own business, see `rights.ts`.
 */
export function guardRoutes(app: FastifyInstance, ground: Ground): void {
  app.addHook('onRoute', route => {
    if (route.config?.public) keepSmall(route)
  })
  const maySend = limitAddresses(app, PUBLIC_PORTIONS_PER_MINUTE)
  app.decorateRequest('session', null)
  async function admit(request: FastifyRequest): Promise<void> {
    if (!request.routeOptions.config.public) {
      request.session = await askedBy(ground, request, request.socket)
      requireSession(request)
    } else if (request.method !== 'GET' && !maySend(request, portionsOf(request)))
      throw new Refusal(429, TOO_MUCH_AT_ONCE)
    await awaitShare(workerOf(askersOf(request)), request.socket)
  }
  app.addHook('onRequest', (request, _reply, done) => {
    admit(request).then(
      () => done(),
      // An answer to somebody who has gone costs as much as any other.
      error => error === SENDER_HAS_GONE || done(error),
    )
  })
  const takeTurnOfPerson = turnsOfEach(OF_A_PERSON)
  const takeTurn = turnsOfEach(OF_A_FOUNDER)
  const takeTurnOfAddress = turnsOfEach(OF_AN_ADDRESS)
  const answered = untilAnswered(app)
  const works = new WeakMap<FastifyRequest, Work>()
  // Nothing else tells that the work for somebody who has gone is done.
  app.addHook('onSend', async request => {
    const work = request.socket.destroyed && works.get(request)
    if (work) endAnswered(work)
  })
  app.addHook('preHandler', (request, reply, done) => {
    const askers = askersOf(request)
    const { socket } = request
    const work = beginWork(workerOf(askers), () => cut(socket), bytesOf(request))
    reply.raw.setMaxListeners(20)
    // A proxy gives a connection to others once it was answered; that of a socket is his own.
    const connection = request.ws ? socket : reply.raw
    works.set(request, work)
    connection.once('close', () => (reply.sent ? endAnswered(work) : endWorkLater(work)))
    if (request.ws) return askFor(askers, done)
    const begin = () => askFor(askers, done, { request: work })
    // Slow questions of one kind, such as downloads over a slow line, keep nobody from others.
    const { url } = request.routeOptions
    // A photo stays in memory all the time, also once its sender has gone, and so does a long list.
    const isLong = () => work.bytes > LONG_BYTES
    const answer = () => answered(request, begin, isLong)
    const [one, all] = [askers[0], workerOf(askers)].map(who => `${who} ${url}`) as [string, string]
    const turn = request.session
      ? takeTurnOfPerson(one, () => takeTurn(all, answer, socket), socket)
      : takeTurnOfAddress(one, answer, socket)
    // He has gone.
    turn.catch(() => {})
  })
}

export function requireSession(request: FastifyRequest): Session {
  if (request.session) return request.session
  throw new Refusal(401, SESSION_ENDED)
}

export const SESSION_ENDED = 'Your session has ended. Please sign in again.'

/** For public routes that do more for people whom they know: a bad token is no token there. */
export async function askedBy(
  ground: Ground,
  request: FastifyRequest,
  sender?: Socket,
): Promise<Session | null> {
  const token = tokenOf(request)
  if (!token) return null
  const askers = shownTokens.get(token) ?? [networkOf(request.ip)]
  const session = await askFor(askers, () => findSession(ground, token), { sender })
  if (session && shownTokens.size >= MOST_SHOWN) shownTokens.clear()
  // A copy: a piece of an address would keep all of it.
  if (session) shownTokens.set(Buffer.from(token).toString(), askersWith(token, session))
  return session
}

/** Tokens that have proved good of late, each with those who ask by it. */
const shownTokens = new Map<string, string[]>()
const MOST_SHOWN = 10_000
const PARTS_OF_A_FOUNDER = 8

/**
 * One of the eight parts of all for whom a founder answers: somebody may have thousands of sessions, and takes no more turns
 * for it. And one device that asks without an end does not hold up all others of its shop.
 */
function askersWith(token: string, { person }: Session): string[] {
  // By themselves: they wait for no other question of his shops.
  const all = `sessions of founder ${answererOf(person)}`
  return [`${all}, part ${digestOf(token).readUInt8() % PARTS_OF_A_FOUNDER}`, all]
}

/** Who asks, if his token is known: nobody then waits behind those who have made one up. It proves nothing now. */
export const shownAsker = (request: FastifyRequest) => shownTokens.get(tokenOf(request) ?? '')?.[0]

export function tokenOf(request: FastifyRequest): string | undefined {
  const { authorization, upgrade } = request.headers
  if (authorization) return /^Bearer (\S+)$/i.exec(authorization)?.[1]
  // Browsers cannot set headers on sockets.
  if (upgrade?.toLowerCase() !== 'websocket') return undefined
  const { token } = request.query as { token?: unknown }
  return typeof token === 'string' ? token : undefined
}

/** Opens all routes that a plugin adds after this call, for those that are public as a whole. */
export function openToAll(app: FastifyInstance): void {
  app.addHook('onRoute', route => {
    route.config = { ...route.config, public: true }
    keepSmall(route)
  })
}
