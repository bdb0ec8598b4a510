import { callServer, type ServerCall } from '../../foundation/api'
import { syncV3Client } from '../stream/client'
import type { DigestAnswer } from '../stream/integrityRequests'
import type { LocalDigest, LocalRowHash } from './localDigest'

type Row = Record<string, unknown>

export interface Comparison {
  digests: Record<string, LocalDigest>
  local_hashes: Record<string, LocalRowHash[]>
  tables: readonly string[]
  /** Stores rows that this device lacks or holds differently. */
  applyBatch: (table: string, rows: Row[]) => Promise<unknown>
}

/** How to compare with the server. Both ways, the server finds out which rows differ. */
export interface Transport {
  name: 'v3' | 'http'
  /** Of what grows every day only the last days are compared; without it as many as usual. */
  windowDays?: number
  readDigests: (tables: readonly string[]) => Promise<DigestAnswer>
  repair: (comparison: Comparison) => Promise<unknown>
}

const WINDOW_DAYS = 7
const IDS_PER_REQUEST = 1000

/** The change stream where it is open, else single requests. */
export function chooseTransport(): Transport {
  const { integrity } = syncV3Client
  if (!integrity || !syncV3Client.isConnected()) return requests
  return {
    name: 'v3',
    windowDays: WINDOW_DAYS,
    readDigests: tables => integrity.requestDigest(tables, WINDOW_DAYS),
    repair: comparison => integrity.repair({ ...comparison, window_days: WINDOW_DAYS }),
  }
}

interface Differences {
  tables: Record<string, { missing_on_client_ids: number[]; changed_conflict_ids: number[] }>
}

export const requests: Transport = {
  name: 'http',
  readDigests: tables => ask(`/api/v1/sync/integrity?tables=${tables}`),
  async repair({ digests, local_hashes, tables, applyBatch }) {
    const body = { tables, local_digests: digests, local_hashes, include_id_diffs: true }
    const found = await ask<Differences>('/api/v1/sync/check', { body, timeoutInMs: 120_000 })
    for (const [table, { missing_on_client_ids, changed_conflict_ids }] of Object.entries(found.tables))
      await fetchRows(table, [...missing_on_client_ids, ...changed_conflict_ids], rows =>
        applyBatch(table, rows),
      )
  },
}

/** Whole records as the server has them, also deleted ones, portion by portion. */
export async function fetchRows(
  table: string,
  ids: readonly number[],
  store: (rows: Row[], askedAt: number) => Promise<unknown>,
): Promise<void> {
  for (let start = 0; start < ids.length; start += IDS_PER_REQUEST) {
    const body = { table, ids: ids.slice(start, start + IDS_PER_REQUEST) }
    const askedAt = performance.now()
    const { rows } = await ask<{ rows: Row[] }>('/api/v1/sync/pull-missing', { body, timeoutInMs: 120_000 })
    await store(rows, askedAt)
  }
}

async function ask<Answer>(path: string, call: ServerCall = { timeoutInMs: 45_000 }): Promise<Answer> {
  const answer = await callServer<Answer>(path, call)
  if (!answer.ok) throw new Error(answer.message)
  return answer.data
}
