/*
 * Opens one connection that gets an answer and then 15 that say nothing, against a limit of 10
 * silent ones, and looks which of them the server has cut.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { cutSilent } from './silentConnections'

test.each([true, false])(
  'of silent connections the first are cut, also after an answer unless nearby: %s',
  async isNearby => {
    const server = createServer((_request, response) => response.end('ok'))
    cutSilent(server, 10, () => isNearby)
    await once(server.listen(), 'listening')
    const { port } = server.address() as AddressInfo
    const open = async () => {
      const socket = connect(port, '127.0.0.1').on('error', () => {})
      onTestFinished(() => void socket.destroy())
      await once(socket, 'connect')
      return socket
    }
    onTestFinished(() => void server.close())
    const till = await open()
    till.write('GET / HTTP/1.1\r\nhost: x\r\n\r\n')
    await once(till, 'data')
    const silent: Socket[] = []
    for (let count = 0; count < 15; count++) silent.push(await open())
    const cut = () => [till, ...silent].filter(socket => socket.closed)
    // An answered connection counts as silent again unless it is nearby: 16 less 10 makes 6 to
    // cut, 15 less 10 makes 5.
    await expect.poll(() => cut().length).toBe(isNearby ? 5 : 6)
    // The filter keeps the order of opening, so this proves that the oldest went.
    expect(cut()).toEqual((isNearby ? silent : [till, ...silent]).slice(0, cut().length))
  },
)
