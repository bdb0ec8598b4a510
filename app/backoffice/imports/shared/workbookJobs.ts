/*
 * Hands workbook bytes to a fresh worker and turns its one answer into a promise, which a timeout
 * or a worker error rejects. Parsing maps the returned grids to sheets and keeps the caller's
 * bytes for reading photos later; compressing passes the worker's bytes on as they are.
 */
import {
  type LoadListWorkbook,
  MOST_WORKBOOK_MS,
  WORKBOOK_TOO_SLOW,
} from '../../../../common/imports/loadList'
import { readPhoto } from '../../../../common/imports/workbook/photos'
import { toLoadListSheet } from '../../../../common/imports/workbook/readLoadList'
import { Refusal } from '../../../../common/refusal'
import type { Results } from './loadList.worker'

/** A worker for each job, so that all the memory of a large workbook goes with it. */
function runLoadListWorker<Action extends keyof Results>(
  action: Action,
  given: Uint8Array,
): Promise<Results[Action]> {
  const worker = new Worker(new URL('./loadList.worker.ts', import.meta.url), { type: 'module' })
  let timer: ReturnType<typeof setTimeout>
  return new Promise<Results[Action]>((resolve, reject) => {
    timer = setTimeout(() => reject(new Refusal(WORKBOOK_TOO_SLOW)), MOST_WORKBOOK_MS)
    worker.onmessage = ({ data }) =>
      'error' in data ? reject(new Refusal(data.error)) : resolve(data.result)
    worker.onerror = ({ message }) => reject(new Error(message || 'Excel worker failed.'))
    // Transferring detaches a buffer, so a copy goes to the worker and the caller's bytes stay
    // readable, as `imageFile` needs them.
    const bytes = new Uint8Array(given)
    worker.postMessage({ action, bytes }, [bytes.buffer])
  }).finally(() => {
    clearTimeout(timer)
    worker.terminate()
  })
}

export async function parseLoadListWorkbook(bytes: Uint8Array): Promise<LoadListWorkbook> {
  return {
    sheets: (await runLoadListWorker('parse', bytes)).map(toLoadListSheet),
    // Reads from the bytes as they were given, so these must not be changed or transferred while
    // the workbook is in use.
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
