/*
 * Turns a paid bill with costed lines into the sale record, its line records and the payload for
 * the server. The record comes first, with sums taken in whole cents and written in rupees; its
 * amounts are then clamped, and the lines and payload are built from the result. Payment is
 * settled against the total of the same bill, so paid amount and change follow from the lines.
 * `billSums`, `settle` and `toSalePayload` can also be called on their own.
 */
import { readCents, sumOf, toRupees } from '../money'
import { isServerId } from '../records/ids'
import { readNumber } from '../text/numbers'
import { isExchangeReturn, shouldHoldSaleSync } from './lineKinds'
import { type CostedLine, profitCents, toLineRecord, toSyncItem } from './lines'
import { clampSaleAmounts } from './moneyLimit'
import { paymentMethodOf, paymentsToSend, tenderedCents } from './payments'
import type { NewSaleLineRecord, NewSaleRecord, SalePayload, SaleSyncPayload } from './records'
import { normalizeGiftVoucherSales, parseSaleGiftVoucherSales } from './vouchers'

/** Who sells, where and when. */
export interface Seller {
  business_id: number
  branch_id: number
  cashierId: number | null
  cashierName: string | null
  registerNumber: string | null
  /**
   * Root of the sale's and its lines' keys; its first eight characters also make the provisional
   * sale number.
   */
  localId: string
  /**
   * One timestamp for creation and update, so both agree on a new sale.
   */
  now: string
}

interface NewSale {
  sale: NewSaleRecord
  items: NewSaleLineRecord[]
  payload: SaleSyncPayload
}

/** The records of a paid bill and what the server is to learn of it. */
export function buildSale(bill: SalePayload, lines: readonly CostedLine[], seller: Seller): NewSale {
  // Clamping has to come before the payload is built, or the server would get other amounts than
  // the record holds.
  const sale = clampSaleAmounts(saleRecord(bill, lines, seller))
  // The position is part of the line's id: the first line of sale `0123456789ab` is
  // `0123456789ab-item-0`. Reordering the lines before this step would give them other ids.
  const items = lines.map((line, position) => toLineRecord(line, `${seller.localId}-item-${position}`, sale))
  // Passes the bill's own voucher list, since details such as the expiry must reach the server.
  return { sale, items, payload: toSalePayload(sale, items, bill.gift_voucher_sales) }
}

function saleRecord(bill: SalePayload, lines: readonly CostedLine[], seller: Seller): NewSaleRecord {
  const { localId, now, cashierId, cashierName, registerNumber, business_id, branch_id } = seller
  // An empty `payments` list still wins over `partial_payments`; only null or undefined falls
  // through.
  const payments = bill.payments ?? bill.partial_payments ?? null
  const sales = parseSaleGiftVoucherSales({ gift_voucher_sales: bill.gift_voucher_sales })
  return {
    pk: `sales:local:${localId}`,
    server_id: null,
    table: 'sales',
    entity: 'sales',
    local_id: localId,
    sale_number: bill.sale_number || `${bill.is_refund ? 'Refund' : 'TEMP'}-${localId.slice(0, 8)}`,
    business_id,
    branch_id,
    cashier_id: cashierId,
    cashier_name: cashierName,
    created_by_name: cashierName,
    cash_register_id: registerNumber,
    register_number: registerNumber,
    customer_id: bill.customer_id || null,
    customer_local_id: bill.customer_local_id || null,
    customer_name: bill.customer_name || null,
    customer_phone: bill.customer_phone || null,
    ...owingEmployeeOf(bill),
    payments,
    partial_payments: payments,
    customer_due_before: readNumber(bill.customer_due_before),
    customer_credit_added: readNumber(bill.customer_credit_added) ?? 0,
    ...billSums(bill, lines),
    status: bill.status || 'completed',
    ...(sales.length > 0 && { gift_voucher_sales: sales }),
    notes: bill.notes || null,
    is_refund: Boolean(bill.is_refund),
    refund_original_sale_id: bill.refund_original_sale_id || null,
    refund_original_sale_number: bill.refund_original_sale_number || null,
    refund_id: bill.refund_id || null,
    is_exchange: Boolean(bill.is_exchange) || lines.some(line => line.given.exchange_token_id),
    created_by: cashierId,
    created_at: now,
    updated_at: now,
    _local_updated_at: now,
    _local_created: true,
    _commit_id: bill._commit_id || null,
    _server_sync_hold: shouldHoldSaleSync(bill.items) || null,
  }
}

/**
 * Without an employee both keys are left out altogether, rather than set to null.
 */
const owingEmployeeOf = ({
  employee_id,
  employee_name,
}: Pick<SalePayload, 'employee_id' | 'employee_name'>) => (employee_id ? { employee_id, employee_name } : {})

