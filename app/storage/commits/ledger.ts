import { type BalanceMove, balanceMoves, ledgerEntryOf } from '../../../common/ledger/ledger'
import { toCents, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { KINDS } from '../../../common/records/kinds'
import { Refusal } from '../../../common/refusal'
import { nowIsoUtc } from '../../../common/time/time'
import { serverIdOf } from '../database/records'
import { makePk, type TableRow } from '../database/schema'
import { type WriteTransaction, writeTogether } from '../database/writeTogether'
import { type OutboxChange, queueChange } from '../outbox/queueChange'
import { queueRecordEdit } from '../outbox/unsyncedEdits'
import { LEDGER_ENTITIES } from './ledgerIds'
import { isSameShop } from './shop'

export interface LedgerEdit {
  /** The transaction as the form read it. */
  row: TableRow
  /** The fields to change; a delete carries `deleted_at`. */
  patch: Record<string, unknown>
  action?: 'update' | 'delete'
  /** What comes of it is for the server to say: here the transaction stays as it is. */
  sendOnly?: boolean
}

export interface LedgerChanges {
  creates?: readonly TableRow[]
  edits?: readonly LedgerEdit[]
  /** Creates of one batch reach the server together. */
  batchId?: string | null
}

/** Stores new and edited ledger transactions with the balances they move, and queues them: all or nothing. */
export function commitLedgerChanges(changes: LedgerChanges): Promise<TableRow[]> {
  return writeTogether(['tables', 'outbox'], tx => writeLedgerChanges(tx, changes), {
    durability: 'strict',
    failure: 'Transaction save aborted',
  })
}

/** The same as a part of a larger commit. */
export async function writeLedgerChanges(
  tx: WriteTransaction,
  { creates = [], edits = [], batchId = null }: LedgerChanges,
): Promise<TableRow[]> {
  const now = nowIsoUtc()
  const records: TableRow[] = []
  const moves: BalanceMove[] = []
  for (const record of creates) {
    if (await tx.get('tables', record.pk)) throw new Refusal('Transaction already exists')
    tx.put('tables', record)
    queueChange(tx, record, { ...createOf(record), ledger_batch_id: batchId ?? undefined }, now)
    moves.push(...balanceMoves(null, record))
    records.push(record)
  }
  for (const edit of edits) {
    const { before, after } = await applyEdit(tx, edit, now)
    moves.push(...balanceMoves(before, after))
    records.push(after)
  }
  await moveBalances(tx, moves, now)
  return records
}

async function applyEdit(
  tx: WriteTransaction,
  { row, patch, action = 'update', sendOnly }: LedgerEdit,
  now: string,
) {
  const copies = row.local_id
    ? await tx.getAllByIndex('tables', 'table_local_id', ['transactions', row.local_id])
    : []
  const ownCopies = copies.filter(copy => isSameShop(copy, row))
  const synced = ownCopies.find(copy => serverIdOf(copy))
  const before = synced ?? (await tx.get('tables', row.pk))
  if (!before || before.deleted_at) throw new Refusal('Transaction is unavailable')
  if (!isSameShop(before, row)) throw new Refusal('Transaction scope changed')

  const change = { ...patch, updated_at: now }
  const after: TableRow = sendOnly ? before : { ...before, ...change, _local_updated_at: now }
  tx.put('tables', after)
  // The copy under the local key was left behind when the server's came in.
  if (synced) for (const copy of ownCopies) if (copy.pk !== synced.pk) tx.delete('tables', copy.pk)

  const edit = {
    entities: LEDGER_ENTITIES,
    action,
    data: change,
    create: createOf(after),
    edited_from: ledgerEntryOf(before),
  }
  await queueRecordEdit(tx, before, edit, now)
  return { before, after }
}

function createOf(record: TableRow): OutboxChange {
  const { pk, table, entity, server_id, id, _local_updated_at, ...data } = record
  return { entity: 'transaction', action: 'create', entity_id: null, local_id: record.local_id, data }
}

/** Moves the stored `current_balance` of accounts and customers, which the server's figure replaces when it comes. */
export async function moveBalances(
  tx: WriteTransaction,
  moves: readonly BalanceMove[],
  now: string,
): Promise<void> {
  const changed = new Map<string, { holder: TableRow; cents: number }>()
  for (const move of moves) {
    for (const holder of await readHolders(tx, move)) {
      const cents = (changed.get(holder.pk)?.cents ?? 0) + move.cents
      changed.set(holder.pk, { holder, cents })
    }
  }
  for (const { holder, cents } of changed.values()) {
    if (cents === 0) continue
    const balance = toCents(Number(holder.current_balance ?? holder.opening_balance ?? 0))
    tx.put('tables', { ...holder, current_balance: toRupees(balance + cents), _local_updated_at: now })
  }
}

/** Every stored copy of the account or customer, since the same one may lie under its server and its local key. */
async function readHolders(tx: WriteTransaction, move: BalanceMove): Promise<TableRow[]> {
  const id = isServerId(move.id) ? Number(move.id) : null
  const found = await Promise.all([
    id === null ? [] : tx.getAllByIndex('tables', 'table_server_id', [move.table, id]),
    id === null ? null : tx.get('tables', makePk(move.table, id)),
    move.localId ? tx.getAllByIndex('tables', 'table_local_id', [move.table, String(move.localId)]) : [],
  ])
  const holders = new Map(found.flat().flatMap(row => (row ? [[row.pk, row] as const] : [])))
  return [...holders.values()].filter(
    holder =>
      !holder.deleted_at &&
      String(holder.business_id) === String(move.businessId) &&
      (KINDS[move.table].everyBranch ||
        holder.branch_id == null ||
        String(holder.branch_id) === String(move.branchId)),
  )
}
