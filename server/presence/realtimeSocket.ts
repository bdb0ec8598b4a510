/*
 * Keeps one conversation per socket: opening starts or resumes a visit, heartbeats prolong it and
 * store what the device reports, and closing ends it. The map from socket to visit id is shared
 * with the parts that deliver notices, outbox actions and news of displays, and it holds a socket
 * from opened to closed. The visit id and the latest report belong to the single conversation,
 * whose helpers read them at the moment they run.
 */
import type { FastifyInstance } from 'fastify'
import {
  acceptDevices,
  type Conversation,
  type DeviceSocket,
  isOpenTo,
  type Message,
} from '../accounts/deviceSockets'
import type { Database } from '../database/database'
import { cartRelay, tellTillsOfDisplays } from '../display/tills'
import { keepOlderDisplays, tillKey, tillOfSocket } from '../display/tokens'
import { addressOf } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { type ChangeFollowers, changeFollowers } from '../sync/pull/followChanges'
import { type DeviceReport, heartbeatMessage, readPrinters, storeReport } from './deviceReports'
import { deliverNotices, sendNotice } from './notices'
import { deliverOutboxActions, storeOutbox } from './outboxes'
import { continueVisit, endVisit, isOnline, type Origin, startVisit } from './visits'

/** Over this socket a device reports itself and hears who comes and goes. */
export async function realtimeSocket(app: FastifyInstance, ground: Ground): Promise<void> {
  // Two sockets can hold the same visit id, since startVisit resumes the latest visit of a session
  // seen within three minutes.
  const visits = new Map<DeviceSocket, number>()
  await deliverNotices(app, ground.database, visits)
  // Handed over as a function, because an iterator from keys() runs out after one pass.
  const tellOfDisplay = await tellTillsOfDisplays(ground.database, () => visits.keys())
  await deliverOutboxActions(ground.database, visits)
  const relayCart = cartRelay(app, ground.database)
  const followers = await changeFollowers(app, ground.database)
  await acceptDevices(app, ground, '/api/v1/sync/ws', (socket, request) =>
    converse(ground.database, visits, { tellOfDisplay, relayCart }, followers, socket, {
      userAgent: request.headers['user-agent'] ?? '',
      ip: addressOf(request),
    }),
  )
}

function converse(
  database: Database,
  visits: Map<DeviceSocket, number>,
  displays: {
    tellOfDisplay: (socket: DeviceSocket) => Promise<void>
    relayCart: (socket: DeviceSocket, cart: unknown) => Promise<void>
  },
  followers: ChangeFollowers,
  socket: DeviceSocket,
  origin: Origin,
): Conversation {
  // Stays 0 until opened has stored the visit; until then closed has nothing to end.
  let visitId = 0
  let report: DeviceReport = {}

  /** Every message that devices send, by its type. */
  const answers: Record<string, (message: Message) => Promise<void>> = {
    async heartbeat(message) {
      const { client_device_id, till_key, business_id, branch_id, ...outbox } =
        heartbeatMessage.parse(message)
      const deviceId = client_device_id ?? socket.deviceId
      const hasMoved =
        business_id !== undefined &&
        (await follow(database, socket, { businessId: business_id, branchId: branch_id ?? null }))
      // A move or a new id has to pass identify before the visit is written. When it declines, the
      // heartbeat gets no ack and does not prolong the visit. A device without an id skips this
      // step.
      const mustAsk = deviceId && (hasMoved || deviceId !== socket.deviceId)
      if (mustAsk && !(await socket.identify(deviceId))) return
      if (hasMoved || till_key !== socket.tillKey) await takeKey(till_key)
      // Writes the place and device id held by the socket, so it has to come after the steps that
      // may change them.
      await continueVisit(database, visitId, socket)
      await storeReport(database, visitId, report)
      await storeOutbox(database, socket, visitId, outbox)
      socket.send({ type: 'heartbeat_ack', session_id: String(visitId) })
      await displays.tellOfDisplay(socket)
    },

    request_sync: async message => followers.follow(socket, message),

    async customer_display_cart({ cart, till_key }) {
      // After a break the bill comes before the first heartbeat.
      if (!socket.tillKey) await takeKey(tillKey.parse(till_key))
      await displays.relayCart(socket, cart)
    },

    async printer_status_update(message) {
      const printers = readPrinters(message)
      // Some devices repeat this every two seconds.
      if (JSON.stringify(printers) === JSON.stringify(report.printers)) return
      report = { ...report, printers }
      // Stored before the notice goes out, so that a device asking for the printers in answer
      // finds the new ones.
      await storeReport(database, visitId, report)
      await tellOthers('printer_status_changed', socket.place.branchId)
    },
  }

  async function takeKey(key: string | undefined): Promise<void> {
    if (!key) return
    socket.tillKey = key
    const till = tillOfSocket(socket)
    if (till) await keepOlderDisplays(database, till)
  }

  async function tellOthers(type: string, branchId: number | null = null): Promise<void> {
    const { businessId } = socket.place
    if (businessId === null) return
    const { id, username, full_name } = socket.session.person
    const message = { type, user_id: id, username, full_name }
    await sendNotice(database, { businessId, branchId, exceptVisitId: visitId, message })
  }

  async function isPersonOnline(): Promise<boolean> {
    const { businessId } = socket.place
    return businessId !== null && isOnline(database, businessId, socket.session.person.id)
  }

  return {
    async opened() {
      // Asked before the visit starts, since afterwards the new visit itself would count as online
      // and nobody would be told.
      const wasOnline = await isPersonOnline()
      visitId = await startVisit(database, socket, origin)
      visits.set(socket, visitId)
      socket.send({ type: 'connected', session_id: String(visitId) })
      if (!wasOnline) await tellOthers('user_online')
    },
    async received(message) {
      // A type such as "toString" would otherwise find an inherited member. Unknown types are
      // passed over without an answer.
      if (Object.hasOwn(answers, message.type)) await answers[message.type]?.(message)
    },
    async closed() {
      // Removed first, so that the search below finds other sockets only. If two windows share
      // visit 12, closing one still finds 12 in the map and the visit goes on; closing the second
      // ends it.
      visits.delete(socket)
      followers.leave(socket)
      // Another window of the same device may go on with the visit.
      if (!visitId || [...visits.values()].includes(visitId)) return
      await endVisit(database, visitId)
      // Asked after the visit has ended, so that only his other devices count. If one remains, he
      // is still online, but a printer connected to this device is gone and the branch hears of
      // that instead.
      if (!(await isPersonOnline())) await tellOthers('user_offline')
      else if (report.printers?.has_connected_printer)
        await tellOthers('printer_status_changed', socket.place.branchId)
    },
  }
}

/** After a change of branch a device keeps its socket and tells its new place, which must be open to its person. */
async function follow(
  database: Database,
  socket: DeviceSocket,
  place: { businessId: number; branchId: number | null },
): Promise<boolean> {
  const { businessId, branchId } = place
  // False means that the socket stays where it was, whether the place is the same or not open to
  // this person. The heartbeat then goes on with the old place.
  if (businessId === socket.place.businessId && branchId === socket.place.branchId) return false
  if (!(await isOpenTo(database, socket.session, place))) return false
  socket.place = place
  return true
}
