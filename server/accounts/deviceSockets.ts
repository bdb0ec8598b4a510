import { setImmediate } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { WebSocket } from 'ws'
import { hasBranchAccess, isFullRole } from '../../common/staff/permissions'
import { workerOf } from '../database/askers'
import type { Database, Queries } from '../database/database'
import { answererOf, askersOf, limitOpenOfEach, limitPerMinute } from '../http/addressLimit'
import { readCleanJson } from '../http/cleanJson'
import { beginWork, endWorkLater } from '../http/fullMemory'
import type { Ground } from '../http/ground'
import { limitJson, TOO_MUCH_AT_ONCE } from '../http/jsonLimit'
import { allowLargeMessages, hearMessages } from '../http/socketMessages'
import { socketWork } from '../http/socketWork'
import { awaitShare } from '../http/threadShare'
import { turns } from '../http/turns'
import { findRecord } from '../records/read'
import { BLOCKED_CHANNEL, type BlockedDevice, bindDevice, findBlockedDevice } from './devices'
import { askedBy, SESSION_ENDED, tokenOf } from './gate'
import { findMember } from './rights'
import type { Scope } from './scope'
import type { Session } from './sessions'

/** Devices send something every 20 to 30 seconds, and about once a minute from a tab in the background. */
const MAX_SILENCE_MS = 180_000
const CHECK_SESSION_EVERY_MS = 60_000

const MAX_MESSAGE_BYTES = 4_000_000
/** Of one founder and his staff. The server has only so many for all. */
const MOST_SOCKETS = 2000
/** One cashier keeps his employer's tills from nothing. */
const MOST_OF_A_PERSON = 500
/** Of one founder and his staff in a minute, and a third of one person: each is work, whatever it says. */
const MOST_MESSAGES = 60_000

const RECHECK_CHANNEL = 'sessions_ended'

/** People of this business have lost a session or a branch: their sockets close at once, in every server process. */
export async function recheckSockets(queries: Queries, businessId: number): Promise<void> {
  await queries.query('select pg_notify($1, $2)', [RECHECK_CHANNEL, String(businessId)])
}

export interface Message {
  type: string
  [field: string]: unknown
}

/** What one socket does. All of it runs one after another, so never wait in here for another message of the device. */
export interface Conversation {
  opened?(): Promise<void>
  received(message: Message): Promise<void>
  /** Also called when `opened` has failed. */
  closed?(): Promise<void>
}

/** The open socket of a signed-in person. */
export class DeviceSocket {
  /** Where the device works: the scope of the session, until the device moves on and keeps its socket. */
  place: Scope
  /** Null until the device has told it, see `identify`. */
  deviceId: string | null
  /** What proves to displays that it is this device. */
  tillKey: string | undefined
  /** Looks whether its person may still be here. */
  recheck = () => {}

  constructor(
    private readonly socket: WebSocket,
    private readonly database: Database,
    readonly session: Session,
    private readonly readSession: () => Promise<Session | null>,
  ) {
    this.place = { businessId: session.businessId, branchId: session.branchId }
    this.deviceId = session.deviceId
  }

  send(message: Message): void {
    this.sendText(JSON.stringify(message))
  }

  /** For messages that exist as JSON already. */
  sendText(json: string | Buffer): void {
    this.socket.send(json, { binary: false })
  }

  /** True while a device that has fallen asleep lets its messages pile up: leave out what it can do without. */
  get isClogged(): boolean {
    return this.socket.bufferedAmount > 4_000_000
  }

  /** The device comes back by itself. */
  close(reason: string): void {
    this.socket.close(1011, reason)
  }

  /** The session as it is now, which may work in another branch meanwhile; null: it has ended, and so does this socket. */
  async currentSession(): Promise<Session | null> {
    const session = await this.readSession()
    if (!session) signOut(this.socket, null)
    return session
  }

  /** To be called with the id that the device tells. False: its person is blocked there, and this socket ends. */
  async identify(deviceId: string): Promise<boolean> {
    const session = { ...this.session, ...this.place, deviceId: this.deviceId }
    this.deviceId = deviceId
    const isBlocked = await bindDevice(this.database, session, deviceId)
    if (isBlocked) this.signOut()
    return !isBlocked
  }

  signOut(): void {
    signOut(this.socket, this.deviceId)
  }

  isOf({ businessId, personId, deviceId }: BlockedDevice): boolean {
    return (
      this.deviceId === deviceId &&
      this.session.person.id === personId &&
      this.place.businessId === businessId
    )
  }
}

/**
 * A socket for signed-in devices. They carry their token in the address, because browsers cannot set headers there:
 *
 *     const sockets = await acceptDevices(app, ground, '/api/v3/sync/ws', socket => ({
 *       async received(message) {
 *         if (message.type === 'ping') socket.send({ type: 'pong' })
 *       },
 *     }))
 *
 * Gives the sockets that are open in this server process. One ends with its session, and at once when its person is
 * blocked on its device.
 */
