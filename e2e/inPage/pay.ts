import { getCurrentUserContext } from '../../app/auth/scope'
import { getCurrentSession } from '../../app/data/registers/currentSession'
import { commitPendingSale, whileAlone } from '../../app/data/sales/pending/commitPendingSale'
import { schedulePendingSaleFlush } from '../../app/data/sales/pending/flush'
import { isPaidBill, type PendingSale, rememberPendingSale } from '../../app/data/sales/pending/records'
import type { SaleUpdate } from '../../app/data/sales/updateSale'

/** Once it is remembered, a sale cannot be lost: a device that dies before it is booked does that when it is back. */
export async function pay(
  bill: Pick<PendingSale, 'commit_id' | 'kind' | 'sale_id'>,
  fields: SaleUpdate,
): Promise<void> {
  const { user_id: id, business_id, branch_id } = await getCurrentUserContext()
  const savedAt = new Date().toISOString()
  const own = {
    _scope: { id, business_id, branch_id },
    // A bill that waits for its products stays in the drawer that was open when it was paid.
    ...(bill.kind === 'create' && { _registerSession: await getCurrentSession() }),
    _commit_id: bill.commit_id,
    _paid_at: savedAt,
  }
  const pending = { ...bill, savedAt, saleData: { ...fields, ...own } }
  await rememberPendingSale(pending)
  const sale = await whileAlone(bill.commit_id, () => commitPendingSale(pending), true)
  if (sale?._server_sync_held) schedulePendingSaleFlush()
}

/** A new bill, unless it was paid before. False when there is nothing to pay. */
export async function payOnce(billId: string, make: () => Promise<SaleUpdate | null>): Promise<boolean> {
  if (await isPaidBill(billId)) return true
  const fields = await make()
  const names = { _local_id: billId, sale_number: billId.slice(0, 6) }
  if (fields) await pay({ commit_id: billId, kind: 'create' }, { ...fields, ...names })
  return fields !== null
}
