import { AsyncLocalStorage } from 'node:async_hooks'
import { turnsOfEach } from '../http/turns'

const askers = new AsyncLocalStorage<readonly string[]>()
/**
 * Changes of one business wait for each other anyway, and nobody's questions for them. The first asker has one turn less: he
 * may wait for somebody else's business, and those whom he works for go on.
 */
const TURNS = {
  question: { first: turnsOfEach(4), next: turnsOfEach(5) },
  transaction: { first: turnsOfEach(2), next: turnsOfEach(3) },
}

/**
 * Whatever `work` asks of the database, it asks for them. With hundreds of requests at once one person or business would
 * take all connections, and all others would wait behind them; so each has a few, and waits for his own.
 */
export const askFor = <Result>(who: readonly string[], work: () => Result): Result => askers.run(who, work)

const takeTurnAt = turnsOfEach(3)

/**
 * For a transaction that waits for those of a business or its online shop. Others need the connections meanwhile, and any
 * number of people may ask for the same one.
 */
export const atBusiness = <Result>(place: string, work: () => Promise<Result>): Promise<Result> =>
  // Whoever waits for his own turn keeps nobody from the business.
  inTurn('transaction', () => takeTurnAt(place, work))

/** The last of them, which is the founder of somebody who is signed in. */
export const presentAsker = (): string => askers.getStore()?.at(-1) ?? ''

/** He can end what his staff do, also once they have used up what all of them may. */
export const isFounder = (person: string, founder: string) => person.replace('person', 'founder') === founder

export const presentAskers = () => ({ person: askers.getStore()?.[0] ?? '', founder: presentAsker() })

/** What is asked within `work` has its place already. */
export function inTurn<Result>(
  kind: keyof typeof TURNS,
  work: () => Promise<Result>,
  place: 'first' | 'next' = 'first',
): Promise<Result> {
  const [one, ...others] = askers.getStore() ?? []
  if (one === undefined) return work()
  return TURNS[kind][place](one, () => askers.run(others, () => inTurn(kind, work, 'next')))
}
