import { presentAskers } from '../database/askers'
import { allowanceOfADay } from '../http/allowanceOfADay'
import { Refusal } from '../http/refusal'

const mayStore = allowanceOfADay(5_000_000_000)
/** One cashier must not use up what his employer's shops have. */
const mayStoreHimself = allowanceOfADay(2_000_000_000)
/** More than a busy day of several tills. Whoever has not stored as much goes on, whatever his colleagues have done. */
const isLittle = allowanceOfADay(50_000_000)

/**
 * For new records, and for long ones that were changed, each with its whole length: a short edit writes all of it anew, and
 * the database gives the place of the former one back only after a while. Gives a function that counts them. Whatever the
 * server does by itself it may.
 */
export function requireRewriting(): (bytes: number) => void {
  const { person, founder } = presentAskers()
  // Whoever founded the business can always end what his staff do.
  const isFounder = person.replace('person', 'founder') === founder
  const mayGoOn = isFounder || isLittle(person, 0) || mayStore(founder, 0)
  if (founder && !(mayGoOn && mayStoreHimself(person, 0)))
    throw new Refusal(429, 'Too much was stored today. Your changes will be sent tomorrow.')
  return bytes => {
    if (!founder) return
    for (const count of [mayStoreHimself, isLittle]) count(person, bytes)
    mayStore(founder, bytes)
  }
}
