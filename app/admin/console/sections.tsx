/*
 * Lists the sections of the admin console as data: what the navigation shows for each and how its
 * content is drawn. The page passes one frame to `draw`, and each section takes from it only what
 * it needs, so adding a section means adding an entry here.
 */
import { lazy, type ReactNode } from 'react'
import type { PageIconName } from '../../ui/page/icons/glyphs'
import { ServerDatabaseBrowser } from './database/ServerDatabaseBrowser'
import type { LogFilters } from './logs/logFilters'
import { ServerLogsPanel } from './logs/ServerLogsPanel'
import { AdminOverview } from './overview/AdminOverview'
import { OfflineOutboxCard } from './queues/OfflineOutboxCard'

/**
 * `lazy` expects a module with a default export, so the named one is wrapped. The code is fetched
 * when the section is first drawn, and a Suspense boundary has to stand above it to cover the
 * wait.
 */
const BusinessesBranchesPanel = lazy(async () => ({
  default: (await import('../tenants/BusinessesBranchesPanel')).BusinessesBranchesPanel,
}))

/** What the page keeps for its sections. */
interface Frame {
  openOutbox: () => void
  onDenied: () => void
  /**
   * Held outside the section, so the filters can outlive the logs panel when another section takes
   * its place.
   */
  logFilters: LogFilters
  setLogFilters: (filters: LogFilters) => void
}

interface Section {
  /**
   * Must differ between entries; labels and icons are for display, and the database sections share
   * an icon.
   */
  id: string
  label: string
  detail: string
  icon: PageIconName
  /**
   * A function and not a ready element, so that each drawing gets the current frame and unopened
   * sections cost nothing.
   */
  draw: (frame: Frame) => ReactNode
}

/** In the order of the navigation. */
export const ADMIN_SECTIONS: Section[] = [
  {
    id: 'dashboard',
    label: 'Overview',
    detail: 'Sales, sessions & health',
    icon: 'dashboard',
    draw: frame => <AdminOverview onOpenOutboxSync={frame.openOutbox} />,
  },
  {
    id: 'outbox',
    label: 'Sync queues',
    detail: 'Pending & failed records',
    icon: 'offline_db',
    draw: () => <OfflineOutboxCard />,
  },
  {
    id: 'businesses',
    label: 'Businesses & branches',
    detail: 'Imports & tenant controls',
    icon: 'business_branch',
    draw: () => <BusinessesBranchesPanel />,
  },
  {
    id: 'logs',
    label: 'Logs & health',
    detail: 'Errors & worker activity',
    icon: 'reports',
    draw: frame => (
      <ServerLogsPanel filters={frame.logFilters} onFilters={frame.setLogFilters} onDenied={frame.onDenied} />
    ),
  },
  {
    id: 'db',
    label: 'Database',
    detail: 'Browse & manage records',
    icon: 'offline_db',
    draw: () => <ServerDatabaseBrowser />,
  },
  {
    id: 'db-replica',
    label: 'RP Database',
    detail: 'Read-only replica',
    icon: 'offline_db',
    // The same browser as above, sent to other addresses by `prefix` and told by `isReplica` that
    // it shows the replica.
    draw: () => <ServerDatabaseBrowser isReplica prefix="/api/v1/replica-admin-db" />,
  },
]
