import { CREDIT_SALE, isCreditMethod } from '../customers/credit'
import { groupBy } from '../groupBy'
import { readCents, sumOf, toCents, toRupees } from '../money'
import { moveStock } from '../products/stock'
import { isServerId } from '../records/ids'
import { readNumber } from '../text/numbers'
import { splitPaymentAmount } from './classification'
import { isCharge, isExchangeReturn, isQuickItem, isRefundLine } from './lineKinds'
import { ONLINE_ORDER } from './payments'
import type { StoredSale, StoredSaleLine } from './records'

/** What goods that come back are worth. The question, the refund, the token and the server all ask here. */

/** Quantities keep their fractions, whose sums are not exact. */
export const QUANTITY_ROUNDING = 0.0001

export const soldQuantityOf = (line: StoredSaleLine) => readNumber(line.quantity ?? line.qty) ?? 1

export const unitPriceOf = (line: StoredSaleLine) =>
  readNumber(line.unit_price ?? line.selling_price ?? line.price) ?? 0

/** What one unit had cost when it was sold: 0 where nobody knew it, null where the line does not say. */
export function unitCostOf(line: StoredSaleLine): number | null {
  const unitCost = readNumber(line.cost_price)
  const cost = readNumber(line.line_cost)
  return unitCost || cost === null ? unitCost : cost / (Math.abs(soldQuantityOf(line)) || 1)
}

export function lineValueCents(line: StoredSaleLine): number {
  if (readNumber(line.line_total) !== null) return readCents(line.line_total)
  return toCents(soldQuantityOf(line) * unitPriceOf(line)) - readCents(line.discount_amount)
}

/** Gives back the value of an earlier bill's goods. */
export const isBillExchangeReturnLine = (line: StoredSaleLine) =>
  !isRefundLine(line) && (isExchangeReturn(line) || readCents(line.line_total) < 0)

/** Was sold here and has come back for a token. */
export const isExchangedLine = (line: StoredSaleLine) => Boolean(line.is_exchange || line.exchange_token_id)

/** A voucher that was sold may have been spent already. */
const sellsVoucher = (line: StoredSaleLine) =>
  Boolean(line.gift_voucher_code) ||
  (isQuickItem(line) && String(line.product_name).startsWith('Gift Voucher '))

export function isLineReturnable(line: StoredSaleLine): boolean {
  if (isRefundLine(line) || isExchangedLine(line) || isBillExchangeReturnLine(line)) return false
  if (sellsVoucher(line) || soldQuantityOf(line) <= 0) return false
  return isQuickItem(line) || (!isCharge(line) && Boolean(line.product_id || line.source_product_id))
}

/** Goods of a bill that have come back: a refunded line, or a product of an exchange token. */
export type EarlierReturn = Readonly<Record<string, unknown>>

export function isReturnOf(line: StoredSaleLine, earlier: EarlierReturn): boolean {
  const localId = earlier.local_sale_item_id ?? earlier.sale_item_local_id
  if (localId && line.local_id) return localId === line.local_id
  return (
    isServerId(earlier.sale_item_id) && Number(earlier.sale_item_id) === Number(line.server_id ?? line.id)
  )
}

/** A line of a bill, and how much of it has come back. */
export interface LineCount<Line> {
  line: Line
  returned: number
}

/** Quantities that came back, in one sum for all that the same lines may have sold. */
export type ReturnSums<Line> = Map<readonly LineCount<Line>[], number>

/** The same for the same goods. What was entered by its name has an id on its own line only. */
const goodsOf = ({ product_id, product_name }: EarlierReturn) =>
  isServerId(product_id) ? `#${product_id}` : String(product_name)

/** No shop sells as much, and sums stay exact when a part of them is taken off again. */
const MOST_RETURNED = 1e9

/**
 * Which lines returns mean and how much of each has come back, without holding each against each: a bill and what came
 * back of it may be long. An edit gives a bill new lines: what came back of the former ones counts against those that now
 * sell the same goods.
 */
