import type { Server } from 'node:http'
import { Server as TlsServer } from 'node:tls'
import type { Config } from '../config'

const LOOK_EVERY_MS = 3_600_000

/**
 * Certificates last for weeks and servers run for months. A renewed one is taken up without a restart, or one morning
 * no device could reach the server any more.
 */
export function followCertificate(server: Server, readTls: () => Config['tls']): void {
  if (!(server instanceof TlsServer)) return
  setInterval(() => {
    try {
      const tls = readTls()
      // Written at this very moment it may be empty or half there. The former one serves on until the next look.
      if (tls?.cert && tls.key) server.setSecureContext(tls)
    } catch (error) {
      console.error('The certificate could not be read again:', error)
    }
  }, LOOK_EVERY_MS).unref()
}
