import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { Device } from '../../e2e/support/device'
import { startServer } from '../../e2e/support/server'

/** A server of its own for one measure, with an empty database. */
export async function useOwnServer(): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-bench-'))
  const server = await startServer(folder)
  process.env.E2E_SERVER_PORT = String(server.port)
  process.env.E2E_SERVER_OUTPUT = join(folder, 'output')
  onTestFinished(async () => {
    await server.stop()
    await rm(folder, { recursive: true, force: true })
  })
}

export async function startDevice(kind?: 'phone'): Promise<Device> {
  const device = await Device.start(kind)
  onTestFinished(() => device.end())
  return device
}
