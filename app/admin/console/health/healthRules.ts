/*
 * Turns raw health figures into tones, short pill texts and table rows, holding no state and
 * making no requests. usageTone grades a percentage and the pill functions grade a service.
 * overallHealthTone joins them: a bad service decides the result, and otherwise the highest usage
 * does.
 */
import type { RedisMetrics, Replication, SystemMetrics } from '../../../../common/console/health'
import { readNumber } from '../../../../common/text/numbers'
import { dotted } from '../format'

type HealthTone = 'good' | 'warn' | 'bad'

export const HEALTH_TONE_LABELS = { good: 'Healthy', warn: 'Degraded', bad: 'Critical' }

/**
 * Missing input comes out good: null becomes 0, and undefined becomes NaN, which fails both
 * comparisons.
 */
export const usageTone = (percent?: number | null): HealthTone =>
  Number(percent) >= 90 ? 'bad' : Number(percent) >= 75 ? 'warn' : 'good'

/**
 * Null means that there was no readable figure, which is not the same as 0. A reading of 104 comes
 * back as 100, and -3 as 0.
 */
export function cpuPercent(metrics?: SystemMetrics): number | null {
  const percent = readNumber(metrics?.cpu?.percent)
  return percent === null ? null : Math.min(100, Math.max(0, percent))
}

interface Pill {
  value: string
  tone: HealthTone
}

/** A service that the server was never given is not down. */
export function servicePill(service?: Partial<RedisMetrics>): Pill {
  if (service?.in_use === false) return { value: 'Not used', tone: 'good' }
  return service?.connected ? { value: 'OK', tone: 'good' } : { value: 'DOWN', tone: 'bad' }
}

/**
 * The order of the tests matters: an error wins over the role, and a standby is settled before its
 * replicas are looked at. Replicas that are listed while none is streaming give the warning.
 */
export function replicationPill(replication?: Replication): Pill {
  if (!replication) return { value: '—', tone: 'good' }
  if (replication.error) return { value: 'ERR', tone: 'bad' }
  if (replication.role === 'standby') return { value: 'STBY', tone: 'good' }
  if (replication.streaming_count) return { value: `${replication.streaming_count} live`, tone: 'good' }
  return replication.replicas?.length ? { value: 'sync?', tone: 'warn' } : { value: 'none', tone: 'good' }
}

export function overallHealthTone(metrics: SystemMetrics): HealthTone {
  const pills = [
    servicePill(metrics.redis),
    servicePill(metrics.database),
    replicationPill(metrics.replication),
  ]
  if (pills.some(pill => pill.tone === 'bad')) return 'bad'
  // With CPU at 40, RAM at 78 and disk at 60 the maximum is 78, so the result is warn. A missing
  // figure counts as 0 and cannot raise the tone.
  return usageTone(
    Math.max(cpuPercent(metrics) ?? 0, metrics.memory?.ram?.percent ?? 0, metrics.disk?.root?.percent ?? 0),
  )
}

export function replicationRows(replication?: Replication): [label: string, value: string][] {
  if (!replication) return [['Status', '—']]
  if (replication.error) return [['Error', replication.error]]
  if (replication.role === 'standby')
    return [
      ['Role', 'Standby (read-only)'],
      ['Note', 'API usually runs on primary; standby has no pg_stat_replication'],
    ]
  const replicas = (replication.replicas ?? []).map((replica, index): [string, string] => {
    // A lag of 0.0421 reads "0.042s lag". Null is kept apart from zero, so an unknown lag does not
    // look like a replica that has caught up.
    const lag = replica.replay_lag_sec === null ? 'lag —' : `${replica.replay_lag_sec.toFixed(3)}s lag`
    return [
      `Replica ${index + 1}`,
      dotted(replica.client_addr || '—', replica.state || '—', lag, replica.sync_state),
    ]
  })
  if (replicas.length === 0) replicas.push(['Replicas', 'None connected'])
  return [['Role', 'Primary'], ['Summary', replication.summary || '—'], ...replicas]
}
