import { type Answering, answererOf } from './addressLimit'
import { Refusal } from './refusal'

const DAY_MS = 24 * 3600_000

/** Counts bytes for all for whom one founder answers, and says whether they may go on for this day. */
function allowanceOfADay(most: number): (person: Answering, bytes: number) => boolean {
  let countedDay = 0
  const counts = new Map<number, number>()
  return (person, bytes) => {
    const day = Math.floor(Date.now() / DAY_MS)
    if (day !== countedDay) counts.clear()
    countedDay = day
    const count = (counts.get(answererOf(person)) ?? 0) + bytes
    counts.set(answererOf(person), count)
    return count <= most
  }
}

/**
 * 20,000 photos of some 200 KB, and the lists that they come from. Tills send the rest the next day. They stay for good, and
 * the disk is everybody's.
 */
const mayStore = allowanceOfADay(5_000_000_000)

/** To be called with every file that a person sends or has fetched, before it is stored. */
export function countFile(person: Answering, bytes: number): void {
  if (!mayStore(person, bytes))
    throw new Refusal(429, 'Too many files were sent today. Please go on tomorrow.')
}

/**
 * For long records that were changed, each with its whole length: a short edit writes all of it anew, and the database
 * gives the place of the former one back only after a while.
 */
export const mayRewrite = allowanceOfADay(5_000_000_000)
