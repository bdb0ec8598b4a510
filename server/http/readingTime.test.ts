import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { boundReading } from './readingTime'

test('a line that sends what takes long to read loses its connections and gets no new ones, but for those of a proxy', async () => {
  const server = createServer((request, response) =>
    request
      .on('error', () => {})
      .on('end', () => response.end('ok'))
      .resume(),
  )
  boundReading(server, 100)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const open = async () => {
    const socket = connect(port, '127.0.0.1').on('error', () => {})
    onTestFinished(() => void socket.destroy())
    await once(socket, 'connect')
    return socket
  }
  const head = 'POST / HTTP/1.1\r\nhost: x\r\ntransfer-encoding: chunked\r\n'
  const pieces = '1\r\nx\r\n'.repeat(10_000)
  const [silent, patient, proxied, flood] = [await open(), await open(), await open(), await open()]
  patient.write(`${head}\r\n1\r\nx\r\n0\r\n\r\n`)
  expect(String(await once(patient, 'data'))).toContain('200 OK')
  // What it passes on comes from everybody.
  proxied.write(`${head}x-forwarded-for: 192.0.2.1\r\n\r\n${pieces}`)
  flood.write(`${head}\r\n`)
  while (!flood.closed) await new Promise(resolve => flood.write(pieces, () => setImmediate(resolve)))
  await Promise.all([silent, patient].map(socket => socket.closed || once(socket, 'close')))
  await once(await open(), 'close')
  proxied.write('0\r\n\r\n')
  expect(String(await once(proxied, 'data'))).toContain('200 OK')
})
