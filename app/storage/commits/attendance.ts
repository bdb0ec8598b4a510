/*
 * Brings the server's timecards into the local tables without losing what was entered on this
 * device. The rows are checked as a whole, then written in slices, each in one transaction that
 * also reads the outbox, so that no local change can slip in between the comparison and the write.
 * A row is skipped if a stored copy or a waiting change is ahead of it; otherwise its copies are
 * merged into one. Slices that were stored stay stored when a later one fails.
 */
import { isServerId } from '../../../common/records/ids'
import { toEpochMs } from '../../../common/time/time'
import { makePk, type OutboxEntry, type TableRow } from '../database/schema'
import { type WriteTransaction, writeTogether } from '../database/writeTogether'
import { isSameShop } from './shop'

/**
 * With 450 rows there are three transactions, of 200, 200 and 50.
 */
const ROWS_PER_TRANSACTION = 200
/**
 * Rows and outbox entries are looked up under both spellings, but written back under the plural.
 */
const KINDS = ['timecard', 'timecards']

export interface AttendanceScope {
  business_id: number
  branch_id: number
  /** `_local_updated_at` of the device's timecards as they were when the server was asked, by key. */
  versions?: ReadonlyMap<string, unknown>
  /** False once the user works for another business or branch. */
  isCurrent?: () => boolean
}

/** Takes over timecards that the server has saved, except where this device knows better. Those are `skipped`. */
export async function applyAttendanceServerRows(
  rows: readonly TableRow[],
  { business_id, branch_id, versions = new Map(), isCurrent = () => true }: AttendanceScope,
): Promise<{ applied: number; skipped: number }> {
  if (!Array.isArray(rows) || !business_id || !branch_id) {
    throw new Error('Attendance receipt scope is required')
  }
  const shop = { business_id, branch_id }
  // One unfit row refuses the whole call before anything is written.
  if (!rows.every(row => isServerId(row.id) && isSameShop(row, shop) && row.employee_id && row.work_date)) {
    throw new Error('Attendance receipt belongs to another business or branch')
  }
  const requireCurrent = () => {
    if (!isCurrent()) throw new Error('Attendance refresh scope changed')
  }

  let applied = 0
  for (let start = 0; start < rows.length; start += ROWS_PER_TRANSACTION) {
    const slice = rows.slice(start, start + ROWS_PER_TRANSACTION)
    requireCurrent()
    applied += await writeTogether(['tables', 'outbox'], async tx => {
      const [waiting, copies] = await Promise.all([
        readWaiting(tx, shop),
        Promise.all(slice.map(row => readCopies(tx, Number(row.id)))),
      ])
      // Asked again because the user may have switched shops during the reads. Nothing of this
      // slice has been written yet.
      requireCurrent()
      const now = new Date().toISOString()
      // The filter is run for its writes as well as its answer. The index pairs each row with its
      // own copies, which were read in the order of the slice.
      const taken = slice.filter((row, index) => apply(tx, row, copies[index] ?? [], waiting, versions, now))
      return taken.length
    })
  }
  return { applied, skipped: rows.length - applied }
}

function apply(
  tx: WriteTransaction,
  row: TableRow,
  copies: readonly TableRow[],
  waiting: readonly OutboxEntry[],
  versions: ReadonlyMap<string, unknown>,
  now: string,
): boolean {
  const id = Number(row.id)
  // One such copy is enough to keep the server's row out, even if the other copies are older.
  const isOwnNewer =
    copies.some(copy => !isSameShop(copy, row) || isEditedSince(copy, versions) || isNewer(copy, row)) ||
    isChangeWaiting(row, copies, waiting)
  if (isOwnNewer) return false

  // The copy under the usual key survives if there is one, otherwise the first found, which keeps
  // its own key. The others are deleted, so one row remains for each timecard.
  const chosen = copies.find(copy => copy.pk === makePk('timecards', id)) ?? copies[0]
  for (const copy of copies) if (copy !== chosen) tx.delete('tables', copy.pk)
  // The order of the spreads matters: fields that the server did not send survive from the copy,
  // those it sent win, and the fixed fields below override both.
  tx.put('tables', {
    ...chosen,
    ...row,
    pk: chosen?.pk ?? makePk('timecards', id),
    id,
    server_id: id,
    table: 'timecards',
    entity: 'timecards',
    _local_updated: false,
    _local_created: false,
    _local_updated_at: now,
  })
  return true
}

