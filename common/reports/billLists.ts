/*
 * Lists the bills that make up one figure of a report. A rule from LISTS turns the period and the
 * question into a measure, which gives the cents a bill adds or false when the bill is left out.
 * listBills runs that measure once over the bills, collecting total, groups and registers on the
 * way, and only then sorts, cuts to the limit and builds the rows. The bills must come in newest
 * first, because without sorting by amount the rows keep that order.
 */
import { type BillKind, getBillKind } from '../sale/billKind'
import { isRefundSale } from '../sale/classification'
import type { StoredSale } from '../sale/records'
import { normalizeSaleNumberKey } from '../sale/saleNumber'
import { firstText, plainText } from '../text/cleanText'
import {
  cashierOf,
  discountCentsOf,
  findName,
  isOriginalBill,
  isPaidBack,
  isVoid,
  type Names,
  type ReportBill,
  registerOf,
  sharesOf,
} from './bills'
import { addTo, largestFirst, type Sum } from './figures'
import { type Grouping, monthOf } from './period'

/** The bills of a period, newest first, with what their lists need beside them. */
export interface PeriodBills {
  bills: readonly ReportBill[]
  tokens: readonly Record<string, unknown>[]
  customers: Names
  registers: Names
  /** Empty until the lines have been read. */
  quantities: Map<ReportBill, number>
}

export type BillListId = keyof typeof LISTS

export interface BillListQuestion {
  list: BillListId
  /** The payment method or the cashier. */
  of?: string
  /** A month or a day. */
  within?: string
  /**
   * Only for cashierBills, where the register of a bill is looked up. With another list it would
   * match no bill.
   */
  register?: string
  grouping: Grouping
  isHighestFirst: boolean
  limit: number
}

export interface BillRow {
  sale: StoredSale
  /** What the bill adds to this list. */
  cents: number
  discountCents: number
  quantity: number
  kind: BillKind
  marks: ('Refunded' | 'Edited' | 'Exchange')[]
  methods: { key: string; label: string }[]
  customer: string
}

export interface BillList {
  /** Of all its bills, also those beyond the limit. */
  count: number
  cents: number
  /**
   * Largest first, and empty when the grouping is 'none'.
   */
  groups: Sum[]
  /**
   * Empty when the bills are grouped by month or day.
   */
  rows: BillRow[]
  registers: string[]
}

/** What a bill adds to a list; false when it is not in it. */
type Measure = (bill: ReportBill) => number | false

/**
 * Empty keys are dropped, so bills without a number are never linked to each other.
 */
const numbersIn = (numbers: unknown[]) => new Set(numbers.map(normalizeSaleNumberKey).filter(Boolean))

/** Each list takes the bills by the rule of the figure that opens it, so that they add up to it. */
const LISTS = {
  // A reportable bill of 0 cents stays in the list, since only false leaves a bill out.
  sales: () => bill => bill.isReportable && bill.cents,
  grossProfit: () => bill => bill.isReportable && bill.profitCents,
  discounts: () => bill => (bill.isCounted && discountCentsOf(bill.sale)) || false,
  // What was paid back is negative on the bill, so -500 is listed as 500.
  refunds: () => bill => isPaidBack(bill) && -bill.cents,
  // The token numbers are gathered once per list, not once per bill. A bill is in when a token
  // names it or when its own kind is an exchange, and it adds its own cents, not the token's
  // amount.
  exchanges({ tokens }) {
    const numbers = numbersIn(
      tokens.flatMap(token => [token.new_bill_number, token.original_bill_number, token.sale_number]),
    )
    return ({ sale, cents }) =>
      !isVoid(sale) &&
      (numbers.has(normalizeSaleNumberKey(sale.sale_number)) || getBillKind(sale) === 'exchange') &&
      cents
  },
  // A bill paid by several methods adds only the share of this one; a share of 0 leaves it out.
  paymentMethodBills: (_, method) => bill =>
    (bill.isReportable && sharesOf(bill).find(({ key }) => key === method)?.cents) || false,
  // The same test as for the cashiers' sums in computeFigures. It does not ask isReportable, so a
  // sale stays with its cashier whatever came back later.
  cashierBills: (_, cashier) => bill =>
    cashierOf(bill.sale) === cashier && isOriginalBill(bill) && bill.cents,
} satisfies Record<string, (period: PeriodBills, of?: string) => Measure>

export function listBills(period: PeriodBills, question: BillListQuestion): BillList {
  const { within = '', register, grouping } = question
  const measure: Measure = LISTS[question.list](period, question.of)
  const found: { bill: ReportBill; cents: number }[] = []
  const groups = new Map<string, Sum>()
  const registers = new Set<string>()
  let total = 0
  for (const bill of period.bills) {
    // An empty text matches any day, "2024-03" the days of that month and "2024-03-05" that single
    // day.
    const cents = bill.day.startsWith(within) && measure(bill)
    if (cents === false) continue
    const own = question.list === 'cashierBills' && registerOf(bill.sale, period.registers)
    // Noted before the filter below, so that the choice of registers stays complete while one of
    // them is selected.
    if (own) registers.add(own)
    if (register && own !== register) continue
    total += cents
    found.push({ bill, cents })
    const group = grouping === 'month' ? monthOf(bill.day) : bill.day
    if (grouping !== 'none') addTo(groups, group, group, cents)
  }
  if (question.isHighestFirst) found.sort((a, b) => b.cents - a.cents)
  const shown = grouping === 'none' ? found.slice(0, question.limit) : []
  // Taken from all bills of the period, because the receipt of a refund may itself not be in this
  // list.
  const refunded = refundedNumbers(period.bills)
  return {
    count: found.length,
    cents: total,
    groups: largestFirst(groups.values()),
    rows: shown.map(({ bill, cents }) => toRow(bill, cents, period, refunded)),
    registers: [...registers],
  }
}

/**
 * Numbers of the sales that refund receipts point to, by their own field or by their notes:
 * "Refund for sale #1042" gives 1042.
 */
function refundedNumbers(bills: readonly ReportBill[]): Set<string> {
  const receipts = bills.map(bill => bill.sale).filter(isRefundSale)
  const inNotes = (sale: StoredSale) => /refund for sale\s+#?([a-z0-9]+)/i.exec(String(sale.notes ?? ''))?.[1]
  return numbersIn(receipts.flatMap(sale => [sale.refund_original_sale_number, inNotes(sale)]))
}

function toRow(bill: ReportBill, cents: number, period: PeriodBills, refunded: Set<string>): BillRow {
  const { sale } = bill
  const marks: BillRow['marks'] = []
  // One sign is enough: the status, being a refund receipt, a receipt that names this bill, or a
  // line in the notes. It also decides the kind below, ahead of getBillKind.
  const isRefunded =
    plainText(sale.status) === 'refunded' ||
    isRefundSale(sale) ||
    refunded.has(normalizeSaleNumberKey(sale.sale_number)) ||
    /^Refunded at /im.test(String(sale.notes ?? ''))
  if (isRefunded) marks.push('Refunded')
  if (sale.is_edited_sale || sale.original_bill_data) marks.push('Edited')
  if (Number(sale.is_exchange) === 1) marks.push('Exchange')
  return {
    sale,
    cents,
    discountCents: discountCentsOf(sale),
    quantity: period.quantities.get(bill) ?? 0,
    kind: isRefunded ? 'refund' : getBillKind(sale),
    marks,
    methods: sharesOf(bill),
    customer:
      firstText(sale.customer_name) ||
      findName(period.customers, sale.customer_id, sale.customer_server_id, sale.customer_local_id),
  }
}
