/*
 * Reduces a table's local lines to one digest and, where its fingerprint differs from the
 * server's, to a hash per row.
 */
import { type IntegrityTable, sha256Hex, startFingerprint } from '../../../common/records/fingerprints'
import { mapInSlices } from '../../storage/database/pacing'
import type { LocalLine } from './localLines'

/** What this device holds of a table. Equal fingerprints mean equal records. */
export interface LocalDigest {
  table: IntegrityTable
  count: number
  max_id: number
  max_updated_at: string | null
  fingerprint: string
}

export interface LocalRowHash {
  id: number
  h: string
}

export async function digestOf(table: IntegrityTable, lines: readonly LocalLine[]): Promise<LocalDigest> {
  const fingerprint = startFingerprint()
  let newest = ''
  await mapInSlices(lines, ({ line }) => {
    fingerprint.add(line)
    // A line without a tab gives '', which never counts as newer.
    const updatedAt = line.split('\t', 2)[1] ?? ''
    if (updatedAt > newest) newest = updatedAt
  })
  // Needs lines sorted by id, as `readLocalLines` returns them: `max_id` is the last one's, or 0
  // without lines.
  return {
    table,
    count: lines.length,
    max_id: lines.at(-1)?.id ?? 0,
    max_updated_at: newest || null,
    fingerprint: fingerprint.end(),
  }
}

/**
 * Hashes the same text that `digestOf` adds to the fingerprint.
 */
export const hashesOf = (lines: readonly LocalLine[]): Promise<LocalRowHash[]> =>
  mapInSlices(lines, ({ id, line }) => ({ id, h: sha256Hex(line) }))
