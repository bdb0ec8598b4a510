import { showToast } from '../../foundation/events'
import { DATABASE_BLOCKED_KEY, getIndexedDBFactory, isNativeSqliteStorage } from '../../foundation/indexedDb'
import { isSaleInThisWindow } from '../../foundation/saleInProgress'
import { IDB_NAMES } from '../../foundation/slot'
import { APP_VERSION } from '../../foundation/version'
import { loadSnapshotReceipts } from '../upkeep/receiptCache'
import { freshMarker, OFFLINE_DB_VERSION, type StoreName, upgradeSchema, VERSION_OF_DELETION } from './schema'

const OPEN_LIMIT_MS = 15_000
/** The first opening copies everything from the browser. */
const SQL_OPEN_LIMIT_MS = 180_000

const TELL_EVERY_MS = 3_000
const PREPARING =
  'The data on this device are being prepared for the new version. This can take some minutes. Please keep this window open.'

interface Opening {
  connection: Promise<IDBDatabase>
  abandon(reason: Error): void
}

let held: IDBDatabase | null = null
let opening: Opening | null = null

/** The page's one connection. Whoever asks while it is being opened shares that opening. */
export async function openOfflineDB(): Promise<IDBDatabase> {
  if (held) return held
  opening ??= startOpening()
  return opening.connection
}

/** The next operation opens anew. Transactions still running on the old connection finish there. */
export function forgetConnection(): void {
  held?.close()
  held = null
}

/** Before a deletion: nobody may hold the database open or go on waiting for it. */
export function abandonConnection(reason: Error): void {
  forgetConnection()
  opening?.abandon(reason)
}

function startOpening(): Opening {
  const factory = getIndexedDBFactory()
  if (!factory) throw new Error('IndexedDB not available')

  let isAbandoned = false
  let fail: (error: Error) => void = () => {}
  const connection = new Promise<IDBDatabase>((resolve, reject) => {
    const limitInMs = isNativeSqliteStorage() ? SQL_OPEN_LIMIT_MS : OPEN_LIMIT_MS
    const timer = setTimeout(() => {
      console.error(
        `[offlineDB] Database open timeout after ${limitInMs / 1_000}s - IndexedDB may be blocked`,
      )
      setBlocked(true)
      fail(new Error('IndexedDB open timeout - database may be blocked or browser storage quota exceeded'))
    }, limitInMs)
    const end = () => {
      clearTimeout(timer)
      if (opening === mine) opening = null
    }
    fail = error => {
      end()
      reject(error)
    }
    const open = (version?: number) => {
      const request = factory.open(IDB_NAMES.offline, version)
      request.onupgradeneeded = event => {
        // It works and will end by itself. Nobody may be led to delete it meanwhile.
        clearTimeout(timer)
        setBlocked(false)
        upgrade(request, event.oldVersion)
      }
      request.onblocked = () => {
        console.error('[offlineDB] Upgrade blocked by another open tab — close other tabs of this app')
        setBlocked(true)
      }
      request.onerror = () => {
        // Another window runs a newer version. Upgrades only add, so this one can finish its bill before it is reloaded.
        if (version && request.error?.name === 'VersionError') return open()
        setBlocked(true)
        fail(openingError(request.error))
      }
      // After the time limit nobody waits any more, but the next operation can use what came late.
      request.onsuccess = () => {
        if (isAbandoned || (held && opening !== mine)) return request.result.close()
        hold(request.result)
        end()
        resolve(request.result)
      }
    }
    open(OFFLINE_DB_VERSION)
  })
  const mine: Opening = {
    connection,
    abandon: reason => {
      isAbandoned = true
      fail(reason)
    },
  }
  return mine
}

