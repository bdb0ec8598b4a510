/*
 * Runs boundReading on real servers, where a line may spend 100 ms on reading beyond what its
 * bytes are allowed. Each test gets from startServer a function that opens client connections, and
 * judges by what they hear and whether they close. Clients and server share one process, so a
 * client that floods must give way before the server can read.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { boundReading } from './readingTime'

/**
 * These are 60,000 bytes, allowed 3 ms at 50 ms per million, but 10,000 chunks to take apart.
 */
const PIECES = '1\r\nx\r\n'.repeat(10_000)

async function startServer(isNearby?: () => boolean) {
  const server = createServer((request, response) =>
    request
      .on('error', () => {})
      .on('end', () => response.end(`ok ${request.headers.range}`))
      .resume(),
  )
  boundReading(server, { mostMs: 100, isNearby })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  return async () => {
    const socket = connect(port, '127.0.0.1').on('error', () => {})
    onTestFinished(() => void socket.destroy())
    await once(socket, 'connect')
    return socket
  }
}
const HEAD = 'POST / HTTP/1.1\r\nhost: x\r\ntransfer-encoding: chunked\r\n\r\n'

test('a line that sends what takes long to read loses its connections and gets no new ones', async () => {
  const open = await startServer(() => false)
  const [silent, patient, flood] = [await open(), await open(), await open()]
  patient.write(`${HEAD}1\r\nx\r\n0\r\n\r\n`)
  expect(String(await once(patient, 'data'))).toContain('200 OK')
  flood.write(HEAD)
  while (!flood.closed) await new Promise(resolve => flood.write(PIECES, () => setImmediate(resolve)))
  // Neither has sent much: they go because they share the flood's address.
  await Promise.all([silent, patient].map(socket => socket.closed || once(socket, 'close')))
  await once(await open(), 'close')
})

test('a proxy nearby is never refused for what it brings, also where that is no request', async () => {
  const open = await startServer()
  const proxy = await open()
  proxy.write(`${HEAD}${PIECES.repeat(20)}0\r\n\r\n`)
  expect(String(await once(proxy, 'data'))).toContain('200 OK')
  for (let count = 0; count < 500; count++) {
    // An answer left unread would hold back the close event, so it is thrown away.
    const bad = (await open()).resume()
    bad.write('FOO / HTTP/1.1\r\n\r\n')
    await once(bad, 'close')
  }
  proxy.write(`${HEAD}0\r\n\r\n`)
  expect(String(await once(proxy, 'data'))).toContain('200 OK')
})

test('a long list of ranges is none: each of them costs a look at all', async () => {
  const open = await startServer()
  // The second header has 107 characters with its "bytes=", over the 100 that are let through, so
  // the handler finds none.
  for (const [ranges, heard] of [
    ['1-2', 'ok bytes=1-2'],
    [`${'1'.repeat(100)},`, 'ok undefined'],
  ]) {
    const socket = await open()
    socket.write(`GET / HTTP/1.1\r\nhost: x\r\nrange: bytes=${ranges}\r\n\r\n`)
    expect(String(await once(socket, 'data'))).toContain(heard)
  }
})
