/*
 * Starts a server on a database in a temporary folder of its own, apart from the one that the run
 * shares, and makes a new shop there.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { newShop } from './accounts/testing'
import { readConfig } from './config'
import { openDatabase } from './database/openDatabase'
import { createServer } from './server'
import type { TestServer } from './testing'

/** A server on a database that survives a power cut, as in a shop. */
export async function startShop() {
  const dataDir = await mkdtemp(join(tmpdir(), 'tavro-bench-'))
  const config = { ...readConfig({}), dataDir }
  const database = await openDatabase(config)
  const app = await createServer({ config, database, applicationDir: '', sendSms: async () => {} })
  await app.ready()
  // Registered before the shop is made, so a failure there still cleans up: first the server, then
  // its database, then the folder.
  onTestFinished(async () => {
    await app.close()
    await database.close()
    await rm(dataDir, { recursive: true, force: true })
  })
  const server: TestServer = { app, database, config, texts: [], listen: async () => '' }
  return { ...(await newShop(server)), database, server }
}
