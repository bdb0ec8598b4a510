import { setImmediate as othersTurn, setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { askFor, inTurn, presentWorker } from '../database/askers'
import { shareThread } from './threadShare'

test('whoever keeps the thread busy waits, and others and his employer do not', async () => {
  onTestFinished(shareThread(presentWorker, { freeMs: 200, lookEveryMs: 50 }))
  const keepBusy = async () => {
    await othersTurn()
    for (const end = performance.now() + 100; performance.now() < end; );
  }
  const cashier = ['person 2', 'business 1', 'founder 1']
  // None of its pieces lasts long, and most come after something else has been waited for.
  for (let piece = 0; piece < 8; piece++) await askFor(cashier, keepBusy)

  const answered: string[] = []
  const ask = (...who: string[]) =>
    askFor(who, () => inTurn('question', async () => void answered.push(who[0] ?? '')))
  const waiting = ask(...cashier)
  await Promise.all([ask('person 3', 'business 2', 'founder 3'), ask('person 1', 'business 1', 'founder 1')])
  await sleep(100)
  expect(answered).toEqual(['person 3', 'person 1'])
  await waiting
  expect(answered).toHaveLength(3)
})
