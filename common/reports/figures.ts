/*
 * Computes the totals, trends and rankings of a period from its bills, expenses and exchange
 * tokens. One loop over the bills feeds running sums and maps that addTo changes in place. Its
 * checks narrow step by step, from any day to the period, then to reportable and at last to
 * counted bills, so the place of a line in the loop decides which bills it sees. Expenses are
 * split by period afterwards, and everything is returned together with the trends against the days
 * before.
 */
import { readCents, sumOf } from '../money'
import { firstText } from '../text/cleanText'
import {
  cashierOf,
  discountCentsOf,
  isOriginalBill,
  isPaidBack,
  type Names,
  NO_CASHIER,
  type ReportBill,
  sharesOf,
  taxPaidBack,
} from './bills'
import type { ReportExpense } from './expenses'
import { computeTrendPct, type Days, isWithin, previousDays } from './period'

/** So many of something, worth so much. */
export interface Sum {
  key: string
  label: string
  count: number
  cents: number
}

/**
 * Changes the entry in the map and returns that same object, so callers see the running sum. The
 * label of the first call for a key stays.
 */
export function addTo(sums: Map<string, Sum>, key: string, label: string, cents: number, count = 1): Sum {
  const sum = sums.get(key) ?? { key, label, count: 0, cents: 0 }
  sum.count += count
  sum.cents += cents
  sums.set(key, sum)
  return sum
}

/**
 * Equal amounts are ordered by the larger count. The entries are copied into a new array, so the
 * map keeps its order.
 */
export const largestFirst = <Entry extends Sum>(sums: Iterable<Entry>) =>
  [...sums].sort((a, b) => b.cents - a.cents || b.count - a.count)

interface ReportRows {
  /** Newest first. Those of the days before the period make the trends and the chart, or came back in part within it. */
  bills: readonly ReportBill[]
  expenses: readonly ReportExpense[]
  /** The exchange tokens that were spent in the period. */
  tokens: readonly Record<string, unknown>[]
  users: Names
}

export type ReportFigures = ReturnType<typeof computeFigures>

/** Everything of a period but its items, in one pass. All money is cents. */
export function computeFigures(days: Days, { bills, expenses, tokens, users }: ReportRows) {
  const before = previousDays(days)
  const sums = { totalSales: 0, totalCost: 0, grossProfit: 0, totalTax: 0, discountTotal: 0, refundAmount: 0 }
  // The highest values start at 0, so a period with nothing but losses has a highest profit of 0.
  const counts = { totalReceipts: 0, refundCount: 0, highestSale: 0, highestProfit: 0 }
  const previous = { sales: 0, profit: 0 }
  const byDay = new Map<string, Sum>()
  const methods = new Map<string, Sum>()
  const cashiers = new Map<string, Sum>()
  const customers = new Map<string, Sum>()
  const isTaxed = ({ isCounted, sale }: ReportBill) => isCounted && readCents(sale.tax_amount) > 0
  // Must be complete before the loop: bills come newest first, so a refund is met before the sale
  // it belongs to, which may even lie before the period.
  const taxed = new Set(bills.filter(isTaxed).map(({ sale }) => sale.sale_number))
  let hasBills = false

  for (const bill of bills) {
    const { sale, day, cents, profitCents, isReportable, isCounted } = bill
    // Stands before the check of the period, because the chart also needs earlier days. A bill
    // that is not counted changes the cents of its day but adds 0 to the count.
    if (isReportable) addTo(byDay, day, day, cents, Number(isCounted))
    if (isReportable && isWithin(day, before)) {
      previous.sales += cents
      previous.profit += profitCents
    }
    if (!isWithin(day, days)) continue
    // Stands before the check for reportable bills, so that cashiers are credited by
    // isOriginalBill alone.
    if (isOriginalBill(bill)) {
      const id = cashierOf(sale)
      // An employee at the till is no user; the bill knows his name.
      const name = cashiers.get(id)?.label ?? firstText(users.get(id), sale.cashier_name, `User #${id}`)
      addTo(cashiers, id, id === NO_CASHIER ? 'Unknown' : name, cents)
    }
    if (!isReportable) continue
    hasBills = true
    sums.totalSales += cents
    sums.totalCost += bill.costCents
    sums.grossProfit += profitCents
    // A bill paid by two methods counts once under each, so these counts can exceed the number of
    // receipts.
    for (const share of sharesOf(bill)) addTo(methods, share.key, share.label, share.cents, Number(isCounted))
    // For a refund of -1180 with a stored cost of -800 and a profit of -200, refundAmount rises by
    // 1180 and the tax paid back is -800 - 200 + 1180 = 180.
    if (isPaidBack(bill)) {
      counts.refundCount++
      sums.refundAmount -= cents
      const soldAs = sale.refund_original_sale_number
      // A bill that came back whole is no longer counted, nor is its tax.
      if (soldAs && taxed.has(soldAs)) sums.totalTax -= taxPaidBack(bill)
    }
    if (!isCounted) continue
    counts.totalReceipts++
    counts.highestSale = Math.max(counts.highestSale, cents)
    counts.highestProfit = Math.max(counts.highestProfit, profitCents)
    sums.totalTax += readCents(sale.tax_amount)
    sums.discountTotal += discountCentsOf(sale)
    if (sale.customer_name) addTo(customers, sale.customer_name, sale.customer_name, cents)
  }

  const spent = expenses.filter(expense => isWithin(expense.day, days))
  const spentBefore = expenses.filter(expense => isWithin(expense.day, before))
  const totalExpenses = sumOf(spent, expense => expense.cents)
  // This is the sum in cents; the field previousExpenses of the result holds the list itself.
  const previousExpenses = sumOf(spentBefore, expense => expense.cents)
  const netProfit = sums.grossProfit - totalExpenses
  // Without receipts the average is 0, and without named customers topCustomer is undefined.
  return {
    ...sums,
    ...counts,
    days,
    hasBills,
    totalExpenses,
    netProfit,
    avgSalesValue: counts.totalReceipts && sums.totalSales / counts.totalReceipts,
    salesTrendPct: computeTrendPct(sums.totalSales, previous.sales),
    grossProfitTrendPct: computeTrendPct(sums.grossProfit, previous.profit),
    netProfitTrendPct: computeTrendPct(netProfit, previous.profit - previousExpenses),
    expensesTrendPct: computeTrendPct(totalExpenses, previousExpenses),
    exchangeCount: tokens.length,
    exchangeTotal: sumOf(tokens, token => readCents(token.amount)),
    topCustomer: [...customers.values()].sort((a, b) => b.cents - a.cents)[0]?.label,
    paymentModes: largestFirst(methods.values()).filter(({ cents, count }) => cents || count),
    soldBy: largestFirst(cashiers.values()),
    byDay,
    expenses: spent,
    previousExpenses: spentBefore,
  }
}
