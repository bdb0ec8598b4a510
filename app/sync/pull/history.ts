import { HISTORY_KINDS } from '../../../common/records/positions'
import { getMeta } from '../../storage/database/meta'
import { writeTogether } from '../../storage/database/writeTogether'
import { saveSyncRowsBulk } from '../apply/importSnapshot'
import { businessScopeKey, type StreamUser } from '../stream/streamKeys'
import { putMetas, readV3State } from '../stream/streamState'
import { askFor, inTurn, type Puller } from './puller'

interface HistoryPage {
  rows: Record<string, unknown>[]
  has_more: boolean
  next_after_id: number
}

const keyOf = (user: StreamUser, name: string) => `sync:${user.id}:biz:${businessScopeKey(user)}:${name}`
const doneKey = (user: StreamUser) => keyOf(user, 'history_backfill_done')
const cursorKey = (user: StreamUser, table: string) => keyOf(user, `history_cursor:${table}`)

/** A download has left out the older history. */
export async function oweHistory(user: StreamUser): Promise<void> {
  const cursors = HISTORY_KINDS.map((table): [string, number] => [cursorKey(user, table), 0])
  await writeTogether(['meta'], tx => putMetas(tx, [[doneKey(user), false], ...cursors]))
}

export const isHistoryComing = async (user: StreamUser): Promise<boolean> =>
  (await getMeta(doneKey(user))) === false

/**
 * Fetches the bills and stock movements that a download has left out, and goes on where it was interrupted. Changes
 * get their turn between the pages. Never fails: the next pass goes on.
 */
export async function backfillHistoryAfterInitial(puller: Puller): Promise<void> {
  try {
    if (!(await isHistoryComing(puller.user))) return
    while (puller.isCurrent() && (await inTurn(puller, () => storeNextPage(puller))));
  } catch (error) {
    if (puller.isCurrent()) console.warn('[SYNC] history backfill failed:', error)
  }
}

/** Reads where it stands each time: another window may have gone on, or a new download begun anew. False at the end. */
async function storeNextPage(puller: Puller): Promise<boolean> {
  const { user, isCurrent } = puller
  const { initialDone, epoch } = await readV3State(user)
  if (!initialDone || !(await isHistoryComing(user))) return false
  const note = (key: string, value: unknown) =>
    writeTogether(['meta'], tx => {
      if (!isCurrent()) throw new Error('Sync scope changed')
      putMetas(tx, [[key, value]])
    })

  for (const table of HISTORY_KINDS) {
    const after_id = await getMeta<number | 'done'>(cursorKey(user, table), 0, { strict: true })
    if (after_id === 'done') continue
    const query = { table, after_id, limit: 1500, older_than_days: 30 }
    const answer = await askFor<HistoryPage>(puller, 'history_page', query, 60_000)
    if (!answer.ok) throw new Error(answer.message)
    const { rows, has_more, next_after_id } = answer.data
    await saveSyncRowsBulk(table, rows, epoch, { isCurrent })
    await note(cursorKey(user, table), has_more && next_after_id > after_id ? next_after_id : 'done')
    return true
  }
  await note(doneKey(user), true)
  return false
}