/** Everything that a bill adds up to, for a new sale and for an edited one. */
export function billSums(bill: SalePayload, lines: readonly CostedLine[]) {
  // This discount applies to the whole bill. Line discounts are already taken off in `totalCents`,
  // so only this one is subtracted from the total, though the stored discount is the sum of both.
  const billDiscount = readCents(bill.discount_amount)
  const tax = readCents(bill.tax_amount)
  const subtotal = sumOf(lines, line => line.totalCents)
  // Still before the bill's discount, which only `gross_profit` takes off: with a profit of 29.71
  // and a discount of 10 that is 19.71. Tax enters neither.
  const profit = sumOf(lines, profitCents)
  const total = subtotal - billDiscount + tax
  return {
    subtotal: toRupees(subtotal),
    discount_amount: toRupees(sumOf(lines, line => line.discountCents) + billDiscount),
    tax_amount: toRupees(tax),
    total_amount: toRupees(total),
    total_cost: toRupees(sumOf(lines, line => (isExchangeReturn(line.given) ? -1 : 1) * line.costCents)),
    total_profit: toRupees(profit),
    gross_profit: toRupees(profit - billDiscount),
    ...settle(bill, total),
  }
}

/** How the bill was paid, and what came back as change. */
export function settle(bill: SalePayload, totalCents: number) {
  const payments = bill.payments ?? bill.partial_payments ?? []
  const hasPayments = payments.length > 0
  const method = hasPayments ? paymentMethodOf(payments) : bill.payment_method || 'cash'
  // Without payments, a paid amount of zero gives way to the total, so the bill counts as paid
  // exactly.
  let paid = hasPayments ? tenderedCents(payments) : readCents(bill.paid_amount) || totalCents
  // Payments of 110 on a bill of 100.01 give 9.99 back; a shortfall gives 0, never a negative
  // change. Without payments the bill's own figure is used.
  let change = hasPayments ? Math.max(0, paid - totalCents) : readCents(bill.change_amount)
  // A refund's total is negative while its paid amount is stored as positive: -100.01 becomes
  // 100.01. The null check lets a given 0 stand, which the fallback above would have replaced by
  // the total.
  if (bill.is_refund) {
    change = 0
    if (readNumber(bill.paid_amount) !== null) paid = Math.abs(readCents(bill.paid_amount))
  }
  return { payment_method: method, paid_amount: toRupees(paid), change_amount: toRupees(change) }
}

/** The sale on its way to the server. Its own record keeps less of the vouchers sold than the server needs. */
export function toSalePayload(
  sale: NewSaleRecord,
  lines: readonly NewSaleLineRecord[],
  vouchersSold: unknown = sale.gift_voucher_sales,
): SaleSyncPayload {
  const payments = paymentsToSend(sale.payments)
  // Reads the list already prepared for sending, so a voucher counts with the amount applied to
  // this bill, and one that applied nothing is gone. A voucher payment without a code is still
  // sent as a payment but not listed here.
  const spent = (payments ?? []).flatMap(({ method, voucher_code: code, amount }) =>
    code && method.toLowerCase() === 'gift_voucher' ? [{ code, amount }] : [],
  )
  const sold = normalizeGiftVoucherSales(vouchersSold)
  // May be the server's number or an id made on the device. A device id such as `customer-uuid`
  // goes out as `customer_local_id`, with `customer_id` null, unless the record already names a
  // local id.
  const customer = sale.customer_id
  return {
    local_id: sale.local_id,
    sale_number: sale.sale_number,
    business_id: sale.business_id,
    branch_id: sale.branch_id,
    cashier_id: sale.cashier_id,
    cashier_name: sale.cashier_name,
    cash_register_id: sale.cash_register_id,
    customer_id: isServerId(customer) ? Number(customer) : null,
    customer_local_id:
      sale.customer_local_id ?? (customer && !isServerId(customer) ? String(customer) : null),
    customer_name: sale.customer_name,
    customer_phone: sale.customer_phone,
    ...owingEmployeeOf(sale),
    subtotal: sale.subtotal,
    discount_amount: sale.discount_amount,
    tax_amount: sale.tax_amount,
    total_amount: sale.total_amount,
    total_cost: sale.total_cost,
    total_profit: sale.total_profit,
    gross_profit: sale.gross_profit,
    payment_method: sale.payment_method,
    paid_amount: sale.paid_amount,
    change_amount: sale.change_amount,
    status: sale.status,
    notes: sale.notes,
    is_refund: sale.is_refund,
    refund_original_sale_id: sale.refund_original_sale_id,
    refund_original_sale_number: sale.refund_original_sale_number,
    refund_id: sale.refund_id,
    is_exchange: sale.is_exchange,
    items: lines.map(toSyncItem),
    payments,
    ...(spent.length > 0 && { gift_vouchers: spent }),
    ...(sold.length > 0 && { gift_voucher_sales: sold }),
    created_at: sale.created_at,
    updated_at: sale.updated_at,
    created_by: sale.created_by,
  }
}
