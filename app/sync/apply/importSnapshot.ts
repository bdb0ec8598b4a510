import { mergeRecord } from '../../data/merge/merge'
import { NOTHING_WAITS } from '../../data/merge/overlay'
import { indexWaiting } from '../../data/merge/waiting'
import { isOpeningStock, sweepProductLocalOrphans } from '../../data/products/productLocalTwins'
import { repairIncompleteProducts } from '../../data/products/productRepairs'
import { bulkUpsert } from '../../storage/database/bulk'
import { untilUiRests } from '../../storage/database/busy'
import { mapInSlices, yieldToMain } from '../../storage/database/pacing'
import { recordKey, storeOfTable } from '../../storage/database/records'
import { type TableRow, UNSENT } from '../../storage/database/schema'
import { listOutbox } from '../../storage/outbox/outbox'
import { getByIds, getRowsByPkPrefix } from '../../storage/reads/queries'
import { isSnapshotRowUnchanged, saveInitialSnapshotReceipts } from '../../storage/upkeep/receipts'
import { hasEarlyChange } from '../stream/earlyChanges'
import { isSwept } from '../stream/sweep'
import { type IncomingRow, readIncoming } from './readIncoming'
import { storeIncoming } from './storeIncoming'
import { envelope } from './storePortion'

/** Some rows of one table, as a snapshot delivers them. */
export interface SnapshotFrame {
  table: string
  rows: Record<string, unknown>[]
}

export interface ImportOptions<Frame> {
  /** False once the snapshot belongs to another person, business or branch: the import ends with an error. */
  isCurrent?: () => boolean
  /** After the last frame of each group, once it and all before it are stored: from here the import may resume. */
  onSaved?: (frame: Frame, rowCount: number) => unknown
  onApplied?: (frame: Frame, rowCount: number) => unknown
}

/** Stores a snapshot in order. Gives the tables that it brought. */
export async function importSnapshotFrames<Frame extends SnapshotFrame>(
  frames: readonly Frame[],
  epoch: number,
  { isCurrent = () => true, onSaved, onApplied }: ImportOptions<Frame> = {},
): Promise<Set<string>> {
  const tables = new Set<string>()
  const check = (when: string) => {
    if (!isCurrent()) throw new Error(`Snapshot scope changed ${when}`)
  }
  for (const group of groupsOf(frames)) {
    const last = group.at(-1)
    if (!last) continue
    check('before import')
    const rows = group.flatMap(frame => frame.rows)
    await saveSyncRowsBulk(last.table, rows, epoch, { isCurrent })
    check('during import')
    tables.add(last.table)
    for (const frame of group) frame.rows = [] // A whole business would not fit into memory twice.
    await onApplied?.(last, rows.length)
    check('before resume save')
    await onSaved?.(last, rows.length)
  }
  if (tables.has('products')) await sweepProductLocalOrphans()
  return tables
}

/** Frames of one table that follow each other are written together. */
function groupsOf<Frame extends SnapshotFrame>(frames: readonly Frame[]): Frame[][] {
  const groups: Frame[][] = []
  for (const frame of frames) {
    const group = groups.at(-1)
    if (group?.[0]?.table === frame.table) group.push(frame)
    else groups.push([frame])
  }
  return groups
}

/** A sale has many short steps, and would wait before each of them. */
const BESIDE_SALES = {
  async pause() {
    await yieldToMain()
    await untilUiRests()
  },
}

/**
 * Stores rows of one table from a snapshot. New ones, which a first download consists of, are written in bulk beside
 * the page. Unchanged ones get a receipt. Only the rest, where this device has something of its own, is merged record
 * by record.
 */
export async function saveSyncRowsBulk(
  table: string,
  rows: readonly Record<string, unknown>[],
  epoch: number,
  { isCurrent }: { isCurrent?: () => boolean } = {},
): Promise<void> {
  const read = await mapInSlices(
    rows,
    data =>
      readIncoming(
        { entity: table, entity_id: Number(data.id ?? data.server_id), action: 'update', data },
        'server',
      ),
    BESIDE_SALES,
  )
  const incoming = read.flat().filter(row => !hasEarlyChange(row, epoch))
  const first = incoming[0]
  if (!first) return
  const known = await readKnown(incoming)
  const fresh: TableRow[] = []
  const unchanged = new Map<string, TableRow>()
  const changed: IncomingRow[] = []

  const merged = await mapInSlices(
    incoming,
    row => {
      const former = known.stored.get(recordKey(table, row.id)) ?? null
      const merged = mergeRecord(table, former, row.fields, NOTHING_WAITS) ?? row.fields
      const stored = envelope(row, merged, former, epoch)
      if (former && isSnapshotRowUnchanged(former, stored, table)) unchanged.set(stored.pk, former)
      else if (former || known.isTouchedHere(row)) changed.push(row)
      else fresh.push(stored)
      return stored
    },
    BESIDE_SALES,
  )

  await bulkUpsert(storeOfTable(table), fresh, { initialImport: true, isCurrent })
  await storeIncoming(changed, { road: 'server', epoch, isCurrent })
  if (isCurrent && !isCurrent()) throw new Error('Snapshot scope changed')
  if (unchanged.size > 0 && isSwept(table)) await saveInitialSnapshotReceipts(table, merged, unchanged, epoch)
  if (table === 'products') repairIncompleteProducts(fresh)
}

/** What this device has already of the rows, and whether it did something to one that is not stored under its key. */
async function readKnown(incoming: readonly IncomingRow[]) {
  const table = incoming[0]?.table ?? ''
  const store = storeOfTable(table)
  const keys = incoming.map(row => recordKey(table, row.id))
  const [stored, locals, unsent] = await Promise.all([
    getByIds<TableRow>(store, keys, { bulkRead: true }),
    getRowsByPkPrefix<TableRow>(store, recordKey(table, null, '')),
    listOutbox(UNSENT, { strict: true }),
  ])
  const localIds = new Set(locals.map(row => row.local_id))
  const waiting = indexWaiting(unsent)
  // Both this device and the server have booked the first goods of a product that was made here.
  const opened = new Set(locals.filter(isOpeningStock).map(row => row.product_id))
  const isTouchedHere = ({ id, localId, fields }: IncomingRow) =>
    (localId !== null && localIds.has(localId)) ||
    (fields.product_id != null && opened.has(fields.product_id)) ||
    waiting(table, { id, local_id: localId }, null).isDeleted
  return { stored, isTouchedHere }
}
