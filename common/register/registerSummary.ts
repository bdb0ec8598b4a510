import { isChequePaymentMethod } from '../ledger/vocabulary'
import { readCents, sumOf, toCents, toRupees } from '../money'
import type { KindFields } from '../records/fields/kindFields'
import type { CashEntry, RegisterSession } from '../records/fields/registers'
import type { AnyRecord } from '../records/fields/stored'
import { discountCentsOf } from '../reports/bills'
import { isRefundReceipt, normalizePaymentMethod, splitPaymentAmount } from '../sale/classification'
import type { StoredSale } from '../sale/records'
import { parseSaleGiftVoucherSales } from '../sale/vouchers'
import { atOnce, inSteps, type Steps } from '../steps'
import { plainText } from '../text/cleanText'
import { getApiDateTimeMs } from '../time/time'
import {
  cashCentsOf,
  countedEntries,
  isCardEntry,
  movedCents,
  openingOf,
  readCashEntries,
} from './registerCash'
import { registerIdentitySet, registerRefsOf } from './registers'

type Fields = Readonly<Record<string, unknown>>
type Expense = AnyRecord<KindFields['expenses']>
type Payment = AnyRecord<KindFields['customer_payments']>

/** What may belong to a register, each record once. Records of other registers are left out here. */
export interface RegisterRecords {
  sales: readonly StoredSale[]
  expenses?: readonly Expense[]
  exchangeTokens?: readonly Fields[]
  customerPayments?: readonly Payment[]
}

/** The account of a register session. All amounts are rupees. */
export interface RegisterFigures {
  openingBalance: number
  recallAdjustment: number
  cashFromSales: number
  /** To be held against the card machine. */
  totalCardSales: number
  totalCreditSales: number
  creditSalesCount: number
  /** By method code. */
  paymentMethodsBreakdown: Record<string, number>
  totalSalesCount: number
  grossSalesAmount: number
  /** Less what was refunded. */
  totalSalesAmount: number
  totalDiscount: number
  editedBillsCount: number
  editedBills: StoredSale[]
  refundCount: number
  refundAmount: number
  cashRefundAmount: number
  exchangeCount: number
  exchangeValue: number
  /** Paid in cash from the drawer. */
  totalExpenses: number
  salaryExpenses: number
  supplierPaymentExpenses: number
  otherExpenses: number
  customerCashPaymentsTotal: number
  customerCashPayments: { customer_name: string; amount: number; created_at: string | null }[]
  /** Taken here, but never as cash: in all by each method. */
  otherCustomerPayments: { method: string; amount: number }[]
  cashInEntries: CashEntry[]
  cashOutEntries: CashEntry[]
  cashIn: number
  cashOut: number
  cardOut: number
  cashInHand: number
  /** What must be in the drawer. */
  expectedBalance: number
  cashSalesAfterCashouts: number
  totalSalesAfterCashOut: number
  giftVoucherSoldCount: number
  giftVoucherSoldAmount: number
  giftVouchersSold: { code: string; amount: number; sold_at: string | null }[]
}

/**
 * Works out a register session from its records. Device and server, the running figures and the close all come here,
 * so that they agree to the cent.
 */
export const summarizeRegister = (register: RegisterSession, records: RegisterRecords): RegisterFigures =>
  atOnce(registerFigures(register, records))