export async function acceptDevices(
  app: FastifyInstance,
  ground: Ground,
  url: string,
  serve: (socket: DeviceSocket, request: FastifyRequest) => Conversation,
  { maxMessageBytes = MAX_MESSAGE_BYTES } = {},
): Promise<ReadonlySet<DeviceSocket>> {
  const { database } = ground
  const mayBeRead = limitJson(app)
  const takePlace = limitOpenOfEach(MOST_SOCKETS)
  const takePlaceOfPerson = limitOpenOfEach(MOST_OF_A_PERSON)
  const mayTell = limitPerMinute(app, MOST_MESSAGES)
  const open = new Set<DeviceSocket>()
  const workOf = socketWork(app, `Socket ${url}`)
  await database.listen(BLOCKED_CHANNEL, payload => {
    const blocked: BlockedDevice = JSON.parse(payload)
    for (const device of open) if (device.isOf(blocked)) device.signOut()
  })
  await database.listen(RECHECK_CHANNEL, businessId => {
    for (const device of open) if (device.place.businessId === Number(businessId)) device.recheck()
  })

  const options = {
    websocket: true,
    // Not refused by the gate: browsers show their page only how an open socket was closed.
    config: { public: true, storesNothing: true },
    onRequest: async (request: FastifyRequest) => {
      request.session = await askedBy(ground, request, request.socket)
      if (request.session)
        allowLargeMessages(request.raw, maxMessageBytes, String(answererOf(request.session.person)))
    },
  } as const
  app.get(url, options, async (socket, request) => {
    if (!request.session) return signOut(socket, await findBlockedDevice(database, tokenOf(request) ?? ''))

    const { person } = request.session
    const places = [takePlaceOfPerson(String(person.id)), takePlace(String(answererOf(person)))]
    const leave = () => {
      for (const one of places) one?.()
    }
    if (!places.every(Boolean)) {
      socket.on('close', leave)
      return socket.close(1013, TOO_MUCH_AT_ONCE)
    }

    const device = new DeviceSocket(socket, database, request.session, () => askedBy(ground, request))
    const conversation = serve(device, request)
    open.add(device)

    const next = workOf(socket, askersOf(request), leave)
    const silence = setTimeout(() => socket.terminate(), MAX_SILENCE_MS)
    let isAsked = false
    device.recheck = () => {
      // One that still waits sees all that has changed by then.
      if (isAsked) return
      isAsked = true
      next(async () => {
        isAsked = false
        const session = await device.currentSession()
        if (!session) return
        if (!(await isOpenTo(database, session, device.place)))
          return device.close('You work in another branch now')
        if (device.deviceId) await device.identify(device.deviceId)
      })
    }
    const check = setInterval(device.recheck, CHECK_SESSION_EVERY_MS)

    const terminate = () => socket.terminate()
    const maySend = () => mayTell(`person ${person.id}`, 3) && mayTell(`founder ${answererOf(person)}`)
    for (const event of ['ping', 'pong']) socket.on(event, () => maySend() || socket.terminate())
    hearMessages(socket, data => {
      if (!maySend()) return socket.terminate()
      silence.refresh()
      if (!mayBeRead(request, data)) return device.close(TOO_MUCH_AT_ONCE)
      // Whoever sends faster than the server works has to wait, or his messages fill its memory.
      socket.pause()
      const work = beginWork(workerOf(askersOf(request)), terminate, data.length)
      next(async () => {
        try {
          // Whoever only says that he is still there is heard at once.
          if (data.length > LONG_MESSAGE) await awaitShare(workerOf(askersOf(request)))
          // Hundreds may still wait here once it has gone.
          const message = socket.readyState === socket.OPEN && (await readInTurn(String(data)))
          if (message) await conversation.received(message)
        } finally {
          endWorkLater(work, terminate)
          socket.resume()
        }
      })
    })
    socket.on('close', () => {
      clearTimeout(silence)
      clearInterval(check)
      open.delete(device)
      next(() => conversation.closed?.())
    })
    next(async () => {
      if (socket.readyState === socket.OPEN) await conversation.opened?.()
    })
  })
  return open
}

/** Whether a person may work there, and anybody still does. */
export async function isOpenTo(queries: Queries, session: Session, place: Scope): Promise<boolean> {
  if (place.businessId === null) return true
  const member = await findMember(queries, session, place.businessId)
  if (!member) return false
  // Without a branch it is the whole business.
  if (place.branchId === null) return isFullRole(member.role)
  if (!hasBranchAccess(member, place.branchId)) return false
  const branch = await findRecord(queries, 'branches', place.businessId, place.branchId)
  return branch !== undefined && !branch.deleted_at
}

/**
 * Code 1008 keeps a device from coming back with the same token. Only a blocked device gets the notice, since it then
 * tells its person so; the notice names it, because every device that reads one without a name signs out.
 */
function signOut(socket: WebSocket, blockedDeviceId: string | null): void {
  const send = (message: Message) => socket.send(JSON.stringify(message))
  if (blockedDeviceId) send({ type: 'session_revoked', target_device_id: blockedDeviceId })
  send({
    type: 'error',
    code: 'SESSION_ENDED',
    message: SESSION_ENDED,
    fatal: true,
    timestamp: new Date().toISOString(),
  })
  socket.close(1008, 'The session has ended')
}

const LONG_MESSAGE = 20_000
const takeTurn = turns(1)

/** Of long ones a single one in each turn of the event loop: hundreds of sockets may bring one at the same moment. */
const readInTurn = async (text: string): Promise<Message | null> =>
  text.length < LONG_MESSAGE
    ? readMessage(text)
    : takeTurn(async () => {
        await setImmediate()
        return readMessage(text)
      })

function readMessage(text: string): Message | null {
  try {
    const value = readCleanJson(text)
    return typeof value === 'object' && value !== null && 'type' in value && typeof value.type === 'string'
      ? { ...value, type: value.type }
      : null
  } catch {
    return null
  }
}
