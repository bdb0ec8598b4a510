import { toEpochMs } from '../../../common/time/time'
import { branchScopeId } from '../../auth/scope'
import { emitAppEvent } from '../../foundation/events'
import { recordKey } from '../../storage/database/records'
import { getAllKeysByIndex } from '../../storage/reads/queries'
import { applyServerRows } from '../apply/applyServerRows'
import { importSnapshotFrames, type SnapshotFrame } from '../apply/importSnapshot'
import { mayReachServer } from '../push/pushOutbox'
import { hydrateOfflineUsersFromServer } from '../service/offlineUsers'
import { isDownloadHere } from '../stream/firstDownload'
import { endProgress, showProgress } from '../stream/progress'
import type { StreamUser } from '../stream/streamKeys'
import { markInitialDone, readV3State, toPosition } from '../stream/streamState'
import { isSweepSpared, mayHaveLeftovers, sweepStaleEpoch } from '../stream/sweep'
import { type Download, tablesOf } from './downloadForms'
import { oweHistory } from './history'
import { askFor, inTurn, NotFetchedError, type Puller } from './puller'

const PATHS = [
  'initial_all_v2',
  'initial_all',
  'initial_all_businesses_v2',
  'initial_all_businesses',
  'initial',
]
const TRY_AGAIN_MS = 1_200
const PASSING_STATUS = [0, 502, 503, 504]
const UNREADABLE = 'Sync data too large or invalid for this device. Try on desktop or contact support.'

/**
 * Brings the data of a branch in one answer, unless they are here. With `looksForRows` a device that says so and has
 * no product loads them again. It is done only once every row is stored.
 */
export function ensureInitialSync(puller: Puller, { looksForRows = false } = {}): Promise<void> {
  return inTurn(puller, async () => {
    const { initialDone, position } = await readV3State(puller.user)
    const isHere = initialDone && position !== null
    if (isHere && (!looksForRows || (await hasOfflineRowsForScope(puller.user)))) return
    if (!(await mayReachServer())) throw new NotFetchedError('Offline: initial sync pending')
    // While one answer is stored, nothing is heard of what other tills pay back.
    if (await isDownloadHere(puller.user)) throw new NotFetchedError('The first download goes on by itself')
    await download(puller).finally(endProgress)
  })
}

async function hasOfflineRowsForScope(user: StreamUser): Promise<boolean> {
  return (await readProductKeys(user)).length > 0
}

function readProductKeys(user: StreamUser): Promise<IDBValidKey[]> {
  const business = Number(user.business_id)
  const branch = branchScopeId(user)
  const range = branch === null ? IDBKeyRange.bound([business], [business, []]) : [business, branch]
  return getAllKeysByIndex('products', 'business_branch', range)
}

async function download(puller: Puller): Promise<void> {
  const { user, isCurrent } = puller
  // Before asking: a product that gets its number while the answer is on its way is not missing in it.
  const formerProducts = await readProductKeys(user)
  const hasOldRows = await mayHaveLeftovers()
  const answer = await fetchDownload(puller)
  const tables = tablesOf(answer)
  const position = toPosition(answer.timestamp, 0)
  // Beginning at this device's time instead would lose changes.
  if (!position || !tables) throw new Error(UNREADABLE)
  const epoch = toEpochMs(position.since)

  const frames = Object.entries(tables).map(([table, rows]) => ({ table, rows }))
  const total = frames.reduce((sum, { rows }) => sum + rows.length, 0)
  let stored = 0
  showProgress('initial', 0, total)
  await importSnapshotFrames(frames, epoch, {
    isCurrent,
    onApplied: ({ table }, count) => {
      stored += count
      showProgress('initial', stored, total, table)
    },
  })
  await removeUnlisted(formerProducts, tables.products ?? [], puller)
  if (hasOldRows) await sweepStaleEpoch(Object.keys(tables), { epoch, cut: position.since }, user)

  if (!isCurrent()) throw new Error('Sync scope changed')
  await oweHistory(user)
  const lastSync = await markInitialDone(user, epoch, position)
  void hydrateOfflineUsersFromServer({ force: true })
  emitAppEvent('serverDataArrived', { entity: 'sync', action: 'sync', data: { tables: Object.keys(tables) } })
  const detail = { lastSync, lastPullAt: lastSync, initial: true }
  emitAppEvent('initialSyncCompleted', detail)
  emitAppEvent('syncCompleted', detail)
}

/** From the first address that the server answers. */
async function fetchDownload(puller: Puller): Promise<Download> {
  let lastError = ''
  for (const path of PATHS) {
    let answer = await askFor<Download | null>(puller, path, {}, 90_000)
    if (PASSING_STATUS.includes(answer.status)) {
      await new Promise(resolve => setTimeout(resolve, TRY_AGAIN_MS))
      answer = await askFor(puller, path, {}, 90_000)
    }
    if (answer.ok) return answer.data ?? {}
    if (answer.failure === 'unreadable') throw new Error(UNREADABLE)
    // That the server lacks one of the addresses must not hide why another has failed.
    if (answer.status !== 404 || !lastError)
      lastError = answer.status ? `Status ${answer.status}: ${answer.message}` : answer.message
  }
  throw new NotFetchedError(`Initial sync failed: All endpoints returned errors. Last error: ${lastError}`)
}

/** They were deleted unnoticed. Neither an answer without any product nor one from a restored backup proves that. */
async function removeUnlisted(
  formerKeys: readonly IDBValidKey[],
  products: SnapshotFrame['rows'],
  { user, isCurrent }: Puller,
): Promise<void> {
  if (products.length === 0 || (await isSweepSpared(user))) return
  const listed = new Set(products.map(({ id }) => Number(id)))
  const gone = formerKeys.flatMap(key => {
    const id = Number(String(key).split(':').at(-1))
    const isNumbered = key === recordKey('products', id)
    return isNumbered && !listed.has(id) ? [{ entity: 'products', entity_id: id, action: 'delete' }] : []
  })
  await applyServerRows(gone, { road: 'server', isCurrent })
}
