/*
 * Lets a crowd of paused connections ask a real server for large answers, and checks that
 * boundUnread cuts most of them and still serves a reader.
 */
import { once } from 'node:events'
import { type AddressInfo, connect } from 'node:net'
import fastify from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import { boundUnread } from './unreadAnswers'

test('who reads none of his answers loses connections before they fill the memory, and others are answered', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  boundUnread(app)
  app.get('/', () => Buffer.alloc(20e6))
  await app.listen()
  const { port } = app.server.address() as AddressInfo
  let open = 0
  app.server.on('connection', socket => {
    open += 1
    socket.once('close', () => {
      open -= 1
    })
  })
  const crowd = Array.from({ length: 30 }, () => connect(port, '127.0.0.1').pause())
  onTestFinished(() => {
    for (const socket of crowd) socket.destroy()
  })
  for (const socket of crowd) {
    await once(socket, 'connect')
    // Thirty connections ask for three answers of 20 MB each, 1.8 GB against a limit of 300 MB.
    socket.write('GET / HTTP/1.1\r\nhost: x\r\n\r\n'.repeat(3))
  }
  // With all three answers counted a connection holds 60 MB, so five of them fill the limit.
  await expect.poll(() => open).toBeLessThan(10)
  // This comes from the same address as the crowd, but the connection with the most unread is cut
  // first.
  const answer = await fetch(`http://127.0.0.1:${port}/`)
  expect((await answer.arrayBuffer()).byteLength).toBe(20e6)
})
