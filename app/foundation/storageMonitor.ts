/*
 * Watches how full the device's storage is and warns the user from 80% on. Starting it asks for
 * persistent storage, checks once at once and then every six hours. The time of the last warning
 * is shared by all checks, so a lasting shortage is reported at most once in 24 hours.
 */
import { showToast } from './events'
import { getNativeSqliteInfo, isNativeSqliteStorage } from './indexedDb'

const MEGABYTE = 1_048_576
const WARN_FROM = 0.8
const CHECK_EVERY_MS = 6 * 60 * 60 * 1000
const WARN_AT_MOST_EVERY_MS = 24 * 60 * 60 * 1000

export interface StorageUsage {
  usage: number
  quota: number
  ratio: number
}

/** Null where the browser gives no estimate. */
export async function getStorageUsage(): Promise<StorageUsage | null> {
  try {
    const { usage = 0, quota = 0 } = (await getNativeSqliteInfo()) ?? (await navigator.storage.estimate())
    // An unknown quota counts as 0 and gives ratio 0, which never warns; 850 of 1000 gives 0.85,
    // which does.
    return { usage, quota, ratio: quota ? usage / quota : 0 }
  } catch {
    return null
  }
}

/** Asks the browser not to throw the shop's data away when the disk gets full. Not every browser can be asked. */
async function requestPersistentStorage(): Promise<void> {
  if (isNativeSqliteStorage() || !navigator.storage?.persist) return
  if (!(await navigator.storage.persisted())) await navigator.storage.persist()
}

/**
 * Lets the first check warn straight away. It is kept in memory only, so a reloaded page may warn
 * again.
 */
let lastWarningAt = Number.NEGATIVE_INFINITY

async function checkStorageQuota(): Promise<void> {
  const storage = await getStorageUsage()
  if (!storage || storage.ratio < WARN_FROM || Date.now() - lastWarningAt < WARN_AT_MOST_EVERY_MS) return
  lastWarningAt = Date.now()
  const percent = Math.round(storage.ratio * 100)
  const used = Math.round(storage.usage / MEGABYTE)
  console.warn(`[Storage] Quota ${percent}% used (${used}/${Math.round(storage.quota / MEGABYTE)} MB)`)
  showToast(
    `Device storage is ${percent}% full (${used} MB used). Sync and clear old offline data soon to avoid losing offline capability.`,
    { duration: 10_000, type: 'warning' },
  )
}

let isStarted = false

export function startStorageMonitor(): void {
  // A second start would add another interval.
  if (isStarted) return
  isStarted = true
  requestPersistentStorage().catch(error =>
    console.warn('[Storage] It may be emptied by the browser:', error),
  )
  void checkStorageQuota()
  setInterval(checkStorageQuota, CHECK_EVERY_MS)
}
