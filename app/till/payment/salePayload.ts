/*
 * Builds the record to be saved for a paid bill from the bill, its payments, the register session
 * and the products that findProduct knows. Equal product lines are merged first; then each line is
 * filled up from its product, with the line's own values going first. Discount and tax leave the
 * bill's cents for rupees on the way. An edited sale also carries a snapshot of its former state.
 * The bill itself is left unchanged, as merging makes new line objects.
 */
import { getCreditAmountOnSale } from '../../../common/customers/credit'
import { readCents, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type {
  Id,
  SalePayload,
  SalePayloadItem,
  SalePayment,
  SaleRegisterSession,
  SaleScope,
  StoredSale,
} from '../../../common/sale/records'
import { collectGiftVoucherSales } from '../../../common/vouchers/saleLines'
import type { Product } from '../../data/products/product'
import { readClock } from '../../foundation/deviceClock'
import type { Bill } from '../cart/bill'
import { type CartLine, isProductLine } from '../cart/line'

/** A bill at the moment when it is paid. */
interface PaidBill {
  bill: Bill
  /** All of them, the one that completes the bill included. */
  payments: readonly SalePayment[]
  scope: SaleScope
  register: SaleRegisterSession
  saleNumber: string
  /**
   * Also becomes the `edited_at` of an edited sale, so both times agree.
   */
  paidAt: string
}

/**
 * Undefined for an unknown product: the line then goes out with what it carries itself.
 */
type FindProduct = (line: CartLine) => Product | undefined

/** What is booked of a paid bill. The lines keep the sums that the customer saw. */
export function toSalePayload(paid: PaidBill, findProduct: FindProduct): SalePayload {
  const { bill, payments, scope, register, saleNumber, paidAt } = paid
  const { customer, editingSale } = bill
  // The billId is both local id and commit id, so a payload built again for the same bill keeps
  // its identity. Employee fields are sent for an employee, and also when the edited sale had one:
  // a customer who is no employee then sends null, which tells that the former link is gone.
  // Voucher sales are collected for new sales alone.
  return {
    _scope: { id: scope.id, business_id: scope.business_id, branch_id: scope.branch_id },
    _registerSession: register,
    _cashierName: register.employee_name || register.cashier_name || null,
    _local_id: bill.billId,
    _commit_id: bill.billId,
    _paid_at: paidAt,
    _clock: readClock(),
    sale_number: saleNumber,
    items: mergeDuplicateLines(bill.lines).map(line => toSaleLine(line, findProduct(line))),
    payments,
    customer_id: customer?.id ?? customer?.server_id ?? customer?.local_id ?? null,
    customer_local_id: customer?.local_id ?? null,
    customer_name: customer?.customer_name || customer?.phone || null,
    customer_phone: customer?.phone || null,
    customer_credit_added: getCreditAmountOnSale({ payments }),
    ...((customer?.employee_id || Boolean(editingSale?.employee_id)) && {
      employee_id: customer?.employee_id ?? null,
      employee_name: (customer?.employee_id && customer.customer_name) || null,
    }),
    discount_amount: toRupees(bill.discountCents),
    tax_amount: toRupees(bill.taxCents),
    notes: bill.notes,
    ...(!editingSale && { gift_voucher_sales: collectGiftVoucherSales(bill.lines) }),
    ...(editingSale && {
      is_edited_sale: true,
      // It may be another customer's now: the account tells anew.
      customer_due_before: null,
      original_bill_data: { ...originalOf(editingSale), edited_at: paidAt },
    }),
  }
}

/**
 * A missing variant or warranty equals an empty one. Discounts are not compared, because addUp
 * sums them.
 */
const isSameSale = (a: CartLine, b: CartLine) =>
  a.product_id === b.product_id &&
  a.unit_price === b.unit_price &&
  (a.variant_name || '') === (b.variant_name || '') &&
  (a.warranty || '') === (b.warranty || '')

/** A bill that was taken back can name one product twice. At another price it stays a line of its own. */
function mergeDuplicateLines(lines: readonly CartLine[]): CartLine[] {
  const merged: CartLine[] = []
  // A merged line keeps the place of its first occurrence: A×1, B×1, A×2 becomes A×3, B×1.
  for (const line of lines) {
    const at = isProductLine(line)
      ? merged.findIndex(kept => isProductLine(kept) && isSameSale(kept, line))
      : -1
    // Index -1 gives undefined, so a line that is no product, or has no match yet, is appended.
    const kept = merged[at]
    if (kept) merged[at] = addUp(kept, line)
    else merged.push(line)
  }
  return merged
}

/**
 * All but quantity, total and discount comes from the first line.
 */
function addUp(a: CartLine, b: CartLine): CartLine {
  // Added as whole cents, so that no binary fraction gets into the sum.
  const sum = (field: 'line_total' | 'discount_amount') => toRupees(readCents(a[field]) + readCents(b[field]))
  // Weighed goods have fractions: 0.1 + 0.2 would be 0.30000000000000004, and rounding to six
  // places makes it 0.3.
  const quantity = Number((a.quantity + b.quantity).toFixed(6))
  return { ...a, quantity, line_total: sum('line_total'), discount_amount: sum('discount_amount') }
}

function toSaleLine(line: CartLine, product: Product | undefined): SalePayloadItem {
  const isProduct = isProductLine(line)
  // The first candidate that is a server id wins. A line with a local id whose product has
  // server_id 42 is booked under 42, while `source_product_id` keeps the local one, by which the
  // line can be put back in the cart. If none fits, the product is marked unresolved; a line that
  // is no product has null without that mark.
  const id = isProduct ? ([line.product_id, product?.server_id, product?.id].find(isServerId) ?? null) : null
  // With `||`, a cost of 0 on the line counts as unknown and the product's average cost, then its
  // cost price, is tried. Text that is no number ends as 0.
  return {
    product_id: id === null ? null : Number(id),
    source_product_id: line.product_id,
    _local_product_unresolved: isProduct && id === null,
    item_code: line.item_code || product?.item_code || '',
    product_name: line.product_name || product?.product_name || '',
    variant_name: line.variant_name || product?.variant_name || null,
    category_id: line.category_id ?? (product?.category_id as Id | undefined) ?? null,
    category_name: line.category_name || String(product?.category_name ?? '').trim() || null,
    supplier_id: line.supplier_id ?? (product?.supplier_id as Id | undefined) ?? null,
    warranty: line.warranty?.trim() || null,
    quantity: line.quantity,
    unit_price: line.unit_price,
    line_total: line.line_total,
    discount_amount: line.discount_amount,
    cost_price: line.cost_price || Number(product?.average_cost || product?.cost_price) || 0,
    is_exchange_return: line.is_exchange_return,
    is_charge: line.is_charge,
    is_quick_item: line.is_quick_item,
    is_refund: line.is_refund,
    exchange_token_id: line.exchange_token_id,
    exchange_original_bill: line.exchange_original_bill,
    exchange_line_id: line.exchange_line_id,
    exchange_sale_item_id: line.exchange_sale_item_id,
    gift_voucher_code: line.gift_voucher_code,
  }
}

/**
 * The bill as it was, which an edited one keeps for whoever asks what changed. By its last edit the server sees that this one
 * knows of it.
 */
function originalOf(sale: StoredSale) {
  // editedSaleOf in unsavedSales.ts rebuilds the edited sale from this snapshot, so a field
  // dropped here is missing after a bill is taken back.
  const { sale_number, subtotal, discount_amount, tax_amount, total_amount, payment_method, created_at } =
    sale
  const { payments, partial_payments, paid_amount, notes, customer_id, customer_name } = sale
  const sums = { subtotal, discount_amount, tax_amount, total_amount, paid_amount }
  const tender = { payment_method, payments, partial_payments }
  // Object() turns null or undefined into an empty object, which can be destructured.
  const { edited_at } = Object(sale.original_bill_data)
  // Of an earlier snapshot just its time is kept. Nested whole, each edit would carry all the
  // former ones along.
  return {
    ...{ sale_number, items: sale.items, ...sums, ...tender, notes, customer_id, customer_name, created_at },
    ...(edited_at && { original_bill_data: { edited_at } }),
  }
}
