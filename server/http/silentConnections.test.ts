import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { cutSilent } from './silentConnections'

test('whoever opens connections without a word loses the first of them, and those that have asked stay', async () => {
  const server = createServer((_request, response) => response.end('ok'))
  cutSilent(server, 10)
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
  await expect.poll(() => silent.filter(socket => socket.closed).length).toBe(5)
  expect(silent.slice(5).some(socket => socket.closed)).toBe(false)
  expect(till.closed).toBe(false)
})
