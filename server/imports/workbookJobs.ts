/*
 * Hands a workbook job to a separate process and turns the outcome into a result or a refusal. A
 * job first waits for its turn, which is shared out by asker, and then runs under a time limit.
 */
import { MOST_WORKBOOK_MS, WORKBOOK_TOO_SLOW } from '../../common/imports/loadList'
import { presentAsker } from '../database/askers'
import { EndedEarly, runProcess } from '../http/ownProcess'
import { Refusal } from '../http/refusal'
import { fairTurns } from '../http/turns'
import type { Answer, Asked, Jobs } from './workbookProcess'
import code from './workbookProcess?thread'

const takeTurn = fairTurns(2)

const REFUSALS = {
  time: [422, WORKBOOK_TOO_SLOW],
  memory: [413, 'This workbook is too large to be read.'],
} as const

/** One job after another of each founder: whoever sends many waits for his own. */
export async function runWorkbookJob<Job extends keyof Jobs>(
  job: Job,
  given: Asked<Job>['given'],
): Promise<ReturnType<Jobs[Job]>> {
  const asked: Asked<Job> = { job, given }
  const limits = { mostMs: MOST_WORKBOOK_MS }
  const answer = await takeTurn(presentAsker(), () => runProcess<Answer<Job>>(code, asked, limits)).catch(
    error => {
      // A fault is passed on unchanged. Only a run that was ended for time or memory has a status
      // and text in `REFUSALS`.
      if (!(error instanceof EndedEarly) || error.by === 'fault') throw error
      const [status, text] = REFUSALS[error.by]
      throw new Refusal(status, text)
    },
  )
  if ('refusal' in answer) throw new Refusal(422, answer.refusal)
  return answer.result
}
