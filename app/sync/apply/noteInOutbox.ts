import { ledgerEntryOf } from '../../../common/ledger/ledger'
import { kindNamed } from '../../../common/records/kinds'
import { figureHoldersOf } from '../../../common/records/trueRecords'
import { isEdited } from '../../data/merge/waiting'
import type { OutboxEntry } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import type { IncomingRow, Road } from './readIncoming'

/**
 * These rows may tell what became of changes that are still under way to the server, or be older than them. That is noted
 * in the outbox together with the rows. Gives the entries as they are then.
 */
export function noteInOutbox(
  tx: WriteTransaction,
  unsent: readonly OutboxEntry[],
  rows: readonly IncomingRow[],
  road: Road,
): OutboxEntry[] {
  const known = noteArrivals(tx, unsent, rows)
  const entries = road === 'server' || road === 'repair' ? noteEditedFrom(tx, known, rows) : known
  if (road === 'server') noteOvertaken(tx, entries, rows)
  if (road !== 'relay' && road !== 'answer') noteUncertainFigures(tx, entries, rows)
  return entries
}

/** A create whose answer was lost is in the server's stock: it must not be taken off a second time. */
function noteArrivals(
  tx: WriteTransaction,
  entries: readonly OutboxEntry[],
  rows: readonly IncomingRow[],
): OutboxEntry[] {
  const arrived = new Set(rows.flatMap(({ id, localId }) => (id && localId ? [localId] : [])))
  return entries.map(entry => {
    if (entry.action !== 'create' || entry.is_on_server || !arrived.has(String(entry.local_id))) return entry
    const known = { ...entry, is_on_server: true }
    tx.put('outbox', known)
    return known
  })
}

/** The server's balances hold a transaction as the server has it now, perhaps with this very edit, whose answer was lost. */
function noteEditedFrom(
  tx: WriteTransaction,
  entries: readonly OutboxEntry[],
  rows: readonly IncomingRow[],
): OutboxEntry[] {
  return entries.map(entry => {
    const row =
      entry.edited_from && rows.find(({ table, id }) => table === 'transactions' && id === entry.entity_id)
    if (!row) return entry
    const known = { ...entry, edited_from: ledgerEntryOf(row.fields) }
    tx.put('outbox', known)
    return known
  })
}

/**
 * The device keeps its own value while an edit waits. Of an edit that was sent already the server may have made this
 * very row, or somebody else may have changed the record since: the answer to the push has it fetched once more.
 */
function noteOvertaken(
  tx: WriteTransaction,
  entries: readonly OutboxEntry[],
  rows: readonly IncomingRow[],
): void {
  const arrived = new Map(rows.map(row => [`${row.table}:${row.id}`, row.fields]))
  for (const entry of entries) {
    if (entry.action !== 'update' || !entry.last_sent_at || entry.is_overtaken) continue
    const fields = arrived.get(`${kindNamed(entry.entity)}:${entry.entity_id}`)
    const differs = (field: string) =>
      field in entry.data && JSON.stringify(fields?.[field]) !== JSON.stringify(entry.data[field])
    if (fields && Object.keys(fields).some(field => isEdited(field) && differs(field)))
      tx.put('outbox', { ...entry, is_overtaken: true })
  }
}

/**
 * These rows may come without the records that their stock and balances count; the stream, too, may cut between them. Of a
 * record that is under way nobody can say whether it is in there yet: the answer to the push has the figures fetched once
 * more.
 */
function noteUncertainFigures(
  tx: WriteTransaction,
  entries: readonly OutboxEntry[],
  rows: readonly IncomingRow[],
): void {
  const arrived = new Set(rows.map(row => `${row.table}:${row.id}`))
  for (const entry of entries) {
    const kind = kindNamed(entry.entity)
    if (entry.action !== 'create' || !entry.last_sent_at || entry.is_on_server || !kind) continue
    if (figureHoldersOf(kind, entry.data).some(holder => arrived.has(`${holder.kind}:${holder.id}`)))
      tx.put('outbox', { ...entry, is_overtaken: true })
  }
}
