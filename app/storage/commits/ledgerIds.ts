/*
 * Gives stored ledger transactions their server ids and releases the outbox edits that waited for
 * them, in one transaction over both stores, so that a failure cannot leave a record renumbered
 * while its edits still wait.
 */
import { makePk } from '../database/schema'
import { writeTogether } from '../database/writeTogether'
import { releaseWaitingEdits } from '../outbox/unsyncedEdits'
import { isSameShop } from './shop'

/** The outbox knows ledger transactions under both names. */
export const LEDGER_ENTITIES = ['transaction', 'transactions'] as const

export interface LedgerIdMapping {
  localId: string
  serverId: number
  businessId: number
  branchId: number
}

/** Moves transactions to the ids that the server gave them, and lets the edits go that waited for these ids. */
export async function mapLedgerServerIds(mappings: readonly LedgerIdMapping[]): Promise<void> {
  if (mappings.length === 0) return
  const now = new Date().toISOString()
  await writeTogether(
    ['tables', 'outbox'],
    async tx => {
      for (const { localId, serverId, businessId, branchId } of mappings) {
        const shop = { business_id: businessId, branch_id: branchId }
        const found = await tx.getAllByIndex('tables', 'table_local_id', ['transactions', localId])
        const copies = found.filter(copy => isSameShop(copy, shop))
        const record = copies.find(copy => copy.pk === makePk('transactions', null, localId)) ?? copies[0]
        if (record) {
          // The copies go before the put: one of them may already lie under the server key, and
          // deleting afterwards would take away the record just written.
          for (const copy of copies) tx.delete('tables', copy.pk)
          const pk = makePk('transactions', serverId)
          tx.put('tables', { ...record, pk, id: serverId, server_id: serverId })
        }
        // Runs even when no record was found, since edits can still wait.
        await releaseWaitingEdits(tx, { entities: LEDGER_ENTITIES, localId }, serverId, now)
      }
    },
    { failure: 'Ledger ID mapping aborted' },
  )
}
