/*
 * Finds the rows of this device that have to be sent to the server again. Rows without a server id
 * are listed locally, while those with one are fetched from the server in batches and compared.
 * The table counts are compared before that, because the ids they report missing decide which sale
 * lines and registers are looked at, and which rows pass the date limit. Companions, rows waiting
 * in the outbox and rows outside the date limit are then dropped, in that order. All steps fill
 * one RecoverScan, in which failures of single requests are noted instead of ending the scan.
 */
import { isIntegrityTable } from '../../../../common/records/fingerprints'
import { type Kind, kindNamed } from '../../../../common/records/kinds'
import { Refusal } from '../../../../common/refusal'
import { authService } from '../../../auth/authService'
import { matchesScope } from '../../../auth/scope'
import { callServer } from '../../../foundation/api'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { serverIdOf, storeOfTable } from '../../../storage/database/records'
import type { TableRow } from '../../../storage/database/schema'
import { listOutbox } from '../../../storage/outbox/outbox'
import { getAll } from '../../../storage/reads/queries'
import { getAllFromTablesByTable } from '../../../storage/reads/rows'
import { listUnsyncedGhostRecords } from '../../../storage/upkeep/inspection'
import type { ServerRow } from '../../../sync/apply/readIncoming'
import type { Place } from '../../../sync/integrity/localLines'
import { watchScope } from '../../../sync/service/watchScope'
import type { Row } from '../browse/viewerCells'
import {
  compareRowWithServer,
  isBeforeDay,
  isDeleted,
  labelOf,
  type RecoverCandidate,
  toCandidate,
} from './candidates'
import { withoutCompanions } from './companions'
import { withLaterCopy } from './replacedMovements'
import { ROUNDS } from './rounds'
import {
  askIntegrity,
  COUNT_COMPARE_TABLES,
  compareTableCounts,
  type OnProgress,
  type TableCountRow,
} from './tableCounts'

/**
 * The step of the loops that call fetchServerRowsById: 200 rows make three requests, of 80, 80 and
 * 40 ids.
 */
export const IDS_PER_REQUEST = 80
/** Of these only the rows are looked at whose ids the server did not list. */
const ONLY_UNLISTED: readonly Kind[] = ['sale_items', 'cash_registers']
/** The others have no fingerprints: of them the server tells only whether it has them. */
const SCANNED: readonly Kind[] = [
  ...COUNT_COMPARE_TABLES,
  ...ROUNDS.flat().filter(kind => !isIntegrityTable(kind)),
]

export interface RecoverScan {
  before_date: string | null
  /** Newest first. */
  candidates: RecoverCandidate[]
  /**
   * Stays empty when only unsynced rows were asked for, or when the comparison of the counts
   * failed.
   */
  table_counts: TableCountRow[]
  count_compare_error: string | null
  /** Rows about which the server could not be asked. They are no candidates. */
  unchecked: number
}

interface ScanOptions {
  beforeDate: string | null
  /**
   * When true, neither the counts nor the stored rows are compared with the server, and only rows
   * without a server id can become candidates.
   */
  onlyUnsynced: boolean
  onProgress: OnProgress
}

/** The rows of this branch that the server lacks or has differently, and that nothing in the outbox will bring. */
export async function findRecoverCandidates(options: ScanOptions): Promise<RecoverScan> {
  const { beforeDate, onlyUnsynced, onProgress } = options
  const user = await authService.getUser()
  if (!user?.id) throw new Refusal('Not signed in')
  if (!(await authService.getToken())) throw new Refusal('Missing auth token')
  const place = { business_id: user.business_id ?? null, branch_id: user.branch_id ?? null }
  const isCurrent = watchScope()
  const scan: RecoverScan = {
    before_date: beforeDate,
    candidates: [],
    table_counts: [],
    count_compare_error: null,
    unchecked: 0,
  }

  onProgress('Loading unsynced (no server ID) rows…')
  // Rows whose entity name belongs to no known kind are passed over, since a candidate needs a
  // kind.
  const found = (await listUnsyncedGhostRecords()).filter(isLivingIn(place)).flatMap(row => {
    const kind = kindNamed(row._viewer_entity)
    return kind ? toCandidate(kind, row, { reason: 'no_server_id', diffs: [], server_row: null }) : []
  })
  if (!onlyUnsynced) {
    // A failure here does not end the scan. The list of unlisted ids is then empty, so sale lines
    // and registers yield no candidates, while the other tables are still compared row by row.
    scan.table_counts = await compareTableCounts(place, onProgress).catch(error => {
      scan.count_compare_error = errorMessage(error)
      console.warn('[Recover] count compare failed:', scan.count_compare_error)
      return []
    })
  }
  // The table name is part of the key because rows of different tables may have the same id.
  const unlisted = new Set(
    scan.table_counts.flatMap(row => row.missing_on_server_ids.map(id => `${row.table}:${id}`)),
  )
  const compared = onlyUnsynced ? [] : await compareRows(place, unlisted, scan, onProgress)

  onProgress('Filtering rows already queued in outbox…')
  // Read after the comparison, so that changes queued while the server was being asked are seen
  // too.
  const isQueued = await readQueued()
  // The date comes last: what a row needs, or what brings it along, may lie beyond it.
  const isWanted = (one: RecoverCandidate) =>
    !beforeDate || isBeforeDay(one, beforeDate) || unlisted.has(`${one.entityKey}:${one.server_id}`)
  // A row whose id the server did not list passes whatever its date. Rows without created_at sort
  // last, and so are the first to go when recoverCandidates reverses the list.
  scan.candidates = [...found, ...compared]
    .filter(one => isWanted(one) && !isQueued(one))
    .sort((a, b) => (b.created_at ?? '').localeCompare(a.created_at ?? ''))
  // Asked from another branch, the server would have none of these rows.
  if (!isCurrent()) throw new Refusal('The branch was changed during the scan. Please scan again.')
  return scan
}

