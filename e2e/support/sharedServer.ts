import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer } from './server'
import { visitOnce } from './visited'

/** One server with an empty database for all journeys. */
export default async function startSharedServer(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-e2e-'))
  // The stand-ins of network printers take any free port.
  const server = await startServer(folder, {
    PUBLIC_URL: 'https://pos.example.lk',
    NETWORK_PRINTERS: '127.0.0.1',
    NETWORK_PRINTER_PORTS: '1024-65535',
  })
  // The workers that run the journeys inherit these.
  process.env.E2E_SERVER_PORT = String(server.port)
  process.env.E2E_SERVER_OUTPUT = join(folder, 'output')
  // Only localhost and https have offline start, locks and digests.
  process.env.E2E_ADDRESS = `http://localhost:${server.port}`
  process.env.E2E_VISITED = join(folder, 'visited')
  await visitOnce(process.env.E2E_VISITED)

  return async () => {
    await server.stop()
    await rm(folder, { recursive: true, force: true })
  }
}
