import { type Answering, answererOf } from './addressLimit'
import { Refusal } from './refusal'

/**
 * Of all for whom one founder answers: 20,000 photos of some 200 KB, and the lists that they come from. Tills send the rest
 * the next day. They stay for good, and the disk is everybody's.
 */
const BYTES_A_DAY = 5_000_000_000
const DAY_MS = 24 * 3600_000

let countedDay = 0
const counts = new Map<number, number>()

/** To be called with every file that a person sends or has fetched, before it is stored. */
export function countFile(person: Answering, bytes: number): void {
  const day = Math.floor(Date.now() / DAY_MS)
  if (day !== countedDay) counts.clear()
  countedDay = day
  const count = (counts.get(answererOf(person)) ?? 0) + bytes
  counts.set(answererOf(person), count)
  if (count > BYTES_A_DAY) throw new Refusal(429, 'Too many files were sent today. Please go on tomorrow.')
}
