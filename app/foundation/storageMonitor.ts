import { errorMessage } from './errors/errorMessage'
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
    return { usage, quota, ratio: quota ? usage / quota : 0 }
  } catch {
    return null
  }
}

export interface PersistentStorage {
  supported: boolean
  persisted: boolean
  provider?: 'sqlite'
  error?: string
}

/** Asks the browser not to throw the shop's data away when the disk gets full. */
async function requestPersistentStorage(): Promise<PersistentStorage> {
  if (isNativeSqliteStorage()) return { supported: true, persisted: true, provider: 'sqlite' }
  try {
    if (!navigator.storage?.persist) return { supported: false, persisted: false }
    const persisted = (await navigator.storage.persisted()) || (await navigator.storage.persist())
    return { supported: true, persisted }
  } catch (error) {
    return {
      supported: false,
      persisted: false,
      error: errorMessage(error),
    }
  }
}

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
  if (isStarted) return
  isStarted = true
  void requestPersistentStorage()
  void checkStorageQuota()
  setInterval(checkStorageQuota, CHECK_EVERY_MS)
}
