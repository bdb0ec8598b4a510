/*
 * Clears outdated data from the offline database once per page load and puts the repair functions
 * on `window`. The start-up call only schedules the run; the run then takes one step after
 * another, and a step that fails yields its fallback while the next ones still go ahead. Deleting
 * the database from the console turns into a question to the user when unsent work stands in the
 * way.
 */
import { KINDS } from '../../../common/records/kinds'
import { openOfflineTransaction } from '../database/connection'
import { recordKey, storeOfTable } from '../database/records'
import { allOrNothing, walk } from '../database/requests'
import { bulkDeleteByPk, getRowsByPkPrefix } from '../reads/queries'
import { clearOfflineDB, deleteAndRecreateDB, UnsentWorkError } from './clearing'
import { benchOfflineDB, inspectOfflineDB } from './inspection'
import { pruneOldMovements } from './oldMovements'

const DAY_MS = 86_400_000
const MIB = 1_048_576

/**
 * The counts are deleted records. A 0 can also mean that the step failed, which only the warning
 * on the console tells.
 */
interface MaintenanceResult {
  prunedOutbox: number
  prunedRelays: number
  prunedLogs: number
  prunedMovements: number
  quota: StorageEstimate | null
}

/**
 * Set before the first `await`, so that a second call is skipped even while the first is still
 * running. Nothing resets it but a reload.
 */
let hasRun = false

/** Removes what nobody needs any more, once per page. Never fails. */
export async function runOfflineDBMaintenance({
  retentionDays = 7,
} = {}): Promise<MaintenanceResult | { skipped: true }> {
  if (hasRun) return { skipped: true }
  hasRun = true

  const attempt = async <T>(step: () => Promise<T>, fallback: T, warning: string): Promise<T> => {
    try {
      return await step()
    } catch (error) {
      console.warn(warning, error)
      return fallback
    }
  }
  // ISO times in UTC sort as text in the order of time, so this one string serves as an index
  // bound and in a plain `<`. With 7 days, a run at 2026-03-10T00:00Z gives
  // 2026-03-03T00:00:00.000Z.
  const before = new Date(Date.now() - retentionDays * DAY_MS).toISOString()
  // The properties are evaluated in order, each awaited before the next, so the quota is measured
  // after the pruning.
  return {
    prunedOutbox: await attempt(
      () => pruneSyncedOutbox(before),
      0,
      '[offlineDB] Maintenance: outbox prune failed:',
    ),
    prunedRelays: await attempt(
      () => pruneRelayedRecords(before),
      0,
      '[offlineDB] Maintenance: relayed records were not pruned:',
    ),
    prunedLogs: await attempt(
      async () => (await import('../../foundation/logger/logDatabase')).pruneSyncedLogs(14),
      0,
      '[offlineDB] Maintenance: log prune skipped:',
    ),
    prunedMovements: await attempt(
      pruneOldMovements,
      0,
      '[offlineDB] Maintenance: old stock movements were not pruned:',
    ),
    quota: await attempt(checkQuota, null, '[offlineDB] Maintenance: storage estimate failed:'),
  }
}

/** Finished entries of earlier versions; those of this one are pruned by their own rule. */
async function pruneSyncedOutbox(before: string): Promise<number> {
  const transaction = await openOfflineTransaction('outbox', 'readwrite')
  return allOrNothing(transaction, async () => {
    let pruned = 0
    const index = transaction.objectStore('outbox').index('status_created')
    // Array keys compare element by element: with 'synced' in both bounds, entries of any other
    // status stay out of the range. The upper bound itself is included.
    await walk(index, IDBKeyRange.bound(['synced', ''], ['synced', before]), 'next', (_entry, cursor) => {
      cursor.delete()
      pruned++
    })
    return pruned
  })
}

/** Earlier versions stored what another till told of a new record, which the server may never have heard of. */
async function pruneRelayedRecords(before: string): Promise<number> {
  let pruned = 0
  for (const kind of Object.keys(KINDS)) {
    const rows = await getRowsByPkPrefix(storeOfTable(kind), recordKey(kind, null, ''))
    // A row without `_relayed_at` stays, whatever its age.
    const old = rows.filter(({ _relayed_at }) => _relayed_at && String(_relayed_at) < before)
    await bulkDeleteByPk(
      storeOfTable(kind),
      old.map(row => row.pk),
    )
    pruned += old.length
  }
  return pruned
}

async function checkQuota(): Promise<StorageEstimate | null> {
  if (!navigator.storage?.estimate) return null
  const estimate = await navigator.storage.estimate()
  const { usage = 0, quota = 0 } = estimate
  // Missing figures count as 0, and 0 > 0 is false, so an empty estimate neither warns nor divides
  // by zero. With 900 of 1000 MiB in use, 900 > 800 holds and the warning says 90.0%.
  if (usage > quota * 0.8) {
    const percent = ((usage / quota) * 100).toFixed(1)
    const sizes = `${Math.round(usage / MIB)}MB / ${Math.round(quota / MIB)}MB`
    console.warn(`[offlineDB] STORAGE WARNING: using ${percent}% of quota (${sizes})`)
  }
  return estimate
}

/** Called once at start-up: maintenance at the first idle moment, and the repair tools on the console. */
export function startOfflineDBUpkeep(): void {
  // The console gets the asking variant under the name `deleteAndRecreateDB`.
  Object.assign(window, {
    deleteAndRecreateDB: deleteAfterQuestion,
    clearOfflineDB,
    inspectOfflineDB,
    benchOfflineDB,
    runOfflineDBMaintenance,
  })
  const run = () => void runOfflineDBMaintenance()
  // The timeout forces the run after ten seconds on a page that never becomes idle.
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: 10_000 })
  else setTimeout(run, 5_000)
}

/** False when the user would rather keep what was not sent yet. */
async function deleteAfterQuestion(): Promise<boolean> {
  try {
    return await deleteAndRecreateDB()
  } catch (error) {
    // Only a refusal because of unsent work becomes a question; other errors reach the caller.
    if (!(error instanceof UnsentWorkError)) throw error
    const isLossAccepted = confirm(
      `${error.message}\n\nDelete the offline data all the same? What was not sent yet will be lost.`,
    )
    return isLossAccepted && deleteAndRecreateDB({ acceptLoss: true })
  }
}
