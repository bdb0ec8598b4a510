import type { DeviceSocket, Message } from '../accounts/deviceSockets'
import type { Database, Queries } from '../database/database'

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

/** `visits` are the sockets of this process, each with the visit that it belongs to. */
export async function deliverNotices(
  database: Database,
  visits: ReadonlyMap<DeviceSocket, number>,
): Promise<void> {
  await database.listen(CHANNEL, payload => {
    const { businessId, branchId, exceptVisitId, message }: Notice = JSON.parse(payload)
    for (const [socket, visitId] of visits) {
      const isMeant =
        socket.place.businessId === businessId && (branchId === null || socket.place.branchId === branchId)
      if (isMeant && visitId !== exceptVisitId) socket.send(message)
    }
  })
}
