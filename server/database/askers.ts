import { AsyncLocalStorage } from 'node:async_hooks'
import { Refusal } from '../http/refusal'
import { turnsOfEach } from '../http/turns'

interface Asking {
  who: readonly string[]
  isGone?: () => boolean
}

const asking = new AsyncLocalStorage<Asking>()
/** Changes of one business wait for each other anyway, and nobody's questions for them. */
const TURNS = { question: turnsOfEach(5), transaction: turnsOfEach(3) }

/**
 * Whatever `work` asks of the database, it asks for them. With hundreds of requests at once one person or business would
 * take all connections, and all others would wait behind them; so each has a few, and waits for his own. Once nobody is
 * there to hear the answer, nothing more is asked.
 */
export const askFor = <Result>(
  who: readonly string[],
  work: () => Result,
  isGone?: Asking['isGone'],
): Result => asking.run({ who, isGone }, work)

/** What is asked within `work` has its place already. */
export async function inTurn<Result>(kind: keyof typeof TURNS, work: () => Promise<Result>): Promise<Result> {
  const { who: [one, ...others] = [], isGone } = asking.getStore() ?? {}
  if (isGone?.()) throw new Refusal(499, 'Nobody waits for this any more.')
  return one === undefined ? work() : TURNS[kind](one, () => askFor(others, () => inTurn(kind, work), isGone))
}
