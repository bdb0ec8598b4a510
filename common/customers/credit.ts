import { readCents, sumOf, toRupees } from '../money'
import { splitPaymentAmount } from '../sale/classification'
import { plainText } from '../text/cleanText'
import { readStoredJson } from '../text/storedJson'

type Sale = Readonly<Record<string, unknown>>
type Part = readonly [method: unknown, cents: number]

export const CREDIT_SALE = 'credit_sale'

export const isCreditMethod = (method: unknown) =>
  /credit/i.test(String(method)) && /sale/i.test(String(method))

const creditIn = (parts: readonly Part[]) =>
  sumOf(parts, ([method, cents]) => (isCreditMethod(method) ? cents : 0))

/** `payments` first: `partial_payments` is one device's own copy, which an edit at another till does not reach. */
function paymentsOf({ payments, partial_payments }: Sale): Part[] {
  const list = [payments, partial_payments].find(one => Array.isArray(one) && one.length > 0)
  return Array.isArray(list)
    ? list.map(row => [row?.method, readCents(row?.amount_applied ?? row?.amount)])
    : []
}

/** The parts that the method of a split bill names as JSON; null for plain text. */
function splitOf(method: unknown): Part[] | null {
  const split = typeof method === 'string' && !/^\s*[[{]/.test(method) ? null : readStoredJson(method)
  if (typeof split !== 'object' || split === null) return null
  if (Array.isArray(split))
    return split.map(row => [row?.method, readCents(row?.amount ?? row?.amount_applied)])
  return Object.entries(split).map(([name, amount]) => [name, readCents(amount)])
}

/** What a bill adds to its customer's debt. A refund lowers it by the share that its bill had on credit. */
export function creditCentsOf(sale: Sale | null | undefined): number {
  if (!sale || sale.deleted_at) return 0
  const total = readCents(sale.total_amount ?? sale.total)
  const listed = total < 0 ? 0 : creditIn(paymentsOf(sale))
  if (listed > 0) return listed
  const split = splitOf(sale.payment_method)
  // By the sign alone: a bill that was refunded whole is marked as a refund too, and its own credit stands.
  // Of what is sold no part is below 0: it would take a debt away that nobody has paid.
  if (split) return total < 0 ? refundedShare(split, total) : creditIn(split.filter(([, cents]) => cents > 0))
  const method = plainText(sale.payment_method)
  if (!isCreditMethod(method)) return 0
  if (/^credit[\s_]*sale$/.test(method)) return total
  const written = readCents(
    /credit[\s_-]*sale\D{0,20}(\d[\d,]*(?:\.\d+)?)/.exec(method)?.[1]?.replaceAll(',', ''),
  )
  return total < 0 ? Math.max(total, 0 - written) : written
}

function refundedShare(split: readonly Part[], totalCents: number): number {
  const byMethod: Record<string, number> = {}
  for (const [method, cents] of split)
    byMethod[String(method)] = (byMethod[String(method)] ?? 0) + toRupees(cents)
  return 0 - creditShareOf(byMethod, totalCents)
}

/** How much of an amount these methods put on credit. */
function creditShareOf(method: unknown, cents: number): number {
  const shares = Object.entries(splitPaymentAmount(method, toRupees(cents)))
  return creditIn(shares.map(([name, amount]) => [name, readCents(amount)]))
}

export const getCreditAmountOnSale = (sale: Sale | null | undefined) => toRupees(creditCentsOf(sale))
