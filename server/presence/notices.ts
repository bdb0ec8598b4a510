import type { FastifyInstance } from 'fastify'
import type { DeviceSocket, Message } from '../accounts/deviceSockets'
import type { Database, Queries } from '../database/database'
import { answererOf, limitPerMinute } from '../http/addressLimit'

const CHANNEL = 'realtime_notices'

/** A short message for the realtime sockets of a business, whichever server process holds them. */
export interface Notice {
  businessId: number
  /** Null: every branch. */
  branchId: number | null
  /** The visit that it is about hears nothing of it. */
  exceptVisitId: number
  message: Message
}

export async function sendNotice(queries: Queries, notice: Notice): Promise<void> {
  await queries.query('select pg_notify($1, $2)', [CHANNEL, JSON.stringify(notice)])
}

/** Of each founder. Devices also ask by themselves who is there, four times a minute. */
const MESSAGES_PER_MINUTE = 100_000

/** `visits` are the sockets of this process, each with the visit that it belongs to. */
export async function deliverNotices(
  app: FastifyInstance,
  database: Database,
  visits: ReadonlyMap<DeviceSocket, number>,
): Promise<void> {
  const mayTell = limitPerMinute(app, MESSAGES_PER_MINUTE)
  await database.listen(CHANNEL, payload => {
    const { businessId, branchId, exceptVisitId, message }: Notice = JSON.parse(payload)
    for (const [socket, visitId] of visits) {
      const isMeant =
        socket.place.businessId === businessId && (branchId === null || socket.place.branchId === branchId)
      if (!isMeant || visitId === exceptVisitId) continue
      if (mayTell(String(answererOf(socket.session.person)))) socket.send(message)
    }
  })
}
