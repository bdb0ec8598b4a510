/*
 * Runs the OAuth sign-in of a protocol client in two halves, with a person's consent between them.
 * The first connection ends unauthorized but leaves the consent address in `kept.sendsTo`;
 * finish() then trades the returned code for tokens and connects again. Both halves meet in
 * `kept`, which the auth provider reads and writes. After such a refusal, finish() must come
 * before tools() or use().
 */
import { type OAuthClientProvider, UnauthorizedError } from '@modelcontextprotocol/sdk/client/auth.js'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { OAuthClientInformationMixed, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js'

/**
 * Nothing needs to answer here, since finish() merely takes the code out of the address.
 */
export const CALLBACK = 'https://assistant.example/callback'

/** Stands in for an AI application: the protocol's own client, which has registered and waits for a person's yes. */
export async function startAiApp(server: string) {
  const kept: {
    client?: OAuthClientInformationMixed
    tokens?: OAuthTokens
    verifier: string
    sendsTo: string
  } = {
    verifier: '',
    sendsTo: '',
  }
  // Merges, so saving tokens leaves the registered client and the verifier in place.
  const keep = (news: Partial<typeof kept>) => void Object.assign(kept, news)
  const authProvider: OAuthClientProvider = {
    redirectUrl: CALLBACK,
    clientMetadata: { client_name: 'Shop Assistant', redirect_uris: [CALLBACK] },
    state: () => 'our-state',
    clientInformation: () => kept.client,
    saveClientInformation: client => keep({ client }),
    tokens: () => kept.tokens,
    saveTokens: tokens => keep({ tokens }),
    codeVerifier: () => kept.verifier,
    saveCodeVerifier: verifier => keep({ verifier }),
    // Notes the address instead of opening a browser.
    redirectToAuthorization: address => keep({ sendsTo: address.href }),
  }
  // A transport can be started once, so the second connection needs a new one; the shared provider
  // carries the tokens over.
  const transport = () =>
    new StreamableHTTPClientTransport(new URL('/api/v1/pos-mcp/mcp', server), { authProvider })
  const client = new Client({ name: 'assistant', version: '1' })
  const first = transport()
  // The refusal is expected here; any other error is a real failure.
  await client.connect(first).catch(error => {
    if (!(error instanceof UnauthorizedError)) throw error
  })

  return {
    kept,
    /** With the address to which the person's browser came back. */
    async finish(returnedTo: string) {
      await first.finishAuth(new URL(returnedTo).searchParams.get('code') ?? '')
      await client.connect(transport())
    },
    tools: async () => (await client.listTools()).tools.map(tool => tool.name),
    /** The tool's answer. Throws its refusal. */
    async use(name: string, given: Record<string, unknown> = {}) {
      // A tool's failure arrives as a normal result with a flag, not as an exception.
      const { isError, content } = await client.callTool({ name, arguments: given })
      const [{ text }] = content as [{ text: string }] // our tools answer with one text
      if (isError) throw new Error(text)
      return JSON.parse(text)
    },
  }
}
