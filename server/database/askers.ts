import { AsyncLocalStorage } from 'node:async_hooks'
import type { Socket } from 'node:net'
import { holdRead, type Work } from '../http/fullMemory'
import { Refusal } from '../http/refusal'
import { awaitShare, noteWork } from '../http/threadShare'
import { turnsOfEach } from '../http/turns'

interface Asking {
  /** Those whose turns are still to be taken. */
  who: readonly string[]
  /** Also when all turns are taken. */
  worker: string
  /** The request that it is done for. */
  request?: Work | undefined
  /** Whoever alone wants to know it: nothing is asked any more once he has gone. */
  sender?: Socket | undefined
}

const askers = new AsyncLocalStorage<Asking>()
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
export function askFor<Result>(
  who: readonly string[],
  work: () => Result,
  { request, sender }: Pick<Asking, 'request' | 'sender'> = askers.getStore() ?? {},
): Result {
  const [worker, begun] = [workerOf(who), performance.now()]
  try {
    return askers.run({ who, worker, request, sender }, work)
  } finally {
    noteWork(worker, begun)
  }
}

/** For whom the server's thread works at the moment. */
export const presentWorker = (): string => askers.getStore()?.worker ?? ''

export function noteRead(bytes: number): void {
  const { request } = askers.getStore() ?? {}
  if (request) holdRead(request, bytes)
}

/** What lasts longer than the question that has begun it would else count for its asker, also when it serves others. */
export const forNobody = <Result>(work: () => Result): Result => askers.run({ who: [], worker: '' }, work)

/** Who has the thread for all that they do. A founder has it for himself: he can still dismiss whoever keeps it busy. */
export const workerOf = ([person = '', ...others]: readonly string[]): string => {
  const founder = others.at(-1) ?? person
  return isFounder(person, founder) ? person : founder
}

const NO_MEMORY = 'The server has too much to do at the moment. Please try again in a minute.'

const takeTurnAt = turnsOfEach(3)

/**
 * For a transaction that waits for those of a business or its online shop. Others need the connections meanwhile, and any
 * number of people may ask for the same one.
 */
export const atBusiness = <Result>(place: string, work: () => Promise<Result>): Promise<Result> =>
  // Whoever waits for his own turn keeps nobody from the business.
  inTurn('transaction', () => takeTurnAt(place, work))

/** The last of them, which is the founder of somebody who is signed in. */
export const presentAsker = (): string => askers.getStore()?.who.at(-1) ?? ''

/** He can end what his staff do, also once they have used up what all of them may. */
export const isFounder = (person: string, founder: string) => person.replace('person', 'founder') === founder

export const presentAskers = () => ({ person: askers.getStore()?.who[0] ?? '', founder: presentAsker() })

/** What is asked within `work` has its place already. */
export function inTurn<Result>(
  kind: keyof typeof TURNS,
  work: () => Promise<Result>,
  place: 'first' | 'next' = 'first',
): Promise<Result> {
  const { who = [], worker = '', request, sender } = askers.getStore() ?? {}
  const [one, ...others] = who
  if (request?.isOver) return Promise.reject(new Refusal(503, NO_MEMORY))
  if (one === undefined) return place === 'next' ? sharing(worker, work, sender) : work()
  // A founder has places of his own, too: whoever keeps the thread busy holds those of the others while he waits.
  const lane = worker.startsWith('person') ? `${one} himself` : one
  const next = () => askers.run({ who: others, worker, request, sender }, () => inTurn(kind, work, 'next'))
  return TURNS[kind][place](lane, next, sender)
}

/** What is done with an answer is work, too: of many that were asked at once only the first would wait. */
async function sharing<Result>(
  worker: string,
  work: () => Promise<Result>,
  sender?: Socket,
): Promise<Result> {
  await awaitShare(worker, sender)
  const result = await work()
  await awaitShare(worker, sender)
  return result
}
