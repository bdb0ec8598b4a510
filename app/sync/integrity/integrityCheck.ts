import { createStore } from 'zustand/vanilla'
import {
  comparedLine,
  HOT_INTEGRITY_TABLES,
  type IntegrityTable,
  isIntegrityTable,
} from '../../../common/records/fingerprints'
import { authService } from '../../auth/authService'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { recordKey, storeOfTable } from '../../storage/database/records'
import { getByIds } from '../../storage/reads/queries'
import { waitUntilSyncChangesApplyIdle } from '../apply/applyIdle'
import { applyRepairRows } from '../apply/applyRepairRows'
import { pullClient } from '../pull/pullClient'
import { syncV3Client } from '../stream/client'
import { digestOf, hashesOf } from './localDigest'
import { lineOf, type Place, readLocalLines } from './localLines'
import { type Comparison, chooseTransport, requests, type Transport } from './transports'

export interface IntegrityResult {
  /** False when the check did not come to its end, for the reason given. */
  checked: boolean
  reason?: 'busy' | 'sync_changes_busy' | 'no_user' | 'error'
  matched: string[]
  mismatched: { table: string; local_count: number; server_count: number }[]
  repaired: number
  errors: { table?: string; error: string }[]
  transport?: Transport['name']
}

/** What the check does, line by line, for those who want to follow it. */
export interface IntegrityLogLine {
  tag: 'INFO' | 'TOTAL' | 'SEND' | 'APPLIED' | 'CHECK' | 'ERR'
  text: string
  at: string
}

export const integrityStore = createStore(() => ({
  isRunning: false,
  log: [] as IntegrityLogLine[],
  result: null as IntegrityResult | null,
}))

const MOST_LINES = 80
const SCOPE_CHANGED = 'Sync scope changed'

function log(tag: IntegrityLogLine['tag'], text: string): void {
  const line = { tag, text, at: new Date().toISOString() }
  integrityStore.setState(({ log }) => ({ log: [...log, line].slice(-MOST_LINES) }))
}

const nothingYet = (): IntegrityResult => ({
  checked: false,
  matched: [],
  mismatched: [],
  repaired: 0,
  errors: [],
})

/**
 * Compares what this device holds with the server and fetches what it lacks or holds differently. Records that only
 * this device has stay. Never fails: the result says what went wrong.
 */
export async function runIntegrityCheck({
  tables = HOT_INTEGRITY_TABLES,
  isWhole = false,
}: {
  /** As far back as tables are compared at all, not only the last week. */
  isWhole?: boolean
  tables?: readonly IntegrityTable[]
} = {}): Promise<IntegrityResult> {
  if (integrityStore.getState().isRunning) return { ...nothingYet(), reason: 'busy' }
  integrityStore.setState({ isRunning: true, log: [], result: null })
  const result = nothingYet()
  try {
    await check(tables, isWhole, result)
  } catch (error) {
    result.reason = 'error'
    result.errors.push({ error: sentenceOf(errorMessage(error)) })
    log('ERR', errorMessage(error))
  }
  integrityStore.setState({ isRunning: false, result })
  return result
}

/** The stream has codes for whoever reads the log. */
function sentenceOf(message: string): string {
  if (message === SCOPE_CHANGED) return 'The branch was changed meanwhile. Please run it again.'
  return /^(sync_v3|integrity)_/.test(message)
    ? 'The connection to the server was lost. Please run it again.'
    : message
}

async function check(
  tables: readonly IntegrityTable[],
  isWhole: boolean,
  result: IntegrityResult,
): Promise<void> {
  const user = await authService.getUser()
  if (!user?.business_id) {
    result.reason = 'no_user'
    return
  }
  const place = { business_id: user.business_id, branch_id: user.branch_id ?? null }
  const isCurrent = () => {
    const now = authService.user
    return now?.id === user.id && now.business_id === user.business_id && now.branch_id === user.branch_id
  }
  const transport = isWhole ? requests : chooseTransport()
  // While rows are arriving the device differs by what it has not stored yet. Over a broken stream none arrive.
  const mayArrive = syncV3Client.isConnected() || pullClient.isPulling()
  if (mayArrive && !(await waitUntilSyncChangesApplyIdle())) {
    result.reason = 'sync_changes_busy'
    return
  }
  result.transport = transport.name
  const days = transport.windowDays ? ` · ${transport.windowDays}d` : ''
  log('INFO', `start · ${tables.length} tables${days}`)

  const differing = await compareTables(transport, tables, place, result)
  if (differing.tables.length > 0) {
    log('SEND', `v2 start · ${differing.tables.length} tables`)
    // The server reads each portion once the one before it is stored.
    let askedAt = performance.now()
    await transport.repair({
      ...differing,
      async applyBatch(table, rows) {
        if (!isCurrent()) throw new Error(SCOPE_CHANGED)
        await storeRows(table, rows, { place, askedAt }, result)
        askedAt = performance.now()
      },
    })
  }
  result.checked = true
  const { repaired, matched, mismatched } = result
  log('INFO', `done · fixed ${repaired} · ok ${matched.length} · diff ${mismatched.length}`)
}

/** Gives what the server needs to find the rows in which the tables differ. */
async function compareTables(
  transport: Transport,
  tables: readonly IntegrityTable[],
  place: Place,
  result: IntegrityResult,
): Promise<Omit<Comparison, 'applyBatch'>> {
  const server = await transport.readDigests(tables)
  const window = {
    windowDays: transport.windowDays,
    now: Date.parse(server.generated_at ?? '') || Date.now(),
  }
  const differing: Omit<Comparison, 'applyBatch'> & { tables: string[] } = {
    tables: [],
    digests: {},
    local_hashes: {},
  }
  for (const table of tables) {
    const theirs = server.tables?.[table]
    if (!theirs || theirs.error) {
      const error = theirs?.error ?? 'missing_server_digest'
      result.errors.push({ table, error })
      log('ERR', `${table} · ${error}`)
      continue
    }
    const lines = await readLocalLines(table, place, window)
    const ours = await digestOf(table, lines)
    const isEqual = ours.fingerprint === theirs.fingerprint
    log('TOTAL', `${table} · local ${ours.count} / server ${theirs.count} · ${isEqual ? 'ok' : 'diff'}`)
    if (isEqual) {
      result.matched.push(table)
      continue
    }
    result.mismatched.push({ table, local_count: ours.count, server_count: theirs.count })
    differing.tables.push(table)
    differing.digests[table] = ours
    differing.local_hashes[table] = await hashesOf(lines)
  }
  return differing
}

async function storeRows(
  table: string,
  rows: Record<string, unknown>[],
  { place, askedAt }: { place: Place; askedAt: number },
  result: IntegrityResult,
): Promise<void> {
  if (!isIntegrityTable(table)) return
  await applyRepairRows(table, rows, askedAt)
  const keyOf = (row: Record<string, unknown>) => recordKey(table, Number(row.id))
  const stored = await getByIds(storeOfTable(table), rows.map(keyOf))
  const right = rows.filter(row => {
    const own = stored.get(keyOf(row))
    return (own ? lineOf(table, own, place) : null) === comparedLine(table, Number(row.id), row)
  })
  // They differ still, because something that was done here waits to be sent.
  const still = rows.length - right.length
  result.repaired += right.length
  log('APPLIED', `${table} · ${right.length}`)
  if (still > 0) log('CHECK', `${table} · still ${still}`)
}
