import { readCents, sumOf } from '../../../common/money'
import type { CustomerFields } from '../../../common/records/fields/customers'
import type { AnyRecord } from '../../../common/records/fields/stored'
import { newLocalId } from '../../../common/records/ids'
import { isCharge, isExchangeReturn } from '../../../common/sale/lineKinds'
import type { Id, SalePayment, StoredSale } from '../../../common/sale/records'
import { type Recheck, shownLines } from '../recheck/recheck'
import {
  type CartLine,
  discountPercent,
  grossCents,
  isProductLine,
  isVoucherLine,
  lineAtDiscount,
  lineAtQuantity,
} from './line'
import { type PercentOff, percentOffCents } from './percentOff'

/** The customer on the bill: a stored customer, or what of one is known so far. */
export type BillCustomer = AnyRecord<CustomerFields> & {
  /** Instead of the other ids: an employee takes the bill on credit. */
  employee_id?: Id | null
}

/** Everything of the bill in progress. Changed only by functions that give a new one. */
export interface Bill {
  /** New for every customer: whatever waited for an answer checks by it that its bill is still there. */
  billId: string
  lines: readonly CartLine[]
  customer: BillCustomer | null
  /** Off the whole bill, beside the discounts of its lines. */
  discountCents: number
  /** Where it was given in percent: `discountCents` then follows the lines. */
  percentOff: PercentOff | null
  taxCents: number
  notes: string
  /** What was paid so far of a bill that is split. */
  partialPayments: readonly SalePayment[]
  /** The saved sale that this bill changes. */
  editingSale: StoredSale | null
  /** The `cart_item_id` of the selected line. */
  selectedLine: string | null
  /** The highest discount on the whole bill that was approved: so many percent, and no more than this sum. */
  approvedDiscountPct: number
  approvedDiscountCents: number
  /** Null until somebody begins to check the goods against the bill. */
  recheck: Recheck | null
  /** An earlier bill that is not done, such as one that could not be saved. It comes back after this one. */
  waitingBill: Bill | null
}

export function emptyBill(): Bill {
  return {
    billId: newLocalId(),
    lines: [],
    customer: null,
    discountCents: 0,
    percentOff: null,
    taxCents: 0,
    notes: '',
    partialPayments: [],
    editingSale: null,
    selectedLine: null,
    approvedDiscountPct: 0,
    approvedDiscountCents: 0,
    recheck: null,
    waitingBill: null,
  }
}

/** In whole cents. */
interface BillTotals {
  /** Quantities times prices, before any discount. */
  subtotalCents: number
  lineDiscountsCents: number
  /** What the lines add up to, after their discounts. */
  itemsCents: number
  totalCents: number
  /** By the partial payments. */
  paidCents: number
  /** Still to pay, never below 0. */
  remainingCents: number
  /** Goes back. A voucher gives only what the completed bill needs. */
  surplusCents: number
}

export const itemsCentsOf = (lines: readonly CartLine[]) => sumOf(lines, line => readCents(line.line_total))

/** A gift voucher is sold at its full value, whatever comes off the bill. */
export const discountable = (lines: readonly CartLine[]) => lines.filter(line => !isVoucherLine(line))

export function computeBillTotals(bill: Bill): BillTotals {
  const { lines, discountCents, taxCents, partialPayments } = bill
  const itemsCents = itemsCentsOf(lines)
  const totalCents = itemsCents - discountCents + taxCents
  const appliedCents = ({ amount_applied, amount }: SalePayment) => readCents(amount_applied ?? amount)
  const paidCents = sumOf(partialPayments, appliedCents)
  const ofVouchers = sumOf(
    partialPayments.filter(row => row.voucher_code && !row.is_earlier),
    appliedCents,
  )
  return {
    subtotalCents: sumOf(lines, grossCents),
    lineDiscountsCents: sumOf(lines, line => readCents(line.discount_amount)),
    itemsCents,
    totalCents,
    paidCents,
    remainingCents: Math.max(0, totalCents - paidCents),
    surplusCents: Math.max(
      0,
      paidCents - ofVouchers - Math.max(Math.min(0, totalCents), totalCents - ofVouchers),
    ),
  }
}

export const findLine = (bill: Bill, key: string | null) => bill.lines.find(line => line.cart_item_id === key)

/** The line that a discount is meant for. Charges and returned goods are selected only to be taken off. */
export function findLineToDiscount(bill: Bill): CartLine | undefined {
  const line = findLine(bill, bill.selectedLine)
  return line && !isCharge(line) && !isExchangeReturn(line) ? line : undefined
}

export function withoutDiscount(bill: Bill): Bill {
  return { ...bill, discountCents: 0, percentOff: null, approvedDiscountPct: 0, approvedDiscountCents: 0 }
}

/** A voucher's discount stands only while that voucher pays. Without its payment the earlier discount is back. */
export function withoutUnearnedDiscount(bill: Bill): Bill {
  const voucher = bill.percentOff?.voucher
  if (!voucher || bill.partialPayments.some(row => row.voucher_code === voucher.code)) return bill
  return withoutUnearnedDiscount(withLines({ ...bill, ...voucher.replaced }, bill.lines))
}

/** A bill with other lines. All its money goes with the last of them: the next goods are another customer's. */
export function withLines(bill: Bill, lines: readonly CartLine[]): Bill {
  if (lines.length === 0) {
    return {
      ...withoutDiscount(bill),
      lines,
      selectedLine: null,
      taxCents: 0,
      notes: '',
      // What has paid the saved sale stays paid, whatever takes the place of its goods.
      partialPayments: bill.editingSale
        ? bill.partialPayments.filter(row => row.voucher_code || row.is_earlier)
        : [],
    }
  }
  const isSelectedThere = lines.some(line => line.cart_item_id === bill.selectedLine)
  const selectedLine = isSelectedThere ? bill.selectedLine : null
  return { ...bill, lines, selectedLine, discountCents: discountCentsOn(lines, bill) }
}

