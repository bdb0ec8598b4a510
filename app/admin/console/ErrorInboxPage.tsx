/*
 * Asks whether the signed-in user is the platform owner and, if so, draws a console whose sections
 * are picked from a side menu. Workspace is mounted after a positive answer, so its outbox feed
 * does not start for a refused user. It holds the chosen section and feeds one outbox summary to
 * the menu badge and, through OutboxSummaryFeed, to what is drawn inside. A section receives
 * callbacks for opening the outbox and for reporting a denial.
 */
import { Suspense, useEffect, useState } from 'react'
import { resolvePlatformOwner } from '../../auth/platformOwner'
import type { SessionUser } from '../../auth/types'
import { classes } from '../../ui/classes'
import { LoadingArea } from '../../ui/controls/Spinner'
import { State } from '../../ui/controls/State'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { afterLeavingImport } from '../tenants/unfinishedImport'
import { FIRST_LOG_FILTERS } from './logs/logFilters'
import { OutboxSummaryFeed, useOutboxFeed } from './outboxSummary'
import { Note } from './parts'
import { OutboxAttentionBanner } from './queues/OutboxAttentionBanner'
import { ADMIN_SECTIONS } from './sections'

/** The platform owner's console. */
export function ErrorInboxPage({ user }: { user: SessionUser }) {
  // Undefined means the answer is still awaited and false means refused, so the refusal text does
  // not flash up during the check.
  const [isGranted, setGranted] = useState<boolean>()
  useEffect(() => {
    // A check that fails counts as a refusal, so an error cannot open the console.
    resolvePlatformOwner({ expectedUserId: user.id }).then(setGranted, () => setGranted(false))
  }, [user.id])

  if (isGranted === undefined) return <Note>Checking permissions…</Note>
  if (!isGranted) return <p className="ui-card">Only the super admin can view this page.</p>
  // A denial reported by a section unmounts Workspace, and the chosen section and log filters go
  // with it.
  return <Workspace onDenied={() => setGranted(false)} />
}

function Workspace({ onDenied }: { onDenied: () => void }) {
  const [id, setId] = useState('dashboard')
  // Kept here and not in the logs section, because the section element is keyed by id and mounts
  // anew on each switch, which would lose the filters.
  const [logFilters, setLogFilters] = useState(FIRST_LOG_FILTERS)
  const summary = useOutboxFeed()
  // Failed changes count as waiting too: 3 pending and 2 failed give a badge of 5, and 0 shows no
  // badge.
  const waiting = summary.totalPending + summary.totalError
  const section = ADMIN_SECTIONS.find(one => one.id === id)
  const isOverview = id === 'dashboard'
  // Picking the open section does nothing. Otherwise the switch is handed over as a callback, so
  // the id changes when afterLeavingImport calls it and not before.
  const open = (next: string) => next !== id && afterLeavingImport(() => setId(next))
  const openOutbox = () => open('outbox')

  return (
    <OutboxSummaryFeed value={summary}>
      <div className="grid grid-cols-1 items-start gap-5 wide:grid-cols-[232px_minmax(0,1fr)]">
        <nav
          aria-label="Admin sections"
          className="flex gap-1 overflow-x-auto wide:sticky wide:top-20 wide:flex-col"
        >
          {ADMIN_SECTIONS.map(one => (
            <button
              key={one.id}
              type="button"
              aria-current={one.id === id ? 'page' : undefined}
              className={classes(
                'flex min-h-11 shrink-0 items-center gap-3 rounded-control px-3 py-2 text-left -outline-offset-2 hover:bg-surface',
                one.id === id && 'bg-surface text-accent-ink',
              )}
              onClick={() => open(one.id)}
            >
              <PageIcon name={one.icon} size={24} />
              <span className="min-w-0 flex-1">
                <span className="block text-sm font-semibold">{one.label}</span>{' '}
                <span className="hidden text-xs text-muted wide:block">{one.detail}</span>
              </span>
              {one.id === 'outbox' && waiting > 0 && <State tone="warn">{waiting}</State>}
            </button>
          ))}
        </nav>
        <div className="grid grid-cols-1 gap-4">
          <div>
            <p className="text-xs text-muted">Platform control</p>
            <h2 className="text-xl font-semibold">{isOverview ? 'Command center' : section?.label}</h2>
            <Note>
              {isOverview
                ? 'Today across every branch, with live people and infrastructure in one place.'
                : section?.detail}
            </Note>
          </div>
          {!isOverview && id !== 'outbox' && <OutboxAttentionBanner onOpenOutboxTab={openOutbox} />}
          <section key={id} aria-label={section?.label} className="grid grid-cols-1 gap-4">
            <Suspense fallback={<LoadingArea />}>
              {section?.draw({ openOutbox, onDenied, logFilters, setLogFilters })}
            </Suspense>
          </section>
        </div>
      </div>
    </OutboxSummaryFeed>
  )
}
