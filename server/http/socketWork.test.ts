/*
 * Runs socketWork on a bare event emitter in place of a socket and checks that work begun by a
 * close listener still holds back `leave`.
 */
import { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import fastify from 'fastify'
import { expect, test, vi } from 'vitest'
import type { WebSocket } from 'ws'
import { socketWork } from './socketWork'

test('a socket that has closed keeps its place until its last work is done', async () => {
  const socket = new EventEmitter() as WebSocket
  const leave = vi.fn()
  const next = socketWork(fastify(), 'Test')(socket, ['somebody'], leave)
  let end = () => {}
  // Registered after the listener of socketWork, which waits a tick before it reads the end of the
  // queue, so this work is still counted.
  socket.on('close', () => next(() => new Promise<void>(resolve => (end = resolve))))
  next(() => sleep(10))
  socket.emit('close')
  await sleep(50)
  expect(leave).not.toHaveBeenCalled()
  end()
  await vi.waitFor(() => expect(leave).toHaveBeenCalledOnce())
})
