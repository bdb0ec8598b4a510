/*
 * Opens five sockets against a real server, sends each a message of about 3 MB, and compares the
 * heap before and after to show that the text is let go.
 */
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { testServer } from '../testing'
import { connect } from '../testingSockets'
import { newShop } from './testing'

/**
 * The global `gc` exists only where V8 exposes it; otherwise this line throws and the test cannot
 * start.
 */
const clearUp: () => void = runInNewContext('gc')

test('however long a device speaks of itself, little of it stays while its socket is open', async () => {
  const server = await testServer()
  const { owner } = await newShop(server)
  const address = await server.listen()
  const long = Buffer.alloc(3_000_000, 'x').toString()
  const id = Buffer.from(`${' '.repeat(3_000_000)}till-of-mine`).toString()
  const hello = { type: 'hello', initial_done: true }
  const request_id = 'a'
  const comparison = { type: 'integrity_v2_start', tables: [], window_days: 7, batch_size: 500 }
  const said: [string, ...object[]][] = [
    ['/api/v3/sync/ws', { ...hello, features: [long] }],
    ['/api/v3/sync/ws', hello, { type: 'initial_download_fallback', download_id: long }],
    ['/api/v3/sync/ws', { ...comparison, request_id, digests: {}, local_hashes: {}, note: long }],
    ['/api/v1/sync/ws', { type: 'heartbeat', client_device_id: id }],
    ['/api/v1/sync/ws', { type: 'printer_status_update', printer_names: [long] }],
  ]
  const sockets = await Promise.all(said.map(([path]) => connect(address, path, owner.token)))
  // Collects first, so that only what is still referenced counts.
  const usedBytes = () => {
    clearUp()
    return process.memoryUsage().heapUsed
  }
  // Taken once the texts exist and the sockets are open, so neither adds to the difference.
  const before = usedBytes()
  for (const [index, [, ...messages]] of said.entries())
    for (const message of messages) sockets[index]?.send(message)
  await Promise.all(
    sockets.map((socket, index) => {
      // A socket works through its messages in order, so this answer proves that the long one is
      // done.
      socket.send(index < 3 ? { type: 'ping' } : { type: 'heartbeat' })
      return index < 3 ? socket.next('pong') : socket.next('heartbeat_ack')
    }),
  )
  // One text kept whole would already exceed the 2 MB.
  await expect.poll(() => (usedBytes() - before) / 1e6, { timeout: 10_000 }).toBeLessThan(2)
})