export function returnCounter<Line extends StoredSaleLine>(lines: readonly Line[]) {
  const counts = lines.map((line): LineCount<Line> => ({ line, returned: 0 }))
  const byLocalId = groupBy(counts, ({ line }) => line.local_id)
  const byId = groupBy(counts, ({ line }) => Number(line.server_id ?? line.id))
  const sold = counts.filter(({ line }) => !isBillExchangeReturnLine(line))
  const byGoods = groupBy(sold, ({ line }) => goodsOf({ ...line }))
  /** The lines that a return names. */
  const namedBy = (one: EarlierReturn): readonly LineCount<Line>[] => {
    const localId = one.local_sale_item_id ?? one.sale_item_local_id
    const groups = [byLocalId.get(String(localId)), byId.get(Number(one.sale_item_id))]
    return groups.find(group => group?.every(({ line }) => isReturnOf(line, one))) ?? []
  }
  const alike = (one: EarlierReturn): readonly LineCount<Line>[] => byGoods.get(goodsOf(one)) ?? []
  return {
    isNamed: (one: EarlierReturn) => namedBy(one).length > 0,
    /** Older tills name no line. */
    soldAs: (one: EarlierReturn) => namedBy(one)[0] ?? alike(one).at(-1),
    sumUp(returns: readonly EarlierReturn[]): ReturnSums<Line> {
      const sums: ReturnSums<Line> = new Map()
      for (const one of returns) {
        const named = namedBy(one)
        const takers = named.length > 0 ? named : alike(one)
        const quantity = Math.min(MOST_RETURNED, Math.abs(readNumber(one.quantity) ?? 0))
        if (takers.length > 0) sums.set(takers, (sums.get(takers) ?? 0) + quantity)
      }
      return sums
    },
    /** Stands until the next sums are counted. */
    count(sums: ReturnSums<Line>): readonly LineCount<Line>[] {
      for (const count of counts) count.returned = 0
      // Who names a line comes before those who have a choice.
      const fewestFirst = [...sums].sort(([some], [others]) => some.length - others.length)
      for (const [takers, quantity] of fewestFirst) {
        let left = quantity
        for (const taker of takers) {
          // The last one takes what no other has room for.
          const room =
            taker === takers.at(-1) ? left : Math.max(0, soldQuantityOf(taker.line) - taker.returned)
          const taken = Math.min(left, room)
          taker.returned += taken
          left -= taken
        }
      }
      return counts
    },
  }
}

export function returnedQuantities(
  lines: readonly StoredSaleLine[],
  earlier: readonly EarlierReturn[],
): number[] {
  const { count, sumUp } = returnCounter(lines)
  return count(sumUp(earlier)).map(({ returned }) => moveStock(returned, 0))
}

export interface ReturnableLine {
  line: StoredSaleLine
  /** The units that have come back before. */
  returned: number
}

export const quantityLeft = ({ line, returned }: ReturnableLine) =>
  Math.max(0, moveStock(soldQuantityOf(line), -returned))

export interface ReturnChoice extends ReturnableLine {
  quantity: number
  /** In rupees, where the cashier has typed another discount than the units were sold with. */
  discount?: number | null
}

/** What the cashier has set for a chosen line. */
export interface ReturnLineEntry {
  /** Null while its field is empty. */
  quantity: number | null
  /** Absent: the discount that the units were sold with. Null is the same, with the field left empty. */
  discount?: number | null
  /** How many units the discount was typed for. It goes with them: half of them take half of it. */
  discountedQuantity?: number
}

/** The chosen lines of a bill by their keys. */
export type ReturnSelection = Readonly<Record<string, ReturnLineEntry | undefined>>

/** Counted from the start of the whole, so that parts taken one after the other add up to it to the cent. */
export function partOf(cents: number, whole: number, before: number, part: number): number {
  const upTo = (share: number) => toCents((cents * share) / whole / 100)
  return whole > 0 ? upTo(before + part) - upTo(before) : 0
}

/** The chosen units before their discount, that discount, and what is left: never more than they were sold for. */
export function returnedLineValue({ line, returned, quantity, discount }: ReturnChoice) {
  const sold = soldQuantityOf(line)
  const value = lineValueCents(line)
  const lineDiscount = readCents(line.discount_amount) || toCents(sold * unitPriceOf(line)) - value
  const soldCents = partOf(value, sold, returned, quantity)
  const grossCents =
    lineDiscount > 0 ? Math.max(soldCents, partOf(value + lineDiscount, sold, returned, quantity)) : soldCents
  const discountCents =
    discount == null ? grossCents - soldCents : Math.min(grossCents, Math.max(0, toCents(discount)))
  return { grossCents, discountCents, valueCents: Math.min(grossCents - discountCents, soldCents), soldCents }
}

/** Cents by payment method. */
type Shares = Readonly<Record<string, number>>

/** What the lines of a bill come to, and what the customer really gave for them. */
export interface BillWorth {
  linesCents: number
  paidCents: number
  /**
   * By which methods `paidCents` was paid and goes back: on this bill, or on one whose goods were handed in on it. What stands under a
   * credit sale was only promised, and so is what comes with the goods.
   */
  paidBy: Shares
}

/** What is paid so for an online order comes with its goods, or when they are fetched. */
export const isPaidWithGoods = (method: string) =>
  method === ONLINE_ORDER || /^((cash|card|pay) (on|at) |pay in store$)/.test(method)

