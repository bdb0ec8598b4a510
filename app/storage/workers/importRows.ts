import type { StoreName } from '../schema'

interface ImportOptions {
  isCurrent?: () => boolean
  preserveNewer?: boolean
}

/** False when the worker can't take these rows; nothing is written then. */
export async function importRowsInWorker(
  _database: string,
  _store: StoreName,
  _rows: readonly object[],
  _options: ImportOptions = {},
): Promise<boolean> {
  return false
}