function upgrade(request: IDBOpenDBRequest, oldVersion: number): void {
  const transaction = request.transaction
  if (!transaction) return
  // Years of sales get their new indexes, which takes minutes. Whoever reloads the window begins that anew.
  const waiting = setInterval(() => {
    if (oldVersion > 0) showToast(PREPARING, { duration: 2 * TELL_EVERY_MS, type: 'info' })
    setBlocked(false) // Other windows lose patience meanwhile.
  }, TELL_EVERY_MS)
  transaction.addEventListener('complete', () => clearInterval(waiting))
  transaction.onabort = () => {
    clearInterval(waiting)
    console.error('[offlineDB] Schema upgrade aborted — previous version left intact')
    setBlocked(true)
  }
  upgradeSchema(request.result, transaction)
  if (oldVersion === 0) transaction.objectStore('meta').put(freshMarker(APP_VERSION))
}

function hold(db: IDBDatabase): void {
  forgetConnection()
  held = db
  setBlocked(false)
  const forget = () => {
    if (held === db) forgetConnection()
    else db.close()
  }
  db.onclose = () => {
    console.warn('[offlineDB] Connection closed, will reopen on next access')
    forget()
  }
  // A newer version in another window could not sell until this one is closed. Deletions do wait for it.
  db.onversionchange = async ({ newVersion }) => {
    if (!newVersion || newVersion >= VERSION_OF_DELETION) return
    // The upgrade may take minutes, and here a customer waits.
    while (isSaleInThisWindow()) await new Promise(resolve => setTimeout(resolve, 1_000))
    forget()
  }
  // Requests and transactions report here too, unless their caller has taken care of the failure.
  db.onerror = event =>
    console.error('[offlineDB] Database error:', (event.target as IDBRequest | null)?.error)
  db.onabort = () => {
    console.warn('[offlineDB] Transaction aborted')
    forget()
  }
}

function openingError(error: DOMException | null): Error {
  console.error('[offlineDB] Failed to open database:', error?.code, error?.name, error)
  if (error?.name === 'QuotaExceededError') {
    console.error('[offlineDB] Storage quota exceeded - need to clear old data')
    return new Error('Storage quota exceeded - please clear browser data or increase storage quota')
  }
  if (error?.name === 'UnknownError' || error?.message.includes('backing store')) {
    console.error('[offlineDB] IndexedDB backing store error - database may be corrupted or blocked')
    console.error(
      '[offlineDB] Try: Clear browser data (DevTools → Application → Storage → Clear site data) or restart browser',
    )
  }
  return new Error(`Failed to open offline database: ${error?.message || 'Unknown error'}`, { cause: error })
}

function setBlocked(isBlocked: boolean): void {
  try {
    if (isBlocked) localStorage.setItem(DATABASE_BLOCKED_KEY, 'true')
    else localStorage.removeItem(DATABASE_BLOCKED_KEY)
  } catch {
    // Without settings there is no warning, but the database may still work.
  }
}

/**
 * A transaction that is still active: make its first request at once, and until it ends wait only for its own
 * requests. `strict` durability is for what nobody could enter again after a power cut.
 */
export async function openOfflineTransaction(
  stores: StoreName | readonly StoreName[],
  mode: 'readonly' | 'readwrite',
  attempts = 3,
  durability: 'relaxed' | 'strict' = 'relaxed',
): Promise<IDBTransaction> {
  const scope = new Set<StoreName>(typeof stores === 'string' ? [stores] : stores)
  const needsReceipts = scope.has('products') || scope.has('tables')
  if (needsReceipts) scope.add('meta')

  for (let attempt = 1; ; attempt++) {
    try {
      const db = await openOfflineDB()
      const transaction = db.transaction([...scope], mode, { durability })
      if (needsReceipts) await loadSnapshotReceipts(transaction)
      return transaction
    } catch (error) {
      if (attempt >= attempts) {
        console.error(`[offlineDB] Failed to open transaction after ${attempts} attempts:`, error)
        throw error
      }
      console.warn(`[offlineDB] Transaction open attempt ${attempt} failed, retrying...`)
      await new Promise(resolve => setTimeout(resolve, 500 * attempt))
      forgetConnection()
    }
  }
}
