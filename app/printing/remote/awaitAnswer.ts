import { NO_ANSWER } from '../dispatch/printResult'
import { ACK, type Acknowledgement, TAKEN } from './printJob'

const ASK_EVERY_MS = 2_000
/** A device that is there says so at once. This much is left for a connection that is just being made anew. */
const SILENCE_MS = 7_000
/** What a poor connection needs for a large job, before anybody can answer. */
const MS_PER_KIB = 100

export const TIMED_OUT =
  'Remote printer timed out. Ensure the other device is online with Sync V3 relay and a local printer selected.'

export interface Exchange {
  kib: number
  /** How long a device that has taken the job may print. */
  timeoutMs: number
  /** The printing device knows a job that it has, and prints it once. */
  sendAgain(): void
  ask(): void
  withdraw(): void
  /** Tells of each answer to this job, until the returned function is called. */
  listen(hear: (action: unknown, answer: Partial<Acknowledgement>) => void): () => void
}

/** How a job that was just sent has ended; null when nobody has told. Any message in either direction may be lost. */
export function awaitAnswer({
  kib,
  timeoutMs,
  sendAgain,
  ask,
  withdraw,
  listen,
}: Exchange): Promise<Partial<Acknowledgement> | null> {
  return new Promise(resolve => {
    const onItsWayMs = kib * MS_PER_KIB
    let isTaken = false
    let repeat = setInterval(sendAgain, ASK_EVERY_MS + onItsWayMs)
    const silence = setTimeout(giveUp, SILENCE_MS + onItsWayMs, null)
    // It has the job, and may be in the middle of it.
    const limit = setTimeout(giveUp, timeoutMs, { ok: false, message: NO_ANSWER })
    const stop = listen((action, answer) => {
      if (action === ACK) return end(answer)
      if (action !== TAKEN || isTaken) return
      isTaken = true
      clearTimeout(silence)
      clearInterval(repeat)
      repeat = setInterval(ask, ASK_EVERY_MS)
    })
    function end(answer: Partial<Acknowledgement> | null): void {
      clearInterval(repeat)
      clearTimeout(silence)
      clearTimeout(limit)
      stop()
      resolve(answer)
    }
    function giveUp(answer: Partial<Acknowledgement> | null): void {
      withdraw()
      end(answer)
    }
  })
}
