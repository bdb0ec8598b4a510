import type { DeviceSocket } from '../accounts/deviceSockets'
import type { Database, Queries } from '../database/database'
import type { OutboxReport } from './deviceReports'

/** Each message is the id of a visit for whose device an action waits. */
export const OUTBOX_ACTIONS_CHANNEL = 'outbox_actions'

const deviceOf = ({ place, session, deviceId }: DeviceSocket) => [
  place.businessId,
  deviceId ?? `session-${session.id}`,
]

/** Of one business. A device that was set up anew has another name, and nobody ends the report of the former one. */
const MOST_REPORTS = 200

/** Keeps what waits on the device, and hands it what support has asked for meanwhile. */
export async function storeOutbox(
  queries: Queries,
  socket: DeviceSocket,
  visitId: number,
  { outbox_pending, outbox_error, outbox_preview = [] }: OutboxReport,
): Promise<void> {
  if (socket.place.businessId === null || (outbox_pending ?? outbox_error) === undefined) return
  if (!outbox_pending && !outbox_error) {
    await queries.query(
      'delete from device_outboxes where (business_id, device_id) = ($1, $2)',
      deviceOf(socket),
    )
    return
  }
  await queries.query(
    `insert into device_outboxes (business_id, device_id, person_id, visit_id, branch_id, device, outbox_pending,
                                  outbox_error, outbox_preview)
     select $1, $2, $3, id, branch_id, device, $5, $6, $7 from visits where id = $4
     on conflict (business_id, device_id) do update
       set person_id = excluded.person_id, visit_id = excluded.visit_id, branch_id = excluded.branch_id,
           outbox_pending = excluded.outbox_pending, outbox_error = excluded.outbox_error,
           outbox_preview = excluded.outbox_preview, reported_at = now()`,
    [
      ...deviceOf(socket),
      socket.session.person.id,
      visitId,
      outbox_pending ?? 0,
      outbox_error ?? 0,
      JSON.stringify(outbox_preview),
    ],
  )
  await queries.query(
    `delete from device_outboxes where business_id = $1 and device_id in
       (select device_id from device_outboxes where business_id = $1 order by reported_at desc offset $2)`,
    [socket.place.businessId, MOST_REPORTS],
  )
  await handOverActions(queries, socket)
}

/** Each action once, and only while the device's own report shows that very change. */
async function handOverActions(queries: Queries, socket: DeviceSocket): Promise<void> {
  const actions = await queries.query<{ action: string; target: { outbox_id: string } }>(
    `delete from outbox_actions asked using device_outboxes outbox
      where (asked.business_id, asked.device_id) = ($1, $2)
        and (outbox.business_id, outbox.device_id) = ($1, $2)
        and outbox_preview @> jsonb_build_array(target) and asked_at > now() - interval '30 days'
     returning action, target`,
    deviceOf(socket),
  )
  for (const { action, target } of actions)
    socket.send({ type: 'admin_outbox_action', action, ...target, outbox_id: Number(target.outbox_id) })
}

/** `visits` are the sockets of this process. An action that is not handed over now goes with the next heartbeat. */
export async function deliverOutboxActions(
  database: Database,
  visits: ReadonlyMap<DeviceSocket, number>,
): Promise<void> {
  await database.listen(OUTBOX_ACTIONS_CHANNEL, payload => {
    const [socket] = [...visits].findLast(([, visitId]) => String(visitId) === payload) ?? []
    if (socket) handOverActions(database, socket).catch(error => console.error('Outbox action', error))
  })
}
