/*
 * Reads the platform's presence data and boils it down to the unsent rows of the device outboxes,
 * per branch and in total. useOutboxFeed does the polling, and its result is meant to be provided
 * through OutboxSummaryFeed, where useOutboxSummary picks it up without a request of its own.
 */
import { createContext, useContext } from 'react'
import type { OutboxBranchRow, PlatformPresence } from '../../../common/console/people'
import { sumOf } from '../../../common/money'
import { useConsole } from './requests'

export const PRESENCE_PATH =
  '/api/v1/sync/online-users-superadmin?include_offline_recent=1&recent_days=45&max_users=500'

export interface OutboxSummary {
  rows: OutboxBranchRow[]
  isLoading: boolean
  error?: string
  updatedAt?: number
  totalPending: number
  totalError: number
  refresh: () => void
}

/** One for the whole console. It also asks while the page is hidden, so that the badge is right at first sight. */
export function useOutboxFeed(): OutboxSummary {
  const { data, isLoading, error, updatedAt, reload } = useConsole<PlatformPresence>(PRESENCE_PATH, {
    failure: 'Outbox summary API failed',
    everyMs: 20_000,
    alsoHidden: true,
  })
  // Until the first answer the list is empty and both totals are 0, so a reader must check
  // isLoading and error before taking 0 as clear.
  const rows = data?.outbox_pending_by_branch ?? []
  const totalPending = sumOf(rows, row => row.pending_rows)
  const totalError = sumOf(rows, row => row.error_rows)
  return { rows, isLoading, error, updatedAt, totalPending, totalError, refresh: reload }
}

/**
 * These defaults reach a component that has no provider above it: it sees an empty outbox, and
 * refresh does nothing.
 */
export const OutboxSummaryFeed = createContext<OutboxSummary>({
  rows: [],
  isLoading: false,
  totalPending: 0,
  totalError: 0,
  refresh() {},
})

export const useOutboxSummary = () => useContext(OutboxSummaryFeed)
