/*
 * Checks acceptMore with real connections: a server with a busy event loop takes 200 of them, and
 * its port refuses the next one after closing.
 */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { acceptMore } from './acceptMore'

test('many connections are taken in one turn of a busy server, and none once it ends', async () => {
  const server = createServer(socket => socket.end('x')).listen(0)
  await once(server, 'listening')
  const close = await acceptMore(server)
  let turns = 0
  let isBusy = true
  // Blocks for 5 ms, then plans the next turn. At one connection a turn, 200 would need about 200
  // turns.
  const turn = () => {
    turns += 1
    const until = performance.now() + 5
    while (performance.now() < until);
    if (isBusy) setImmediate(turn)
  }
  onTestFinished(() => {
    isBusy = false
  })
  const { port } = server.address() as AddressInfo
  const sockets = Array.from({ length: 200 }, () => connect(port).resume())
  const closed = sockets.map(socket => once(socket, 'close'))
  await Promise.all(sockets.map(socket => once(socket, 'connect')))
  turn()
  await Promise.all(closed)
  expect(turns).toBeLessThan(100)
  isBusy = false

  // The further handles must close as well, or the port would still take connections.
  close()
  server.close()
  await once(server, 'close')
  await expect(once(connect(port), 'connect')).rejects.toThrow('ECONNREFUSED')
})
