import { Worker } from 'node:worker_threads'
import { MOST_WORKBOOK_MS, WORKBOOK_TOO_SLOW } from '../../common/imports/loadList'
import { presentAsker } from '../database/askers'
import { Refusal } from '../http/refusal'
import { fairTurns } from '../http/turns'
import type { Jobs } from './workbookThread'
import code from './workbookThread?thread'

const takeTurn = fairTurns(1)

/**
 * In a thread with limits of time and memory, one job after another: no workbook holds up a sale or ends the server. Whoever
 * sends many waits for his own.
 */
export function runWorkbookJob<Job extends keyof Jobs>(
  job: Job,
  given: Parameters<Jobs[Job]>[0],
): Promise<ReturnType<Jobs[Job]>> {
  const run = () => {
    const resourceLimits = { maxOldGenerationSizeMb: 1024 }
    const thread = new Worker(code, { eval: true, execArgv: [], workerData: { job, given }, resourceLimits })
    let timer: NodeJS.Timeout
    return new Promise<ReturnType<Jobs[Job]>>((resolve, reject) => {
      timer = setTimeout(() => reject(new Refusal(422, WORKBOOK_TOO_SLOW)), MOST_WORKBOOK_MS)
      thread.on('message', ({ result, refusal }) =>
        refusal ? reject(new Refusal(422, refusal)) : resolve(result),
      )
      thread.on('error', (error: NodeJS.ErrnoException) =>
        reject(
          error.code === 'ERR_WORKER_OUT_OF_MEMORY'
            ? new Refusal(413, 'This workbook is too large to be read.')
            : error,
        ),
      )
    }).finally(() => {
      clearTimeout(timer)
      return thread.terminate()
    })
  }
  return takeTurn(presentAsker(), run)
}
