/*
 * Shows what waits in the outboxes of devices, grouped by branch, and lets the console ask a
 * device to retry or cancel one waiting change. Both parts read `OUTBOXES`, which adds to each
 * reported outbox whether its visit is online. A request is stored in `outbox_actions` and
 * announced on a channel in the same transaction; the answer says whether it has to wait for an
 * offline device.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { OutboxBranchRow, OutboxPreviewItem } from '../../common/console/people'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { logAction } from '../logs/writeLog'
import { OUTBOX_ACTIONS_CHANNEL } from '../presence/outboxes'
import { ONLINE } from '../presence/visits'

const OUTBOXES = `(select *, exists (select from visits visit where visit.id = visit_id and ${ONLINE}) as is_online
                     from device_outboxes) outbox`

/** The newest of each business come first: no one business takes the place of all others. */
const MOST_PREVIEW_BYTES = 10_000_000

/**
 * Previews are added up in the order of `place`, so the newest outbox of each business comes
 * before the second newest of any. With lengths of 6, 3 and 2 million the running sums are 6, 9
 * and 11 million: the third device, and those after it, show an empty preview but keep their
 * counts.
 */
export function listOutboxes(queries: Queries): Promise<OutboxBranchRow[]> {
  return queries.query<OutboxBranchRow>(
    `select outbox.branch_id, branch.data->>'branch_name' as branch_name,
            sum(outbox_pending) as pending_rows, sum(outbox_error) as error_rows,
            json_agg(json_build_object(
              'user_id', person.id, 'session_id', visit_id::text, 'full_name', full_name, 'username', username,
              'device', device, 'is_online', is_online, 'from_snapshot', not is_online, 'last_seen_at', reported_at,
              'outbox_pending', outbox_pending, 'outbox_error', outbox_error, 'outbox_preview', case when size_so_far <= $1 then outbox_preview else '[]' end
            ) order by person.id, device_id) as devices
       from (select *, sum(length(outbox_preview::text)) over (order by place, reported_at desc) as size_so_far
               from (select *, row_number() over (partition by business_id order by reported_at desc) as place
                       from ${OUTBOXES}) placed) outbox
       join people person on person.id = person_id
       left join branches branch on branch.business_id = outbox.business_id and branch.id = outbox.branch_id
      group by 1, 2 order by error_rows desc, 1`,
    [MOST_PREVIEW_BYTES],
  )
}

/**
 * Makes numbers and texts comparable as text. An absent field becomes '', and since the search
 * uses `@>`, it then matches only a change that reports '' there.
 */
const idText = z.union([z.string(), z.number()]).transform(String).default('')
const actionForm = z.object({
  user_id: z.int().positive(),
  action: z.enum(['retry', 'cancel']),
  session_id: idText,
  outbox_id: z.int().positive().transform(String),
  local_id: idText,
  entity: idText,
  entity_id: idText,
})

/**
 * A device whose last reported preview contains the asked change.
 */
interface Holder {
  business_id: number
  device_id: string
  visit_id: number
  is_online: boolean
  change: OutboxPreviewItem
}

export async function outboxActionRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.post('/api/v1/sync/superadmin/outbox-action', async request => {
    // `named` keeps the fields that identify the change; the query compares them with each
    // reported one.
    const { user_id, action, session_id, ...named } = actionForm.parse(request.body)
    return database.transaction(async tx => {
      // Every device numbers its outbox from 1, so the id alone would also name a change on another till.
      const holders = await tx.query<Holder>(
        `select distinct on (business_id, device_id) business_id, device_id, visit_id, is_online, change
           from ${OUTBOXES}, jsonb_array_elements(outbox_preview) change
          where person_id = $1 and change @> $2 and $3 in ('', visit_id::text)`,
        [user_id, named, session_id],
      )
      const [holder] = holders
      if (!holder) throw new Refusal(404, 'No device reports this change any more. Please refresh the list.')
      // An empty `session_id` accepts any visit, so the same change may be found on two devices.
      // Guessing could act on the wrong one.
      if (holders.length > 1)
        throw new Refusal(409, 'Several devices report such a change. Please name the session.')

      const { business_id, device_id, change } = holder
      const target = { ...named, created_at: change.created_at }
      // There is one request per device and change. Asking for cancel after retry replaces the
      // retry and renews its time.
      await tx.query(
        `insert into outbox_actions (business_id, device_id, outbox_id, target, action)
         values ($1, $2, $3, $4, $5)
         on conflict (business_id, device_id, outbox_id) do update
           set target = excluded.target, action = excluded.action, asked_at = now()`,
        [business_id, device_id, named.outbox_id, target, action],
      )
      const extra = { business_id, user_id, device_id, ...target, record: change.detail_json }
      await logAction(tx, request, `Asked a device to ${action}: ${change.label}`, extra)
      // Postgres delivers this only at commit, so whoever hears it can already read the stored
      // request.
      await tx.query('select pg_notify($1, $2)', [OUTBOX_ACTIONS_CHANNEL, String(holder.visit_id)])
      return { queued: !holder.is_online }
    })
  })
}
