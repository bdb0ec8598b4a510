import type { SqlAnswer, SqlCall } from './shells/contract'

/** "true" in the device's settings while the offline database cannot be opened; a warning watches it. */
export const DATABASE_BLOCKED_KEY = 'indexeddb-blocked'

const KEEPS_TO_BROWSER = ['android', 'windows'].includes(import.meta.env.BUILD_PLATFORM || 'android')

let sqlFactory: IDBFactory | undefined

/** Builds for the two usual platforms never use the shell's SQLite, whatever it offers. */
function getStorageBackend(): 'web' | 'windows' {
  const bridge = KEEPS_TO_BROWSER ? undefined : globalThis.window?.TavroDesktopBridge
  return bridge?.protocol === 1 && bridge.capabilities?.sqlite === true ? 'windows' : 'web'
}

/** True where the databases live in the desktop shell's own storage, which has other limits than a browser. */
export const isNativeSqliteStorage = () => getStorageBackend() !== 'web'

const callSql: SqlCall = async request => {
  if (!window.TavroDesktopBridge) throw new Error('The Windows app does not answer.')
  return ((await window.TavroDesktopBridge.call('sql', request)) ?? {}) as SqlAnswer // what it answers to "sql"
}

/** The SQL engine is loaded only where it is used, before anything opens a database. */
export function installSqlEngine(create: (call: SqlCall, legacy?: IDBFactory) => IDBFactory): void {
  sqlFactory ??= create(callSql, globalThis.indexedDB)
}

/** Every local database is opened through this factory, so that nothing above knows which engine runs. */
export function getIndexedDBFactory(): IDBFactory {
  if (!isNativeSqliteStorage()) return indexedDB
  // What went into the browser's database instead would never be seen again.
  if (!sqlFactory) throw new Error('The storage of the Windows app is not ready. Reload to retry.')
  return sqlFactory
}

export async function getNativeSqliteInfo(): Promise<StorageEstimate | undefined> {
  return isNativeSqliteStorage() ? (await callSql({ action: 'info' })).info : undefined
}
