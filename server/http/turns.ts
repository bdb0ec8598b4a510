import type { Socket } from 'node:net'
import { Refusal } from './refusal'

/** Whoever has a `sender` waits only as long as that one does: thousands may ask and go. */
type TakeTurn = <Result>(work: () => Promise<Result>, sender?: Socket) => Promise<Result>

/** One for all: thousands may go at once, and each new error costs time. */
export const SENDER_HAS_GONE = new Refusal(499, 'Nobody waits for this any more.')

/**
 * Lets only so many pieces of work run at a time, the others in their order:
 *
 *     const takeTurn = turns(8)
 *     const rows = await takeTurn(() => readManyRows())
 */
export function turns(places: number): TakeTurn {
  let free = places
  const waiting = new Set<() => void>()
  const wait = (sender?: Socket) =>
    new Promise<void>((resolve, reject) => {
      if (sender?.destroyed) return reject(SENDER_HAS_GONE)
      const begin = () => {
        sender?.off('close', leave)
        resolve()
      }
      const leave = () => {
        waiting.delete(begin)
        reject(SENDER_HAS_GONE)
      }
      waiting.add(begin)
      sender?.once('close', leave)
    })
  return async (work, sender) => {
    if (free > 0) free -= 1
    else await wait(sender)
    try {
      return await work()
    } finally {
      const [next] = waiting
      if (next) {
        waiting.delete(next)
        next()
      } else free += 1
    }
  }
}

/** The same for each of many, who are forgotten once they wait for nothing. */
export function turnsOfEach(places: number) {
  const open = new Map<string, { takeTurn: TakeTurn; count: number }>()
  return async <Result>(who: string, work: () => Promise<Result>, sender?: Socket): Promise<Result> => {
    const his = open.get(who) ?? { takeTurn: turns(places), count: 0 }
    open.set(who, his)
    his.count += 1
    try {
      return await his.takeTurn(work, sender)
    } finally {
      his.count -= 1
      if (his.count === 0) open.delete(who)
    }
  }
}

/** So many of all together, and `ofEach` of one: whoever asks for much waits for his own, and nobody else behind all of it. */
export function fairTurns(places: number, ofEach = 1) {
  const takeTurn = turns(places)
  const takeTurnOfHis = turnsOfEach(ofEach)
  return <Result>(who: string, work: () => Promise<Result>): Promise<Result> =>
    takeTurnOfHis(who, () => takeTurn(work))
}
