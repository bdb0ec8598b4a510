import { resolveChangeTable } from '../../../common/records/tableNames'
import { recordKey } from '../../storage/database/records'
import type { MetaEntry } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { startingWith } from '../../storage/reads/queries'
import type { IncomingRow } from '../apply/readIncoming'
import { askPage, type Page } from '../pull/changePages'
import { inTurn, type Puller } from '../pull/puller'
import { announceBatch, applyBatch } from './applyBatch'
import { type StreamUser, stageCacheKey } from './streamKeys'
import { type ChangesPosition, putMetas, readV3State, toPosition } from './streamState'

const ASK_EVERY_MS = 2_000

let newer = { epoch: 0, keys: new Set<string>() }
/** Grants come in the row of their member, under its id. */
const WITHOUT_OWN_ROW = 'user_permissions'

/** The server has changed or deleted the record since the snapshot: its row of that time must not come on top. */
export const hasEarlyChange = ({ table, id }: Pick<IncomingRow, 'table' | 'id'>, epoch: number): boolean =>
  newer.epoch === epoch && newer.keys.has(recordKey(table, id))

/** They lie beside the files of the download and go with them. */
const keyOf = (user: StreamUser, epoch: number) => `${stageCacheKey(user)}:${epoch}:newer:`

/** Started again without a network, a till goes on storing old rows, and nobody tells it once more what has changed. */
export async function recallEarlyChanges(user: StreamUser): Promise<void> {
  const { snapWm } = await readV3State(user)
  const epoch = Number(snapWm?.epoch) || 0
  const range = startingWith(keyOf(user, epoch))
  const entries = await writeTogether(['meta'], tx => tx.getAll<MetaEntry>('meta', range))
  newer = { epoch, keys: new Set(entries.flatMap(({ value }) => value as string[])) }
}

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
    if (initialDone) return newer.keys.clear()
    const [epoch, stage] = [Number(snapWm?.epoch) || 0, Number(snapWm?.stage) || 0]
    const cut = stage > 0 ? toPosition(snapWm?.changes_wm0, 0) : null
    if (epoch !== newer.epoch) newer = { epoch, keys: new Set() }
    // A row that was just being stored may have come on top of its change.
    if (epoch !== begun.epoch || stage !== begun.stage) position = cut
    begun = { epoch, stage }
    const page: Page | null =
      position && cut && (await storePage(puller, epoch, position, cut.since).catch(() => null))
    position = toPosition(page?.next_since, page?.next_cursor_id) ?? position
    if (!page?.has_more) await new Promise(resolve => setTimeout(resolve, ASK_EVERY_MS))
  }
}

async function storePage(
  puller: Puller,
  epoch: number,
  position: ChangesPosition,
  cut: string,
): Promise<Page | null> {
  const answer = await askPage(puller, position)
  if (!answer.ok) return null
  const { changes = [] } = answer.data
  if (changes.length === 0) return answer.data
  const keys = changes
    .map(change => [resolveChangeTable(change).tableName, Number(change.entity_id)] as const)
    .filter(([tableName]) => tableName !== WITHOUT_OWN_ROW)
    .map(([tableName, id]) => recordKey(tableName, id))
  for (const key of keys) newer.keys.add(key)
  const entry = `${keyOf(puller.user, epoch)}${position.since}:${position.cursor_id}`
  await inTurn(puller, async () => {
    // From then on newer ones may be here.
    if ((await readV3State(puller.user)).initialDone) return
    await writeTogether(['meta'], tx => putMetas(tx, [[entry, keys]]))
    await applyBatch(changes, puller.isCurrent, cut)
  })
  announceBatch(changes)
  return answer.data
}
