import { type Answering, answererOf } from './addressLimit'
import { allowanceOfADay } from './allowanceOfADay'
import { Refusal } from './refusal'

/**
 * 20,000 photos of some 200 KB, and the lists that they come from. Tills send the rest the next day. They stay for good, and
 * the disk is everybody's.
 */
const mayStore = allowanceOfADay(5_000_000_000)

/** To be called with every file that a person sends or has fetched, before it is stored. */
export function countFile(person: Answering, bytes: number): void {
  if (!mayStore(String(answererOf(person)), bytes))
    throw new Refusal(429, 'Too many files were sent today. Please go on tomorrow.')
}
