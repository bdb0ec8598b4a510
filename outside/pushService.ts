import { createECDH, randomBytes, randomUUID } from 'node:crypto'
import { createRequire } from 'node:module'

// The package has no types.
const { decrypt }: { decrypt(body: Buffer, keys: object): Buffer } = createRequire(import.meta.url)(
  'http_ece',
)

/** Stands for the push service of a browser's maker, and for the browsers behind it, which decrypt what it takes. */
export function createPushService() {
  const browsers = new Map<string, (body: Buffer) => number>()
  return {
    /** In place of the server's way out. */
    async take(
      address: string,
      { headers = {}, body }: { headers?: Record<string, unknown>; body?: Buffer } = {},
    ) {
      const isSigned = /^vapid t=.+, k=.+/.test(String(headers.Authorization))
      // Servers that share a database also write to browsers of each other, and would forget them at a 404.
      const status = isSigned && body ? (browsers.get(address)?.(body) ?? 503) : 401
      return { status, body: Buffer.alloc(0) }
    },

    newBrowser() {
      const privateKey = createECDH('prime256v1')
      const authSecret = randomBytes(16)
      const keys = {
        p256dh: privateKey.generateKeys().toString('base64url'),
        auth: authSecret.toString('base64url'),
      }
      const messages: Record<string, unknown>[] = []
      const browser = {
        subscription: { endpoint: `https://push.example.com/${randomUUID()}`, keys },
        messages,
        /** What the service answers for it; 410 once it is gone. */
        status: 201,
      }
      browsers.set(browser.subscription.endpoint, body => {
        if (browser.status === 201)
          messages.push(
            JSON.parse(decrypt(body, { version: 'aes128gcm', privateKey, authSecret }).toString()),
          )
        return browser.status
      })
      return browser
    },
  }
}
