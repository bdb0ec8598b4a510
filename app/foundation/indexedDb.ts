/** "true" in the device's settings while the offline database cannot be opened; a warning watches it. */
export const DATABASE_BLOCKED_KEY = 'indexeddb-blocked'

/** Every local database is opened through this factory, so that another storage engine can take its place. */
export function getIndexedDBFactory(): IDBFactory {
  return indexedDB
}

/** True where the databases live in the desktop shell's own storage, which has other limits than a browser. */
export function isNativeSqliteStorage(): boolean {
  return false
}