/** The same for a server: a drawer may have hundreds of thousands of bills. */
export function* registerFigures(
  register: RegisterSession,
  records: RegisterRecords,
): Steps<RegisterFigures> {
  const identities = registerIdentitySet(register)
  function* ownOf<Row extends Fields>(rows: readonly Row[] = []): Steps<Row[]> {
    const isOwn = (row: Row) =>
      !row.deleted_at && registerRefsOf(row).some(reference => identities.has(reference))
    return (yield* inSteps(rows, row => (isOwn(row) ? [row] : []))).flat()
  }
  const sessionSales = yield* ownOf(records.sales)
  // A bill stays in its own register, also when all of it came back: its refund counts where it was paid out.
  const sales = sessionSales.filter(sale => !isRefundReceipt(sale))
  const refunds = sessionSales.filter(isRefundReceipt)
  const paidBack = (yield* inSteps(refunds, refundPartsOf)).flat()
  const takings = yield* takingsOf(sales, paidBack, countedEntries(register, 'other_takings'))
  const expenses = expensesOf(yield* ownOf(records.expenses))
  const allPayments = yield* ownOf(records.customerPayments)
  const payments = allPayments.filter(isCashPayment)
  const tokens = yield* ownOf(records.exchangeTokens)
  const cashInEntries = countedEntries(register, 'cash_ins')
  const cashOutEntries = readCashEntries(register.cash_outs)

  const opening = readCents(openingOf(register))
  const adjustment = readCents(register.recall_cash_adjustment)
  const cashPayments = sumOf(payments, payment => readCents(payment.amount))
  const refunded = sumOf(paidBack, ([, cents]) => cents)
  const cashRefunds = sumOf(paidBack, ([method, cents]) => (method === 'cash' ? cents : 0))
  const gross = sumOf(sales, sale => readCents(sale.total_amount))
  const total = gross - refunded
  const cashOut = cashCentsOf(cashOutEntries.filter(entry => !isCardEntry(entry)))
  const cardOut = cashCentsOf(cashOutEntries.filter(isCardEntry))
  const inHand = opening + adjustment + takings.cash + cashPayments - expenses.total - cashRefunds
  const edited = sales.filter(sale => sale.original_bill_data || sale.is_edited_sale)

  return {
    openingBalance: toRupees(opening),
    recallAdjustment: toRupees(adjustment),
    cashFromSales: toRupees(takings.cash),
    totalCardSales: toRupees(takings.card),
    totalCreditSales: toRupees(takings.credit),
    creditSalesCount: takings.creditCount,
    paymentMethodsBreakdown: takings.breakdown,
    totalSalesCount: sales.length,
    grossSalesAmount: toRupees(gross),
    totalSalesAmount: toRupees(total),
    totalDiscount: toRupees(sumOf(sales, discountCentsOf)),
    editedBillsCount: edited.length,
    editedBills: edited,
    refundCount: refunds.length,
    refundAmount: toRupees(refunded),
    cashRefundAmount: toRupees(cashRefunds),
    exchangeCount: sumOf(tokens, token => Number(token.exchange_count ?? 1) || 0),
    exchangeValue: toRupees(sumOf(tokens, token => readCents(token.amount ?? token.exchange_value))),
    totalExpenses: toRupees(expenses.total),
    salaryExpenses: toRupees(expenses.salary),
    supplierPaymentExpenses: toRupees(expenses.supplier),
    otherExpenses: toRupees(expenses.total - expenses.salary - expenses.supplier),
    customerCashPaymentsTotal: toRupees(cashPayments),
    customerCashPayments: byTime(payments.map(describePayment), one => one.created_at),
    otherCustomerPayments: sumByMethod(allPayments.filter(payment => !isCashPayment(payment))),
    cashInEntries,
    cashOutEntries,
    cashIn: toRupees(cashCentsOf(cashInEntries)),
    cashOut: toRupees(cashOut),
    cardOut: toRupees(cardOut),
    cashInHand: toRupees(inHand),
    expectedBalance: toRupees(inHand + movedCents(register)),
    cashSalesAfterCashouts: toRupees(takings.cash - cashOut),
    totalSalesAfterCashOut: toRupees(total - cashOut - cardOut),
    ...(yield* vouchersOf(sales)),
  }
}

/** What was paid here, by method. Refunds lower every method but cash, where they are a figure of their own. */
function* takingsOf(
  sales: readonly StoredSale[],
  paidBack: readonly [string, number][],
  others: readonly CashEntry[],
) {
  const cents = new Map<string, number>()
  let creditCount = 0
  function add(sale: StoredSale): void {
    const parts = paymentPartsOf(sale)
    if (parts.some(([method, part]) => method === 'credit_sale' && part > 0)) creditCount++
    for (const [method, part] of parts) cents.set(method, (cents.get(method) ?? 0) + part)
  }
  yield* inSteps(sales, add)
  for (const [method, part] of paidBack) {
    if (method !== 'cash') cents.set(method, (cents.get(method) ?? 0) - part)
  }
  const [cash, credit] = [cents.get('cash') ?? 0, cents.get('credit_sale') ?? 0]
  for (const { method, amount } of others) {
    const code = normalizePaymentMethod(method)
    cents.set(code, (cents.get(code) ?? 0) + readCents(amount))
  }
  const breakdown = [...cents].filter(([, sum]) => sum !== 0).map(([method, sum]) => [method, toRupees(sum)])
  return {
    cash,
    credit,
    creditCount,
    card: cents.get('card') ?? 0,
    breakdown: Object.fromEntries(breakdown) as Record<string, number>, // pairs of exactly these types
  }
}

