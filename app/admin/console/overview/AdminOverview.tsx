/*
 * Builds the console's start page from sales, online users, server health and the outbox. The
 * component makes the first three readings once, sums them up for the tiles, and passes the same
 * readings to the cards below, so a tile and its card show the same data. The outbox strip takes
 * its figures from the shared summary instead. Readings refresh on their own timers, so one part
 * can still be waiting while the others are filled.
 */
import type { ReactNode } from 'react'
import type { PlatformPresence } from '../../../../common/console/people'
import { counted } from '../../../../common/text/counted'
import { formatApiDateNumeric } from '../../../../common/time/dateDisplay'
import { Button } from '../../../ui/controls/Button'
import { Dot, State } from '../../../ui/controls/State'
import { formatPercent, formatWholeNumber } from '../format'
import { cpuPercent, HEALTH_TONE_LABELS, overallHealthTone } from '../health/healthRules'
import { ServerHealthCard } from '../health/ServerHealthCard'
import { useHealthFeed } from '../health/useHealthFeed'
import { PRESENCE_PATH, useOutboxSummary } from '../outboxSummary'
import { Head, Note, Tile, Tiles } from '../parts'
import { useConsole } from '../requests'
import { type SalesToday, sumSales, sumUsers } from './figures'
import { OnlineUsersCard } from './OnlineUsersCard'
import { SalesByBranchCard } from './SalesByBranchCard'

/**
 * Stands in for a tile's value and sub line as long as its reading has no data.
 */
const UNKNOWN = { value: '—', sub: 'loading…' }

export function AdminOverview({ onOpenOutboxSync }: { onOpenOutboxSync: () => void }) {
  const sales = useConsole<SalesToday>('/api/v1/sales/today-all-branches', {
    failure: 'Sales API failed',
    everyMs: 20_000,
  })
  const people = useConsole<PlatformPresence>(PRESENCE_PATH, {
    failure: 'Online users API failed',
    everyMs: 15_000,
  })
  // Called here and handed to the health card as a prop. A second call of the hook would open a
  // second socket.
  const health = useHealthFeed()
  const sold = sales.data && sumSales(sales.data)
  const online = people.data && sumUsers(people.data)
  const { metrics } = health
  // Set only when metrics is set, which is why the health tile can read metrics after testing tone
  // alone.
  const tone = metrics && overallHealthTone(metrics)
  // Undefined while sales are loading and also when no branch is selling. The tile then says
  // "selling today" in place of a name.
  const topName = sold?.selling[0]?.branch_name

  // The LIVE flag needs both a tone and the LIVE badge, so it disappears while the feed is polling
  // or its last reading is more than 2 seconds old. Duplicate sessions turn the users tile to warn
  // and add a flag with their number.
  return (
    <>
      <p className="flex items-center gap-2 text-sm text-muted">
        <Dot tone={tone} /> Live platform snapshot · {formatApiDateNumeric(sales.data?.date) || 'Today'}
      </p>
      <Tiles>
        <Tile
          label="Today's Sales"
          tone="accent"
          {...(sold
            ? { value: `Rs. ${formatWholeNumber(sold.total)}`, sub: counted(sold.bills, 'bill') }
            : UNKNOWN)}
        />
        <Tile
          label="Active Branches"
          value={sold?.selling.length ?? '—'}
          sub={topName ? `top ${topName}` : 'selling today'}
        />
        <Tile
          label="Online Users"
          tone={online?.duplicates ? 'warn' : 'good'}
          flag={!!online?.duplicates && <State tone="warn">{online.duplicates} dup</State>}
          {...(online ? { value: online.online, sub: counted(online.sessions, 'session') } : UNKNOWN)}
        />
        <Tile
          label="System Health"
          tone={tone ?? 'good'}
          flag={tone && health.badge === 'LIVE' && <State tone="good">LIVE</State>}
          {...(tone
            ? {
                value: HEALTH_TONE_LABELS[tone],
                sub: `CPU ${formatPercent(cpuPercent(metrics))} · RAM ${formatPercent(metrics.memory?.ram?.percent)}`,
              }
            : UNKNOWN)}
        />
      </Tiles>
      <div className="grid grid-cols-1 items-start gap-4 xl:grid-cols-2">
        <Panel label="Sales by branch" line="01 / Revenue" about="Compare today's branch performance">
          <SalesByBranchCard reading={sales} />
        </Panel>
        <Panel label="Infrastructure health" line="02 / Infrastructure" about="Services and resource usage">
          <ServerHealthCard feed={health} />
        </Panel>
      </div>
      <Panel label="Online users" line="03 / People" about="Sessions connected to the platform">
        <OnlineUsersCard reading={people} />
      </Panel>
      <OutboxStrip onOpenDetails={onOpenOutboxSync} />
    </>
  )
}

/**
 * The label is not drawn. It names the section for assistive technology, while the visible line
 * shows line and about.
 */
function Panel({
  label,
  line,
  about,
  children,
}: {
  label: string
  line: string
  about: string
  children: ReactNode
}) {
  return (
    <section aria-label={label} className="ui-card">
      <div className="grid grid-cols-1 gap-3">
        <p className="flex flex-wrap justify-between gap-x-3 text-xs text-muted">
          <span>{line}</span> <span>{about}</span>
        </p>
        {children}
      </div>
    </section>
  )
}

function OutboxStrip({ onOpenDetails }: { onOpenDetails: () => void }) {
  const { totalPending, totalError, rows, isLoading, error } = useOutboxSummary()
  // Zero rows count as clear only after a good answer, because the totals are also 0 while loading
  // and may be after a failure. The dot is good only in this case, so it warns during loading too.
  const isClear = !isLoading && !error && totalPending + totalError === 0
  // The first match wins: error, then loading, then clear. When none applies the value is false,
  // and the strip shows the counts. With 3 pending and 1 failed it draws both labels, and the note
  // names the number of branches.
  const state = error
    ? 'Queue status unavailable'
    : isLoading
      ? 'Checking device queues…'
      : isClear && 'All device queues clear · heartbeats ~30s'
  return (
    <div className="ui-card">
      <Head
        title="Outbox"
        lead={<Dot tone={isClear ? 'good' : 'warn'} />}
        end={
          <Button variant="quiet" onClick={onOpenDetails}>
            Open sync →
          </Button>
        }
      >
        {!state && totalPending > 0 && <State tone="warn">{totalPending} pending</State>}
        {!state && totalError > 0 && <State tone="bad">{totalError} failed</State>}
        <Note>{state || `across ${counted(rows.length, 'branch', 'branches')}`}</Note>
      </Head>
    </div>
  )
}
