import { Refusal } from '../../../common/refusal'
import { billTotalCents } from '../../../common/sale/billKind'
import { isRefundSale } from '../../../common/sale/classification'
import type { StoredSale } from '../../../common/sale/records'
import { awaitsMoney } from '../../../common/sale/returnValue'
import { plainText } from '../../../common/text/cleanText'
import { readReturnableBill } from '../../data/returns/returnableBill'
import type { SaleWithItems } from '../../data/sales/saleLines'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { stripStoreFields } from '../../storage/database/records'
import { fetchComing } from '../../sync/service/comingBill'
import { checkPosActionAllowed } from '../approvals/approval'
import { showTillFault, showTillToast } from '../screen/feedback'
import { closeLayer } from '../screen/openLayers'
import { changeBill, type Till } from '../screen/tillStore'
import { hasVouchers } from '../vouchers/requireVouchers'
import { withRecalledSale } from './recallBill'

/**
 * A bill is edited once, one that is still to be paid until it is, and a refund never, nor a bill for which money went out: it
 * would go out again.
 */
export const canRecall = (bill: StoredSale) =>
  (!bill.is_edited_sale || awaitsMoney(bill)) &&
  !isRefundSale(bill) &&
  plainText(bill.status) !== 'refunded' &&
  billTotalCents(bill) >= 0

/** The sale as it is stored now. Throws why it cannot be edited. */
export async function requireEditable(bill: StoredSale): Promise<SaleWithItems> {
  await fetchComing(bill)
  const stored = await readReturnableBill(bill)
  if (!stored)
    throw new Refusal(
      'This bill was cancelled or deleted, or is not on this device. It cannot be edited here.',
    )
  // Taken off the bill, those goods and their money would come back a second time.
  if (stored.lines.some(({ returned }) => returned > 0))
    throw new Refusal('Goods of this bill were refunded or exchanged, so it cannot be edited.')
  if (!canRecall(stored.sale)) throw new Refusal('This bill was already edited or refunded.')
  const { _sale_sync_payload, ...sale } = stripStoreFields(stored.sale)
  return { ...sale, items: stored.lines.map(({ line }) => stripStoreFields(line)) }
}

/** Brings a saved sale into the cart; paying it then changes that sale. False when the cashier was told why not. */
export async function handleRecallToCart(till: Till, bill: StoredSale): Promise<boolean> {
  try {
    const sale = await requireEditable(bill)
    if (sale.items.length === 0) throw new Refusal('No items to recall to cart')
    if (!awaitsMoney(sale) && !(await checkPosActionAllowed(till, 'edit_bill')))
      throw new Refusal('Edit bill requires approval')
    // The goods that are being paid for would come along into the edit, and be sold again.
    if (till.getState().isPaying) throw new Refusal('A bill is being paid. Recall this one afterwards.')
    const { editingSale } = till.getState().bill
    if (editingSale)
      throw new Refusal(`Complete or cancel the edit of sale #${editingSale.sale_number} first.`)
    // They would come along into the edit, which neither sells nor spends a voucher.
    if (hasVouchers(till.getState().bill))
      throw new Refusal('Finish or hold the bill with the gift voucher first.')
    changeBill(till, latest => withRecalledSale(latest, sale))
    for (const layer of ['billDetails', 'billHistory', 'saleComplete'] as const) closeLayer(till, layer)
    showTillToast(`Recalled ${sale.items.length} item(s) to cart. Editing existing sale.`)
    return true
  } catch (error) {
    if (!(error instanceof Refusal)) logCaughtError('Failed to recall bill', error, { level: 'error' })
    showTillFault(
      error instanceof Refusal ? error.message : 'Failed to recall bill to cart. Please try again.',
      5000,
    )
    return false
  }
}
