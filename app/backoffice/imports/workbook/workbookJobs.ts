import {
  type LoadListWorkbook,
  MOST_WORKBOOK_MS,
  WORKBOOK_TOO_SLOW,
} from '../../../../common/imports/loadList'
import { copyWithoutPhotos } from '../../../../common/imports/workbook/copyWithoutPhotos'
import { readPhoto } from '../../../../common/imports/workbook/photos'
import { toLoadListSheet } from '../../../../common/imports/workbook/readLoadList'
import { Refusal } from '../../../../common/refusal'
import type { Job, Results } from './loadList.worker'

/** Every import of a row reads its workbook again, and a new worker needs three times as long as one that has read before. */
const RESTING_MS = 120_000
let resting: { worker: Worker; ending: ReturnType<typeof setTimeout> } | undefined

function takeWorker(): Worker | undefined {
  const taken = resting
  resting = undefined
  clearTimeout(taken?.ending)
  return taken?.worker
}

function letRest(worker: Worker): void {
  const end = () => takeWorker()?.terminate()
  end()
  worker.onmessage = null
  // One whose code could not be fetched would keep the next workbook waiting for ever.
  worker.onerror = end
  resting = { worker, ending: setTimeout(end, RESTING_MS) }
}

const startWorker = () => new Worker(new URL('./loadList.worker.ts', import.meta.url), { type: 'module' })

/** Most lists are read once: the worker gets ready while somebody is still looking for his file. */
export function prepareReading(): void {
  let worker = takeWorker()
  if (!worker) {
    worker = startWorker()
    worker.postMessage({ action: 'practise' } satisfies Job)
  }
  letRest(worker)
}

async function runLoadListWorker<Action extends keyof Results>(
  action: Action,
  given: Uint8Array,
): Promise<Results[Action]> {
  const worker = takeWorker() ?? startWorker()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isKept = false
  try {
    const result = await new Promise<Results[Action]>((resolve, reject) => {
      timer = setTimeout(() => reject(new Refusal(WORKBOOK_TOO_SLOW)), MOST_WORKBOOK_MS)
      worker.onmessage = ({ data }) =>
        'error' in data ? reject(new Refusal(data.error)) : resolve(data.result)
      worker.onerror = ({ message }) => reject(new Error(message || 'Excel worker failed.'))
      const bytes = action === 'parse' ? copyWithoutPhotos(given) : new Uint8Array(given)
      worker.postMessage({ action, bytes } satisfies Job, [bytes.buffer])
    })
    // After hundreds of unpacked photos it goes, and all their memory with it.
    isKept = action === 'parse'
    return result
  } finally {
    clearTimeout(timer)
    if (isKept) letRest(worker)
    else worker.terminate()
  }
}

export async function parseLoadListWorkbook(bytes: Uint8Array): Promise<LoadListWorkbook> {
  return {
    sheets: (await runLoadListWorker('parse', bytes)).map(toLoadListSheet),
    imageFile(path) {
      try {
        return readPhoto(bytes, path)
      } catch {
        return null
      }
    },
  }
}

/** The bytes to upload. */
export const compressSharedWorkbook = (bytes: Uint8Array) => runLoadListWorker('compress', bytes)
