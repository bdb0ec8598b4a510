/**
 * Lets only so many pieces of work run at a time, the others in their order:
 *
 *     const takeTurn = turns(8)
 *     const rows = await takeTurn(() => readManyRows())
 */
export function turns(places: number) {
  let free = places
  const waiting: (() => void)[] = []
  return async <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (free > 0) free -= 1
    else await new Promise<void>(resolve => waiting.push(resolve))
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else free += 1
    }
  }
}
