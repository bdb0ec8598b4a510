/*
 * Works out which payment methods a stored bill used and how much each accounts for, whether the
 * bill holds a list of payments, JSON text or a plain name. The different shapes are first read
 * into pairs of method and cents, then the names are brought to one key and added up. The filter
 * and the list of methods both build on that result, so they agree on what counts as the same
 * method.
 */
import { readCents, toRupees } from '../money'
import { plainText } from '../text/cleanText'
import { readStoredJson } from '../text/storedJson'
import { billTotalCents } from './billKind'
import type { StoredSale } from './records'

interface PaymentPart {
  key: string
  label: string
  /** Negative on a refund. */
  amount: number
}

/**
 * Looked up after spaces and hyphens have become underscores, so a new spelling must be entered
 * with underscores.
 */
const SAME_AS = new Map([
  ['credit_card', 'card'],
  ['debit', 'card'],
  ['debit_card', 'card'],
  ['credit_sale', 'credit'],
  ['bank_transfer', 'bank'],
  ['transfer', 'bank'],
  ['mobile_payment', 'mobile'],
  ['check', 'cheque'],
])

/** One key for all spellings of a way to pay. */
export function normalizePaymentMethodKey(name: unknown): string {
  const key = plainText(name).replace(/[\s-]+/g, '_')
  return SAME_AS.get(key) ?? key
}

function paymentMethodLabel(key: string): string {
  return key === 'qr' ? 'QR' : key.charAt(0).toUpperCase() + key.slice(1).replaceAll('_', ' ')
}

type Entry = readonly [method: unknown, cents: number]

function readEntries(value: unknown, totalCents: number): Entry[] {
  // Text that doesn't open with a brace or bracket is taken as names. Each name gets the full
  // total, so "Cash + Card" on a bill of 100 yields 100 twice.
  if (typeof value === 'string' && !/^\s*[{[]/.test(value)) {
    // "Cash + Card" does not say how much each paid.
    return value.split(/[+/&,]|\band\b/i).map(method => [method, totalCents])
  }
  const stored = readStoredJson(value)
  if (Array.isArray(stored)) {
    return stored.map(one => [
      one?.method || one?.method_code || one?.type || 'cash',
      readCents(one?.amount ?? one?.amount_applied ?? one?.value),
    ])
  }
  if (typeof stored !== 'object' || stored === null) return []
  // The form that a split bill's method text has: `{"card":60,"cash":40.01}` gives 6000 and 4001
  // cents.
  return Object.entries(stored).map(([method, amount]) => [method, readCents(amount)])
}

/** The ways in which a bill was paid, each once: for marks and filters. Sums go by `splitPaymentAmount`. */
export function getBillPaymentParts(bill: StoredSale): PaymentPart[] {
  const { payments } = bill
  const stored = Array.isArray(payments) && payments.length > 0 ? payments : bill.payment_method
  const sums = new Map<string, number>()
  for (const [method, cents] of readEntries(stored, billTotalCents(bill))) {
    const key = normalizePaymentMethodKey(method)
    // Entries of zero are skipped, so a bill with a total of 0 and only a method name has no
    // parts.
    if (key && cents !== 0) sums.set(key, (sums.get(key) ?? 0) + cents)
  }
  return [...sums].map(([key, cents]) => ({ key, label: paymentMethodLabel(key), amount: toRupees(cents) }))
}

export const billHasPaymentMethod = (bill: StoredSale, method: string) =>
  !method || getBillPaymentParts(bill).some(({ key }) => key === normalizePaymentMethodKey(method))

/** In the order in which they first appear. */
export function collectBillPaymentMethods(bills: readonly StoredSale[]): { key: string; label: string }[] {
  // A repeated key keeps its first place in the map, and its label is the same each time because
  // it derives from the key.
  const labels = new Map(bills.flatMap(getBillPaymentParts).map(({ key, label }) => [key, label]))
  return [...labels].map(([key, label]) => ({ key, label }))
}
