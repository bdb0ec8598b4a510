import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text as readText } from 'node:stream/consumers'

/** Stands in for an outside service that sends messages: takes them with the right key, and keeps them. */
export async function startSmsGateway(key: string) {
  const texts: { to: string; text: string }[] = []
  const gateway = createServer(async (request, response) => {
    const isAllowed = request.headers.authorization === `Bearer ${key}`
    const body = await readText(request)
    if (isAllowed) texts.push(JSON.parse(body))
    response.writeHead(isAllowed ? 200 : 401).end(JSON.stringify({ ok: isAllowed }))
  })
  await new Promise<void>(resolve => gateway.listen(0, '127.0.0.1', resolve))
  const { port } = gateway.address() as AddressInfo
  return { url: `http://127.0.0.1:${port}/messages`, texts, close: () => gateway.close() }
}
