/*
 * Checks what boundMemory does when clients make a fastify server hold too much: answers that
 * nobody reads, answers to closed connections, bodies that never end, and streams. Raw sockets
 * play these clients, because fetch cannot be made to behave so badly. The first three tests end
 * with an ordinary fetch that must still be answered in full. The last one is about HEAD requests,
 * whose streams have no reader.
 */
import { once } from 'node:events'
import { type AddressInfo, connect } from 'node:net'
import { Readable } from 'node:stream'
import fastify from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import { boundMemory } from './boundMemory'

test('who reads none of his answers loses connections before they fill the memory, and others are answered', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  boundMemory(app)
  app.get('/', () => Buffer.alloc(20e6))
  await app.listen()
  const { port } = app.server.address() as AddressInfo
  let open = 0
  // Counted at the server, because a paused client may not notice that its connection was closed.
  app.server.on('connection', socket => {
    open += 1
    socket.once('close', () => {
      open -= 1
    })
  })
  // Paused sockets take nothing out of their connection, so the answers pile up at the server.
  // With three requests each, 30 sockets ask for 90 answers of 20 MB, 1.8 GB together.
  const crowd = Array.from({ length: 30 }, () => connect(port, '127.0.0.1').pause())
  onTestFinished(() => {
    for (const socket of crowd) socket.destroy()
  })
  for (const socket of crowd) {
    await once(socket, 'connect')
    socket.write('GET / HTTP/1.1\r\nhost: x\r\n\r\n'.repeat(3))
  }
  await expect.poll(() => open).toBeLessThan(10)
  const answer = await fetch(`http://127.0.0.1:${port}/`)
  expect((await answer.arrayBuffer()).byteLength).toBe(20e6)
})

test('answers to those who have hung up take no room from others', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  boundMemory(app)
  let asked = 0
  let answer = () => {}
  // Holds all handlers back, so that their answers of 20 MB are made only after the askers have
  // gone.
  const answered = new Promise<void>(resolve => {
    answer = resolve
  })
  app.get('/', async ({ ip }) => {
    if (ip) asked += 1
    await answered
    return Buffer.alloc(20e6)
  })
  app.get('/large', () => Buffer.alloc(30e6))
  await app.listen()
  const { port } = app.server.address() as AddressInfo
  const open = () => new Promise<number>(resolve => app.server.getConnections((_, count) => resolve(count)))
  const gone = Array.from({ length: 20 }, () => connect(port, '127.0.0.1'))
  for (const socket of gone) socket.write('GET / HTTP/1.1\r\nhost: x\r\n\r\n')
  // Every request must have reached its handler before the sockets are destroyed, or fewer than 20
  // answers would be made.
  await expect.poll(() => asked).toBe(gone.length)
  for (const socket of gone) socket.destroy()
  // The server has to notice the hang-ups first; only then are the answers let go.
  await expect.poll(open).toBe(0)
  answer()
  const large = await fetch(`http://127.0.0.1:${port}/large`)
  expect((await large.arrayBuffer()).byteLength).toBe(30e6)
})

test.each(['application/json', 'multipart/form-data'])(
  'bodies of %s that never end lose connections before they fill the memory, and others are read',
  async type => {
    const app = fastify({ bodyLimit: 100e6 })
    onTestFinished(() => app.close())
    boundMemory(app)
    // Fastify has no parser of its own for this type and would refuse it with 415 without reading
    // the body.
    app.addContentTypeParser('multipart/form-data', { parseAs: 'buffer' }, async () => ({}))
    app.post('/', async request => Object(request.body))
    await app.listen()
    const { port } = app.server.address() as AddressInfo
    // A connection that the server cuts can end in an 'error' event, which would be thrown if
    // nobody listened.
    const crowd = Array.from({ length: 10 }, () => connect(port, '127.0.0.1').on('error', () => {}))
    onTestFinished(() => {
      for (const socket of crowd) socket.destroy()
    })
    let open = crowd.length
    for (const socket of crowd)
      socket.once('close', () => {
        open -= 1
      })
    // Each head announces 90 MB, which is below the bodyLimit, but a single byte follows. So the
    // five closed connections cannot have been chosen for the bytes they had sent.
    const head = ['POST / HTTP/1.1', 'host: x', `content-type: ${type}`, 'content-length: 90000000']
    for (const socket of crowd) socket.write(`${head.join('\r\n')}\r\n\r\n{`)
    await expect.poll(() => open).toBe(5)
    const body = JSON.stringify({ soap: 'x'.repeat(20_000) })
    const headers = { 'content-type': 'application/json' }
    const answer = await fetch(`http://127.0.0.1:${port}/`, { method: 'POST', headers, body })
    expect(await answer.text()).toBe(body)
  },
)

test('a streamed answer counts with what lies in its connection', { timeout: 30_000 }, async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  boundMemory(app)
  // Two parts of 20 MB for each of 30 connections make 1.2 GB. A stream tells no length
  // beforehand, unlike the buffers above.
  app.get('/', () => Readable.from([Buffer.alloc(20e6), Buffer.alloc(20e6)]))
  await app.listen()
  const { port } = app.server.address() as AddressInfo
  let closed = 0
  app.server.on('connection', socket => {
    socket.once('close', () => {
      closed += 1
    })
  })
  const crowd = Array.from({ length: 30 }, () => connect(port, '127.0.0.1').pause())
  onTestFinished(() => {
    for (const socket of crowd) socket.destroy()
  })
  for (const socket of crowd) socket.write('GET / HTTP/1.1\r\nhost: x\r\n\r\n')
  await expect.poll(() => closed, { timeout: 20_000 }).toBeGreaterThan(20)
})

test('nothing is read on for whoever asked for the head of an answer only', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  boundMemory(app)
  // These streams never give data and never end, so destroyed becomes true only if somebody
  // destroys them.
  const answers = [1, 2].map(() => new Readable({ read: () => {} }))
  // Fastify answers HEAD for a GET route by itself. The route below declares its own HEAD handler,
  // and the length it sets must reach the client.
  app.get('/', (_request, reply) => reply.send(answers[0]))
  app.head('/of-its-own', (_request, reply) => reply.header('content-length', 9).send(answers[1]))
  expect((await app.inject({ method: 'HEAD', url: '/' })).statusCode).toBe(200)
  const { headers } = await app.inject({ method: 'HEAD', url: '/of-its-own' })
  expect(headers['content-length']).toBe('9')
  expect(answers.map(({ destroyed }) => destroyed)).toEqual([true, true])
})
