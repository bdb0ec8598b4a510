/*
 * Gives a test its own server and devices and clears them away when it ends. The server's port and
 * address are handed on through the environment of the process, so only one such server can be
 * current at a time.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { Device } from '../../e2e/support/device'
import { startServer } from '../../e2e/support/server'
import { visitOnce } from '../../e2e/support/visited'

/** A server of its own for one measure, with an empty database. Gives the folder of its data. */
export async function useOwnServer(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-bench-'))
  const server = await startServer(folder)
  process.env.E2E_SERVER_PORT = String(server.port)
  process.env.E2E_SERVER_OUTPUT = join(folder, 'output')
  process.env.E2E_ADDRESS = `http://localhost:${server.port}`
  process.env.E2E_VISITED = join(folder, 'visited')
  await visitOnce(process.env.E2E_VISITED)
  // Vitest runs these hooks in reverse order, so devices started later end before the server stops
  // and its folder goes.
  onTestFinished(async () => {
    await server.stop()
    await rm(folder, { recursive: true, force: true })
  })
  return join(folder, 'data')
}

export async function startDevice(kind?: 'phone'): Promise<Device> {
  const device = await Device.start(kind)
  onTestFinished(() => device.end())
  return device
}
