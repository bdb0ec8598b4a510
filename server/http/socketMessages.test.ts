/*
 * Runs limitMessages on real socket servers and checks who loses his socket: one who sends too
 * many messages, one who reads nothing, one who never finishes a message, and one whose sockets
 * together announce too much. The last three wait for the look that the server takes every half
 * second at the bytes it holds, with a lower limit than usual.
 */
import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { allowLargeMessages, limitMessages } from './socketMessages'

test('nothing is read any more of a socket that has sent too much', async () => {
  const server = new WebSocketServer({ port: 0 })
  onTestFinished(() => server.close())
  limitMessages(server)
  const read = vi.fn()
  server.on('connection', socket => socket.on('message', read))
  const { port } = server.address() as AddressInfo
  const client = new WebSocket(`ws://127.0.0.1:${port}`).on('error', () => {})
  await once(client, 'open')
  for (let sent = 0; sent < 5000; sent++) client.send('x')
  await once(client, 'close')
  // Nobody called allowLargeMessages, so the 51st message ends the socket; the bound leaves room
  // above that.
  expect(read.mock.calls.length).toBeLessThan(1100)
})

test('whoever reads nothing of what he is sent loses his socket, and nobody else', async () => {
  const server = new WebSocketServer({ port: 0 })
  onTestFinished(() => server.close())
  limitMessages(server, 50_000_000)
  const { port } = server.address() as AddressInfo
  const connect = async () => {
    const client = new WebSocket(`ws://127.0.0.1:${port}`).on('error', () => {})
    await once(client, 'open')
    return client
  }
  const [reader, idler] = [await connect(), await connect()]
  idler.pause()
  // The set keeps the order in which they came, and each was awaited before the next.
  const [toReader, toIdler] = [...server.clients]
  toReader?.send('x'.repeat(1000))
  for (let sent = 0; sent < 60; sent++) toIdler?.send('x'.repeat(1_000_000))
  await once(toIdler as WebSocket, 'close')
  expect(reader.readyState).toBe(WebSocket.OPEN)
})

test('whoever finishes no message loses his socket', async () => {
  const server = new WebSocketServer({ port: 0 })
  onTestFinished(() => server.close())
  limitMessages(server, 1_000_000)
  const { port } = server.address() as AddressInfo
  const [client, endless] = [1, 2].map(() => new WebSocket(`ws://127.0.0.1:${port}`).on('error', () => {}))
  await Promise.all([client, endless].map(socket => once(socket as WebSocket, 'open')))
  // Their 9,000 bytes stay below the 10,000 of a public message, but with 250 more for each part
  // they count as 2,259,000.
  for (let sent = 0; sent < 9000; sent++) endless?.send('x', { fin: false })
  await once(endless as WebSocket, 'close')
  expect(client?.readyState).toBe(WebSocket.OPEN)
})

test('whoever only says how much will come has no place of others for it', async () => {
  const server = new WebSocketServer({
    port: 0,
    verifyClient: ({ req }: { req: IncomingMessage }) => {
      allowLargeMessages(req, 1_000_000, String(req.url))
      return true
    },
  })
  onTestFinished(() => server.close())
  limitMessages(server, 1_000_000)
  const { port } = server.address() as AddressInfo
  async function begin(who: string, bytes: number) {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/${who}`).on('error', () => {})
    await once(socket, 'open')
    const head = Buffer.from([0x82, 0xff, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0])
    // Only the head is sent: the announced length counts at once, though none of it ever comes.
    head.writeUInt32BE(bytes, 6)
    Reflect.get(socket, '_socket').write(head)
    return socket
  }
  // Ten times 99,000 stay below the limit; 300,000 more make 1,290,000. The ten share one owner,
  // so three of them go, though the single socket is the largest.
  const many = await Promise.all(Array.from({ length: 10 }, () => begin('many', 99_000)))
  const one = await begin('one', 300_000)
  await Promise.race(many.map(socket => once(socket, 'close')))
  expect(one.readyState).toBe(WebSocket.OPEN)
})