function isEditedSince(copy: TableRow, versions: ReadonlyMap<string, unknown>): boolean {
  const isOwnEdit = Boolean(copy._local_updated || copy._local_created)
  // An edited copy that is missing from the versions counts as edited since. Without any versions,
  // therefore, every unsent edit on the device is kept.
  return isOwnEdit && (!versions.has(copy.pk) || versions.get(copy.pk) !== copy._local_updated_at)
}

function isNewer(copy: TableRow, row: TableRow): boolean {
  // With equal times the copy is not newer, and the server's row is taken.
  return toEpochMs(copy.updated_at) > toEpochMs(row.updated_at)
}

/** A waiting change names the timecard by one of its ids or, when the server has not seen it yet, by its day. */
function isChangeWaiting(
  row: TableRow,
  copies: readonly TableRow[],
  waiting: readonly OutboxEntry[],
): boolean {
  // The key without its prefix is a name too: both "timecards:local:t1" and "timecard:t1" give
  // "t1".
  const names = copies.flatMap(copy => [
    copy.id,
    copy.server_id,
    copy._local_id,
    copy.local_id,
    copy.pk.replace(/^[^:]*:(local:)?/, ''),
  ])
  // Missing ids are dropped here, because the comparison below turns a missing id of an entry into
  // the text "undefined", which would otherwise match.
  const identities = new Set([row.id, ...names].flatMap(name => (name == null ? [] : [String(name)])))
  return waiting.some(({ entity_id, local_id, data }) => {
    if ([entity_id, local_id, data.id, data.server_id].some(id => identities.has(String(id)))) return true
    const isSameDay =
      String(data.employee_id) === String(row.employee_id) && String(data.work_date) === String(row.work_date)
    // An entry that carries a server id and did not match above is about another timecard, even if
    // employee and day are the same.
    return isSameDay && !isServerId(entity_id)
  })
}

async function readWaiting(
  tx: WriteTransaction,
  shop: { business_id: number; branch_id: number },
): Promise<OutboxEntry[]> {
  const entries = await Promise.all(
    KINDS.map(kind => tx.getAllByIndex<OutboxEntry>('outbox', 'entity', kind)),
  )
  return entries
    .flat()
    .filter(({ status, data }) => status !== 'applied' && isSameShop({ ...shop, ...scopeOf(data) }, shop))
}

/** The scope that a payload names; what it leaves out is no reason to take it for another shop's. */
function scopeOf({ business_id, branch_id }: Record<string, unknown>): Record<string, unknown> {
  // An absent field must stay out altogether: as null it would overwrite the shop's own id when
  // spread over it.
  return { ...(business_id != null && { business_id }), ...(branch_id != null && { branch_id }) }
}

async function readCopies(tx: WriteTransaction, id: number): Promise<TableRow[]> {
  // The index tells the number 12 from the text "12", so both are asked for. The keys also find
  // copies stored without a server id.
  const found = await Promise.all([
    tx.getAllByIndex('tables', 'server_id', id),
    tx.getAllByIndex('tables', 'server_id', String(id)),
    ...KINDS.map(kind => tx.get('tables', makePk(kind, id))),
  ])
  const copies = new Map(found.flat().flatMap(row => (row ? [[row.pk, row] as const] : [])))
  // Server ids are unique just within one kind of record, so the index may also return, say, an
  // account with the same number.
  return [...copies.values()].filter(row =>
    [row.table, row.entity].some(kind => KINDS.includes(String(kind).toLowerCase())),
  )
}
