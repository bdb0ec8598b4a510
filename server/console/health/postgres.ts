/*
 * Asks PostgreSQL for its response time, size, connections and replicas. Both measurements turn a
 * failure into a result with an error text, so that a database that is down can still be reported
 * beside the other figures.
 */
import type { DatabaseMetrics, Replica, Replication } from '../../../common/console/health'
import { counted } from '../../../common/text/counted'
import type { Queries } from '../../database/database'
import { humanSize } from './machine'

/**
 * An Error with an empty message also ends up as 'not reachable', so the text is never blank.
 */
export const reasonOf = (error: unknown) => (error instanceof Error && error.message) || 'not reachable'

export async function measureDatabase(queries: Queries): Promise<DatabaseMetrics> {
  try {
    // Only this trivial query is timed. The size of the database takes longer to work out and
    // would distort the latency.
    const start = performance.now()
    await queries.query('select 1')
    const latency_ms = Math.round((performance.now() - start) * 10) / 10
    const [{ size, ...facts } = { size: 0 }] = await queries.query<{
      name: string
      size: number
      connections: number
    }>(
      `select current_database() as name, pg_database_size(current_database()) as size,
              (select count(*) from pg_stat_activity where datname = current_database()) as connections`,
    )
    return { connected: true, latency_ms, size_human: humanSize(size), ...facts }
  } catch (error) {
    return { connected: false, error: reasonOf(error) }
  }
}

export async function measureReplication(queries: Queries): Promise<Replication> {
  try {
    const [state] = await queries.query<{ is_standby: boolean }>('select pg_is_in_recovery() as is_standby')
    // A standby stops here, as only its role is reported.
    if (state?.is_standby) return { role: 'standby' }
    const replicas = await queries.query<Replica>(
      `select host(client_addr) as client_addr, state, sync_state, extract(epoch from replay_lag) as replay_lag_sec
         from pg_stat_replication order by pid`,
    )
    // Without the right the rows come, but empty.
    if (replicas.some(replica => !replica.state))
      return { error: 'The database user needs the role pg_monitor to see the replicas.' }
    // Replicas in another state, such as catching up, stay in the list but do not count: one
    // streaming out of two gives a count of 1.
    const streaming_count = replicas.filter(replica => replica.state === 'streaming').length
    const summary = replicas.length
      ? `${streaming_count} of ${counted(replicas.length, 'replica')} streaming`
      : 'No replication'
    return { role: 'primary', summary, streaming_count, replicas }
  } catch (error) {
    return { error: reasonOf(error) }
  }
}
