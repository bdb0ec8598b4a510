import { readCents, sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { StoredSale } from '../../../common/sale/records'
import { forgetPendingSale, listPendingSales, type PendingSale } from '../../data/sales/pending/records'
import { isSameScope } from '../../data/tillScope'
import { type Bill, emptyBill } from '../cart/bill'
import { bringBack, holdDraft } from '../cart/draft'
import { toCartLine } from '../cart/line'
import { showTillToast } from '../screen/feedback'
import type { Till } from '../screen/tillStore'

/** The paid bills of this till that can't be saved as they are. */
export async function listUnsavedSales(till: Till): Promise<PendingSale[]> {
  const pending = await listPendingSales()
  return pending.filter(({ refusal, saleData }) => refusal && isSameScope(saleData._scope, till.scope))
}

export function totalCentsOf({ saleData }: PendingSale): number {
  const { items = [], discount_amount, tax_amount } = saleData
  return sumOf(items, line => readCents(line.line_total)) - readCents(discount_amount) + readCents(tax_amount)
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

function toBill(pending: PendingSale): Bill {
  const { commit_id, saleData } = pending
  const { items = [], payments, customer_id, customer_local_id, customer_name, customer_phone } = saleData
  const customer = { id: customer_id, local_id: customer_local_id, customer_name, phone: customer_phone }
  return {
    ...emptyBill(),
    billId: commit_id,
    editingSale: editedSaleOf(pending),
    lines: items.map(line => toCartLine({ ...line, product_id: line.source_product_id })),
    customer: customer_id || customer_name ? customer : null,
    discountCents: readCents(saleData.discount_amount),
    taxCents: readCents(saleData.tax_amount),
    notes: saleData.notes ?? '',
    partialPayments: payments ?? [],
  }
}
