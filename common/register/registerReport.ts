import { readCents, sumOf, toRupees } from '../money'
import { methodName } from '../receipt/payments'
import type { RegisterSession } from '../records/fields/registers'
import { readPaymentSplit } from '../sale/classification'
import { firstText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { readStoredJson } from '../text/storedJson'
import { formatApiDateTime } from '../time/dateDisplay'
import { getApiDateTimeMs } from '../time/time'
import { cashCentsOf, isCardEntry, movedUntil, openingOf, readCashEntries } from './registerCash'
import type { RegisterFigures } from './registerSummary'

/** How many there are of each note and coin, by its value. */
type Count = Readonly<Record<string, unknown>>

/** What only the records of a session tell; its register keeps the sums alone. */
type Details = Pick<
  RegisterFigures,
  | 'customerCashPayments'
  | 'otherCustomerPayments'
  | 'giftVoucherSoldCount'
  | 'giftVoucherSoldAmount'
  | 'giftVouchersSold'
> &
  Partial<Pick<RegisterFigures, 'paymentMethodsBreakdown'>>

const NO_DETAILS: Details = {
  customerCashPayments: [],
  otherCustomerPayments: [],
  giftVoucherSoldCount: 0,
  giftVoucherSoldAmount: 0,
  giftVouchersSold: [],
}

const COUNT_FIELDS: Record<'opening' | 'closing', (keyof RegisterSession)[]> = {
  opening: ['opening_notes_breakdown', 'opening_cash_breakdown', 'opening_denomination_counts'],
  closing: ['notes_breakdown', 'cash_breakdown', 'denomination_counts', 'closing_notes_breakdown'],
}

/** Registers of different ages keep one figure under different names. */
const firstNumber = (register: RegisterSession, ...names: (keyof RegisterSession)[]) =>
  names.map(name => readNumber(register[name])).find(number => number !== null) ?? null

const less = (amount: number, other: number) => toRupees(readCents(amount) - readCents(other))

export const formatRegisterTime = (time: unknown) => formatApiDateTime(time, { hour12: true })

/**
 * The notes and coins that were counted when the register was opened, or last closed. Of a sum that was corrected since,
 * nobody knows them.
 */
export function getSessionNotesBreakdown(register: RegisterSession, kind: keyof typeof COUNT_FIELDS): Count {
  const stored = readStoredJson(COUNT_FIELDS[kind].map(name => register[name]).find(Boolean))
  const count = typeof stored === 'object' && !Array.isArray(stored) ? { ...stored } : {}
  const { counted } = storedCashOf(register)
  const isCorrected = kind === 'closing' && counted !== null && counted !== countTotalOf(count)
  return isCorrected ? {} : count
}

/** Those of which there are any, largest first. */
export function countLinesOf(count: Count | null | undefined) {
  return Object.entries(count ?? {})
    .map(([value, pieces]) => ({ value: readNumber(value) ?? 0, pieces: readNumber(pieces) ?? 0 }))
    .filter(({ value, pieces }) => value > 0 && pieces > 0)
    .sort((a, b) => b.value - a.value)
    .map(line => ({ ...line, amount: line.value * line.pieces }))
}

export const countTotalOf = (count: Count) => sumOf(countLinesOf(count), line => line.amount)

/** The drawer of a stored register, in rupees; null for what it does not tell. */
export function storedCashOf(register: RegisterSession) {
  const opening = openingOf(register) ?? 0
  const expected = firstNumber(register, 'expected_balance', 'expected_cash')
  const counted = firstNumber(register, 'closing_cash', 'closing_balance', 'actual_balance', 'actual_cash')
  const worked = counted === null || expected === null ? null : less(counted, expected)
  return {
    opening,
    expected,
    counted,
    difference: firstNumber(register, 'difference', 'cash_difference') ?? worked,
    inHand: counted === null ? firstNumber(register, 'cash_in_hand') : less(counted, opening),
  }
}

const storedTakingsOf = ({ sales_by_method }: RegisterSession) =>
  Object.fromEntries(
    Object.entries(readPaymentSplit(sales_by_method)).map(([method, sum]) => [method, readNumber(sum) ?? 0]),
  )

export type XReportPayload = ReturnType<typeof buildXReportPayload>

/**
 * The report of a closed register, for screen and paper. Its sums are those that the close has stored, so that a
 * reprint says the same as the first print, whatever arrived since.
 */
export function buildXReportPayload(register: RegisterSession, details: Details = NO_DETAILS) {
  const figure = (...names: (keyof RegisterSession)[]) => firstNumber(register, ...names) ?? 0
  const { opening, expected, counted, difference } = storedCashOf(register)
  // Until the server has told the time of its count, that held all that is here.
  const countMs = getApiDateTimeMs(register.closed_at && register.counted_at) || Number.POSITIVE_INFINITY
  const cashOutLines = readCashEntries(movedUntil(register, countMs).cash_outs)
  return {
    registerNumber: firstText(register.register_number),
    employeeName: firstText(register.employee_name),
    openedAt: register.opened_at ? formatRegisterTime(register.opened_at) : '',
    closedAt: register.closed_at ? formatRegisterTime(register.closed_at) : '',
    openingBalance: opening,
    recallAdjustment: figure('recall_cash_adjustment'),
    totalSalesAmount: figure('total_sales_amount', 'sales_amount'),
    totalSalesCount: figure('total_sales_count', 'sales_count'),
    totalDiscount: figure('total_discount'),
    cashFromSales: figure('cash_from_sales', 'total_cash_sales'),
    customerCashPaymentsTotal: figure('customer_cash_payments_total'),
    creditSalesCount: figure('credit_sales_count'),
    totalCreditSales: figure('total_credit_sales'),
    totalCardSales: figure('total_card_sales', 'card_sales'),
    exchangeCount: figure('exchange_count'),
    exchangeValue: figure('exchange_value'),
    refundCount: figure('total_refunds', 'refunds_count'),
    refundAmount: figure('total_refund_amount', 'refund_amount'),
    cashRefundAmount: figure('cash_refund_amount'),
    editedBillsCount: figure('edited_bills_count'),
    totalExpenses: figure('total_expenses', 'expenses_total'),
    salaryExpenses: figure('salary_expenses_total'),
    supplierPaymentExpenses: figure('supplier_payment_expenses_total'),
    otherExpenses: figure('other_expenses_total'),
    cashIn: figure('cash_in_total'),
    cashOut: figure('cash_out_total'),
    cardOut: toRupees(cashCentsOf(cashOutLines.filter(isCardEntry))),
    cashOutLines,
    /** Without it the sales are printed less the cash outs, and those are not listed. */
    showCashOutDetails: true,
    expectedBalance: expected ?? 0,
    actualBalance: counted ?? 0,
    difference: difference ?? less(counted ?? 0, expected ?? 0),
    cashInHandDisplay: less(counted ?? 0, opening),
    cashBreakdown: getSessionNotesBreakdown(register, 'closing'),
    notes: firstText(register.closing_notes),
    customerCashPayments: details.customerCashPayments,
    otherCustomerPayments: details.otherCustomerPayments,
    giftVoucherSoldCount: details.giftVoucherSoldCount,
    giftVoucherSoldAmount: details.giftVoucherSoldAmount,
    giftVouchersSold: details.giftVouchersSold,
    paymentMethodsBreakdown: details.paymentMethodsBreakdown ?? storedTakingsOf(register),
  }
}

const METHOD_LABELS = new Map([
  ['card', 'Card Sales'],
  ['mobile', 'Mobile Sales'],
  ['mobile_payment', 'Mobile Payment'],
  ['bank_transfer', 'Bank Transfer'],
  ['other', 'Other Sales'],
])

/** "3. Card Sales": how the screens and the paper of a close name what came in by a method. */
export const takingsLabel = (code: string) => `3. ${METHOD_LABELS.get(code) ?? `${methodName(code)} Sales`}`

/** The takings that were neither cash nor credit, by method. An old register knows only the card's. */
export function otherTakingsOf(report: Pick<XReportPayload, 'paymentMethodsBreakdown' | 'totalCardSales'>) {
  const { cash, credit_sale, ...others } = report.paymentMethodsBreakdown
  const isKnown = Object.keys(report.paymentMethodsBreakdown).length > 0
  const takings = isKnown ? others : { card: report.totalCardSales }
  return Object.entries(takings).map(([code, amount]) => ({
    code,
    amount,
    label: takingsLabel(code),
  }))
}
