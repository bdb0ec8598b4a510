/*
 * Talks to listening servers through raw sockets, because a usual HTTP client would not send many
 * requests at once without waiting for answers. Most tests run the whole test server, while one
 * puts cutImpatient alone on a bare Fastify, where answers can be left open.
 */
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { setImmediate } from 'node:timers/promises'
import fastify from 'fastify'
import { expect, onTestFinished, test, vi } from 'vitest'
import { testServer } from '../testing'
import { cutImpatient } from './fairStart'

/**
 * The last item and the join before it make the empty line that ends a request, so that copies can
 * follow each other directly.
 */
const ask = (...head: string[]) => ['GET /api/health HTTP/1.1', 'host: x', ...head, '\r\n'].join('\r\n')

async function openCrowd(address: string, count: number): Promise<Socket[]> {
  // The server cuts some of these, and a socket error without a listener would be thrown.
  const crowd = Array.from({ length: count }, () =>
    connect(Number(new URL(address).port), '127.0.0.1').on('error', () => {}),
  )
  onTestFinished(() => {
    for (const socket of crowd) socket.destroy()
  })
  await Promise.all(crowd.map(socket => once(socket, 'connect')))
  return crowd
}

test('nothing is made of what a cut connection has sent', async () => {
  const { app, listen } = await testServer()
  const [socket] = await openCrowd(await listen(), 1)
  const made = vi.fn()
  app.server.on('request', made)
  socket?.write(ask().repeat(1000))
  await once(socket as Socket, 'close')
  // Ten may be unanswered at a time, and the one too many is counted here as well. The rest is
  // room for answers given meanwhile.
  expect(made.mock.calls.length).toBeLessThan(20)
})

test('each answer hears that its connection has ended, also those that wait for an earlier one', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  cutImpatient(app.server)
  const ended = vi.fn()
  // It never answers, so the other four stay waiting behind the first.
  app.get('/api/health', (_request, reply) => void reply.raw.once('close', ended))
  const [socket] = await openCrowd(await app.listen(), 1)
  socket?.write(ask().repeat(5))
  setTimeout(() => socket?.destroy(), 200)
  await expect.poll(() => ended.mock.calls.length).toBe(5)
})

test('nobody waits for those who have gone', async () => {
  const { app, listen } = await testServer()
  const crowd = await openCrowd(await listen(), 200)
  const come: Socket[] = []
  app.server.on('request', ({ socket }) => come.push(socket))
  for (const socket of crowd) socket.write(ask().repeat(10))
  while (come.length < 2000) await setImmediate()
  // A socket is listed once for each of its ten requests, hence the set.
  await Promise.all([...new Set(come)].map(socket => once(socket.destroy(), 'close')))
  let isAnswered = false
  void app.inject('/api/health').then(() => {
    isAnswered = true
  })
  let turns = 0
  for (; !isAnswered; turns++) await setImmediate()
  // At two begun in a turn, 2000 requests that kept their places could take 1000 turns.
  expect(turns).toBeLessThan(50)
})

test('when the memory would not hold all who wait, whoever has the most there is cut off', async () => {
  const { listen } = await testServer()
  const address = await listen()
  const [guest, ...crowd] = await openCrowd(address, 300)
  // Each counts for some 68,000 bytes, its headers and 8000 for itself. All 2990 would come to
  // about 203 MB, where 100 MB may wait.
  const heavy = ask('x-forwarded-for: 10.0.0.1', `x: ${'x'.repeat(60_000)}`).repeat(10)
  for (const socket of crowd) socket.write(heavy)
  await Promise.race(crowd.map(socket => once(socket, 'close')))
  guest?.write(ask('x-forwarded-for: 10.0.0.2'))
  const [answer] = await once(guest as Socket, 'data')
  expect(String(answer)).toContain('200 OK')
})

test('whoever asks for a socket before his first answer is cut off, and not kept for ever', async () => {
  const { listen } = await testServer()
  const [socket] = await openCrowd(await listen(), 1)
  // Both go out in one write, so that the upgrade arrives while the first is still unanswered.
  socket?.write(ask() + ask('connection: upgrade', 'upgrade: websocket'))
  await once(socket as Socket, 'close')
})
