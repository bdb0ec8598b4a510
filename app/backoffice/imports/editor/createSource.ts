/*
 * Gives the cards and the worksheet viewer their photos, workbook file and original rows from one
 * stored copy. The file is read anew through readFile when a photo or the workbook is wanted,
 * while worksheet rows come from the sheets already parsed. Photos pass through a cache and then a
 * queue; clear empties that cache.
 */
import { type LoadListSheet, WORKBOOK_TYPE } from '../../../../common/imports/loadList'
import { readPhoto } from '../../../../common/imports/workbook/photos'
import { Refusal } from '../../../../common/refusal'
import { shrinkPicture } from '../../../foundation/pictures/shrinkPicture'
import { createPhotoCache } from '../card/photoCache'
import type { ImportFileRecord } from '../store/fileStore'
import type { SourceFile } from '../viewer/ExcelWorksheetViewer'

const MOST_PHOTOS = 80

/** What cards show of an open workbook comes from this device's copy. */
export function createSource(
  name: string,
  sheets: readonly LoadListSheet[],
  readFile: () => Promise<ImportFileRecord>,
) {
  const photos = createPhotoCache(MOST_PHOTOS)
  let queue: Promise<unknown> = Promise.resolve()

  /** One at a time: a supplier's photos can be huge. */
  function makePhoto(path: string, longestSide: number, signal: AbortSignal) {
    const making = queue.then(async () => {
      // Checked when its turn comes, so a photo given up while waiting costs neither a read nor a
      // shrink.
      const photo = signal.aborted ? null : readPhoto((await readFile()).bytes, path)
      return photo && shrinkPicture(photo, { longestSide, quality: 0.75 })
    })
    // The queue forgets a failure, or one broken photo would stop all that follow. The caller
    // still gets the rejection through the promise returned.
    queue = making.catch(() => {})
    return making
  }

  const source: SourceFile = {
    name,
    // The size is part of the key, so a 240 pixel thumbnail is not served where 1280 are wanted.
    loadPhoto: (path, full) =>
      photos.get(`${full}:${path}`, signal => makePhoto(path, full ? 1280 : 240, signal)),
    async getWorkbook() {
      const file = await readFile()
      return new File([file.bytes], file.name, { type: WORKBOOK_TYPE })
    },
    async getWorksheet(sheetName) {
      const sheet = sheets.find(one => one.name === sheetName)
      if (!sheet) throw new Refusal('The original worksheet could not be found.')
      return { rows: sheet.originalRows() }
    },
  }
  return { ...source, clear: photos.clear }
}
