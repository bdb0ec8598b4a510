import { toCents } from '../../../common/money'
import { isBillLookupInput } from '../../../common/sale/billLink'
import { isEmployeeQrCode } from '../../../common/staff/cardCodes'
import { readTypedAmount } from '../../../common/text/typedAmount'
import { looksLikeGiftVoucherCode } from '../../../common/vouchers/codes'
import type { EnteredDiscount } from './discounts'

/** Where a code is looked for, in this order, until something is found. */
export type LookUp = 'bill' | 'voucher' | 'product' | 'customer' | 'exchangeTokenId' | 'exchangeTokenNumber'

/** What Enter means for a text, before anything is looked up. */
type EnteredText =
  | { kind: 'nothing' }
  | { kind: 'pay' }
  /** A customer pays on his account: the amount stands, a payment key is missing. */
  | { kind: 'accountPayment' }
  | { kind: 'billDiscount'; discount: EnteredDiscount }
  | { kind: 'employeeCard'; code: string }
  | { kind: 'employee'; text: string }
  | { kind: 'focusedResult' }
  | { kind: 'code'; code: string; lookUps: readonly LookUp[] }

export interface EntryContext {
  hasLines: boolean
  hasCustomer: boolean
  /** A scanner wrote the text, or a camera read it. */
  isScanned: boolean
  /** A card of the results was reached with the arrow keys. */
  hasFocusedResult: boolean
}

const NUMBER = '\\d+(?:,\\d{3})*(?:[.,]\\d+)?'
const PERCENT = new RegExp(`^(?:%\\s*(${NUMBER})|(${NUMBER})\\s*%)$`)
const AMOUNT = new RegExp(`^-\\s*(${NUMBER})$`)
/** No one pays ten million on account; codes of goods have eight digits and more. */
const ACCOUNT_AMOUNT = /^\d{1,7}(?:[.,][\d.,]*)?$/

type Recogniser = (text: string, context: EntryContext) => EnteredText | null

/** The first that knows the text decides. */
const recognisers: Recogniser[] = [
  (text, { hasLines }) => (text ? null : { kind: hasLines ? 'pay' : 'nothing' }),
  (text, { hasLines, hasCustomer, isScanned }) => {
    const digits = text.replace(/\s/g, '')
    const isAmount = ACCOUNT_AMOUNT.test(digits) && (readTypedAmount(digits) ?? 0) > 0
    return hasCustomer && !hasLines && !isScanned && isAmount ? { kind: 'accountPayment' } : null
  },
  (text, { isScanned }) => {
    const [, before, after] = PERCENT.exec(text) ?? []
    const [, amount] = AMOUNT.exec(text) ?? []
    const figure = readTypedAmount(before ?? after ?? amount ?? '')
    if (isScanned || figure === null) return null
    return { kind: 'billDiscount', discount: amount ? { cents: toCents(figure) } : { percent: figure } }
  },
  text => (isEmployeeQrCode(text) ? { kind: 'employeeCard', code: text } : null),
  text => (text.startsWith('&') ? { kind: 'employee', text: text.slice(1).trim() } : null),
  (text, { hasFocusedResult, isScanned }) =>
    hasFocusedResult && !isScanned && !text.startsWith('@') ? { kind: 'focusedResult' } : null,
  text => ({ kind: 'code', code: text, lookUps: lookUpsOf(text) }),
]

function lookUpsOf(text: string): LookUp[] {
  // The keypad of a phone hides the "#", so the six characters alone serve too.
  const isTokenNumber = /^(#.{5,7}|[A-HJ-NP-Z2-9]{6})$/i.test(text)
  const places: [LookUp, boolean][] = [
    ['bill', isBillLookupInput(text)],
    ['voucher', looksLikeGiftVoucherCode(text)],
    ['product', true],
    ['customer', text.startsWith('@')],
    ['exchangeTokenId', /^EXCH-/i.test(text)],
    ['exchangeTokenNumber', isTokenNumber],
  ]
  return places.filter(([, isPossible]) => isPossible).map(([place]) => place)
}

/** From text to meaning: the one field of the till takes codes, names, amounts and commands. */
export function readEnteredText(typed: string, context: EntryContext): EnteredText {
  const text = typed.trim()
  for (const recognise of recognisers) {
    const meaning = recognise(text, context)
    if (meaning) return meaning
  }
  return { kind: 'nothing' }
}
