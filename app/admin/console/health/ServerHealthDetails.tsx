/*
 * Draws the detailed health view: usage rows for the machine and the API process, then cards for
 * Redis, PostgreSQL and replication. The figures arrive through the feed prop and are not
 * requested here. HealthRow turns one reading into text and a bar, and a row that is given onOpen
 * becomes a button that picks the process list to show. Services turns the connection data into
 * facts, which ServiceCard lays out. The one piece of state is which process list is open.
 */
import { type ReactNode, useState } from 'react'
import type { SystemMetrics, Usage } from '../../../../common/console/health'
import { Button } from '../../../ui/controls/Button'
import { Dot, State, type Tone } from '../../../ui/controls/State'
import { type Fact, Facts } from '../../../ui/lists/Facts'
import { dotted, formatPercent } from '../format'
import { Bar, Head, Note } from '../parts'
import { cpuPercent, replicationRows, servicePill, usageTone } from './healthRules'
import { ProcessSnapshotPanel, type ProcessView } from './ProcessSnapshotPanel'
import type { HealthFeed } from './useHealthFeed'

/**
 * Spread into HealthRow, so the keys must match its props. Without a reading the percent stays
 * undefined, which leaves out the bar, and the value becomes a dash.
 */
const usageRow = (usage?: Usage) => ({
  percent: usage?.percent,
  value: usage ? `${formatPercent(usage.percent, 1)} · ${usage.used_human} / ${usage.total_human}` : '—',
})

export function ServerHealthDetails({
  feed: { metrics, isOpen, age },
  onOpenRedis,
}: {
  feed: HealthFeed
  onOpenRedis: () => void
}) {
  // Null means that no process list is open. This hook has to stay above the early return for
  // missing metrics, since React needs the same hooks in the same order on each render.
  const [view, setView] = useState<ProcessView | null>(null)
  if (!metrics) return <Note>No metrics yet.</Note>
  const { cpu, memory, disk, process, system } = metrics
  const percent = cpuPercent(metrics)

  // Swap counts as off when its total is missing or zero, and that row gets no onOpen. The panel
  // is keyed by view, so going from CPU to RAM mounts a fresh panel and carries no state over from
  // the old list. The age in the first note is set by this point, because the feed takes metrics
  // and age from the same reading.
  return (
    <>
      <Note>{isOpen ? `● Live stream · updating every 1s · last ${age}s ago` : '○ Polling fallback'}</Note>
      <Note>Tap CPU / RAM / Swap for process list</Note>
      <HealthRow
        label="CPU"
        percent={percent}
        value={formatPercent(percent, 1)}
        line={`${cpu?.cores_logical ?? 1} cores · tap for processes`}
        onOpen={() => setView('CPU')}
      />
      <HealthRow
        label="RAM"
        {...usageRow(memory?.ram)}
        line={dotted(memory?.ram && `${memory.ram.available_human} available`, 'tap for processes')}
        onOpen={() => setView('RAM')}
      />
      <HealthRow
        label="Disk (/)"
        {...usageRow(disk?.root)}
        line={disk?.root && `${disk.root.free_human} free`}
      />
      {memory?.swap?.total ? (
        <HealthRow
          label="Swap"
          {...usageRow(memory.swap)}
          line="tap for memory pressure list"
          onOpen={() => setView('Swap')}
        />
      ) : (
        <HealthRow label="Swap" value="off" />
      )}
      {process && (
        <HealthRow
          label="API process"
          value={`${process.rss_human} RSS`}
          line={`pid ${process.pid} · ${process.num_threads ?? '—'} threads · ${formatPercent(process.cpu_percent, 1)} CPU`}
        />
      )}
      {view && <ProcessSnapshotPanel key={view} view={view} onClose={() => setView(null)} />}
      <Services metrics={metrics} onOpenRedis={onOpenRedis} />
      <Note>{system && dotted(system.hostname, system.os, system.runtime)}</Note>
    </>
  )
}

