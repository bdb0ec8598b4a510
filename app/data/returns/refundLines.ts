import { readCents, sumOf, toCents, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { costAt, toBillLine } from '../../../common/sale/lines'
import { buildSale, type Seller } from '../../../common/sale/newSale'
import type { StoredSale } from '../../../common/sale/records'
import { type ReturnChoice, returnedLineValue, soldQuantityOf } from '../../../common/sale/returnValue'
import { firstText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import type { OutboxChange } from '../../storage/outbox/queueChange'
import { describeGoods } from './returnRequest'

export type RefundLine = ReturnType<typeof toRefundLine>

export function toRefundLine(choice: ReturnChoice, product: TableRow | null | undefined) {
  const { line } = choice
  const { grossCents, valueCents } = returnedLineValue(choice)
  return {
    sale_item_id: serverIdOf(line) || null,
    local_sale_item_id: line.local_id ?? null,
    product_id: serverIdOf(product ?? {}) || null,
    ...describeGoods(choice),
    original_quantity: soldQuantityOf(line),
    // A cost of 0 is an unknown one, and would pull the product's average down.
    cost_price: readNumber(line.cost_price) || readNumber(product?.average_cost) || 0,
    line_total: toRupees(valueCents),
    discount_amount: toRupees(grossCents - valueCents),
    supplier_id: isServerId(line.supplier_id) ? Number(line.supplier_id) : null,
  }
}

interface PaidBack {
  id: string
  amount: number
  /** The part of the amount that was tax. */
  taxCents: number
  reason: string
  payment_method: string
  /** The bill that names who gets it, or whose debt it lowers. */
  payer: StoredSale
}

/** The refund as a sale of its own with a negative total: what registers and reports add up. */
export function refundReceipt(
  bill: StoredSale,
  lines: readonly RefundLine[],
  /** Per unit, of the sold lines: what comes back takes back the profit that it brought, whatever it costs today. */
  soldCosts: readonly (number | null)[],
  refund: PaidBack,
  seller: Seller,
): { rows: TableRow[]; change: OutboxChange } {
  const { payer } = refund
  const origin = {
    is_refund: true,
    refund_original_sale_id: serverIdOf(bill) || null,
    refund_original_sale_number: bill.sale_number,
  }
  const costed = lines.map((line, index) => {
    const given = toBillLine({
      ...line,
      ...origin,
      item_code: 'REFUND',
      product_name: `Refund: ${line.product_name}`,
      quantity: -line.quantity,
      refund_original_sale_item_id: line.sale_item_id,
    })
    return {
      ...given,
      ...costAt(given, soldCosts[index] ?? line.cost_price),
      totalCents: 0 - readCents(line.line_total),
    }
  })
  const { sale, items, payload } = buildSale(
    {
      ...origin,
      refund_id: refund.id,
      payment_method: refund.payment_method,
      paid_amount: refund.amount,
      discount_amount: toRupees(toCents(refund.amount) + sumOf(costed, line => line.totalCents)),
      customer_id: firstText(payer.customer_id)
        ? Number(payer.customer_id) || String(payer.customer_id)
        : null,
      customer_local_id: firstText(payer.customer_local_id),
      customer_name: firstText(payer.customer_name),
      // A bill without a customer's id stands on the account of whoever has the number.
      customer_phone: firstText(payer.customer_phone),
      employee_id: payer.employee_id,
      employee_name: payer.employee_name,
      notes: `Refund for sale ${bill.sale_number}: ${refund.reason}`,
    },
    costed,
    seller,
  )
  // The bill's discount and tax come back as one figure, but the shop never earned the tax.
  const gross_profit = toRupees(readCents(sale.gross_profit) + refund.taxCents)
  const data = { ...payload, gross_profit }
  return {
    rows: [{ ...sale, gross_profit, _local_stock_applied: true, _sale_sync_payload: data }, ...items],
    change: { entity: 'sales', action: 'create', entity_id: null, local_id: sale.local_id, data },
  }
}
