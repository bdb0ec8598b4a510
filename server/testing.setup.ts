import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { connectDatabase } from './database/database'
import { migrate } from './database/migrate'
import { type OwnPostgres, startOwnPostgres } from './database/ownPostgres'

declare module 'vitest' {
  export interface ProvidedContext {
    testDatabase: OwnPostgres['connection']
  }
}

/** One real PostgreSQL for a whole run of the server's tests. */
export default async function startTestDatabase(project: TestProject): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-test-'))
  const postgres = await startOwnPostgres(folder, { durable: false })
  const database = connectDatabase(postgres.connection)
  await migrate(database)
  await database.close()
  project.provide('testDatabase', postgres.connection)

  return async () => {
    await postgres.stop()
    await rm(folder, { recursive: true, force: true })
  }
}
