import { readCents, toCents } from '../money'
import { extractRegisterNumber } from '../register/registers'
import {
  isCountedSale,
  isRefundSale,
  isReportableSale,
  saleAmountCostProfit,
  splitPaymentAmount,
} from '../sale/classification'
import { getBillPaymentParts } from '../sale/paymentParts'
import type { StoredSale } from '../sale/records'
import { firstText, plainText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { getApiDateTimeMs, getSlDayBoundsMs } from '../time/time'

/** A stored sale with what the reports ask of it, worked out once. */
export interface ReportBill {
  sale: StoredSale
  day: string
  cents: number
  costCents: number
  profitCents: number
  /** In the sums: refunds too, which lower them. */
  isReportable: boolean
  /** In the number of bills. */
  isCounted: boolean
}

/** Gives the business day of instants. Asking the calendar is slow, and neighbours in a list share their day. */
export function createDayTeller(zone: string): (time: unknown) => string {
  let day = { startMs: 1, endMs: 0, ymd: '' }
  return time => {
    const ms = getApiDateTimeMs(time, zone)
    if (ms <= 0) return ''
    if (ms < day.startMs || ms > day.endMs) day = getSlDayBoundsMs(ms, zone)
    return day.ymd
  }
}

export function toReportBills(sales: readonly StoredSale[], zone: string): ReportBill[] {
  const dayOf = createDayTeller(zone)
  return sales.map(sale => {
    const { amount, cost, profit } = saleAmountCostProfit(sale)
    return {
      sale,
      day: dayOf(sale.created_at || sale.updated_at),
      cents: toCents(amount),
      costCents: toCents(cost),
      profitCents: toCents(profit),
      isReportable: isReportableSale(sale),
      isCounted: isCountedSale(sale),
    }
  })
}

export const isPaidBack = (bill: ReportBill) => bill.isReportable && bill.cents < 0 && isRefundSale(bill.sale)

/** The receipt of a refund names no tax. But what it pays back and was neither cost nor profit had been tax. */
export const taxPaidBack = (bill: ReportBill) =>
  isPaidBack(bill) && readNumber(bill.sale.total_cost) !== null
    ? bill.costCents + bill.profitCents - bill.cents
    : 0

export const isVoid = (sale: StoredSale) => ['void', 'cancelled'].includes(plainText(sale.status))

/** What a cashier has sold, whatever came back of it later. */
export const isOriginalBill = ({ sale }: Pick<ReportBill, 'sale'>) =>
  !isVoid(sale) &&
  (readNumber(sale.total_amount) ?? -1) >= 0 &&
  !(sale.refund_original_sale_id || sale.refund_original_sale_number || sale.refund_id) &&
  !/^refund[-/#]/i.test(sale.sale_number ?? '') &&
  !/^refund for sale/i.test(String(sale.notes ?? ''))

export const NO_CASHIER = 'unknown'

export const cashierOf = (sale: StoredSale) =>
  String(sale.cashier_id ?? sale.created_by ?? sale.user_id ?? NO_CASHIER)

export const discountCentsOf = (sale: StoredSale) =>
  Math.max(0, readCents(sale.discount_amount)) || Math.max(0, readCents(sale.discount ?? sale.total_discount))

/** Names by any id of their record, as text. */
export type Names = ReadonlyMap<string, string>

export const findName = (names: Names, ...ids: unknown[]) =>
  firstText(...ids.map(id => names.get(String(id))))

export const registerOf = (sale: StoredSale, registers: Names) =>
  extractRegisterNumber(sale) ?? findName(registers, sale.cash_register_id, sale.register_id, sale.session_id)

interface Share {
  key: string
  label: string
  cents: number
}

const methodsByText = new Map<string, Omit<Share, 'cents'>[]>()

/** "Cash + Card" names two. */
function methodsOf(text: string) {
  const methods = methodsByText.get(text) ?? getBillPaymentParts({ payment_method: text, total_amount: 1 })
  methodsByText.set(text, methods)
  return methods
}

/** What each method paid of the bill, with the bill's sign. Not what was handed over: that holds the change too. */
export function sharesOf({ sale, cents }: ReportBill): Share[] {
  const shares: Share[] = []
  for (const [text, amount] of Object.entries(splitPaymentAmount(sale.payment_method, cents / 100))) {
    for (const { key, label } of methodsOf(text)) {
      const share = { key, label, cents: Math.sign(cents) * toCents(amount) }
      const same = shares.find(other => other.key === key)
      if (same) same.cents += share.cents
      else shares.push(share)
    }
  }
  return shares.length > 0 ? shares : [{ key: 'cash', label: 'Cash', cents }]
}
