const DAY_MS = 24 * 3600_000

/** Counts bytes for all for whom one founder answers, and says whether they may go on for this day. */
export function allowanceOfADay(most: number): (founder: string, bytes: number) => boolean {
  let countedDay = 0
  const counts = new Map<string, number>()
  return (founder, bytes) => {
    const day = Math.floor(Date.now() / DAY_MS)
    if (day !== countedDay) counts.clear()
    countedDay = day
    const count = (counts.get(founder) ?? 0) + bytes
    counts.set(founder, count)
    return count <= most
  }
}
