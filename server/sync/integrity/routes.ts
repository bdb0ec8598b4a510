/*
 * Lets a device compare its copy with the server's by plain requests and fetch the rows that
 * differ. It can go step by step, from digests to the hashes of a table and then to rows by id, or
 * send its digests and hashes at once to the check, which answers with the ids to fetch. Each
 * route takes the business and branch from askedPlace and leaves the comparing to the functions it
 * shares with the stream.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { HOT_INTEGRITY_TABLES } from '../../../common/records/fingerprints'
import type { Ground } from '../../http/ground'
import { askedPlace, sendJson } from '../reads'
import {
  comparedTable,
  comparedTables,
  findDifference,
  readDigest,
  readDigests,
  readHashes,
  readRows,
  sentDigests,
  sentHashes,
} from './compare'

/** A device sends the hashes of all its rows. */
const MAX_CHECK_BYTES = 64_000_000

/**
 * Empty pieces are dropped, so an empty text gives no names at all, and readDigests then takes its
 * usual tables.
 */
const list = (text: string) => text.split(',').filter(Boolean)
const ids = z.array(z.coerce.number().int().positive())
/**
 * Ids come as text such as '3,5'. Without the parameter the text becomes 'undefined', which is no
 * number, so the request is refused rather than answered with no rows.
 */
const rowsQuery = z.object({
  table: comparedTable,
  ids: z.preprocess(text => list(String(text)), ids.max(1000)),
})
const checkBody = z.object({
  tables: comparedTables.default([...HOT_INTEGRITY_TABLES]),
  local_digests: sentDigests,
  local_hashes: sentHashes,
})

/** How devices compare their copy with the server's, and get what differs, while the change stream is closed. */
export async function integrityRoutes(app: FastifyInstance, { database: queries }: Ground): Promise<void> {
  app.get('/api/v1/sync/integrity', async request => {
    const { tables } = z.object({ tables: z.string().default('') }).parse(request.query)
    const place = askedPlace(request)
    return {
      business_id: place.businessId,
      branch_id: place.branchId,
      tables: await readDigests({ queries, place }, list(tables)),
      generated_at: new Date().toISOString(),
    }
  })

  app.get('/api/v1/sync/integrity/hashes', async (request, reply) => {
    const { table } = z.object({ table: comparedTable }).parse(request.query)
    const rows = await readHashes({ queries, place: askedPlace(request), table })
    // Puts each hash into the shape that readRows yields, so that sendJson can take either.
    function* inWords() {
      for (const row of rows) yield [{ json: JSON.stringify(row) }]
    }
    return sendJson(reply, 'rows', inWords(), count => ({ table, count }))
  })

  app.get('/api/v1/sync/integrity/rows', async (request, reply) => {
    const { table, ids } = rowsQuery.parse(request.query)
    const rows = readRows({ queries, place: askedPlace(request), table }, ids)
    return sendJson(reply, 'rows', rows, count => ({ table, count }))
  })

  app.post('/api/v1/sync/pull-missing', async (request, reply) => {
    const { table, ids: asked } = z.object({ table: comparedTable, ids }).parse(request.body)
    return sendJson(reply, 'rows', readRows({ queries, place: askedPlace(request), table }, asked))
  })

  app.post(
    '/api/v1/sync/check',
    { bodyLimit: MAX_CHECK_BYTES, config: { mostParts: 4_000_000, storesNothing: true } },
    async request => {
      const { tables, local_digests, local_hashes } = checkBody.parse(request.body)
      const place = askedPlace(request)
      const answer = { total_missing_on_client: 0, total_missing_on_server: 0, total_changed_conflicts: 0 }
      const differences: Record<string, object> = {}
      // Without the set, a table named twice would add to the totals twice.
      for (const table of new Set(tables)) {
        const comparison = { queries, place, table }
        // Only the fingerprint decides, not the count. Without a digest from the device the two
        // are never equal, and without hashes every compared row counts as missing.
        const isEqual = (await readDigest(comparison)).fingerprint === local_digests[table]?.fingerprint
        const { missing, changed, surplus } = isEqual
          ? { missing: [], changed: [], surplus: 0 }
          : await findDifference(comparison, local_hashes[table] ?? [])
        differences[table] = { missing_on_client_ids: missing, changed_conflict_ids: changed }
        answer.total_missing_on_client += missing.length
        answer.total_missing_on_server += surplus
        answer.total_changed_conflicts += changed.length
      }
      // Every field of answer has to be a total: anything else put into it would make in_sync
      // false.
      const in_sync = Object.values(answer).every(total => total === 0)
      return { checked: true, in_sync, tables: differences, ...answer }
    },
  )
}
