import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { exportJWK, generateKeyPair, SignJWT } from 'jose'

/**
 * Stands in for Google's sign-in: it publishes keys at `keysUrl` and signs identity tokens with them, for a server
 * whose settings name `project` and `keysUrl`.
 */
export async function startIdentityProvider(project = 'tavro-trial') {
  const { privateKey, publicKey } = await generateKeyPair('RS256')
  const keys = JSON.stringify({ keys: [{ ...(await exportJWK(publicKey)), kid: 'trial', alg: 'RS256' }] })
  const server = createServer((_request, answer) => {
    answer.setHeader('content-type', 'application/json').end(keys)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo // an address, since it listens on a port

  return {
    project,
    keysUrl: `http://127.0.0.1:${port}/`,
    /** The token of somebody who has just signed in; `claims` replace what a good token says. */
    identityToken(uid: string, claims: Record<string, unknown>): Promise<string> {
      const now = Math.floor(Date.now() / 1000)
      const good = {
        iss: `https://securetoken.google.com/${project}`,
        aud: project,
        iat: now,
        exp: now + 3600,
      }
      return new SignJWT({ ...good, sub: uid, ...claims })
        .setProtectedHeader({ alg: 'RS256', kid: 'trial' })
        .sign(privateKey)
    },
    close: () => new Promise<void>(resolve => server.close(() => resolve())),
  }
}
