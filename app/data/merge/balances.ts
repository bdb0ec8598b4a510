/*
 * Adds up the cents that unsent entries move and puts such a sum on top of the balance the server
 * reports. Entries are sorted into new transactions, new payments and edited transactions, turned
 * into moves, and summed per balance holder. The merge then takes one holder's sum from
 * `waiting.balanceCents`.
 */
import { balanceMoves, type LedgerEntry, paymentMoves } from '../../../common/ledger/ledger'
import { readCents, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { kindNamed } from '../../../common/records/kinds'
import type { OutboxEntry } from '../../storage/database/schema'
import { overlay, type Row, type Waiting } from './overlay'

type Change = Pick<
  OutboxEntry,
  'entity' | 'action' | 'data' | 'entity_id' | 'local_id' | 'is_on_server' | 'edited_from'
>

/** The cents that unsent transactions and payments add to each balance, by "<table>:<id or local id>". */
export function waitingBalances(changes: readonly Change[]): Map<string, number> {
  const created: LedgerEntry[] = []
  const payments: LedgerEntry[] = []
  // One pair per transaction, so a row edited from 100 to 150 and then to 120 counts once, as 100
  // to 120.
  const edited = new Map<unknown, { before: LedgerEntry; after: LedgerEntry }>()
  for (const { entity, action, data, entity_id, local_id, is_on_server, edited_from } of changes) {
    const isNew = action === 'create' && !is_on_server
    if (isNew && kindNamed(entity) === 'customer_payments') payments.push(data)
    if (kindNamed(entity) !== 'transactions') continue
    if (isNew) created.push(data)
    if (!edited_from) continue
    const key = local_id ?? entity_id
    // The first edit fixes `before`, and later ones only lay their data over `after`, so the
    // changes must come oldest first.
    const { before, after } = edited.get(key) ?? { before: edited_from, after: edited_from }
    edited.set(key, { before, after: { ...after, ...data } })
  }
  const moves = [
    ...created.flatMap(transaction => balanceMoves(null, transaction)),
    ...payments.flatMap(payment => paymentMoves(null, payment)),
    ...[...edited.values()].flatMap(({ before, after }) => balanceMoves(before, after)),
  ]
  const balances = new Map<string, number>()
  for (const { table, id, localId, cents } of moves) {
    const key = `${table}:${isServerId(id) ? id : (localId ?? id)}`
    balances.set(key, (balances.get(key) ?? 0) + cents)
  }
  return balances
}

/** An account or a customer: unsent transactions count on top of the server's balance. */
export function mergeBalanceHolder(stored: Row | null, incoming: Row, waiting: Waiting): Row {
  // A partial record without a balance gets none made up from the waiting sum alone.
  if (!waiting.balanceCents || incoming.current_balance == null) return overlay(stored, incoming, waiting)
  // With 100 rupees from the server and -2550 cents waiting, this gives 74.50.
  const current_balance = toRupees(readCents(incoming.current_balance) + waiting.balanceCents)
  return overlay(stored, { ...incoming, current_balance }, waiting)
}
