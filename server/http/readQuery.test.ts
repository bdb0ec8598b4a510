/*
 * Checks how readQuery decodes an address, and how much heap each result holds on to.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { readQuery } from './readQuery'

test('a long address keeps no more than it says', () => {
  expect({ ...readQuery('a=1+2%2B&a=%ff&b') }).toEqual({ a: ['1 2+', '\ufffd'], b: '' })
  setFlagsFromString('--expose-gc')
  const clearUp: () => void = runInNewContext('gc')
  clearUp()
  const before = process.memoryUsage().heapUsed
  // Kept in an array so that the second collection can't free them: each text has some 50,000
  // characters.
  const kept = Array.from({ length: 100 }, (_, n) => readQuery(`x=${n}${'a+'.repeat(25_000)}`))
  clearUp()
  expect((process.memoryUsage().heapUsed - before) / kept.length).toBeLessThan(200_000)
})
