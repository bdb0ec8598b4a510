import { expect, onTestFinished, test } from 'vitest'
import { guardMemory, mayEnd, noteRead } from './fullMemory'

test('when the memory is full, whoever has read the most loses what is under way, and nobody else', async () => {
  let isShort = false
  onTestFinished(guardMemory(() => isShort, 10))
  const ended: string[] = []
  const begin = (who: string, work: string) => mayEnd(who, () => ended.push(`${who} ${work}`))
  begin('shop', 'sale')
  begin('reader', 'list')
  begin('reader', 'socket')
  const noteEnd = begin('reader', 'answered')
  noteEnd()
  noteRead('shop', 2000)
  noteRead('reader', 50_000_000)
  noteRead('gone', 90_000_000)
  expect(ended).toEqual([])
  isShort = true
  await expect.poll(() => ended.length).toBeGreaterThan(0)
  isShort = false
  expect(ended).toEqual(['reader list', 'reader socket'])
})