/** Whether a bill only names this money, and nobody has it yet. */
export const isStillToCome = (sale: StoredSale | null, method: unknown) =>
  Boolean(sale?.is_undelivered) && isPaidWithGoods(String(method))

/** As long as the customer of an online order has not paid, a till must be able to take the money. */
export const awaitsMoney = (bill: StoredSale) =>
  Object.keys(splitPaymentAmount(bill.payment_method, 1)).some(method => isStillToCome(bill, method))

/** Nobody can pay back by "online order", and what a courier took in cash goes back in cash: both out of the drawer. */
export const paidBackBy = (method: string) =>
  method === ONLINE_ORDER || /^cash (on|at) /.test(method) ? 'cash' : method

/** Below 0 for money that went out. */
export const sharesOf = (method: unknown, cents: number): Shares =>
  Object.fromEntries(
    Object.entries(splitPaymentAmount(method, toRupees(cents))).map(([name, amount]) => [
      name,
      Math.sign(cents) * readCents(amount),
    ]),
  )

const inRupees = (shares: Shares) =>
  Object.fromEntries(Object.entries(shares).map(([name, cents]) => [name, toRupees(cents)]))

/** Some more was paid out than had come in by one method: what is left then lies under the others. */
function withinPaid(sums: Shares, paidCents: number): Shares {
  const given = Object.entries(sums).filter(([, cents]) => cents > 0)
  const credit = given.filter(([method]) => isCreditMethod(method))
  const owedCents = Math.min(
    paidCents,
    sumOf(credit, ([, cents]) => cents),
  )
  const money = Object.fromEntries(given.filter(([method]) => !isCreditMethod(method)))
  return { ...sharesOf(money, paidCents - owedCents), ...(owedCents > 0 && { [CREDIT_SALE]: owedCents }) }
}

/**
 * Goods that were handed in on this bill count at what had been paid for them. `originOf` gives the worth of the goods
 * from which they came; where that is unknown they count as they stand.
 */
export function billWorth(
  sale: StoredSale,
  lines: readonly StoredSaleLine[],
  originOf: (line: StoredSaleLine) => BillWorth | undefined = () => undefined,
): BillWorth {
  const { payment_method } = sale
  const returns = lines.filter(isBillExchangeReturnLine)
  const handedIn = (line: StoredSaleLine) => Math.abs(lineValueCents(line))
  const sharesFor = (line: StoredSaleLine) => {
    const origin = originOf(line)
    return origin?.linesCents
      ? sharesOf(inRupees(origin.paidBy), partOf(origin.paidCents, origin.linesCents, 0, handedIn(line)))
      : sharesOf(payment_method, handedIn(line))
  }
  const subtotal = readCents(sale.subtotal) || sumOf(lines, lineValueCents)
  const total = readCents(sale.total_amount ?? sale.total)
  const sums: Record<string, number> = {}
  for (const shares of [sharesOf(payment_method, total), ...returns.map(sharesFor)])
    for (const [name, cents] of Object.entries(shares)) {
      const method = isStillToCome(sale, name) ? name : paidBackBy(name)
      sums[method] = (sums[method] ?? 0) + cents
    }
  const paidCents = Math.max(
    0,
    sumOf(Object.values(sums), cents => cents),
  )
  return {
    linesCents: subtotal + sumOf(returns, handedIn),
    paidCents,
    paidBy: withinPaid(sums, paidCents),
  }
}

/** By which methods a bill's money goes back: those that paid for its goods, also where they came by an exchange. */
export function payBackMethod({ payment_method }: StoredSale, { paidCents, paidBy }: BillWorth): unknown {
  const own = sharesOf(payment_method, paidCents)
  const methods = Object.keys(paidBy)
  if (methods.every(method => own[method] === paidBy[method])) return payment_method
  return methods.length === 1 ? methods[0] : inRupees(paidBy)
}

/**
 * The money that goes back: the chosen lines with their share of the bill's discount and tax. Where the cashier has
 * lowered a value, exactly what he asks for, but never more than was paid.
 */
export function refundAmountCents(
  bill: { worth: BillWorth; lines: readonly ReturnableLine[] },
  choices: readonly ReturnChoice[],
): number {
  const { linesCents, paidCents } = bill.worth
  const sold = sumOf(choices, choice => returnedLineValue(choice).soldCents)
  const asked = sumOf(choices, choice => returnedLineValue(choice).valueCents)
  const before = sumOf(bill.lines, ({ line, returned }) =>
    partOf(lineValueCents(line), soldQuantityOf(line), 0, returned),
  )
  const paid = linesCents > 0 ? partOf(paidCents, linesCents, before, sold) : sold
  return asked < sold ? Math.min(asked, paid) : paid
}
