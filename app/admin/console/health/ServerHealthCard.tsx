/*
 * Sums up the state of the server in one card: a dot for the whole, gauges for CPU, RAM and disk,
 * and a line of pills for Redis, Postgres and the replication stream. The readings come from the
 * feed that the parent passes in, and the rules in healthRules turn them into values and tones.
 * The card itself keeps two switches, one for the details and one for the Redis browser. Before
 * the first reading metrics is missing, so what is drawn here has to cope without it.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { down, up } from '../../../ui/controls/icons'
import { Dot, State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { formatPercent } from '../format'
import { Bar, Head } from '../parts'
import { cpuPercent, overallHealthTone, replicationPill, servicePill, usageTone } from './healthRules'
import { RedisBrowser } from './RedisBrowser'
import { ServerHealthDetails } from './ServerHealthDetails'
import type { HealthFeed } from './useHealthFeed'

/**
 * Has the shape that the pills are drawn from, with no tone, so a service not yet heard of looks
 * neither well nor ill.
 */
const CHECKING = { value: 'Checking', tone: undefined }

export function ServerHealthCard({ feed }: { feed: HealthFeed }) {
  const [isExpanded, setExpanded] = useState(false)
  // The browser is mounted while this is true, so its requests begin on opening, and closing it
  // forgets the chosen group and key.
  const [isRedisOpen, setRedisOpen] = useState(false)
  const { metrics, badge, error } = feed
  // Either may be undefined, before the first reading or when a reading lacks that section; the
  // gauges below allow for both.
  const [ram, disk] = [metrics?.memory?.ram, metrics?.disk?.root]
  // Shared by the button in the head and by the details. The head offers it just while Redis
  // reports a connection.
  const openRedis = () => setRedisOpen(true)
  // A missing section leaves percent and line undefined, and the bar is then drawn at 0. The RAM
  // line reads used/total, while the disk line tells what is free. CPU has no line, but its place
  // keeps a minimum height, so the three columns stay even.
  const gauges = [
    { label: 'CPU', percent: cpuPercent(metrics) },
    { label: 'RAM', percent: ram?.percent, line: ram && `${ram.used_human}/${ram.total_human}` },
    { label: 'Disk', percent: disk?.percent, line: disk && `${disk.free_human} free` },
  ]
  // The keys are the labels shown, in this order. Redis and Postgres read "Checking" until there
  // are metrics, whereas replicationPill is called even then and has to accept undefined.
  const pills = {
    Redis: metrics ? servicePill(metrics.redis) : CHECKING,
    Postgres: metrics ? servicePill(metrics.database) : CHECKING,
    Stream: replicationPill(metrics?.replication),
  }

  return (
    <>
      <Head
        title="Server Health"
        lead={<Dot tone={metrics && overallHealthTone(metrics)} />}
        end={
          <>
            {metrics?.redis?.connected && (
              <Button
                variant="ghost"
                size="sm"
                title="Browse Redis keys (grouped by prefix)"
                onClick={openRedis}
              >
                Redis data
              </Button>
            )}
            <Button
              variant="quiet"
              size="sm"
              aria-expanded={isExpanded}
              onClick={() => setExpanded(!isExpanded)}
            >
              {isExpanded ? 'Less' : 'Details'} <Icon of={isExpanded ? up : down} size={14} />
            </Button>
          </>
        }
      >
        <State tone={badge === 'LIVE' ? 'good' : undefined}>{badge}</State>
      </Head>
      <dl className="grid grid-cols-3 gap-4">
        {gauges.map(({ label, percent, line }) => (
          <div key={label}>
            <dt className="text-sm text-muted">{label}</dt>
            <dd className="text-xl font-semibold tabular-nums">
              {formatPercent(percent)}
              <Bar percent={percent ?? 0} tone={usageTone(percent)} />
            </dd>
            <dd className="mt-1 min-h-4 text-xs text-muted tabular-nums">{line}</dd>
          </div>
        ))}
      </dl>
      <ul className="flex flex-wrap gap-x-5 gap-y-2 text-sm">
        {Object.entries(pills).map(([name, { value, tone }]) => (
          <li key={name} className="flex items-center gap-2">
            <Dot tone={tone} /> <span className="text-muted">{name}</span> {value}
          </li>
        ))}
      </ul>
      <Message isFault>{error}</Message>
      {isExpanded && <ServerHealthDetails feed={feed} onOpenRedis={openRedis} />}
      {isRedisOpen && <RedisBrowser onClose={() => setRedisOpen(false)} />}
    </>
  )
}
