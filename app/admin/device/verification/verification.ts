/*
 * Checks whether the local database opens, who is signed in, whether the first sync is done and
 * how many records there are, and gathers it all in one result. A database that does not open ends
 * the check with an error; after that, each step that fails leaves a warning and the next one
 * still runs. The steps share the result object and fill it as they go, and the user must be known
 * before the sync marks can be read. One exported function also logs the result, the other boils
 * it down to yes or no.
 */
import { stockOf } from '../../../../common/products/summary'
import { authService } from '../../../auth/authService'
import type { SessionUser } from '../../../auth/types'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { getIndexedDBFactory } from '../../../foundation/indexedDb'
import { openOfflineDB } from '../../../storage/database/connection'
import { getMeta } from '../../../storage/database/meta'
import { getOutboxCounts } from '../../../storage/outbox/outbox'
import { recordsInPages } from '../../../storage/reads/pages'
import { countRecords, getStoreCount } from '../../../storage/reads/queries'
import { getTablesStoreStats } from '../../../storage/reads/viewerRows'
import { v3Keys } from '../../../sync/stream/streamKeys'

/**
 * Each row gives the field in the result, the words for a warning and the way to count. `inspect`
 * works through them in this order.
 */
const COUNTS = [
  ['products', 'products', () => getStoreCount('products')],
  ['categories', 'categories', () => countRecords('categories')],
  ['suppliers', 'suppliers', () => countRecords('suppliers')],
  ['sales', 'sales', () => countRecords('sales')],
  ['inventory', 'inventory', () => countInStock()],
  ['stock_movements', 'stock movements', () => getStoreCount('stock_movements')],
  ['outboxPending', 'outbox', async () => (await getOutboxCounts()).pending],
] as const

/**
 * Derived from the rows above, so a new row there brings its field along.
 */
type Counts = Partial<Record<(typeof COUNTS)[number][0], number>>

export interface OfflineDbVerification {
  success: boolean
  errors: string[]
  warnings: string[]
  /** What could not be counted is absent. */
  stats: Counts & { totalTables?: number; tablesByType?: Record<string, number> }
  /**
   * Filled step by step: an absent part means that its step was not reached, had nothing to record
   * or failed.
   */
  details: {
    databaseOpen?: boolean
    user?: Pick<SessionUser, 'id' | 'email' | 'business_id' | 'branch_id'>
    syncStatus?: { initialDone: boolean; lastSync: unknown; lastInitialAt: unknown }
    /**
     * The same numbers as in `stats`, but with the table figures grouped under `tables`.
     */
    storeStats?: Counts & { tables?: { total: number; byType: Record<string, number> } }
    networkStatus?: { online: boolean; connectionType: string }
  }
}

/** Stock has no records of its own: it stands on the products. */
async function countInStock(): Promise<number> {
  // Goes page by page, so the products need not all be in memory at once. Stocks of 3, 0 and -1
  // count as 1.
  let count = 0
  for await (const page of recordsInPages('products')) count += page.filter(one => stockOf(one) > 0).length
  return count
}

/** Whether this device's database is fit to sell from. Never fails: the result says what went wrong. */
async function runOfflineDbVerification(): Promise<OfflineDbVerification> {
  const result: OfflineDbVerification = { success: true, errors: [], warnings: [], stats: {}, details: {} }
  try {
    // The fault comes back as text, not as a rejection, and without an open database there is
    // nothing to inspect.
    const fault = await findOpeningFault()
    if (fault) result.errors.push(fault)
    else await inspect(result)
  } catch (error) {
    result.errors.push(`Verification failed: ${errorMessage(error)}`)
  }
  const { user, syncStatus } = result.details
  // Warnings alone do not spoil success. With nobody signed in, the absence of errors is enough;
  // with a user the first sync must be done, and a sync check that failed leaves it undefined,
  // which counts as not done.
  result.success = result.errors.length === 0 && (!user || syncStatus?.initialDone === true)
  return result
}

async function findOpeningFault(): Promise<string | null> {
  if (!getIndexedDBFactory()) return 'IndexedDB is not available in this browser'
  return openOfflineDB().then(
    () => null,
    error => `Failed to open database: ${errorMessage(error)}`,
  )
}

