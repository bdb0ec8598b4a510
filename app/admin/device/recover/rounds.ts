import type { Kind } from '../../../../common/records/kinds'

/**
 * What comes back, in this order: whatever a record names goes a round before it, and has its new server id by then.
 * Goods and bills go together, oldest first, as they moved the stock.
 */
export const ROUNDS: readonly (readonly Kind[])[] = [
  ['categories'],
  ['suppliers'],
  ['supplier_bills'],
  ['customers'],
  ['accounts'],
  ['employees'],
  ['employee_loans'],
  ['salary_payments'],
  ['products'],
  ['cash_registers'],
  ['sales', 'sale_items', 'stock_movements', 'held_bills'],
  ['refunds'],
  ['refund_items'],
  ['exchange_tokens', 'customer_payments', 'expenses', 'transactions'],
]
