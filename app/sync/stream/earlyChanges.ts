import type { ServerRow } from '../apply/applyServerRows'
import { askFor, inTurn, type Puller } from '../pull/puller'
import { announceBatch, applyBatch } from './applyBatch'
import { type ChangesPosition, readV3State, toPosition } from './streamState'

const ASK_EVERY_MS = 2_000
const ROWS_PER_PAGE = 1000

interface Page {
  changes?: ServerRow[]
  next_since?: string
  next_cursor_id?: number
  has_more?: boolean
}

/**
 * A new till sells while the bills of years still come, which may take an hour. What was sold, paid off or paid back
 * elsewhere since the snapshot must not wait for them: the same money would go out or come in a second time. The position
 * of the device stays where it is, so that all this comes again once the old rows are here.
 */
export async function followEarlyChanges(puller: Puller): Promise<void> {
  let begunAt = ''
  let position: ChangesPosition | null = null
  while (puller.isCurrent()) {
    const { initialDone, snapWm } = await readV3State(puller.user)
    if (initialDone) return
    const stage = Number(snapWm?.stage) || 0
    // Each stage brings rows that are older than the changes before it.
    if (begunAt !== `${snapWm?.epoch}:${stage}`) {
      begunAt = `${snapWm?.epoch}:${stage}`
      position = stage > 0 ? toPosition(snapWm?.changes_wm0, 0) : null
    }
    const page: Page | null = position && (await storePage(puller, position).catch(() => null))
    position = toPosition(page?.next_since, page?.next_cursor_id) ?? position
    if (!page?.has_more) await new Promise(resolve => setTimeout(resolve, ASK_EVERY_MS))
  }
}

async function storePage(puller: Puller, position: ChangesPosition): Promise<Page | null> {
  const answer = await askFor<Page>(puller, 'changes_v2', { ...position, limit: ROWS_PER_PAGE }, 25_000)
  if (!answer.ok) return null
  const { changes = [] } = answer.data
  if (changes.length === 0) return answer.data
  await inTurn(puller, async () => {
    // From then on newer ones may be here.
    if (!(await readV3State(puller.user)).initialDone) await applyBatch(changes, puller.isCurrent)
  })
  announceBatch(changes)
  return answer.data
}
