import { toCents, toRupees } from '../money'
import { plainText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { readStoredJson } from '../text/storedJson'
import type { StoredSale } from './records'

/**
 * Which stored sales count, and for how much. Every screen that adds up sales goes by these rules.
 *
 * A refund is a sale of its own, the receipt, with a negative total. A sale refunded whole is marked as a refund
 * too, but keeps its positive total.
 */

const statusOf = (sale: StoredSale) => String(sale.status ?? '').toLowerCase()
const amountOf = (sale: StoredSale) => readNumber(sale.total_amount ?? sale.total) ?? 0

export function isRefundSale(sale: StoredSale): boolean {
  const isMarked = sale.is_refund === true || sale.is_refund === 1 || sale.is_refund === '1'
  return isMarked || (readNumber(sale.refund_id) ?? 0) > 0
}

export const namesRefundedBill = (sale: StoredSale) =>
  Boolean(sale.refund_original_sale_id || sale.refund_original_sale_number)

/** The receipt of a refund. A bill on which more was handed in than bought has a negative total too. */
export function isRefundReceipt(sale: StoredSale): boolean {
  if (namesRefundedBill(sale)) return true
  return isRefundSale(sale) && !sale.is_exchange && amountOf(sale) < 0
}

export function isReportableSale(sale: StoredSale | null | undefined): sale is StoredSale {
  if (!sale || sale.deleted_at || sale._local_deleted) return false
  const status = statusOf(sale)
  if (status === 'refunded') return amountOf(sale) !== 0
  return status === '' || status === 'completed'
}

/** Counted sales make the number of bills and the gross sales. */
export function isCountedSale(sale: StoredSale | null | undefined): boolean {
  return isReportableSale(sale) && statusOf(sale) !== 'refunded' && !isRefundSale(sale) && amountOf(sale) >= 0
}

export function saleAmountCostProfit(sale: StoredSale): { amount: number; cost: number; profit: number } {
  const amount = amountOf(sale)
  const storedCost = readNumber(sale.total_cost) ?? 0
  const cost = amount < 0 ? -Math.abs(storedCost) : storedCost
  return { amount, cost, profit: readNumber(sale.gross_profit) ?? amount - cost }
}

const methodNames: Record<string, string> = {
  '': 'cash',
  mobile_payment: 'mobile',
  credit_card: 'card',
  debit_card: 'card',
}

/** For sums, which keep a shop's own methods apart. Marks and filters join more: `normalizePaymentMethodKey`. */
export function normalizePaymentMethod(method: unknown): string {
  const code = plainText(method)
  // Sums are objects, which have these names already.
  if (code === 'constructor' || code === '__proto__') return 'other'
  if (/^[a-z_]*$/.test(code) && !code.endsWith('_')) return methodNames[code] ?? code
  const start = code.slice(0, LONGEST_BUILT_IN)
  // A drawer's sums read those of all its bills, and one letter can stand for eighteen.
  if ((start.match(ANY_LETTER)?.length ?? 0) > 'cash'.length) return code
  const read = start.normalize('NFKD').replace(/[^\p{L}\p{N}]/gu, '')
  const inLatin = [...read].map(letter => LOOKS_LIKE[letter] ?? letter).join('')
  return ['cash', 'card'].find(builtIn => builtIn === inLatin) ?? code
}

/** Some symbols are read as letters, too. */
const ANY_LETTER = /[\p{L}\p{N}\p{So}]/gu

/** With all that may stand between their letters. Longer ones are normalised for minutes. */
const LONGEST_BUILT_IN = 30

/** In reports nobody tells "Cаsh" from "Cash", but no drawer would expect its money. */
const LOOKS_LIKE: Record<string, string> = { а: 'a', ɑ: 'a', α: 'a', с: 'c', ϲ: 'c', ѕ: 's', һ: 'h', ԁ: 'd' }

/** How much of an amount each method paid, in cents that add up. The parts of a split bill only say in which proportion. */
export function splitPaymentAmount(paymentMethod: unknown, amount: unknown): Record<string, number> {
  const whole = Math.abs(readNumber(amount) ?? 0)
  if (whole === 0) return {}
  const given = Object.entries(readPaymentSplit(paymentMethod))
  const parts = given
    .map(([method, part]) => [normalizePaymentMethod(method), Math.abs(readNumber(part) ?? 0)] as const)
    .filter(([, part]) => part > 0)
  const sum = parts.reduce((total, [, part]) => total + part, 0)
  if (sum === 0) {
    const isPlain = typeof paymentMethod === 'string' && !paymentMethod.trim().startsWith('{')
    return { [normalizePaymentMethod(isPlain ? paymentMethod : given[0]?.[0])]: whole }
  }

  const split: Record<string, number> = {}
  let [counted, shared] = [0, 0]
  // By name: the server's database keeps the methods in another order, and must find the odd cent at the same one.
  for (const [method, part] of parts.sort(([a], [b]) => (a < b ? -1 : 1))) {
    counted += part
    const cents = toCents((counted / sum) * whole) - shared
    shared += cents
    split[method] = toRupees(toCents(split[method] ?? 0) + cents)
  }
  return split
}

/** The methods of a split bill, stored as an object or as its JSON text; empty for a single method. */
export function readPaymentSplit(paymentMethod: unknown): object {
  if (typeof paymentMethod === 'string' && !paymentMethod.trim().startsWith('{')) return {}
  const split = readStoredJson(paymentMethod)
  return typeof split === 'object' && split !== null ? split : {}
}

interface SalesTotals {
  totalSales: number
  totalCost: number
  grossProfit: number
  /** By method; refunds lower the method they were paid back by. */
  paymentModes: Record<string, number>
}

export function summarizeSalesTotals(sales: readonly StoredSale[]): SalesTotals {
  const totals = { totalSales: 0, totalCost: 0, grossProfit: 0 }
  const modes = new Map<string, number>()
  for (const sale of sales) {
    if (!isReportableSale(sale)) continue
    const { amount, cost, profit } = saleAmountCostProfit(sale)
    totals.totalSales += amount
    totals.totalCost += cost
    totals.grossProfit += profit
    for (const [method, part] of Object.entries(splitPaymentAmount(sale.payment_method, amount))) {
      modes.set(method, (modes.get(method) ?? 0) + Math.sign(amount) * part)
    }
  }
  const paid = [...modes].map(([method, sum]) => [method, toRupees(toCents(sum))] as const)
  return { ...totals, paymentModes: Object.fromEntries(paid.filter(([, sum]) => sum !== 0)) }
}
