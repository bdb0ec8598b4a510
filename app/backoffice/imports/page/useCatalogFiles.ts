/*
 * Fetches the contents of shared files, with photos and worksheets going through caches that the
 * page holds. For one catalog file it builds the source object that a worksheet viewer reads from,
 * and each request carries the business and branch of that file. The caches live as long as the
 * component that uses the hook and are emptied when it unmounts.
 */
import { useEffect, useState } from 'react'
import type { CatalogFile } from '../../../../common/imports/catalog'
import { WORKBOOK_TYPE } from '../../../../common/imports/loadList'
import { createPhotoCache } from '../card/photoCache'
import { requestProductImports } from '../sharing/requests'
import { createWorksheetCache } from '../sharing/worksheetCache'
import type { SourceFile } from '../viewer/ExcelWorksheetViewer'
import { fileKeyOf } from './useCatalog'

export type CatalogFiles = ReturnType<typeof createCatalogFiles>

const MOST_PHOTOS = 160

function createCatalogFiles() {
  const photos = createPhotoCache(MOST_PHOTOS)
  const worksheets = createWorksheetCache()

  function sourceOf(file: CatalogFile): SourceFile {
    const path = `/${encodeURIComponent(file.fileId)}`
    const scope = { business_id: file.businessId, branch_id: file.branchId }
    const readBytes = (route: string, query = {}, signal?: AbortSignal) =>
      requestProductImports<Uint8Array<ArrayBuffer>>(path + route, { ...scope, ...query }, signal, true)
    return {
      name: `${file.name} · ${file.businessName}`,
      // The key holds the file and the flag as well as the path, because two workbooks can use the
      // same image path and both variants of an image must stay apart.
      loadPhoto: (imagePath, full) =>
        photos.get(
          `${fileKeyOf(file)}:${full}:${imagePath}`,
          async signal => new Blob([await readBytes('/image', { path: imagePath, full }, signal)]),
        ),
      // Goes to the server on every call, as the bytes pass through neither cache.
      async getWorkbook() {
        const bytes = await readBytes('/workbook')
        return new File([bytes], file.name, { type: WORKBOOK_TYPE })
      },
      getWorksheet: sheet =>
        worksheets.get(file, sheet, signal =>
          requestProductImports(`${path}/worksheet`, { ...scope, sheet }, signal),
        ),
    }
  }

  return {
    sourceOf,
    forget: (file: CatalogFile) => worksheets.deleteFile(file.businessId, file.fileId),
    clear() {
      photos.clear()
      worksheets.clear()
    },
  }
}

/** Photos, worksheets and workbooks of the shared files, kept for as long as the page is open. */
export function useCatalogFiles(): CatalogFiles {
  // The function itself is passed, so React calls it once and every render gets the same caches.
  const [files] = useState(createCatalogFiles)
  // The clear function is the cleanup itself. It uses no "this", so it can be handed over bare.
  useEffect(() => files.clear, [files])
  return files
}
