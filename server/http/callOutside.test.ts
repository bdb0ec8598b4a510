/*
 * Checks outgoing calls against servers on this machine: one that must see no connection, and one
 * that plays an outside host whose answer has no end. The first two tests use the real module. The
 * last loads a fresh copy whose https request is led to a local port by plain http.
 */
import dns from 'node:dns'
import { once } from 'node:events'
import http from 'node:http'
import { syncBuiltinESMExports } from 'node:module'
import { type AddressInfo, createServer } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { callOutside } from './callOutside'

test('no form of a private address is ever connected to', async () => {
  let connections = 0
  const inside = createServer(socket => {
    connections++
    socket.destroy()
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void inside.close())
  await once(inside, 'listening')
  const { port } = inside.address() as AddressInfo

  for (const host of ['127.0.0.1', 'localhost', '2130706433', '[::ffff:127.0.0.1]', '0.0.0.0'])
    for (const scheme of ['https', 'http'])
      await expect(callOutside(`${scheme}://${host}:${port}/`), host).rejects.toThrow()
  // A rejection alone proves little, as a TLS handshake with this plain server would fail too.
  expect(connections).toBe(0)
})

test('a name whose server is silent keeps no thread from the names of others', async () => {
  const inThread = vi.spyOn(dns, 'lookup')
  // Carries the spy over to the named exports of node:dns, and later the real function back.
  syncBuiltinESMExports()
  onTestFinished(() => {
    inThread.mockRestore()
    syncBuiltinESMExports()
  })
  await expect(callOutside('https://nobody.invalid/', { timeoutInMs: 500 })).rejects.toThrow()
  expect(inThread).not.toHaveBeenCalled()
})

test.each([
  ['byte by byte', 'HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n', '1\r\nx\r\n'],
  ['in hints only', '', 'HTTP/1.1 103 Early Hints\r\n\r\n'],
])('an answer that comes %s is not read to its end', async (_, head, piece) => {
  const outside = createServer(socket => {
    socket.on('error', () => {})
    socket.write(head)
    const timer = setInterval(() => socket.write(piece.repeat(100)))
    socket.on('close', () => clearInterval(timer))
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void outside.close())
  await once(outside, 'listening')
  const { port } = outside.address() as AddressInfo
  vi.doMock('node:https', async actual => ({
    ...(await actual<object>()),
    request: (_: URL, { signal }: http.RequestOptions, onAnswer: (answer: http.IncomingMessage) => void) =>
      http.request({ host: '127.0.0.1', port, signal }, onAnswer),
  }))
  vi.resetModules()
  const { callOutside } = await import('./callOutside')
  // By default 100,000 bytes may come, so the work ends beyond 200,000, where each tiny piece
  // counts as LEAST_BYTES_OF_PIECE.
  await expect(callOutside('https://pictures.example/')).rejects.toThrow('too much work')
})
