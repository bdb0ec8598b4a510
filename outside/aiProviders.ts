import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text as readText } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'

/** Two by one, orange. */
export const PAINTED =
  'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGP40KMBRAANEwNJyySfQQAAAABJRU5ErkJggg=='

interface Behaviour {
  /** What the model says about any photo. */
  says: string
  /** Base64; null when it declines to paint. */
  paints: string | null
  /** Holds every answer back: a time, a promise, or one that never ends. */
  waits: number | Promise<unknown>
  /** Answers this in place of the above. */
  fails: { status: number; body: string } | null
}

/** Stands in for all three AI providers, each in its own words. It takes only the given keys. */
export async function startAiProviders(keys: readonly string[]) {
  const behaviour: Behaviour = { says: '{}', paints: PAINTED, waits: 0, fails: null }
  const requests: { path: string; key: string; body: string; wasLeft: boolean }[] = []

  const server = createServer(async (request, response) => {
    const body = await readText(request).catch(() => '')
    const asked = { path: request.url ?? '', key: keyOf(request), body, wasLeft: false }
    requests.push(asked)
    response.on('close', () => {
      asked.wasLeft = !response.writableEnded
    })
    const { waits, fails, ...model } = behaviour
    await (typeof waits === 'number' ? sleep(waits) : waits)
    if (fails) return response.writeHead(fails.status).end(fails.body)
    if (!keys.includes(asked.key))
      return response
        .writeHead(401)
        .end(JSON.stringify({ error: { message: `Incorrect API key: ${asked.key}` } }))
    const answer = answerTo(asked, model)
    response.writeHead(answer ? 200 : 404, { 'content-type': 'application/json' }).end(JSON.stringify(answer))
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}` // it listens on a port
  return {
    /** The settings that lead a server here. */
    settings: { CLAUDE_URL: url, OPENAI_URL: url, GEMINI_URL: url },
    behaviour,
    requests,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

function keyOf({ url = '', headers }: IncomingMessage): string {
  if (url === '/v1/messages') return headers['anthropic-version'] ? String(headers['x-api-key']) : ''
  if (url.startsWith('/v1beta/')) return String(headers['x-goog-api-key'])
  return headers.authorization?.replace('Bearer ', '') ?? ''
}

function answerTo(
  { path, body }: { path: string; body: string },
  { says, paints }: Pick<Behaviour, 'says' | 'paints'>,
) {
  const usage = { input_tokens: 1200, output_tokens: 300 }
  if (path === '/v1/messages') return { content: [{ type: 'text', text: says }], usage }
  if (path === '/v1/images/edits') return { data: paints ? [{ b64_json: paints }] : [], usage }
  if (path === '/v1/chat/completions')
    return {
      choices: [{ message: { content: says } }],
      usage: { prompt_tokens: 1200, completion_tokens: 300 },
    }
  if (!/^\/v1beta\/models\/[\w.-]+:generateContent$/.test(path)) return null
  const picture =
    paints && body.includes('"IMAGE"') ? [{ inlineData: { mimeType: 'image/png', data: paints } }] : []
  return {
    candidates: [{ content: { parts: [{ text: says }, ...picture] } }],
    usageMetadata: { promptTokenCount: 1200, candidatesTokenCount: 300 },
  }
}
