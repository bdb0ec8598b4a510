/*
 * Queues two senders behind a piece of work that has not ended, closes one of them and checks who
 * gets the place.
 */
import { EventEmitter } from 'node:events'
import type { Socket } from 'node:net'
import { expect, test } from 'vitest'
import { turnsOfEach } from './turns'

test('whoever goes while he waits leaves his place, and those behind him get theirs', async () => {
  const takeTurn = turnsOfEach(1)
  let end = () => {}
  const first = takeTurn('shop', () => new Promise<void>(resolve => (end = resolve)))
  const done: string[] = []
  const senders = ['gone', 'here'].map(name => {
    const socket = new EventEmitter() as Socket
    const turn = takeTurn('shop', async () => done.push(name), socket)
    return { socket, turn }
  })
  // The first piece still holds the only place, so this one is refused while waiting and its work
  // never begins.
  senders[0]?.socket.emit('close')
  await expect(senders[0]?.turn).rejects.toThrow('Nobody waits')
  end()
  await Promise.all([first, senders[1]?.turn])
  expect(done).toEqual(['here'])
  // A connection that stays open would otherwise gather one listener for each turn it has waited
  // for.
  expect(senders[1]?.socket.listenerCount('close')).toBe(0)
})
