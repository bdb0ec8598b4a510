import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { countSmallPieces } from './smallPieces'

test('a line that sends its bodies byte by byte loses its connections, before others wait for all that it sends', async () => {
  const { Request, watch } = countSmallPieces(1000)
  // Pieces are counted in push of this class; watch alone would never see one.
  const server = createServer({ IncomingMessage: Request }, async (request, response) => {
    for await (const _piece of request);
    response.end('ok')
  })
  watch(server)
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
  const bodyOf = (pieces: number) => `\r\n${'1\r\nx\r\n'.repeat(pieces)}0\r\n\r\n`
  const [silent, patient, flood] = [await open(), await open(), await open()]
  patient.write(head + bodyOf(900))
  expect(String(await once(patient, 'data'))).toContain('200 OK')
  // A proxy loses only those that bring too much.
  const from = (sender: number) => `${head}x-forwarded-for: 192.0.2.${sender}\r\n`
  const [proxied, bad] = [await open(), await open()]
  // Counted for the forwarded sender, not for the proxy's own address, whose 900 stay as they are.
  bad.write(from(1) + bodyOf(2000))
  await once(bad, 'close')
  proxied.write(from(2) + bodyOf(900))
  expect(String(await once(proxied, 'data'))).toContain('200 OK')
  // With the 900 of the patient one, the 101st piece passes the limit, and the open connections of
  // the address go.
  flood.write(head + bodyOf(2000))
  await Promise.all([silent, patient, proxied, flood].map(socket => once(socket, 'close')))
  const late = await open()
  await once(late, 'close')
})
