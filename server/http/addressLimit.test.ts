/*
 * Checks that oneByOne works for an address one request at a time without holding up others, that
 * a flood is refused or dropped, and that askersOf joins the many networks of one line.
 */
import type { FastifyRequest } from 'fastify'
import { expect, test, vi } from 'vitest'
import { askFor, inTurn } from '../database/askers'
import { askersOf, oneByOne } from './addressLimit'

test('however much an address asks for, one thing is done at a time, and others do not wait for it', async () => {
  const takeTurn = oneByOne()
  const answered: string[] = []
  const ask = (ip: string, name: string) =>
    takeTurn({ ip, socket: { destroyed: false } } as FastifyRequest, async () => {
      await new Promise(resolve => setTimeout(resolve, 20))
      answered.push(name)
    })
  // The shopper asks last, but from another address, so he starts beside 'first' and is done
  // before 'second'.
  const stranger = ['first', 'second', 'third'].map(name => ask('10.0.0.1', name))
  await Promise.all([...stranger, ask('10.0.1.0', 'shopper')])
  expect(answered).toEqual(['first', 'shopper', 'second', 'third'])
})

test('a flood leaves no queue behind', async () => {
  const takeTurn = oneByOne()
  const work = vi.fn(async () => {})
  const socket = { destroyed: false }
  const flood = Array.from({ length: 100 }, () =>
    takeTurn({ ip: '10.0.0.1', socket } as FastifyRequest, work).catch(({ status }) => status),
  )
  // Of 100 requests, 40 found a place: one is at work and 39 wait. Their turns now end in
  // requireAsker, before the work.
  socket.destroyed = true
  const refused = await Promise.all(flood)
  expect([work.mock.calls.length, refused.filter(status => status === 429).length]).toEqual([1, 60])
})

test('the many networks of one line have as few connections to the database as one', async () => {
  let [open, most] = [0, 0]
  const change = async () => {
    most = Math.max(most, ++open)
    await new Promise(resolve => setTimeout(resolve, 5))
    open--
  }
  // Number 0 gives 2001:db8:7:1000::1 and number 19 gives 2001:db8:7:2900::1. Their first 56 bits
  // differ, but the first 48 are the same, so they share a line.
  const ask = (number: number) =>
    askFor(askersOf({ ip: `2001:db8:7:${10 + number}00::1`, session: null }), () =>
      inTurn('transaction', change),
    )
  await Promise.all(Array.from({ length: 20 }, (_, number) => ask(number)))
  expect(most).toBe(3)
})
