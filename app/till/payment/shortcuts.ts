import type { Till } from '../screen/tillStore'

/**
 * A key went down that may pay, such as "." after an amount: `typed` stands in the search bar before it. True when it
 * does; the key is then not typed. Keys of a scanner never come here.
 */
export function pressPaymentShortcut(_till: Till, _typed: string, _key: string): boolean {
  return false
}

/** Every key that comes up: one that was pressed for a payment pays now. */
export function releasePaymentShortcut(_till: Till, _key: string): void {}

/** Enter with nothing typed: the bill goes to payment. */
export function startPayment(_till: Till): void {}
