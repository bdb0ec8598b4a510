import { isNativeSqliteStorage } from '../../foundation/indexedDb'
import { openOfflineTransaction } from './connection'
import { answer, withTimeLimit } from './requests'
import type { MetaEntry } from './schema'
import { writeTogether } from './writeTogether'

/** In the shell's SQLite a request waits for every transaction before it. */
const patience = (limitInMs: number) => (isNativeSqliteStorage() ? 120_000 : limitInMs)

/** An unreadable entry, which must not be taken for an absent one. */
class OfflineMetadataError extends Error {
  readonly code = 'OFFLINE_METADATA_UNAVAILABLE'

  constructor(key: string, cause: unknown) {
    super(`Cannot read offline metadata for "${key}"`, { cause })
  }
}

/**
 * The stored value, also when it is false or null; `fallback` when there is none. With `strict` an unreadable
 * entry fails with an `OfflineMetadataError`, otherwise it gives `fallback` too.
 */
export async function getMeta<T = unknown>(
  key: string,
  fallback: T,
  options?: { strict?: boolean },
): Promise<T>
export async function getMeta<T = unknown>(
  key: string,
  fallback?: null,
  options?: { strict?: boolean },
): Promise<T | null>
export async function getMeta(
  key: string,
  fallback: unknown = null,
  { strict = false } = {},
): Promise<unknown> {
  try {
    const transaction = await openOfflineTransaction('meta', 'readonly')
    const entry: MetaEntry | undefined = await withTimeLimit(
      answer(transaction.objectStore('meta').get(key)),
      patience(5_000),
      'Offline metadata read timed out',
    )
    return entry ? entry.value : fallback
  } catch (error) {
    if (strict) throw new OfflineMetadataError(key, error)
    console.warn(`[offlineDB] Failed to read meta key "${key}":`, error)
    return fallback
  }
}

/** True once the value is stored. Never fails; after a time-out (false) the write may still happen. */
export function setMeta(key: string, value: unknown): Promise<boolean> {
  return store([[key, value]], 8_000, `"${key}"`)
}

/** All entries are stored together or none. */
export async function setMetas(
  entries: readonly (readonly [key: string, value: unknown])[],
): Promise<boolean> {
  if (!entries.length) return true
  return store(entries, Math.min(30_000, 8_000 + 200 * entries.length), `${entries.length} keys`)
}

async function store(
  entries: readonly (readonly [string, unknown])[],
  limitInMs: number,
  subject: string,
): Promise<boolean> {
  const updated_at = new Date().toISOString()
  const writing = writeTogether(['meta'], tx => {
    for (const [key, value] of entries) tx.put('meta', { key, value, updated_at })
  })
  try {
    await withTimeLimit(writing, patience(limitInMs), 'timeout')
    return true
  } catch (error) {
    console.warn(`[offlineDB] Error writing meta ${subject}:`, error)
    return false
  }
}
