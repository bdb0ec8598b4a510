import { readCents, toRupees } from '../money'
import type { CashRegisterFields } from '../records/fields/registers'
import type { RegisterFigures } from './registerSummary'

/**
 * What a closed register keeps of its bills, expenses and movements. Screens and reports of all ages read these figures,
 * under the name that each of them knows.
 */
export const sumFieldsOf = (figures: RegisterFigures) =>
  ({
    ...incomeFieldsOf(figures),
    sales_by_method: JSON.stringify(inShort(figures.paymentMethodsBreakdown)),
    ...named(figures.expectedBalance, 'expected_balance', 'expected_cash'),
    ...named(figures.refundCount, 'total_refunds', 'refunds_count'),
    ...named(figures.refundAmount, 'total_refund_amount', 'refund_amount'),
    cash_refund_amount: figures.cashRefundAmount,
    cash_in_total: figures.cashIn,
    cash_out_total: figures.cashOut,
    ...named(figures.totalExpenses, 'total_expenses', 'expenses_total'),
    salary_expenses_total: figures.salaryExpenses,
    supplier_payment_expenses_total: figures.supplierPaymentExpenses,
    other_expenses_total: figures.otherExpenses,
  }) satisfies CashRegisterFields

/** A branch has 40 ways to pay. Each till of it gets the drawer anew with every late bill, whatever bills say of theirs. */
const MOST_NAMES = 100
const LONGEST_NAME = 100

function inShort(sums: Readonly<Record<string, number>>): Record<string, number> {
  const short = new Map<string, number>()
  for (const [name, sum] of Object.entries(sums)) {
    const start = name.slice(0, LONGEST_NAME)
    const key = short.has(start) || short.size < MOST_NAMES ? start : 'other'
    short.set(key, (short.get(key) ?? 0) + readCents(sum))
  }
  return Object.fromEntries([...short].map(([name, cents]) => [name, toRupees(cents)]))
}

/** Those of them to which bills and payments that are still on their way only add. */
export const incomeFieldsOf = (figures: RegisterFigures) =>
  ({
    ...named(figures.cashFromSales, 'cash_from_sales', 'total_cash_sales'),
    ...named(figures.totalSalesCount, 'total_sales_count', 'total_sales', 'sales_count'),
    ...named(figures.totalSalesAmount, 'total_sales_amount', 'sales_amount'),
    ...named(figures.totalCardSales, 'total_card_sales', 'card_sales'),
    total_credit_sales: figures.totalCreditSales,
    credit_sales_count: figures.creditSalesCount,
    total_discount: figures.totalDiscount,
    customer_cash_payments_total: figures.customerCashPaymentsTotal,
  }) satisfies CashRegisterFields

/** What was counted at the close, and what that says. */
export const countFieldsOf = (counted: unknown, expected: unknown, opening: unknown) => {
  const less = (other: unknown) => toRupees(readCents(counted) - readCents(other))
  return {
    ...named(less(0), 'actual_balance', 'actual_cash', 'closing_cash', 'closing_balance'),
    ...named(less(expected), 'difference', 'cash_difference'),
    cash_in_hand: less(opening),
  } satisfies CashRegisterFields
}

export function named<Value, Name extends keyof CashRegisterFields>(
  value: Value,
  ...names: Name[]
): Record<Name, Value> {
  return Object.fromEntries(names.map(name => [name, value])) as Record<Name, Value> // one entry for each name
}
