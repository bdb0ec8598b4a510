import { compressWorkbookPhotos } from '../../../../common/imports/workbook/compressPhotos'
import { type Grid, readGrids } from '../../../../common/imports/workbook/readGrids'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { compressEmbeddedPhoto } from './compressEmbeddedPhoto'
import { practiceList } from './practiceList'

export interface Results {
  parse: Grid[]
  compress: Uint8Array
}

export type Job = { action: keyof Results; bytes: Uint8Array } | { action: 'practise' }

const PRACTICE_ROUNDS = 10
let isNeeded = false

/** Browsers translate code for speed only once it has run for a while, and the first long list would wait for that. */
async function practise(): Promise<void> {
  const list = practiceList()
  for (let round = 0; round < PRACTICE_ROUNDS && !isNeeded; round++) {
    readGrids(list)
    // Lets a job come in.
    await new Promise(resolve => setTimeout(resolve))
  }
}

self.onmessage = async ({ data }: MessageEvent<Job>) => {
  if (data.action === 'practise') return practise()
  isNeeded = true
  const { action, bytes } = data
  try {
    if (action !== 'compress') return self.postMessage({ result: readGrids(bytes) })
    const result = await compressWorkbookPhotos(bytes, compressEmbeddedPhoto)
    self.postMessage({ result }, { transfer: [result.buffer] })
  } catch (error) {
    self.postMessage({ error: errorMessage(error) })
  }
}