interface HealthRowProps {
  label: string
  value: string
  percent?: number | null
  line?: string
  onOpen?: () => void
}

/**
 * Tests for a number and not for truth, so 0 percent still draws a bar while null and undefined
 * draw none. The bar changes tone at the limits in usageTone: 74 is good, 75 is warn and 90 is
 * bad.
 */
function HealthRow({ label, value, percent, line, onOpen }: HealthRowProps) {
  const content = (
    <>
      <span className="flex justify-between gap-3 text-sm">
        {label} <span className="tabular-nums">{value}</span>
      </span>
      {typeof percent === 'number' && <Bar percent={percent} tone={usageTone(percent)} />}
      <span className="mt-1 flex justify-between gap-3 text-xs text-muted">
        {line} {onOpen && <span className="text-accent-ink">details →</span>}
      </span>
    </>
  )
  if (!onOpen) return <div>{content}</div>
  return (
    <button
      type="button"
      title={`Open ${label} process list`}
      className="rounded-small text-left"
      onClick={onOpen}
    >
      {content}
    </button>
  )
}

/**
 * An empty error text also falls back to the fixed wording, because the test is || and not ??.
 */
const faultOf = (service?: { error?: string }): Fact[] => [['Error', service?.error || 'not reachable']]

function Services({
  metrics: { redis, database, replication },
  onOpenRedis,
}: {
  metrics: SystemMetrics
  onOpenRedis: () => void
}) {
  // The memory limit is added only when maxmemory is set and not zero, so without a limit the fact
  // shows the used amount alone.
  const redisFacts: Fact[] = redis?.connected
    ? [
        [
          'Memory',
          `${redis.used_memory_human ?? '—'}${redis.maxmemory ? ` / ${redis.maxmemory_human}` : ''}`,
        ],
        ['Keys', redis.total_keys?.toLocaleString() ?? '—'],
        ['Ops/sec', redis.instantaneous_ops_per_sec?.toLocaleString() ?? '—'],
        ['Hit rate', formatPercent(redis.hit_rate_percent, 2)],
        ['Clients', redis.connected_clients ?? '—'],
      ]
    : faultOf(redis)
  const databaseFacts: Fact[] = database?.connected
    ? [
        ['Database', database.name ?? '—'],
        ['Size', database.size_human ?? '—'],
        ['Connections', database.connections ?? '—'],
      ]
    : faultOf(database)
  // An in_use of false wins over redisFacts, so a Redis that the server does not use shows a
  // status and not an error. servicePill makes the same exception for the dot.
  return (
    <>
      <ServiceCard
        title="Redis"
        tone={servicePill(redis).tone}
        badge={redis?.version && `v${redis.version}`}
        facts={redis?.in_use === false ? [['Status', 'Not used']] : redisFacts}
        end={
          redis?.connected && (
            <Button variant="ghost" size="sm" title="Click to browse keys" onClick={onOpenRedis}>
              Keys →
            </Button>
          )
        }
      />
      <ServiceCard
        title="PostgreSQL"
        tone={servicePill(database).tone}
        badge={database?.connected ? `${database.latency_ms} ms` : ''}
        facts={databaseFacts}
      />
      <ServiceCard
        title="Streaming replication"
        tone={replication?.error ? 'bad' : 'good'}
        badge={replication?.role}
        facts={replicationRows(replication)}
      />
    </>
  )
}

function ServiceCard({
  title,
  tone,
  badge,
  facts,
  end,
}: {
  title: string
  tone: Tone
  badge?: string
  facts: Fact[]
  end?: ReactNode
}) {
  return (
    <div className="grid grid-cols-1 gap-2 border-t border-line pt-3 text-sm">
      <Head title={title} lead={<Dot tone={tone} />} end={end}>
        {badge && <State>{badge}</State>}
      </Head>
      <Facts facts={facts} />
    </div>
  )
}
