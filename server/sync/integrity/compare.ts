import { setTimeout as sleep } from 'node:timers/promises'
import { z } from 'zod'
import {
  comparedDays,
  HOT_INTEGRITY_TABLES,
  type IntegrityTable,
  isIntegrityTable,
  isPartOfSale,
} from '../../../common/records/fingerprints'
import { presentAsker } from '../../database/askers'
import type { Queries } from '../../database/database'
import { isListOf, isMapOf } from '../../http/longLists'
import { fairTurns } from '../../http/turns'
import { readPortions } from '../../records/portions'
import { type Place, positionText } from '../stream/changes'
import { deviceRows } from '../stream/snapshotFrames'

/** What one side holds of a table: equal fingerprints mean equal records. */
interface Digest {
  count: number
  max_id: number
  fingerprint: string
}

const isCompared = (name: unknown) => typeof name === 'string' && isIntegrityTable(name)
const NOT_COMPARED = 'This table is not compared.'
export const comparedTable = z.custom<IntegrityTable>(isCompared, NOT_COMPARED)
export const comparedTables = z.custom<IntegrityTable[]>(isListOf(isCompared), NOT_COMPARED)

interface RowHash {
  id: number
  h: string
}
const isRowHash = (one: unknown) => typeof Object(one).id === 'number' && typeof Object(one).h === 'string'
/** Of each table. */
export const sentHashes = z.custom<Record<string, RowHash[]>>(isMapOf(isListOf(isRowHash)))

type SentDigest = Pick<Digest, 'count' | 'fingerprint'>
const isDigest = (one: unknown) =>
  typeof Object(one).count === 'number' && typeof Object(one).fingerprint === 'string'
/** What a device holds of each table. */
export const sentDigests = z.custom<Record<string, SentDigest>>(isMapOf(isDigest))

/** SQL: the rows of a place that both sides compare are those with a line. */
const IN_PLACE = 'business_id = $1 and ($2::bigint is null or branch_id is null or branch_id = $2)'
const COMPARED = `${IN_PLACE} and fingerprint is not null`
const RECENT = `created_at >= now() - $4 * interval '1 day'`
const RECENT_SALES = `select id::text from records where kind = 'sales' and ${COMPARED} and ${RECENT}`

/** Asks about the rows of a table, of the last days only where the table has a window. */
function ask<Row>(
  { queries, place, table, windowDays }: Comparison,
  questionOf: (rows: string) => string,
): Promise<Row[]> {
  const days = comparedDays(table, windowDays)
  const isInWindow = isPartOfSale(table) ? `data->>'sale_id' in (${RECENT_SALES})` : RECENT
  return queries.query<Row>(
    questionOf(`records where kind = $3 and ${COMPARED} ${days ? `and ${isInWindow}` : ''}`),
    [place.businessId, place.branchId, table, ...(days ? [days] : [])],
  )
}

interface Comparison {
  queries: Queries
  place: Place
  table: IntegrityTable
  /** As many days back as the device asks for, or else as usual. */
  windowDays?: number
}

/** The digests of the tables that a device names, or else of those that change every day. */
export async function readDigests(
  where: Pick<Comparison, 'queries' | 'place'>,
  tables: readonly string[],
  { windowDays, countOnly = false }: { windowDays?: number; countOnly?: boolean } = {},
): Promise<Record<string, Partial<Digest> & { error?: string }>> {
  const names = tables.length > 0 ? [...new Set(tables)] : HOT_INTEGRITY_TABLES
  const digests = names.map(async name => {
    if (!isIntegrityTable(name)) return [name, { error: 'unknown_table' }]
    const comparison = { ...where, table: name, windowDays }
    return [name, countOnly ? { count: await countRows(comparison) } : await readDigest(comparison)]
  })
  return Object.fromEntries(await Promise.all(digests))
}

/** The database holds all lines in memory. No shop has as many: such a table would never be equal. */
const MOST_BYTES = 200_000_000
const takeTurnAtDigests = fairTurns(4)

export async function readDigest(comparison: Comparison): Promise<Digest> {
  const lines = `coalesce(string_agg(fingerprint, E'\\n' order by id), '')`
  const [digest] = await takeTurnAtDigests(presentAsker(), () =>
    ask<Digest>(
      comparison,
      rows => `select count(*), coalesce(max(id), 0) as max_id, ${hashOf(lines)} as fingerprint
        from (select id, fingerprint, sum(octet_length(fingerprint)) over (order by id) as bytes from ${rows}) line
       where bytes < ${MOST_BYTES}`,
    ),
  )
  if (!digest) throw new Error(`The database gave no digest of ${comparison.table}.`)
  return digest
}

async function countRows(comparison: Comparison): Promise<number> {
  const [row] = await ask<{ count: number }>(comparison, rows => `select count(*) from ${rows}`)
  return row?.count ?? 0
}

/** Whoever has hundreds of thousands of rows leaves others time for each of his comparisons. */
const takeTurn = fairTurns(2)
const LONG_LIST = 20_000
const ROWS_A_MS = 100

export const readHashes = (comparison: Comparison): Promise<RowHash[]> =>
  takeTurn(presentAsker(), async () => {
    const rows = await ask<RowHash>(
      comparison,
      rows => `select id, ${hashOf('fingerprint')} as h from ${rows} order by id`,
    )
    if (rows.length > LONG_LIST) await sleep(rows.length / ROWS_A_MS)
    return rows
  })

const hashOf = (text: string) => `encode(sha256(convert_to(${text}, 'UTF8')), 'hex')`

/** Whole rows as a first download brings them, in portions. Deleted ones come too, those of another place don't. */
export async function* readRows(
  { queries, place, table }: Comparison,
  ids: readonly number[],
  asked?: Parameters<typeof readPortions>[3],
): AsyncGenerator<{ json: string }[]> {
  // Taken before reading: a later change of stock is newer than this row.
  const changes_wm0 = positionText(new Date())
  const condition = `kind = $3 and ${IN_PLACE} and id = any($4)`
  const params: Parameters<typeof readPortions>[2] = [place.businessId, place.branchId, table, ids]
  for await (const rows of readPortions(queries, condition, params, asked))
    yield rows.flatMap(row => deviceRows(table, row.json, { changes_wm0 })).map(json => ({ json }))
}

/** What a device lacks or holds differently. */
interface Difference {
  missing: number[]
  /** Also those that were deleted here. */
  changed: number[]
  /** Records that only the device has. */
  surplus: number
}

export async function findDifference(comparison: Comparison, local: readonly RowHash[]): Promise<Difference> {
  const hashes = new Map(local.map(row => [row.id, row.h]))
  const rows = await readHashes(comparison)
  const missing = rows.filter(row => !hashes.has(row.id)).map(row => row.id)
  const changed = rows.filter(row => hashes.has(row.id) && hashes.get(row.id) !== row.h).map(row => row.id)
  for (const { id } of rows) hashes.delete(id)
  const deleted = await findDeleted(comparison, [...hashes.keys()])
  return { missing, changed: [...changed, ...deleted], surplus: hashes.size - deleted.length }
}

/** A device that missed a deletion would differ for ever, and go on selling what is no longer there. */
async function findDeleted({ queries, place, table }: Comparison, ids: readonly number[]): Promise<number[]> {
  if (ids.length === 0) return []
  const rows = await queries.query<{ id: number }>(
    `select id from records where kind = $3 and ${IN_PLACE} and fingerprint is null and id = any($4) order by id`,
    [place.businessId, place.branchId, table, ids],
  )
  return rows.map(row => row.id)
}
