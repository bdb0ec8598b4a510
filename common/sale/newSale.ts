import { isServerId } from '../ids'
import { readCents, sumOf, toCents, toRupees } from '../money'
import { readNumber } from '../numbers'
import { isCharge, isExchangeReturn, isQuickItem, isRefundLine, shouldHoldSaleSync } from './lineKinds'
import { clampSaleAmounts } from './moneyLimit'
import { appliedCents, paymentMethodOf, tenderedCents } from './payments'
import type {
  NewSaleLineRecord,
  NewSaleRecord,
  SalePayload,
  SalePayloadItem,
  SaleSyncItem,
  SaleSyncPayload,
} from './records'
import { normalizeGiftVoucherSales, parseSaleGiftVoucherSales } from './vouchers'

/** A line of the bill with its sums worked out and its cost still to come. */
export interface BillLine {
  given: SalePayloadItem
  quantity: number
  unitPrice: number
  /** Negative where the line gives value back. */
  totalCents: number
  discountCents: number
  /** Per unit; 0 when the till does not know it. */
  unitCost: number
}

export interface LineCost {
  unitCost: number
  /** Of all units, never negative. */
  costCents: number
}

export interface CostedLine extends BillLine, LineCost {}

/** Who sells, where and when. */
export interface Seller {
  business_id: number
  branch_id: number
  cashierId: number | null
  cashierName: string | null
  registerNumber: string | null
  localId: string
  now: string
}

export interface NewSale {
  sale: NewSaleRecord
  items: NewSaleLineRecord[]
  payload: SaleSyncPayload
}

export function toBillLine(given: SalePayloadItem): BillLine {
  const quantity = readNumber(given.quantity) ?? 0
  const unitPrice = readNumber(given.unit_price) ?? 0
  const discountCents = readCents(given.discount_amount)
  const cents = readCents(given.line_total) || toCents(quantity * unitPrice) - discountCents
  const givesBack = isExchangeReturn(given) || isRefundLine(given)
  const hasFixedSign = givesBack || isCharge(given)
  return {
    given,
    quantity,
    unitPrice,
    totalCents: hasFixedSign ? Math.abs(cents) * (givesBack ? -1 : 1) : cents,
    discountCents: hasFixedSign ? 0 : discountCents,
    unitCost: readNumber(given.cost_price) ?? 0,
  }
}

/** An added amount costs nothing. */
export function costAt(line: BillLine, unitCost: number): LineCost {
  if (isCharge(line.given)) return { unitCost: 0, costCents: 0 }
  return { unitCost, costCents: toCents(Math.abs(line.quantity) * unitCost) }
}

/** The records of a paid bill and what the server is to learn of it. */
export function buildSale(bill: SalePayload, lines: readonly CostedLine[], seller: Seller): NewSale {
  const sale = clampSaleAmounts(saleRecord(bill, lines, seller))
  const items = lines.map((line, position) => lineRecord(line, position, sale))
  return { sale, items, payload: toPayload(bill, sale, items) }
}

