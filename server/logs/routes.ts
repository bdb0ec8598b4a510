import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { askedBy } from '../accounts/gate'
import { addressOf, limitAddresses } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { turns } from '../http/turns'

/** A whole shop comes from one address, and a device that was offline brings many entries at once. */
const MAX_ENTRIES_PER_MINUTE = 600
/** Before it is cut. */
const MAX_ENTRY_BYTES = 4_000_000

/** Anybody may post, so each new entry takes some of the old ones away: by age, and by size before the disk is full. */
const FORGET_OLD = `delete from logs where id in (
  select id from (select id, created_at, bytes_so_far from logs order by id limit 10 for update skip locked) oldest
   where created_at < now() - interval '90 days' or id <= (select max(id) from logs) - 200000
      or bytes_so_far <= (select bytes_so_far from logs order by id desc limit 1) - 1000000000)`

/**
 * A device sends an entry again until it is taken, so what is too long is cut and what is odd is left out; only an
 * entry without a level or message is refused.
 */
const optionalText = (maxLength: number) =>
  z
    .string()
    .transform(text => text.slice(0, maxLength))
    .nullish()
    .catch(null)
const optionalNumber = z.number().nullish().catch(null)

const Entry = z.object({
  level: z.enum(['DEBUG', 'INFO', 'WARNING', 'ERROR', 'CRITICAL']),
  message: z.string().transform(text => text.slice(0, 10_000)),
  logger_name: optionalText(200),
  endpoint: optionalText(500),
  method: optionalText(20),
  status_code: z.int32().nullish().catch(null),
  request_id: optionalText(100),
  username: optionalText(200),
  execution_time_ms: optionalNumber,
  user_agent: optionalText(500),
  extra_data: z.record(z.string(), z.unknown()).nullish().catch(null),
  stack_trace: optionalText(20_000),
})

export async function logRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const mayLog = limitAddresses(app, MAX_ENTRIES_PER_MINUTE)
  // Each adds its size to that of the entries before it, which entries stored side by side do not see.
  const takeTurn = turns(1)

  app.post('/api/v1/logs', { bodyLimit: MAX_ENTRY_BYTES }, async request => {
    if (!mayLog(request)) throw new Refusal(429, 'Too many log entries at once. Please send the rest later.')

    const entry = Entry.parse(request.body)
    const session = await askedBy(ground, request)
    await takeTurn(() =>
      ground.database.query(
        `with forgotten as (${FORGET_OLD})
       insert into logs (level, message, logger_name, endpoint, method, status_code, request_id, user_id,
                         username, ip_address, execution_time_ms, user_agent, extra_data, stack_trace)
       values ($1, $2, $3, $4, $5, $6, coalesce($7, gen_random_uuid()::text), $8, $9, $10, $11, $12, $13, $14)
       on conflict do nothing`,
        [
          entry.level,
          entry.message,
          entry.logger_name,
          entry.endpoint,
          entry.method,
          entry.status_code,
          entry.request_id,
          session?.person.id,
          session?.person.username ?? entry.username,
          addressOf(request),
          entry.execution_time_ms,
          entry.user_agent,
          shortJson(entry.extra_data),
          entry.stack_trace,
        ],
      ),
    )
    return { success: true }
  })
}

function shortJson(value: unknown): string | null {
  if (!value) return null
  const text = JSON.stringify(value)
  return text.length <= 20_000 ? text : JSON.stringify({ shortened: text.slice(0, 20_000) })
}
