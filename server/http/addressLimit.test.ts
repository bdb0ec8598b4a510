import type { FastifyRequest } from 'fastify'
import { expect, test } from 'vitest'
import { oneByOne } from './addressLimit'

test('however much an address asks for, one thing is done at a time, and others do not wait for it', async () => {
  const takeTurn = oneByOne()
  const answered: string[] = []
  const ask = (ip: string, name: string) =>
    takeTurn({ ip } as FastifyRequest, async () => {
      await new Promise(resolve => setTimeout(resolve, 20))
      answered.push(name)
    })
  const stranger = ['first', 'second', 'third'].map(name => ask('10.0.0.1', name))
  await Promise.all([...stranger, ask('10.0.0.2', 'shopper')])
  expect(answered).toEqual(['first', 'shopper', 'second', 'third'])
})
