import { presentAsker } from '../database/askers'
import { allowanceOfADay } from '../http/allowanceOfADay'
import { Refusal } from '../http/refusal'

/** Of those who ask now. Whatever the server does by itself it may. */
const mayRewrite = allowanceOfADay(5_000_000_000)

/**
 * For new records, and for long ones that were changed, each with its whole length: a short edit writes all of it anew, and
 * the database gives the place of the former one back only after a while. Gives a function that counts them.
 */
export function requireRewriting(): (bytes: number) => void {
  const founder = presentAsker()
  if (founder && !mayRewrite(founder, 0))
    throw new Refusal(429, 'Too much was stored today. Your changes will be sent tomorrow.')
  return bytes => {
    if (founder) mayRewrite(founder, bytes)
  }
}
