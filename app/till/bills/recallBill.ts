import { readCents } from '../../../common/money'
import { soldProductId } from '../../../common/products/stock'
import { newLocalId } from '../../../common/records/ids'
import { isCharge, isQuickItem } from '../../../common/sale/lineKinds'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { firstText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import type { SaleWithItems } from '../../data/sales/saleLines'
import {
  approveDiscounts,
  type Bill,
  type BillCustomer,
  emptyBill,
  itemsCentsOf,
  withLines,
} from '../cart/bill'
import { type CartLine, toCartLine } from '../cart/line'
import { earlierPaymentsOf, formerLineKey, spentVouchersOf } from '../cart/settled'

/** The bill in progress, with a saved sale in front of what it had. Unchanged, the sale comes to what it cost. */
export function withRecalledSale(bill: Bill, sale: SaleWithItems): Bill {
  const lines = sale.items.map(toRecalledLine)
  const taxCents = readCents(sale.tax_amount)
  // The stored discount holds those of the lines too; what the lines don't explain is the bill's own.
  const discountCents = Math.max(0, itemsCentsOf(lines) + taxCents - readCents(sale.total_amount))
  // Its discounts were approved when it was sold.
  const recalled = approveDiscounts({ ...emptyBill(), lines, discountCents })
  const kept = bill.lines.filter(line => !isCharge(line))
  return withLines(
    {
      ...recalled,
      customer: customerOf(sale),
      taxCents,
      notes: firstText(sale.notes, bill.notes),
      partialPayments: [...spentVouchersOf(sale), ...earlierPaymentsOf(sale), ...bill.partialPayments],
      editingSale: sale,
      waitingBill: bill.waitingBill,
    },
    [...recalled.lines, ...kept],
  )
}

/** Whether the bill sells, takes off or says anything else than the sale that it edits. How it was paid does not count. */
export function changesSavedSale(bill: Bill): boolean {
  const { editingSale } = bill
  if (!editingSale) return true
  const contentOf = ({ lines, discountCents, taxCents, notes, customer }: Bill) =>
    JSON.stringify([
      ...lines.map(line => [
        isQuickItem(line) ? null : line.product_id,
        ...[line.product_name, line.quantity, line.unit_price, line.line_total, line.warranty],
      ]),
      ...[discountCents, taxCents, notes, customer?.employee_id ?? customer?.id ?? customer?.local_id],
    ])
  const items = readStoredList<StoredSaleLine>(editingSale.items)
  return contentOf(bill) !== contentOf(withRecalledSale(emptyBill(), { ...editingSale, items }))
}

function toRecalledLine(stored: StoredSaleLine): CartLine {
  // The ids of a stored line would make the new one pass for it.
  const { id, server_id, local_id, sale_id, local_sale_id, ...line } = stored
  const cart_item_id = formerLineKey()
  if (!isQuickItem(line)) return toCartLine({ ...line, cart_item_id, product_id: soldProductId(line) })
  // The server knows a quick item as a charge too.
  const own = { product_id: `quick-item-recall-${newLocalId()}`, is_charge: false }
  return toCartLine({ ...line, cart_item_id, ...own })
}

/** Whoever a stored bill names: a customer, or the employee who owes it. */
export function customerOf(sale: StoredSale): BillCustomer | null {
  if (sale.employee_id) return { employee_id: sale.employee_id, customer_name: sale.employee_name }
  const local_id = firstText(sale.customer_local_id) || null
  const id = firstText(sale.customer_id) || local_id
  const [customer_name, phone] = [firstText(sale.customer_name), firstText(sale.customer_phone)]
  return id || customer_name || phone ? { id, local_id, customer_name, phone } : null
}
