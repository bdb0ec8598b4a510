/*
 * Prepares the database before the tests run and returns the function that cleans up after them. A
 * temporary server and a new database on a given one both come down to a `connection` and a
 * `stop`, so the steps after that choice are the same for either. The tests receive only the
 * connection, under the key that is declared here.
 */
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
    // The folder holds the server's data, so it goes only after the server has stopped.
    await rm(folder, { recursive: true, force: true })
  }
  return { connection: postgres.connection, stop }
}

async function useGiven(url: string) {
  const name = `tavro_test_${process.pid}`
  const own = new URL(url)
  // Only the path changes, so user, password, port and options carry over: `/main` becomes
  // `/tavro_test_4711` for process 4711.
  own.pathname = name
  const machines = await listMachines(url)
  const onEach = async (path: string, sql: string) => {
    for (const machine of machines) await runAt(Object.assign(new URL(machine), { pathname: path }), sql)
  }
  const given = new URL(url).pathname
  await onEach(given, `create database ${name}`)
  // An extension belongs to one database, so every machine needs it in the new one before the
  // first can add the others as nodes.
  if (machines.length > 1) {
    await onEach(name, 'create extension citus')
    for (const { hostname, port } of machines.slice(1))
      await runAt(own, `select citus_add_node('${hostname}', ${port || 5432})`)
  }
  // Runs from the given database, since PostgreSQL drops none that it is connected to; `force`
  // ends connections that tests left open.
  const stop = () => onEach(given, `drop database ${name} with (force)`)
  return { connection: { connectionString: own.href }, stop }
}

/** The given database's own machine, and where it leads a cluster, the others of that. */
async function listMachines(url: string): Promise<URL[]> {
  const [cluster] = await runAt(new URL(url), `select from pg_extension where extname = 'citus'`)
  const others = cluster
    ? await runAt<{ host: string; port: number }>(
        new URL(url),
        'select nodename as host, nodeport as port from pg_dist_node where groupid > 0',
      )
    : []
  const machineOf = ({ host, port }: { host: string; port: number }) =>
    Object.assign(new URL(url), { hostname: host, port: String(port) })
  // The given machine must stay first: `useGiven` adds all after it as nodes.
  return [new URL(url), ...others.map(machineOf)]
}

async function runAt<Row>(url: URL, sql: string): Promise<Row[]> {
  const database = connectDatabase({ connectionString: url.href })
  try {
    // Without `await`, the connection would begin to close before the query had its answer.
    return await database.query<Row>(sql)
  } finally {
    await database.close()
  }
}
