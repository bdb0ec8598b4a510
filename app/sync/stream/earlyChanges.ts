import { resolveChangeTable } from '../../../common/records/tableNames'
import { recordKey } from '../../storage/database/records'
import type { IncomingRow } from '../apply/readIncoming'
import { askPage, type Page } from '../pull/changePages'
import { inTurn, type Puller } from '../pull/puller'
import { announceBatch, applyBatch } from './applyBatch'
import { type ChangesPosition, readV3State, toPosition } from './streamState'

const ASK_EVERY_MS = 2_000

const newer = new Set<string>()
/** Grants come in the row of their member, under its id. */
const WITHOUT_OWN_ROW = 'user_permissions'

/** The server has changed or deleted the record since the snapshot: its row of that time must not come on top. */
export const hasEarlyChange = ({ table, id }: Pick<IncomingRow, 'table' | 'id'>): boolean =>
  newer.has(recordKey(table, id))

/**
 * A new till sells while the bills of years still come, which may take an hour. What was sold, paid off or paid back
 * elsewhere since the snapshot must not wait for them: the same money would go out or come in a second time. The position
 * of the device stays where it is, so that all this comes again once the old rows are here.
 */
export async function followEarlyChanges(puller: Puller): Promise<void> {
  let begun = { epoch: 0, stage: 0 }
  let position: ChangesPosition | null = null
  while (puller.isCurrent()) {
    const { initialDone, snapWm } = await readV3State(puller.user)
    if (initialDone) return newer.clear()
    const [epoch, stage] = [Number(snapWm?.epoch) || 0, Number(snapWm?.stage) || 0]
    const cut = stage > 0 ? toPosition(snapWm?.changes_wm0, 0) : null
    if (epoch !== begun.epoch) newer.clear()
    // A row that was just being stored may have come on top of its change.
    if (epoch !== begun.epoch || stage !== begun.stage) position = cut
    begun = { epoch, stage }
    const page: Page | null =
      position && cut && (await storePage(puller, position, cut.since).catch(() => null))
    position = toPosition(page?.next_since, page?.next_cursor_id) ?? position
    if (!page?.has_more) await new Promise(resolve => setTimeout(resolve, ASK_EVERY_MS))
  }
}

async function storePage(puller: Puller, position: ChangesPosition, cut: string): Promise<Page | null> {
  const answer = await askPage(puller, position)
  if (!answer.ok) return null
  const { changes = [] } = answer.data
  if (changes.length === 0) return answer.data
  for (const change of changes) {
    const { tableName } = resolveChangeTable(change)
    if (tableName !== WITHOUT_OWN_ROW) newer.add(recordKey(tableName, Number(change.entity_id)))
  }
  await inTurn(puller, async () => {
    // From then on newer ones may be here.
    if (!(await readV3State(puller.user)).initialDone) await applyBatch(changes, puller.isCurrent, cut)
  })
  announceBatch(changes)
  return answer.data
}