async function inspect({ warnings, stats, details }: OfflineDbVerification): Promise<void> {
  // Makes a warning of a failing step, so that the ones after it still run. What the step had
  // already written into the result stays.
  const attempt = (what: string, step: () => Promise<unknown>) =>
    step().catch(error => warnings.push(`Could not ${what}: ${errorMessage(error)}`))
  details.databaseOpen = true

  await attempt('get user', async () => {
    const user = await authService.getUser()
    // Returning here leaves `details.user` unset, on which the sync check below depends.
    if (!user?.id) return warnings.push('User not logged in - cannot verify sync status')
    details.user = {
      id: user.id,
      email: user.email,
      business_id: user.business_id,
      branch_id: user.branch_id,
    }
  })
  // Can be read only now, after the step above has set it. Undefined stands for nobody signed in
  // as well as for a failed lookup.
  const { user } = details
  await attempt('check sync status', async () => {
    if (!user) return
    const keys = v3Keys(user)
    // The marks of the branch come first. Older versions kept one set for each person.
    const read = async (key: string, older: string, strict = false) =>
      (await getMeta(key, null, { strict })) ?? (await getMeta(`sync:${user.id}:${older}`))
    // The older mark is asked only when the newer one is null or undefined, so a stored false
    // stands. If this strict read rejects, `syncStatus` stays unset and the verification does not
    // succeed.
    const mark = await read(keys.initialDone, 'initial_done', true)
    // Nothing but a literal true counts as done.
    details.syncStatus = {
      initialDone: mark === true,
      lastSync: await read(keys.lastPullAt, 'last_sync'),
      lastInitialAt: await read(keys.finishedAt, 'initial_at'),
    }
    if (!mark) warnings.push('Initial sync has not been completed')
  })

  const storeStats: NonNullable<typeof details.storeStats> = {}
  // Attached while still empty, so counts that succeed are kept even if others fail.
  details.storeStats = storeStats
  await attempt('count tables', async () => {
    storeStats.tables = await getTablesStoreStats()
    stats.totalTables = storeStats.tables.total
    stats.tablesByType = storeStats.tables.byType
  })
  for (const [field, name, count] of COUNTS) {
    await attempt(`count ${name}`, async () => {
      // A rejected count sets the field in neither place, which keeps it apart from a real 0.
      stats[field] = await count()
      storeStats[field] = stats[field]
    })
  }

  if (details.syncStatus?.initialDone === false)
    warnings.push('Initial sync not completed - data may be incomplete')
  else if (user && !hasData(stats))
    warnings.push('Initial sync marked as done but no data found in IndexedDB')
  // Not every browser has `navigator.connection`. `Object(undefined)` gives an empty object, so
  // the type becomes 'unknown' where reading it directly would throw.
  const connectionType = Object(Reflect.get(navigator, 'connection')).effectiveType ?? 'unknown'
  // `onLine` tells of a network connection at most, not that the server can be reached.
  details.networkStatus = { online: navigator.onLine, connectionType }
}

/**
 * Either number is enough, and an absent one counts like 0.
 */
const hasData = ({ products, totalTables }: OfflineDbVerification['stats']) =>
  Boolean(products || totalTables)

function logOfflineDbVerification({ stats, details, warnings, errors }: OfflineDbVerification): void {
  console.table(stats)
  if (details.storeStats) console.table(details.storeStats)
  for (const warning of warnings) console.warn('  -', warning)
  for (const error of errors) console.error('  -', error)
}

/** Also on the developer's console, like `isOfflineReady`. */
export async function verifyOfflineDB(): Promise<OfflineDbVerification> {
  const result = await runOfflineDbVerification()
  logOfflineDbVerification(result)
  return result
}

export async function isOfflineReady(): Promise<boolean> {
  // Goes through the whole verification again, but without the log. It asks more than `success`,
  // which can be true with nobody signed in: here the sync must be known to be done and data must
  // be there.
  const { success, details, stats } = await runOfflineDbVerification()
  return success && details.syncStatus?.initialDone === true && hasData(stats)
}
