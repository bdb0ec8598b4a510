import type { ShopRecord } from '../../../common/records/kinds'
import { isPartPayment, partEntryOf } from '../../../common/register/partPayments'
import { mergeCashEntries, readCashEntries } from '../../../common/register/registerCash'
import type { SalePayment } from '../../../common/sale/records'
import { readStoredList } from '../../../common/text/storedJson'
import type { RecordWriter } from '../write'
import type { Effects } from './effects'
import { findAlike } from './find'
import { expectLateMovements } from './lateCash'

/** A bill that was put aside is sold or thrown away once. Nothing that arrives later opens it again. */
export const heldBills: Effects = {
  create: (records, rows) =>
    records.createAll(
      rows.map(row => ({
        ...row,
        status: row.status || 'held',
        user_id: row.user_id ?? row.created_by ?? null,
      })),
    ),
  clashOf(bill, { status, close_id }) {
    if (!bill.deleted_at || close_id === bill.close_id) return undefined
    const told = `Held bill #${bill.id} was already ${bill.status} at another till.`
    if (status === 'retrieved') return `${told} Please check that it is not sold twice.`
    // Whoever deletes a bill hands back what was paid on it.
    const wasPaidOn = Object(bill.payments).partial_payments?.length > 0
    return status === 'deleted' && wasPaidOn
      ? `${told} Please check the money that was given back for it.`
      : undefined
  },
  change(_records, bill, changes) {
    if (bill.deleted_at) return {}
    const isClosing = changes.deleted_at || ['deleted', 'retrieved'].includes(String(changes.status))
    if (!isClosing) return changes
    const status = changes.status === 'retrieved' ? 'retrieved' : 'deleted'
    return { ...changes, status, deleted_at: changes.deleted_at ?? new Date().toISOString() }
  },
  async afterChange(records, before, after) {
    if (after.deleted_at && !before.deleted_at) await listParts(records, after)
  },
}

/**
 * What was paid on a bill that is no longer held lies in the drawer that took it, until that lists a sale or a return of
 * it. Tills list it there too, under the same key.
 */
async function listParts(records: RecordWriter, bill: ShopRecord): Promise<void> {
  const paid = readStoredList<SalePayment>(Object(bill.payments).partial_payments)
  for (const part of paid.filter(isPartPayment)) {
    const { register_number } = part
    const [drawer] = await findAlike(records, 'cash_registers', bill, { register_number })
    const entry = partEntryOf(part)
    const list = entry.method === 'cash' ? 'cash_ins' : 'other_takings'
    if (!drawer || readCashEntries(drawer[list]).some(({ local_id }) => local_id === part.local_id)) continue
    const entries = mergeCashEntries(drawer[list], [entry])
    const changed = await records.update('cash_registers', drawer, { [list]: entries })
    await expectLateMovements(records, drawer, changed)
  }
}