function saleRecord(bill: SalePayload, lines: readonly CostedLine[], seller: Seller): NewSaleRecord {
  const { localId, now, cashierId, cashierName, registerNumber, business_id, branch_id } = seller
  const payments = bill.payments ?? bill.partial_payments ?? null
  const sales = parseSaleGiftVoucherSales({ gift_voucher_sales: bill.gift_voucher_sales })
  const totals = totalsOf(bill, lines)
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
    payments,
    partial_payments: payments,
    customer_due_before: readNumber(bill.customer_due_before),
    customer_credit_added: readNumber(bill.customer_credit_added) ?? 0,
    ...totals,
    ...settle(bill, payments ?? [], toCents(totals.total_amount)),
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

function totalsOf(bill: SalePayload, lines: readonly CostedLine[]) {
  const billDiscount = readCents(bill.discount_amount)
  const tax = readCents(bill.tax_amount)
  const subtotal = sumOf(lines, line => line.totalCents)
  const profit = sumOf(lines, profitCents)
  // What an exchange gives back was sold with its own discount, so only there the bill's discount is set against it.
  const hasReturn = lines.some(line => isExchangeReturn(line.given))
  return {
    subtotal: toRupees(subtotal),
    discount_amount: toRupees(sumOf(lines, line => line.discountCents) + billDiscount),
    tax_amount: toRupees(tax),
    total_amount: toRupees(subtotal - billDiscount + tax),
    total_cost: toRupees(sumOf(lines, line => (isExchangeReturn(line.given) ? -1 : 1) * line.costCents)),
    total_profit: toRupees(profit),
    gross_profit: toRupees(hasReturn ? profit - billDiscount : profit),
  }
}

/** Goods that come back bring their cost back. */
function profitCents({ given, totalCents, costCents }: CostedLine): number {
  return isExchangeReturn(given) || isRefundLine(given) ? totalCents + costCents : totalCents - costCents
}

function settle(bill: SalePayload, payments: SalePayload['payments'] & object, totalCents: number) {
  const hasPayments = payments.length > 0
  const method = hasPayments ? paymentMethodOf(payments) : bill.payment_method || 'cash'
  let paid = hasPayments ? tenderedCents(payments) : readCents(bill.paid_amount) || totalCents
  let change = hasPayments ? Math.max(0, paid - totalCents) : readCents(bill.change_amount)
  if (bill.is_refund) {
    change = 0
    if (readNumber(bill.paid_amount) !== null) paid = Math.abs(readCents(bill.paid_amount))
  }
  return { payment_method: method, paid_amount: toRupees(paid), change_amount: toRupees(change) }
}

function lineRecord(line: CostedLine, position: number, sale: NewSaleRecord): NewSaleLineRecord {
  const { given } = line
  const localId = `${sale.local_id}-item-${position}`
  return {
    pk: `sale_items:local:${localId}`,
    server_id: null,
    table: 'sale_items',
    entity: 'sale_items',
    local_id: localId,
    sale_id: null,
    local_sale_id: sale.local_id,
    sale_number: sale.sale_number,
    business_id: sale.business_id,
    branch_id: sale.branch_id,
    product_id: given.product_id ?? null,
    source_product_id: given.source_product_id || null,
    ...describeLine(given),
    warranty: given.warranty?.trim() || null,
    quantity: line.quantity,
    unit_price: line.unitPrice,
    line_total: toRupees(line.totalCents),
    cost_price: line.unitCost,
    line_cost: toRupees(line.costCents),
    line_profit: toRupees(profitCents(line)),
    discount_amount: toRupees(line.discountCents),
    status: 'active',
    is_exchange_return: isExchangeReturn(given),
    is_charge: isCharge(given),
    is_quick_item: isQuickItem(given),
    is_refund: isRefundLine(given),
    is_exchange: isExchangeReturn(given) || Boolean(given.exchange_token_id),
    skip_stock_movement: Boolean(given.skip_stock_movement) || isRefundLine(given),
    stock_before: null,
    stock_after: null,
    refund_original_sale_id: given.refund_original_sale_id || null,
    refund_original_sale_number: given.refund_original_sale_number || null,
    refund_original_sale_item_id: given.refund_original_sale_item_id || null,
    _local_product_unresolved: Boolean(given._local_product_unresolved),
    _local_created: true,
    _local_updated_at: sale.updated_at,
  }
}

/** What a line says about its product and the exchange it belongs to, in every form in which it is stored or sent. */
export function describeLine(line: SalePayloadItem) {
  return {
    item_code: line.item_code || '',
    product_name: line.product_name || '',
    variant_name: line.variant_name || null,
    category_id: line.category_id ?? null,
    category_name: line.category_name || null,
    supplier_id: isServerId(line.supplier_id) ? Number(line.supplier_id) : null,
    exchange_token_id: line.exchange_token_id || null,
    exchange_original_bill: line.exchange_original_bill || null,
    exchange_sale_item_id: line.exchange_sale_item_id || null,
    exchange_line_id: line.exchange_line_id || null,
  }
}

function toPayload(bill: SalePayload, sale: NewSaleRecord, lines: NewSaleLineRecord[]): SaleSyncPayload {
  const payments = (sale.payments ?? [])
    .map(payment => ({
      method: payment.method || 'cash',
      amount: toRupees(appliedCents(payment)),
      ...(payment.voucher_code && { voucher_code: String(payment.voucher_code) }),
    }))
    .filter(payment => payment.amount > 0)
  const spent = payments.flatMap(({ method, voucher_code: code, amount }) =>
    code && method.toLowerCase() === 'gift_voucher' ? [{ code, amount }] : [],
  )
  const sold = normalizeGiftVoucherSales(bill.gift_voucher_sales)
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
    payments: sale.payments?.length ? payments : null,
    ...(spent.length > 0 && { gift_vouchers: spent }),
    ...(sold.length > 0 && { gift_voucher_sales: sold }),
    created_at: sale.created_at,
    updated_at: sale.updated_at,
    created_by: sale.created_by,
  }
}

function toSyncItem(line: NewSaleLineRecord): SaleSyncItem {
  return {
    local_id: line.local_id,
    product_id: line.product_id,
    ...describeLine(line),
    warranty: line.warranty,
    quantity: line.quantity,
    unit_price: line.unit_price,
    line_total: line.line_total,
    cost_price: line.cost_price,
    line_cost: line.line_cost,
    line_profit: line.line_profit,
    discount_amount: line.discount_amount,
    business_id: line.business_id,
    branch_id: line.branch_id,
    status: line.status,
    is_exchange_return: line.is_exchange_return,
    is_charge: line.is_charge || line.is_quick_item,
    is_quick_item: line.is_quick_item,
    is_refund: line.is_refund,
    is_exchange: line.is_exchange,
    skip_stock_movement: line.skip_stock_movement,
    stock_before: line.stock_before,
    stock_after: line.stock_after,
  }
}
