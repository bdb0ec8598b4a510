/*
 * Serves the console's view of the database under two paths, one for the primary and one for the
 * replica, with the same routes. Reads run in a short read-only transaction, where the asked table
 * is first looked up in the catalogue and then queried. Writes look the table up in the same way,
 * and hand it on with the key and the request once that transaction is over. Errors of the
 * database pass through explain(), which turns the expected ones into refusals.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import pg from 'pg'
import { z } from 'zod'
import type { DatabaseEntry, TableSchema } from '../../../common/console/tables'
import { connectDatabase, type Database, isUnreachable, type Queries } from '../../database/database'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { listTables, readTable } from './catalogue'
import { countRows, readRows } from './readRows'
import { deleteRow, type Target, updateRow } from './writeRows'

const databaseQuery = z.object({ pg_database: z.string().optional() })
/**
 * The routes for reading have no key in their path, hence the default.
 */
const tableParams = z.object({ table: z.string(), key: z.string().default('') })
/**
 * Query values arrive as text and are turned into numbers here. A key in the query is dropped, as
 * it is not listed.
 */
const viewQuery = z.object({
  skip: z.coerce.number().int().min(0).default(0),
  limit: z.coerce.number().int().min(1).max(1000).default(200),
  order_dir: z.enum(['asc', 'desc']).optional(),
  order_by: z.string().optional(),
  search: z.string().trim().max(500).optional(),
  branch_id: z.coerce.number().int().positive().optional(),
})
/**
 * Numbers are sent as text, such as '7.5'; a bare 7.5 is refused.
 */
const editForm = z.object({ values: z.record(z.string(), z.union([z.string(), z.boolean(), z.null()])) })

/** The server's own database, and its replica where there is one. Never a neighbour on the same PostgreSQL. */
export async function databaseRoutes(app: FastifyInstance, { database, config }: Ground): Promise<void> {
  const { replicaUrl } = config
  // Its sessions are read-only by default, whatever a single transaction asks for at its start.
  const replica = replicaUrl
    ? connectDatabase({
        connectionString: replicaUrl,
        max: 3,
        options: '-c default_transaction_read_only=on',
      })
    : null
  app.addHook('onClose', async () => replica?.close())
  serve(app, '/api/v1/admin-db', database, false)
  // Registered even without a replica, so that its path answers 503 instead of looking like a
  // wrong address.
  serve(app, '/api/v1/replica-admin-db', replica, true)
}

function serve(app: FastifyInstance, path: string, given: Database | null, isReplica: boolean): void {
  function requireDatabase(): Database {
    if (!given) throw new Refusal(503, 'This server has no read replica.')
    return given
  }

  /** Tills use the same database, so no search may keep it busy for long. */
  function read<Result>(
    request: FastifyRequest,
    work: (tx: Queries, name: string) => Promise<Result>,
  ): Promise<Result> {
    const { pg_database } = databaseQuery.parse(request.query)
    const reading = requireDatabase().transaction(async tx => {
      tx.send('set transaction read only')
      // Being local, this limit and the time zone end with the transaction and do not stay on a
      // pooled connection.
      tx.send(`set local statement_timeout = '10s'`)
      tx.send(`set local time zone 'UTC'`)
      const [{ name } = { name: '' }] = await tx.query<{ name: string }>('select current_database() as name')
      // The name is just compared with the connected database; no other one is ever opened for it.
      if (pg_database && pg_database !== name) throw new Refusal(404, 'There is no such database.')
      return work(tx, name)
    })
    return reading.catch(explain)
  }

  async function targetOf(request: FastifyRequest): Promise<Target> {
    // Comes before the test for the replica, so a server without one answers 503 and not 405.
    requireDatabase()
    if (isReplica) throw new Refusal(405, 'The replica can only be read.')
    const { table, key } = tableParams.parse(request.params)
    return { request, key, table: await read(request, tx => readTable(tx, table)) }
  }

  app.get(`${path}/databases`, request =>
    read(
      request,
      async (_tx, name): Promise<{ databases: DatabaseEntry[] }> => ({
        databases: [
          { name, display_title: name, physical_database: name, is_default: true, read_only: isReplica },
        ],
      }),
    ),
  )

  app.get(`${path}/tables`, request => read(request, async tx => ({ tables: await listTables(tx) })))

  app.get(`${path}/tables/:table/schema`, request =>
    read(request, async (tx): Promise<TableSchema> => {
      // The kind and the marks for secrets and fields serve the server's own work and are left out
      // of the answer.
      const { kind, columns, ...table } = await readTable(tx, tableParams.parse(request.params).table)
      return { ...table, columns: columns.map(({ isSecret, isField, ...column }) => column) }
    }),
  )

  app.get(`${path}/tables/:table/rows`, request =>
    read(request, async tx => {
      const view = viewQuery.parse(request.query)
      const table = await readTable(tx, tableParams.parse(request.params).table)
      // The same view serves both, and the count ignores skip and limit, so the total covers all
      // pages.
      return { rows: await readRows(tx, table, view), total: await countRows(tx, table, view) }
    }),
  )

  app.patch(`${path}/tables/:table/rows/:key`, async request => {
    const target = await targetOf(request)
    // A malformed form throws before updateRow starts, so its error does not pass through
    // explain() here.
    return {
      row: await updateRow(requireDatabase(), target, editForm.parse(request.body).values).catch(explain),
    }
  })

  app.delete(`${path}/tables/:table/rows/:key`, async request => {
    await deleteRow(requireDatabase(), await targetOf(request)).catch(explain)
    return { success: true }
  })
}

/** The database's own reason, but never its detail, which quotes the whole row with its secrets. */
function explain(error: unknown): never {
  // Refusals and errors of parsing go on unchanged, as does a database that cannot be reached.
  if (!(error instanceof pg.DatabaseError) || isUnreachable(error)) throw error
  // PostgreSQL's code for a cancelled query, which the limit of 10 seconds in read() leads to.
  if (error.code === '57014')
    throw new Refusal(413, 'This took too long. Please choose a branch, or search for less.')
  // Class 22 stands for bad data and 23 for a broken constraint. A null in a required column,
  // 23502, thus becomes a 422, while a syntax error, 42601, is thrown on.
  if (/^2[23]/.test(error.code ?? '')) throw new Refusal(422, `The database refuses this: ${error.message}.`)
  throw error
}