const isLivingIn = (place: Place) => (row: TableRow) =>
  !isDeleted(row) && matchesScope(row, place.business_id, place.branch_id)

async function compareRows(
  place: Place,
  unlisted: ReadonlySet<string>,
  scan: RecoverScan,
  onProgress: OnProgress,
): Promise<RecoverCandidate[]> {
  const found: RecoverCandidate[] = []
  const standing = { sales: [] as Row[], registers: [] as Row[] }
  // Lines by the server id of their sale. They are gathered from all known lines, not just the
  // unlisted ones, so that withoutCompanions can look up the full set for a sale.
  const lines = new Map<unknown, Row[]>()
  for (const table of SCANNED) {
    const store = storeOfTable(table)
    const stored = await (store === 'tables' ? getAllFromTablesByTable(table) : getAll(store))
    // Rows without a server id are left out here, as there is no id to ask the server about.
    const known = stored.filter(isLivingIn(place)).filter(serverIdOf)
    if (table === 'sale_items')
      for (const line of known) lines.set(line.sale_id, [...(lines.get(line.sale_id) ?? []), line])
    // Registers that the server did list are never fetched one by one, so the counts alone tell
    // which of them still stand.
    if (table === 'cash_registers')
      standing.registers = known.filter(row => !unlisted.has(`${table}:${serverIdOf(row)}`))
    const isPartial = ONLY_UNLISTED.includes(table)
    // Of two movements with the same local_id and the server ids 40 and 90, the one with 40 is
    // skipped, since its later copy is here.
    const replaced = withLaterCopy(table === 'stock_movements' ? known : [])
    const rows = known.filter(row =>
      isPartial ? unlisted.has(`${table}:${serverIdOf(row)}`) : !replaced.has(row),
    )
    if (rows.length === 0) continue
    onProgress(
      isPartial
        ? `Loading ${rows.length} local ${table} row(s) missing on server…`
        : `Comparing ${labelOf(table)} with server data…`,
    )

    const tally = { match: 0, differ: 0, missing: 0 }
    for (let start = 0; start < rows.length; start += IDS_PER_REQUEST) {
      const batch = rows.slice(start, start + IDS_PER_REQUEST)
      const theirs = await fetchServerRowsById(table, batch.map(serverIdOf), place)
      // No answer is not the same as a missing row: the batch is only counted, or all of its rows
      // would be offered for recovery.
      if (!theirs) {
        scan.unchecked += batch.length
        continue
      }
      for (const row of batch) {
        const difference = compareRowWithServer(table, row, theirs.get(serverIdOf(row)))
        // A difference that carries a server row means that both sides have it. Without one the
        // row is missing on the server.
        tally[!difference ? 'match' : difference.server_row ? 'differ' : 'missing']++
        if (difference) found.push(toCandidate(table, row, difference))
        // A sale stands if the server has it, even with other values. A sale that differs for
        // another reason does not.
        if (table === 'sales' && (!difference || difference.reason === 'data_mismatch'))
          standing.sales.push(row)
      }
    }
    onProgress(
      `${labelOf(table)}: ${tally.match} match, ${tally.differ} differ, ${tally.missing} missing on server`,
    )
  }
  // Done after all tables, because what goes along with a sale or a register can only be judged
  // once all the findings and standing rows are known.
  return withoutCompanions(found, standing, sale => lines.get(sale.server_id) ?? [])
}

/** Deleted rows come too. Null when the server could not be asked, which says nothing about what it has. */
export async function fetchServerRowsById(
  kind: Kind,
  ids: number[],
  { business_id }: Place,
): Promise<Map<unknown, Row> | null> {
  // Every failure in either branch, thrown or answered, ends in the null that callers must tell
  // apart from an empty map.
  try {
    if (isIntegrityTable(kind)) {
      // The array turns into comma-separated text in the address: 3 and 5 become ids=3,5.
      const { rows } = await askIntegrity<{ rows: Row[] }>(`/rows?table=${kind}&ids=${ids}`)
      return new Map(rows.map(row => [row.id, row]))
    }
    const records = ids.map(id => ({ kind, id, local_id: null }))
    const answer = await callServer<{ rows: ServerRow[] }>('/api/v1/sync/records', {
      body: { business_id, records },
      timeoutInMs: 60_000,
    })
    if (!answer.ok) throw new Error(answer.message)
    // The customers and accounts that they name come along.
    const own = answer.data.rows.filter(({ entity }) => entity === kind)
    return new Map(own.map(({ entity_id, data }) => [entity_id, { ...data }]))
  } catch (error) {
    console.warn(`[Recover] fetch rows ${kind} failed:`, errorMessage(error))
    return null
  }
}

async function readQueued(): Promise<(candidate: RecoverCandidate) => boolean> {
  // Entries in any other state do not hide a row, so one whose push ended in an error can be
  // offered again.
  const entries = await listOutbox(['pending', 'syncing'])
  const keys = new Set(
    entries.flatMap(({ entity, entity_id, local_id }) =>
      [entity_id, local_id].flatMap(id => (id ? `${kindNamed(entity)}:${id}` : [])),
    ),
  )
  // Either id is enough for a match, as an entry may name its record by only one of them. A null
  // id matches nothing, because empty ids were never put into the set.
  return ({ entityKey, local_id, server_id }) =>
    [local_id, server_id].some(id => keys.has(`${entityKey}:${id}`))
}
