import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { connectDatabase } from './database/database'
import { migrate } from './database/migrate'
import { type OwnPostgres, startOwnPostgres } from './database/ownPostgres'

declare module 'vitest' {
  export interface ProvidedContext {
    testDatabase: OwnPostgres['connection'] | { connectionString: string }
  }
}

/**
 * One real PostgreSQL for a whole run of the server's tests: one of their own, or the one named by TEST_DATABASE_URL,
 * in which they make a database for themselves and remove it.
 */
export default async function startTestDatabase(project: TestProject): Promise<() => Promise<void>> {
  const { TEST_DATABASE_URL } = process.env
  const { connection, stop } = await (TEST_DATABASE_URL ? useGiven(TEST_DATABASE_URL) : startOwn())
  const database = connectDatabase(connection)
  await migrate(database)
  await database.close()
  project.provide('testDatabase', connection)
  return stop
}

async function startOwn() {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-test-'))
  const postgres = await startOwnPostgres(folder, { durable: false })
  const stop = async () => {
    await postgres.stop()
    await rm(folder, { recursive: true, force: true })
  }
  return { connection: postgres.connection, stop }
}

async function useGiven(url: string) {
  const given = connectDatabase({ connectionString: url })
  const name = `tavro_test_${process.pid}`
  await given.query(`create database ${name}`)
  const own = new URL(url)
  own.pathname = name
  const stop = async () => {
    await given.query(`drop database ${name} with (force)`)
    await given.close()
  }
  return { connection: { connectionString: own.href }, stop }
}
