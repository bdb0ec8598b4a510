/*
 * Runs one job on a workbook's bytes off the page's thread, either reading its grids or
 * compressing its photos, and answers with `result` or `error`, so that a failure arrives as an
 * ordinary message.
 */
import { compressWorkbookPhotos } from '../../../../common/imports/workbook/compressPhotos'
import { type Grid, readGrids } from '../../../../common/imports/workbook/readGrids'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { compressEmbeddedPhoto } from './compressEmbeddedPhoto'

export interface Results {
  parse: Grid[]
  compress: Uint8Array
}

self.onmessage = async ({
  data: { action, bytes },
}: MessageEvent<{ action: keyof Results; bytes: Uint8Array }>) => {
  try {
    if (action !== 'compress') return self.postMessage({ result: readGrids(bytes) })
    const result = await compressWorkbookPhotos(bytes, compressEmbeddedPhoto)
    // The buffer is moved and not copied, so `result` is empty here afterwards.
    self.postMessage({ result }, { transfer: [result.buffer] })
  } catch (error) {
    self.postMessage({ error: errorMessage(error) })
  }
}
