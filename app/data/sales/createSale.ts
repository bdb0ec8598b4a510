import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { toBillLine } from '../../../common/sale/lines'
import { buildSale } from '../../../common/sale/newSale'
import type { SalePayload, SaleSyncPayload } from '../../../common/sale/records'
import { voucherMovesOf } from '../../../common/vouchers/moves'
import { getCurrentUserContext } from '../../auth/scope'
import { commitLocalSale, type LocalSale } from '../../storage/commits/sale'
import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { customerOfRow, getCustomerDue } from '../customers/balances'
import { endPartPayments } from '../registers/endPartPayments'
import { belongsToScope, inShopOf, requirePosWriteScope } from '../tillScope'
import { keepReturnsAndCharges } from './keepReturnsAndCharges'
import { costLines } from './saleCosts'
import { readSeller } from './seller'
import type { SaleLineRow, SaleRow } from './storedSales'

export type CreatedSale = Omit<SaleRow, 'items'> & {
  items: SaleLineRow[]
  /** It waits on this device until the server knows all of its products. */
  _server_sync_held: boolean
  /** The products whose stock changed. */
  _stock_products: TableRow[]
}

/** Everything that a sale stores and sends, without doing either. */
async function prepareSale(
  bill: SalePayload,
  isPending: boolean,
): Promise<LocalSale & { payload: SaleSyncPayload }> {
  const current = await getCurrentUserContext()
  const context = requirePosWriteScope(isPending ? inShopOf(bill._scope, current) : current, bill._scope)
  const { business_id, branch_id } = context
  if (!business_id || !branch_id) throw new Refusal('Sign in to a branch before selling.')
  if (bill._registerSession && !belongsToScope(bill._registerSession, context)) {
    throw new Refusal('The selected register belongs to another business or branch')
  }
  const customer = bill.is_refund ? null : customerOfRow(bill)
  const [seller, lines, customer_due_before] = await Promise.all([
    readSeller(bill, context),
    costLines((bill.items ?? []).map(toBillLine)),
    // For the receipt alone: the sale does not depend on it.
    bill.customer_due_before ?? (customer && getCustomerDue(customer).catch(() => null)),
  ])
  const localId = bill._local_id || newLocalId()
  const now = bill._paid_at || new Date().toISOString()
  const { sale, items, payload } = buildSale({ ...bill, customer_due_before }, lines, {
    ...seller,
    business_id,
    branch_id,
    localId,
    now,
  })
  const change = { entity: 'sales', action: 'create', entity_id: null, local_id: localId } as const
  const withIt = (tx: WriteTransaction) =>
    endPartPayments(tx, bill.payments ?? [], bill._registerSession, context, now)
  return { sale, items, change: { ...change, data: { ...payload }, clock: bill._clock }, payload, withIt }
}

/**
 * Books a paid bill: sale, lines, stock and the change for the server, all or nothing. It may be called again with the
 * same `_local_id` whenever the caller is unsure, and must be, once a held sale's products are known to the server.
 */
export async function createSale(
  bill: SalePayload,
  { isPending = false, mayLackGoods = false } = {},
): Promise<CreatedSale> {
  const { payload, change, ...records } = await prepareSale(bill, isPending)
  const isHeld = Boolean(records.sale._server_sync_hold)
  const { sale, items, products, replay } = await commitLocalSale({
    ...records,
    mayLackGoods,
    change: isHeld ? null : change,
    vouchers: voucherMovesOf(payload),
  })

  if (!replay) keepReturnsAndCharges(sale, items)
  return {
    ...sale,
    items,
    _server_sync_held: Boolean(sale._server_sync_hold),
    _stock_products: products,
  }
}
