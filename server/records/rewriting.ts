import { isFounder, presentAskers } from '../database/askers'
import { allowanceOfADay } from '../http/allowanceOfADay'
import { Refusal } from '../http/refusal'

const mayStore = allowanceOfADay(5_000_000_000)
/** One cashier must not use up what his employer's shops have. */
const mayStoreHimself = allowanceOfADay(2_000_000_000)

/**
 * For new records, and for long ones that were changed, each with its whole length: a short edit writes all of it anew, and
 * the database gives the place of the former one back only after a while. Gives a function that counts them. Whatever the
 * server does by itself it may.
 */
export function requireRewriting(): (bytes: number) => void {
  const { person, founder } = presentAskers()
  if (founder && !(mayStoreHimself(person, 0) && (mayStore(founder, 0) || isFounder(person, founder))))
    throw new Refusal(429, 'Too much was stored today. Your changes will be sent tomorrow.')
  return bytes => {
    if (!founder) return
    mayStoreHimself(person, bytes)
    mayStore(founder, bytes)
  }
}