/** Each method with the cents that it paid of the bill; below 0 where goods that came back were worth more. */
function paymentPartsOf({ payment_method, total_amount }: StoredSale): [string, number][] {
  const sign = Math.sign(readCents(total_amount))
  const parts = Object.entries(splitPaymentAmount(payment_method, total_amount))
  return parts.map(([method, amount]) => [method, sign * toCents(amount)])
}

function refundPartsOf({ payment_method, total_amount }: StoredSale): [string, number][] {
  const parts = Object.entries(splitPaymentAmount(payment_method, total_amount))
  return parts.map(([method, amount]) => [method, toCents(amount)])
}

function expensesOf(expenses: readonly Expense[]) {
  const sums = { total: 0, salary: 0, supplier: 0 }
  for (const { payment_method, amount, category } of expenses) {
    const cents = readCents(amount)
    if (normalizePaymentMethod(payment_method) !== 'cash' || cents <= 0) continue
    const name = plainText(category)
    sums.total += cents
    if (name === 'salary') sums.salary += cents
    if (name === 'supplier payment') sums.supplier += cents
  }
  return sums
}

/** Unlike a sale, a payment without a method may have come by any road. */
const isCashPayment = ({ payment_method }: Payment) =>
  Boolean(payment_method) && normalizePaymentMethod(payment_method) === 'cash'

function sumByMethod(payments: readonly Payment[]) {
  const methodOf = ({ payment_method }: Payment) =>
    isChequePaymentMethod(payment_method)
      ? 'cheque'
      : normalizePaymentMethod(plainText(payment_method).replaceAll(' ', '_') || 'other').replaceAll('_', ' ')
  const cents = new Map<string, number>()
  for (const payment of payments) {
    const method = methodOf(payment)
    cents.set(method, (cents.get(method) ?? 0) + readCents(payment.amount))
  }
  return [...cents].map(([method, sum]) => ({ method, amount: toRupees(sum) }))
}

function describePayment(payment: Payment) {
  const name = String(payment.customer_name ?? payment.name ?? '').trim()
  const time = payment.created_at ?? payment.payment_date
  return {
    customer_name: name || (payment.customer_id ? `Customer #${payment.customer_id}` : 'Customer'),
    amount: toRupees(readCents(payment.amount)),
    created_at: time ? String(time) : null,
  }
}

/** Each time is read once: to compare hundreds of thousands, they would be read millions of times. */
const byTime = <Row>(rows: readonly Row[], timeOf: (row: Row) => string | null): Row[] =>
  rows
    .map(row => ({ row, ms: getApiDateTimeMs(timeOf(row)) }))
    .sort((a, b) => a.ms - b.ms)
    .map(({ row }) => row)

function* vouchersOf(sales: readonly StoredSale[]) {
  const soldOn = ({ gift_voucher_sales, created_at = null }: StoredSale) =>
    parseSaleGiftVoucherSales({ gift_voucher_sales }).map(one => ({ ...one, sold_at: created_at }))
  const sold = (yield* inSteps(sales, soldOn)).flat()
  const byCode = new Map<string, (typeof sold)[number]>()
  for (const voucher of byTime(sold, one => one.sold_at))
    if (!byCode.has(voucher.code)) byCode.set(voucher.code, voucher)
  const vouchers = [...byCode.values()]
  return {
    giftVoucherSoldCount: vouchers.length,
    giftVoucherSoldAmount: toRupees(sumOf(vouchers, voucher => readCents(voucher.amount))),
    giftVouchersSold: vouchers,
  }
}

/** The float, cash put in and customers' payments stay in the drawer. */
export function cashAvailableToTakeOut(summary: RegisterFigures | null | undefined): number {
  if (!summary) return 0
  const { cashFromSales, totalExpenses, cashRefundAmount, cashOut } = summary
  return Math.max(0, toRupees(toCents(cashFromSales - totalExpenses - cashRefundAmount - cashOut)))
}

/** From this many rupees of cash sales on, the cashier is reminded to take cash out. */
const CASH_OUT_REMIND_THRESHOLD = 50_000

export function salesAfterCashOut(totalSales: number, cashSales: number, cashOut: number) {
  const taken = Math.max(0, cashOut)
  return {
    cashOut: taken,
    cashSalesAfter: cashSales - taken,
    totalSalesAfter: totalSales - taken,
    hasCashOut: taken > 0,
    remindCashOut: cashSales - taken > CASH_OUT_REMIND_THRESHOLD,
  }
}
