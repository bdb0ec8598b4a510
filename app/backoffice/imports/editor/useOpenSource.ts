/*
 * Makes a picture and worksheet source out of an open workbook, so that viewers can load from
 * memory. Photos pass through a cache and then a queue; the source is rebuilt, and the old cache
 * cleared, when the workbook or business name changes.
 */
import { useEffect, useMemo } from 'react'
import { WORKBOOK_TYPE } from '../../../../common/imports/loadList'
import { Refusal } from '../../../../common/refusal'
import { shrinkPicture } from '../../../foundation/pictures/shrinkPicture'
import { createPhotoCache } from '../card/photoCache'
import type { SourceFile } from '../viewer/ExcelWorksheetViewer'
import type { OpenFile } from './workspace'

const MOST_PHOTOS = 80

function createSource({ file, workbook }: OpenFile, businessName: string) {
  const photos = createPhotoCache(MOST_PHOTOS)
  let queue: Promise<unknown> = Promise.resolve()

  /** One at a time: a supplier's photos can be huge. */
  function makePhoto(path: string, longestSide: number, signal: AbortSignal) {
    // The signal is looked at when the turn comes, so a photo cancelled while waiting is never
    // unpacked and yields null.
    const making = queue.then(() => {
      const photo = signal.aborted ? null : workbook.imageFile(path)
      return photo && shrinkPicture(photo, { longestSide, quality: 0.75 })
    })
    // The queue swallows a failure so that the next photo still gets its turn, while the caller of
    // `making` sees the error.
    queue = making.catch(() => {})
    return making
  }

  const source: SourceFile = {
    name: `${file.name} · ${businessName}`,
    // The size is part of the key; otherwise a 240 pixel preview could be served where 1280 is
    // wanted.
    loadPhoto: (path, full) =>
      photos.get(`${full}:${path}`, signal => makePhoto(path, full ? 1280 : 240, signal)),
    getWorkbook: async () => new File([file.bytes], file.name, { type: WORKBOOK_TYPE }),
    async getWorksheet(sheetName) {
      const sheet = workbook.sheets.find(({ name }) => name === sheetName)
      if (!sheet) throw new Refusal('The original worksheet could not be found.')
      return { rows: sheet.originalRows() }
    },
  }
  return { ...source, clear: photos.clear }
}

/** What cards show of the open workbook comes from this device's copy. */
export function useOpenSource(open: OpenFile | null, businessName: string): SourceFile | null {
  const source = useMemo(() => open && createSource(open, businessName), [open, businessName])
  // The effect only hands back `clear` as its cleanup, which runs for the old source on a change
  // and on unmounting.
  useEffect(() => source?.clear, [source])
  return source
}
