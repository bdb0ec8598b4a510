/*
 * Shares one load among repeated requests for a worksheet of the same file revision. `get` finds
 * or starts an entry and moves it to the end of the map, so that the front is dropped first. The
 * size is known only once the answer is there, so the limits are checked on each `get` and again
 * after loading. Dropping an entry also aborts its load.
 */
import {
  type CatalogFile,
  type CatalogWorksheet,
  toWorksheet,
  type Worksheet,
} from '../../../../common/imports/catalog'

type Source = Pick<CatalogFile, 'businessId' | 'branchId' | 'fileId' | 'revision' | 'uploaded_at'>

interface Entry {
  file: Source
  loading: AbortController
  bytes: number
  sheet: Promise<Worksheet>
}

const MOST_SHEETS = 3
const MOST_BYTES = 12 * 1024 * 1024

/** The worksheets that were looked at last. */
export function createWorksheetCache() {
  /** The least recent first. */
  const entries = new Map<string, Entry>()

  // The test runs anew for each entry, so `isOverfull` stops matching once enough old ones are
  // gone.
  function dropWhile(isUnwanted: (entry: Entry) => boolean): void {
    for (const [key, entry] of entries) {
      if (!isUnwanted(entry)) continue
      entry.loading.abort()
      entries.delete(key)
    }
  }
  const isOverfull = () =>
    entries.size > MOST_SHEETS ||
    [...entries.values()].reduce((sum, { bytes }) => sum + bytes, 0) > MOST_BYTES

  function startLoading(file: Source, load: (signal: AbortSignal) => Promise<CatalogWorksheet>): Entry {
    const loading = new AbortController()
    const sheet = load(loading.signal).then(answer => {
      // Every cell becomes an object of four texts.
      entry.bytes = 6 * JSON.stringify(answer).length
      // A sheet over the limit, from 2,097,153 characters on, goes first, or older small ones
      // would be dropped for it.
      dropWhile(({ bytes }) => bytes > MOST_BYTES)
      dropWhile(isOverfull)
      return toWorksheet(answer)
    })
    // Compared by entry: the same key may meanwhile hold a newer load.
    sheet.catch(() => dropWhile(other => other === entry))
    const entry: Entry = { file, loading, bytes: 0, sheet }
    return entry
  }

  return {
    get(
      file: Source,
      sheet: string,
      load: (signal: AbortSignal) => Promise<CatalogWorksheet>,
    ): Promise<Worksheet> {
      const key = JSON.stringify([
        file.businessId,
        file.branchId,
        file.fileId,
        file.revision,
        file.uploaded_at,
        sheet,
      ])
      const entry = entries.get(key) ?? startLoading(file, load)
      entries.delete(key)
      entries.set(key, entry)
      dropWhile(isOverfull)
      return entry.sheet
    },
    deleteFile: (businessId: number, fileId: string) =>
      dropWhile(({ file }) => file.businessId === businessId && file.fileId === fileId),
    clear: () => dropWhile(() => true),
  }
}
