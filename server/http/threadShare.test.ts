/*
 * Keeps the real thread busy and checks whom shareThread then holds back, and under whose name the
 * work after a database answer is noted.
 */
import { setImmediate as othersTurn, setTimeout as sleep } from 'node:timers/promises'
import { expect, inject, onTestFinished, test } from 'vitest'
import { askFor, inTurn, presentWorker } from '../database/askers'
import { connectDatabase } from '../database/database'
import { shareThread } from './threadShare'

test('whoever keeps the thread busy waits, and others and his employer do not', async () => {
  onTestFinished(shareThread(presentWorker, { freeMs: 200, lookEveryMs: 50 }))
  const keepBusy = async () => {
    await othersTurn()
    // Blocks on purpose: nothing is measured until the thread was busy for more than 0.7 of the
    // time between two looks.
    for (const end = performance.now() + 100; performance.now() < end; );
  }
  const cashier = ['person 2', 'business 1', 'founder 1']
  // None of its pieces lasts long, and most come after something else has been waited for.
  for (let piece = 0; piece < 8; piece++) await askFor(cashier, keepBusy)

  const answered: string[] = []
  const ask = (...who: string[]) =>
    askFor(who, () => inTurn('question', async () => void answered.push(who[0] ?? '')))
  // Asks first, so only the wait for his share can put him behind the other two.
  const waiting = ask(...cashier)
  await Promise.all([ask('person 3', 'business 2', 'founder 3'), ask('person 1', 'business 1', 'founder 1')])
  // A quarter of the time that passes is forgiven, so counted pieces leave him with about 100,
  // 175, then 250 ms. After seven he has some 550 and needs about 1400 ms to come down to the free
  // 200: he still waits after these 100.
  await sleep(100)
  expect(answered).toEqual(['person 3', 'person 1'])
  await waiting
  expect(answered).toHaveLength(3)
})

test('what is read from the database does not count for whoever was the first on that connection', async () => {
  const workers = new Set<string>()
  const note = () => {
    workers.add(presentWorker())
    return ''
  }
  onTestFinished(shareThread(note, { lookEveryMs: 20 }))
  // With a single connection the reader has to use the one that was opened for the neighbour.
  const database = connectDatabase({ ...inject('testDatabase'), max: 1 })
  onTestFinished(() => database.close())
  await askFor(['neighbour'], () => database.query('select 1'))
  // It is shared only once it has been busy.
  for (const end = performance.now() + 200; performance.now() < end; );
  await expect.poll(() => workers.size).toBeGreaterThan(0)
  workers.clear()
  await askFor(['reader'], () => database.query('select number from generate_series(1, 100000) number'))
  expect([...workers].sort()).toEqual(['', 'reader'])
})
