import { CREDIT_SALE } from '../../../common/customers/credit'
import { readCents } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { SalePayment, StoredSale } from '../../../common/sale/records'
import { takenIn } from '../../data/registers/partPayments'
import { forgetPendingSale, listPendingSales, type PendingSale } from '../../data/sales/pending/records'
import { belongsToScope } from '../../data/tillScope'
import { customerOf } from '../bills/recallBill'
import { approveDiscounts, type Bill, emptyBill } from '../cart/bill'
import { bringBack, holdDraft } from '../cart/draft'
import { toCartLine } from '../cart/line'
import { formerLineKey } from '../cart/settled'
import { showTillToast } from '../screen/feedback'
import type { Till } from '../screen/tillStore'

/** The paid bills of this device and branch that can't be saved as they are, whoever took the money. */
export async function listUnsavedSales(till: Till): Promise<PendingSale[]> {
  const pending = await listPendingSales()
  return pending.filter(({ refusal, saleData }) => refusal && belongsToScope(saleData._scope, till.scope))
}

/** The bill stands in the cart again, with what was paid for it, so that the line at fault can be changed. */
export async function takeBackUnsavedSale(till: Till, pending: PendingSale): Promise<void> {
  if (till.getState().bill.lines.length > 0) showTillToast('The bill comes back after this one.')
  bringBack(till, toBill(pending))
  // The draft has it from this moment on.
  holdDraft(till)()
  await forgetPendingSale(pending.commit_id)
}

/** Without it an edit that is taken back would be sold as a new bill. */
function editedSaleOf({ kind, sale_id, saleData }: PendingSale): StoredSale | null {
  if (kind !== 'update') return null
  const original = Reflect.get(saleData, 'original_bill_data')
  const ids = isServerId(sale_id) ? { id: sale_id } : { local_id: String(sale_id) }
  return { ...original, ...ids, sale_number: saleData.sale_number }
}

/** What the shop still has: the change is with the customer, and a debt is no money. */
function keptPayments(payments: readonly SalePayment[]): SalePayment[] {
  return payments
    .filter(({ method }) => method !== CREDIT_SALE)
    .map(payment => ({ ...payment, amount: payment.amount_applied ?? payment.amount }))
}

function toBill(pending: PendingSale): Bill {
  const { commit_id, saleData } = pending
  const { items = [], payments } = saleData
  const editingSale = editedSaleOf(pending)
  // Its discounts were approved before it was paid.
  return approveDiscounts({
    ...emptyBill(),
    billId: commit_id,
    editingSale,
    lines: items.map(line =>
      toCartLine({ ...line, cart_item_id: formerLineKey(), product_id: line.source_product_id }),
    ),
    customer: customerOf({ ...saleData }),
    // Below 0 it was worked out for a payout, which happens anew.
    discountCents: Math.max(0, readCents(saleData.discount_amount)),
    taxCents: readCents(saleData.tax_amount),
    notes: saleData.notes ?? '',
    partialPayments: takenIn(
      saleData._registerSession,
      keptPayments(payments ?? []),
      editingSale,
      saleData._paid_at ?? pending.savedAt,
    ),
  })
}
