/*
 * Lets the console read the log table, count its entries and clear out old ones. Each route parses
 * its query with zod before it asks the database. Both lists go through `listLogs`, while the
 * statistics and the crash count share the time window of `IN_WINDOW`.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { CRASH_MESSAGE, LOG_LEVELS, type LogStats, type WorkerStatus } from '../../common/console/logs'
import { sumOf } from '../../common/money'
import type { Ground } from '../http/ground'
import { logAction } from '../logs/writeLog'

const listQuery = z.object({
  skip: z.coerce.number().pipe(z.int32().min(0)).default(0),
  limit: z.coerce.number().int().min(1).max(500).default(50),
  start_date: z.iso.datetime().optional(),
  search: z.string().trim().max(500).default(''),
  level: z.enum(LOG_LEVELS).optional(),
})
const windowQuery = z.object({ hours: z.coerce.number().int().min(1).max(10_000).default(24) })
const cleanupQuery = z.object({ days: z.coerce.number().int().min(1).max(10_000) })

/**
 * Whoever uses this must pass the hours as the first parameter.
 */
const IN_WINDOW = 'created_at > now() - make_interval(hours => $1)'

export async function logReadingRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // Given `levels` win over the level in the query: `/logs/errors?level=...` still lists errors
  // and critical entries only.
  async function listLogs(query: unknown, levels?: readonly string[]) {
    const { skip, limit, start_date, search, level } = listQuery.parse(query)
    // `strpos` takes `%` and `_` literally, unlike `like`. An empty search is found at position 1
    // of any text, so it keeps all rows, and `concat_ws` passes over null columns.
    const matching = `from logs where level = any($1) and created_at >= $2
      and strpos(lower(concat_ws(' ', message, endpoint, username)), lower($3)) > 0`
    const asked = [levels ?? (level ? [level] : LOG_LEVELS), start_date ?? '-infinity', search]
    // Both statements share `$1` to `$3`, so the total covers all matching entries and not just
    // the page.
    const [logs, [counted]] = await Promise.all([
      database.query(`select * ${matching} order by id desc offset $4 limit $5`, [...asked, skip, limit]),
      database.query<{ total: number }>(`select count(*) as total ${matching}`, asked),
    ])
    return { logs, ...counted }
  }

  app.get('/api/v1/logs', request => listLogs(request.query))
  app.get('/api/v1/logs/errors', request => listLogs(request.query, ['ERROR', 'CRITICAL']))

  app.get('/api/v1/logs/stats', async (request): Promise<LogStats> => {
    const levels = await database.query<{ level: string; count: number }>(
      `select level, count(*) from logs where ${IN_WINDOW} group by level`,
      [windowQuery.parse(request.query).hours],
    )
    // A level without entries in the window has no key in `by_level`.
    return {
      by_level: Object.fromEntries(levels.map(({ level, count }) => [level, count])),
      total_logs: sumOf(levels, level => level.count),
    }
  })

  app.get('/api/v1/logs/workers', async request => {
    // Anybody may post an entry, but none without an address.
    const [status] = await database.query<WorkerStatus>(
      `select (select count(*) from server_processes) as configured_workers, count(*) as crash_count,
              count(*) = 0 as healthy
         from logs where ${IN_WINDOW} and level = 'CRITICAL' and starts_with(message, $2) and ip_address is null`,
      [windowQuery.parse(request.query).hours, CRASH_MESSAGE],
    )
    return status
  })

  app.delete('/api/v1/logs/cleanup', async request => {
    const { days } = cleanupQuery.parse(request.query)
    // Deleting and counting are one statement, so the number is exactly what went.
    const [result] = await database.query<{ deleted_count: number }>(
      `with deleted as (delete from logs where created_at < now() - make_interval(days => $1) returning 1)
       select count(*) as deleted_count from deleted`,
      [days],
    )
    await logAction(database, request, `Deleted the log entries older than ${days} days`, result)
    return result
  })
}
