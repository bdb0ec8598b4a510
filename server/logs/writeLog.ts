import type { FastifyRequest } from 'fastify'
import { redact } from '../../common/text/redact'
import type { Queries } from '../database/database'

interface Entry {
  level: 'INFO' | 'WARNING' | 'ERROR' | 'CRITICAL'
  logger: string
  message: string
  request?: FastifyRequest
  status?: number
  extra?: object
  stack?: string
}

/** An entry of the server itself in the log that the console shows. */
export async function writeLog(queries: Queries, { request, ...entry }: Entry): Promise<void> {
  const { level, logger, message, status, extra, stack } = redact(entry)
  await queries.query(
    `insert into logs (level, logger_name, message, status_code, extra_data, stack_trace, request_id, endpoint, method,
                       user_id, username, ip_address)
     values ($1, $2, $3, $4, $5, $6, gen_random_uuid(), $7, $8, $9, $10, $11)`,
    [
      level,
      logger,
      message,
      status,
      extra && JSON.stringify(extra),
      stack,
      // The route, not the address: some addresses carry a token.
      request?.routeOptions.url,
      request?.method,
      request?.session?.person.id,
      request?.session?.person.username,
      request?.ip,
    ],
  )
}

/** Who changed what from the console. Given the transaction of the change, it is stored with it or not at all. */
export const logAction = (queries: Queries, request: FastifyRequest, message: string, extra?: object) =>
  writeLog(queries, { level: 'WARNING', logger: 'console', message, request, extra })

/** A request that the server could not finish. Never fails: the fault may well be the database's. */
export function logFault(queries: Queries, request: FastifyRequest, error: unknown): Promise<void> {
  const { message, stack } = error instanceof Error ? error : new Error(String(error))
  const entry = { level: 'ERROR', logger: 'server', status: 500, request, message, stack } as const
  return writeLog(queries, entry).catch(() => {})
}
