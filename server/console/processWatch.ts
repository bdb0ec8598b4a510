import { randomUUID } from 'node:crypto'
import { hostname } from 'node:os'
import { CRASH_MESSAGE } from '../../common/console/logs'
import type { Database } from '../database/database'
import { writeLog } from '../logs/writeLog'

const REPORT_EVERY_MS = 20_000

/** Lists this process as running, and logs those that went without saying so. Gives the function for its own end. */
export async function watchProcesses(database: Database): Promise<() => Promise<void>> {
  const id = randomUUID()
  // While the database was away nobody could report, so that silence then means nothing.
  let hasReported = false

  async function report(): Promise<void> {
    const others = await database.query<{ id: string; host: string; pid: number; is_silent: boolean }>(
      `with own as (insert into server_processes (id, host, pid) values ($1, $2, $3)
                    on conflict (id) do update set seen_at = now())
       select id, host, pid, seen_at < now() - interval '2 minutes' as is_silent from server_processes where id <> $1`,
      [id, hostname(), process.pid],
    )
    for (const other of others)
      if ((other.is_silent && hasReported) || (other.host === hostname() && !isRunning(other.pid)))
        await noteCrash(database, other)
    hasReported = true
  }

  await report()
  const timer = setInterval(() => {
    report().catch(() => {
      hasReported = false
    })
  }, REPORT_EVERY_MS).unref()
  return async () => {
    clearInterval(timer)
    await database.query('delete from server_processes where id = $1', [id]).catch(() => {})
  }
}

function noteCrash(database: Database, { id, host, pid }: { id: string; host: string; pid: number }) {
  return database.transaction(async tx => {
    const [gone] = await tx.query('delete from server_processes where id = $1 returning seen_at', [id])
    const message = `${CRASH_MESSAGE} (pid ${pid} on ${host})`
    if (gone) await writeLog(tx, { level: 'CRITICAL', logger: 'server', message, extra: gone })
  })
}

function isRunning(pid: number): boolean {
  // In a container every start gets the same number.
  if (pid === process.pid) return false
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return Object(error).code === 'EPERM'
  }
}
