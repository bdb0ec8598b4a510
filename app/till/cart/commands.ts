import type { Till } from '../screen/tillStore'

const later = (): never => {
  throw new Error('not built yet')
}

/**
 * Does what a text says that ends in "+", "-" or "%", such as "3+" or "10%". False when it is no command at present:
 * then it is plain text. For keys, keypad and search bar alike.
 */
export const runCommand: (till: Till, text: string) => boolean = later

/** What Enter means for a text, before anything is looked up. */
export type EnteredText =
  | { kind: 'nothing' }
  | { kind: 'employee'; text: string; isCard: boolean }
  | { kind: 'accountPayment' }
  | { kind: 'billDiscount'; percent: number }
  | { kind: 'billDiscount'; cents: number }
  | { kind: 'customer'; text: string }
  | { kind: 'code'; code: string; lookUps: readonly ('bill' | 'voucher' | 'product' | 'exchangeToken')[] }

/** What the text means on this bill. `isScanned`: a scanner typed it. */
export const readEnteredText: (
  text: string,
  context: { hasLines: boolean; hasCustomer: boolean; isScanned: boolean },
) => EnteredText = later
