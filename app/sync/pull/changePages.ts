import { nowIsoUtc } from '../../../common/time/time'
import { branchScopeId } from '../../auth/scope'
import { emitAppEvent, type ServerDataDetail } from '../../foundation/events'
import { writeTogether } from '../../storage/database/writeTogether'
import type { ServerRow } from '../apply/applyServerRows'
import { announceBatch, applyBatch } from '../stream/applyBatch'
import { endProgress, showProgress } from '../stream/progress'
import { v3Keys } from '../stream/streamKeys'
import {
  type ChangesPosition,
  clearForResync,
  putMetas,
  putPosition,
  readV3State,
  toPosition,
} from '../stream/streamState'
import { spareNextSweep } from '../stream/sweep'
import { askFor, inTurn, NotFetchedError, type Puller } from './puller'

const MOST_PAGES = 50
const ROWS_PER_PAGE = 1000
const SLOW_PAGE_MS = 1_500

export interface Page {
  changes?: ServerRow[]
  next_since?: string
  next_cursor_id?: number
  has_more?: boolean
  /** The server has not moved the position. */
  warning?: string
}

/** The message `sync_changes`: the changes of a branch after the number `cursor_id`. */
export interface LiveChanges extends Page {
  business_id?: number
  branch_id?: number | null
  cursor_id?: number
}

/** Until it has let this page down once. */
let usesChangesV2 = true

/**
 * Fetches and stores the changes after the stored position, page by page. `lost`: there is no position, or the server
 * no longer knows it, and everything has to be loaded anew.
 */
export async function pullChanges(puller: Puller): Promise<'done' | 'more' | 'lost'> {
  try {
    for (let pages = 1; pages <= MOST_PAGES; pages++) {
      const outcome = await inTurn(puller, () => pullPage(puller))
      if (outcome !== 'more') return outcome
      // Nobody says how many there are: one more page at least.
      showProgress('catchup', pages * ROWS_PER_PAGE, (pages + 1) * ROWS_PER_PAGE)
    }
  } finally {
    // Cut off, a till tells what it knows.
    endProgress()
  }
  console.warn('[Sync] pullChanges page guard hit, stopping pagination early')
  return 'more'
}

async function pullPage(puller: Puller): Promise<'done' | 'more' | 'lost'> {
  const { initialDone, position } = await readV3State(puller.user)
  if (!initialDone || !position) return 'lost'
  const answer = await askPage(puller, position)
  if (answer.status === 409) {
    await spareNextSweep(puller.user)
    await clearForResync(puller.user)
    return 'lost'
  }
  if (!answer.ok)
    throw new NotFetchedError(answer.status ? `Changes fetch failed: ${answer.status}` : answer.message)
  const { changes = [], next_since, next_cursor_id, has_more, warning } = answer.data
  if (warning) {
    console.warn('[Sync] changes warning — cursor not advanced:', warning)
    return 'done'
  }
  const end = toPosition(next_since, next_cursor_id) ?? position
  await storePage(puller, changes, end)
  // A position that stands still would bring the same page for ever.
  const hasMoved = end.cursor_id !== position.cursor_id || end.since !== position.since
  return has_more && hasMoved ? 'more' : 'done'
}

export async function askPage(puller: Puller, position: ChangesPosition) {
  const ask = (path: string) => askFor<Page>(puller, path, { ...position, limit: ROWS_PER_PAGE }, 25_000)
  if (!usesChangesV2) return ask('changes')
  const askedAt = performance.now()
  const answer = await ask('changes_v2')
  const { ok, status } = answer
  const isHollow = answer.ok && answer.data.has_more && !answer.data.changes?.length
  const hasFailed = !ok && ([0, 404, 405].includes(status) || status >= 500)
  if (hasFailed || isHollow || performance.now() - askedAt > SLOW_PAGE_MS) usesChangesV2 = false
  // A slow page is as good as a quick one.
  return hasFailed ? ask('changes') : answer
}

/**
 * Stores changes that came over the realtime socket, when they go on from the stored position. What is here already is
 * left out. False when some are missing before them, or they do not say where they belong: they have to be pulled.
 */
export function applyLiveChanges(puller: Puller, message: LiveChanges): Promise<boolean> {
  const { user } = puller
  const { changes, business_id, branch_id, cursor_id, next_since, next_cursor_id } = message
  return inTurn(puller, async () => {
    const end = toPosition(next_since, next_cursor_id)
    if (!end || cursor_id === undefined || !Array.isArray(changes)) return false
    // The socket may still be in the branch that this device has just left.
    if (business_id !== Number(user.business_id) || branch_id !== branchScopeId(user)) return true
    const { position } = await readV3State(user)
    if (!position || cursor_id > position.cursor_id) return false
    if (end.cursor_id > position.cursor_id) await storePage(puller, changes, end, 'websocket')
    return true
  })
}

/** The position moves only when the rows are stored: after a failure they come again. */
async function storePage(
  { user, isCurrent }: Puller,
  rows: readonly ServerRow[],
  end: ChangesPosition,
  transport?: ServerDataDetail['transport'],
): Promise<void> {
  await applyBatch(rows, isCurrent)
  const time = nowIsoUtc()
  await writeTogether(['meta'], tx => {
    if (!isCurrent()) throw new Error('Sync scope changed')
    putPosition(tx, user, end)
    putMetas(tx, [[v3Keys(user).lastPullAt, time]])
  })
  if (rows.length === 0) return
  announceBatch(rows, transport)
  emitAppEvent('syncCompleted', {
    lastSync: time,
    lastPullAt: time,
    source: transport ?? 'sync_changes_http',
  })
}
