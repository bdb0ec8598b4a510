/*
 * Plays a shortage of memory by a flag and records whose work the guard ends. Sizes are only
 * claimed, so no real memory is filled.
 */
import { expect, onTestFinished, test } from 'vitest'
import { beginWork, endWork, guardMemory, holdRead } from './fullMemory'

test('when the memory is full, whoever has read the most loses what is under way, and nobody else', async () => {
  let isShort = false
  onTestFinished(guardMemory(() => isShort, 10))
  const ended: string[] = []
  function begin(who: string, name: string, bytes = 0) {
    const work = beginWork(who, () => ended.push(`${who} ${name}`))
    work.bytes = bytes
    return work
  }
  begin('shop', 'sale', 2000)
  // It reads much, but keeps none of it.
  const pieces = Array.from({ length: 5 }, () => begin('download', 'piece', 15_000_000))
  for (const piece of pieces) endWork(piece)
  begin('download', 'file')
  // Founder 5 and person 5 are expected to count as one, with 40 + 45 = 85 million bytes. That is
  // more than the 60 million of founder 6, whose single list is the largest.
  begin('founder 5', 'body', 40_000_000)
  begin('person 5', 'list', 45_000_000)
  begin('founder 6', 'list', 60_000_000)
  // Its 90 million would be the most of all if ended work still counted.
  endWork(begin('gone', 'list', 90_000_000))
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(ended).toEqual([])
  isShort = true
  await expect.poll(() => ended.length).toBeGreaterThan(0)
  isShort = false
  expect(ended).toEqual(['founder 5 body', 'person 5 list'])
})

test('what a request has read counts for it while it waits, also once its sender has gone', async () => {
  let isShort = false
  onTestFinished(guardMemory(() => isShort, 10))
  const request = beginWork('reader', () => {})
  endWork(request)
  // Held only after the work has ended, as when a read comes in for a sender who has left.
  holdRead(request, 200_000_000)
  isShort = true
  await expect.poll(() => request.isOver).toBe(true)
})
