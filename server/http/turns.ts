type TakeTurn = <Result>(work: () => Promise<Result>) => Promise<Result>

/**
 * Lets only so many pieces of work run at a time, the others in their order:
 *
 *     const takeTurn = turns(8)
 *     const rows = await takeTurn(() => readManyRows())
 */
export function turns(places: number): TakeTurn {
  let free = places
  const waiting: (() => void)[] = []
  return async work => {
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

/** The same for each business by itself: with many requests at once one would take all connections to the database. */
export function turnsOfBusiness(places: number) {
  const turnsOf = new Map<number, TakeTurn>()
  return <Result>(businessId: number, work: () => Promise<Result>): Promise<Result> => {
    const takeTurn = turnsOf.get(businessId) ?? turns(places)
    turnsOf.set(businessId, takeTurn)
    return takeTurn(work)
  }
}
