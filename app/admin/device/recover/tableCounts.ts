/*
 * Compares the device's own lines with the server's digests, table by table, and names the ids
 * that only one side holds. One request brings the digests of all compared tables; the tables are
 * then taken one after another, each read locally, counted and digested. Only where the count or
 * the fingerprint differs does a second request fetch the server's rows, to set the ids of both
 * sides against each other.
 */
import { INTEGRITY_TABLES, type IntegrityTable } from '../../../../common/records/fingerprints'
import { callServer } from '../../../foundation/api'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { digestOf } from '../../../sync/integrity/localDigest'
import { type Place, readLocalLines } from '../../../sync/integrity/localLines'
import type { DigestAnswer } from '../../../sync/stream/integrityRequests'

export const COUNT_COMPARE_TABLES = [
  'products',
  'sales',
  'sale_items',
  'stock_movements',
  'cash_registers',
  'held_bills',
  'customers',
  'suppliers',
] as const satisfies readonly IntegrityTable[]

export type OnProgress = (text: string) => void

export interface TableCountRow {
  table: IntegrityTable
  window_days: number | null
  local_count: number | null
  server_count: number | null
  /**
   * Local count minus server count: 12 here and 10 there give 2, the reverse gives -2. Null as
   * long as one side is unknown.
   */
  delta: number | null
  status: 'ok' | 'local_more' | 'server_more' | 'mismatch' | 'error'
  error?: string
  /**
   * Set when the counts were compared but the server's ids could not be had. Status and delta
   * still hold then, while the empty id lists prove nothing.
   */
  id_scan_error?: string
  /** Ascending. */
  missing_on_server_ids: number[]
  missing_on_device_ids: number[]
}

export async function askIntegrity<Answer>(path: string, timeoutInMs = 60_000): Promise<Answer> {
  // `path` must already carry a query, because `_rt` is joined on with `&`. The time makes the
  // address differ from that of an earlier call.
  const answer = await callServer<Answer>(`/api/v1/sync/integrity${path}&_rt=${Date.now()}`, { timeoutInMs })
  if (!answer.ok) throw new Error(answer.message)
  return answer.data
}

/** Fails only when the server gives no digests; what goes wrong with one table stands in its row. */
export async function compareTableCounts(place: Place, onProgress: OnProgress): Promise<TableCountRow[]> {
  onProgress('Fetching server table digests…')
  // Inside the template the array becomes text joined by commas, `products,sales,…`.
  const server = await askIntegrity<DigestAnswer>(`?tables=${COUNT_COMPARE_TABLES}`)
  const rows: TableCountRow[] = []
  for (const table of COUNT_COMPARE_TABLES) {
    // Begins as an error row, so a table that fails halfway needs nothing but its message added.
    const row: TableCountRow = {
      table,
      window_days: INTEGRITY_TABLES[table].windowDays,
      local_count: null,
      server_count: server.tables?.[table]?.count ?? null,
      delta: null,
      status: 'error',
      missing_on_server_ids: [],
      missing_on_device_ids: [],
    }
    rows.push(
      await compareTable(row, server, place, onProgress).catch(error => ({
        ...row,
        error: errorMessage(error),
      })),
    )
  }
  return rows
}

async function compareTable(
  unknown: TableCountRow,
  server: DigestAnswer,
  place: Place,
  onProgress: OnProgress,
): Promise<TableCountRow> {
  const { table } = unknown
  onProgress(`Counting local ${table}…`)
  // The time of the server's digest is passed as `now`, so that both sides look from the same
  // moment. A missing or unreadable time parses to NaN, and the device's clock steps in.
  const lines = await readLocalLines(table, place, {
    now: Date.parse(server.generated_at ?? '') || Date.now(),
  })
  const theirs = server.tables?.[table]
  const counted = { ...unknown, local_count: lines.length }
  // The status stays 'error' from the starting row, but the local count is already worth showing.
  if (!theirs || theirs.error) return { ...counted, error: theirs?.error ?? 'missing_server_digest' }
  const delta = lines.length - theirs.count
  const { fingerprint } = await digestOf(table, lines)
  // Equal counts are not enough: 5 rows on each side with different fingerprints go on and end as
  // 'mismatch'.
  if (delta === 0 && fingerprint === theirs.fingerprint) return { ...counted, delta, status: 'ok' }

  const status = delta > 0 ? 'local_more' : delta < 0 ? 'server_more' : 'mismatch'
  onProgress(`Finding missing IDs in ${table}…`)
  try {
    const { rows } = await askIntegrity<{ rows: { id: number }[] }>(`/hashes?table=${table}`, 90_000)
    const [missing_on_server_ids, missing_on_device_ids] = [idsOnlyIn(lines, rows), idsOnlyIn(rows, lines)]
    return { ...counted, delta, status, missing_on_server_ids, missing_on_device_ids }
  } catch (error) {
    return { ...counted, delta, status, id_scan_error: errorMessage(error) }
  }
}

function idsOnlyIn(rows: readonly { id: number }[], others: readonly { id: number }[]): number[] {
  // The order of `rows` is kept, so the result ascends only if they do. Ids 1, 2, 3 against 2, 4
  // give 1 and 3.
  const known = new Set(others.map(({ id }) => id))
  return rows.flatMap(({ id }) => (known.has(id) ? [] : id))
}