/** Never more than the lines, so that nobody is paid for buying. */
function discountCentsOn(all: readonly CartLine[], { discountCents, percentOff }: Bill): number {
  if (!percentOff && discountCents === 0) return 0
  const lines = discountable(all)
  const items = Math.max(0, itemsCentsOf(lines))
  if (!percentOff) return Math.min(discountCents, items)
  return Math.min(percentOffCents(percentOff, percentOff.isOfGross ? sumOf(lines, grossCents) : items), items)
}

export function changeLine(bill: Bill, key: string, change: (line: CartLine) => CartLine): Bill {
  return withLines(
    bill,
    bill.lines.map(line => (line.cart_item_id === key ? change(line) : line)),
  )
}

/** New goods come first, where the cashier looks. */
export function putOnTop(bill: Bill, line: CartLine): Bill {
  const others = bill.lines.filter(other => other.cart_item_id !== line.cart_item_id)
  return { ...withLines(bill, [line, ...others]), selectedLine: line.cart_item_id }
}

/** Charges and returned goods come last. */
export const putAtEnd = (bill: Bill, ...lines: CartLine[]) => withLines(bill, [...bill.lines, ...lines])

/** The line that one more of a product raises. */
export function findProductLine(bill: Bill, ids: readonly string[]): CartLine | undefined {
  return bill.lines.find(line => isProductLine(line) && ids.includes(line.product_id ?? ''))
}

/** An exchange token gives back all its goods or none: its lines go together. */
export function removeLine(bill: Bill, key: string): Bill {
  const token = findLine(bill, key)?.exchange_token_id
  const isRemoved = (line: CartLine) =>
    line.cart_item_id === key || (Boolean(token) && line.exchange_token_id === token)
  return withLines(
    bill,
    bill.lines.filter(line => !isRemoved(line)),
  )
}

/**
 * Without its discount a line is like others of the same product and price, which a bill taken back can have: they
 * become one line.
 */
export function clearLineDiscount(bill: Bill, line: CartLine): Bill {
  const cleared = { ...lineAtDiscount(line, 0), discount_approved_pct: 0 }
  const twins = bill.lines.filter(
    other =>
      other !== line &&
      isProductLine(other) &&
      other.product_id === line.product_id &&
      other.unit_price === line.unit_price,
  )
  if (!isProductLine(line) || twins.length === 0) return changeLine(bill, line.cart_item_id, () => cleared)
  const quantity = sumOf([line, ...twins], ({ quantity }) => quantity)
  const discount = sumOf(twins, twin => readCents(twin.discount_amount))
  const merged = {
    ...lineAtDiscount(lineAtQuantity(cleared, quantity), discount),
    discount_approved_pct: Math.max(...twins.map(twin => twin.discount_approved_pct)),
  }
  const others = bill.lines.filter(other => other !== line && !twins.includes(other))
  const isTwinSelected = twins.some(twin => twin.cart_item_id === bill.selectedLine)
  return withLines({ ...bill, selectedLine: isTwinSelected ? merged.cart_item_id : bill.selectedLine }, [
    ...others,
    merged,
  ])
}

/** Percents are quotients: this much more is the same percent. */
const SAME_PERCENT = 0.001

export const isApproved = (percent: number, approved: number) => percent <= approved + SAME_PERCENT

/** What was approved for one cup of tea is not for the television that comes after it. */
export const isApprovedOn = (bill: Bill, percent: number, cents: number) =>
  isApproved(percent, bill.approvedDiscountPct) && cents <= bill.approvedDiscountCents

export const withApproved = (bill: Bill, percent: number, cents: number): Bill => ({
  ...bill,
  approvedDiscountPct: Math.max(bill.approvedDiscountPct, percent),
  approvedDiscountCents: Math.max(bill.approvedDiscountCents, cents),
})

/** What the discount on the whole bill takes off its lines. */
function billDiscountPercent({ lines, discountCents }: Bill): number {
  const items = itemsCentsOf(discountable(lines))
  return items > 0 && discountCents > 0 ? (discountCents / items) * 100 : 0
}

/** The highest discount percent on the bill that nobody has approved yet, or 0. */
export function maxUnapprovedDiscountPercent(bill: Bill): number {
  const percent = billDiscountPercent(bill)
  // A round sum may come to a little more than was entered, also once some of the goods are gone.
  const onBill = Math.min(percent, bill.percentOff?.percent ?? percent)
  const onLines = bill.lines
    .filter(line => grossCents(line) > 0 && !isApproved(discountPercent(line), line.discount_approved_pct))
    .map(discountPercent)
  return Math.max(0, isApprovedOn(bill, onBill, bill.discountCents) ? 0 : onBill, ...onLines)
}

/** Each discount is approved as it stands; a higher one later is asked for again. */
export function approveDiscounts(bill: Bill): Bill {
  return {
    ...withApproved(bill, billDiscountPercent(bill), bill.discountCents),
    lines: bill.lines.map(line =>
      isApproved(discountPercent(line), line.discount_approved_pct)
        ? line
        : { ...line, discount_approved_pct: discountPercent(line) },
    ),
  }
}

/** The key of the line on top. While the goods are checked, the cart does not show all. */
export const firstShownLine = ({ recheck, lines }: Bill) =>
  shownLines(recheck, lines)[0]?.cart_item_id ?? null
