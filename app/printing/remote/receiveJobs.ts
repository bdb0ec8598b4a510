/*
 * Turns the stream of print messages into one print per job id and answers the sender about its
 * state. A new id is claimed, reported as taken, executed and then reported with its outcome,
 * while repeats and questions only read the remembered state. A withdrawal aborts the signal that
 * was handed to the running job.
 */
import { errorMessage } from '../../foundation/errors/errorMessage'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { ACK, type Acknowledgement, ASK, type PrintData, TAKEN, WITHDRAW } from './printJob'

/** As long as a sender may ask how his job has ended. */
const KEEP_OUTCOME_MS = 600_000

export interface ReceivedJob {
  action: string
  print_data: PrintData
  sale_number: string
  command_id: string
  /** Aborted when the sender has given up. */
  withdrawn?: AbortSignal
}

interface PrintingDevice {
  userId: number
  branchId: number | null
  deviceId: string
  /** False when another window has the job, or this one had it before a reload. */
  claim(id: string): Promise<boolean>
  /** Throws the sentence for the sender. */
  execute(job: ReceivedJob): Promise<void>
  answer(action: string, answer: Acknowledgement): void
}

type Outcome = Pick<Acknowledgement, 'ok' | 'message'>

/** Hears print messages. A job is printed once however often it comes, and each copy is told how it stands. */
export function jobReceiver(device: PrintingDevice): (message: Record<string, unknown>) => Promise<void> {
  // An id goes from claiming to printing to its outcome. One that another window has won stays at
  // claiming, so this window remains silent about it.
  const jobs = new Map<string, Outcome | 'claiming' | 'printing'>()
  const withdrawals = new Map<string, AbortController>()

  return async message => {
    const data = isRecord(message.data) ? message.data : {}
    const action = String(message.action || 'print_receipt').toLowerCase()
    const id = String(message.entity_id || data.command_id || '').trim()
    if (action === ACK || action === TAKEN || !id || !isMeantFor(device, data)) return

    function tell(): void {
      const state = jobs.get(id)
      if (!state || state === 'claiming' || !data.sender_user_id) return
      device.answer(state === 'printing' ? TAKEN : ACK, {
        ...(state === 'printing' ? { ok: true } : state),
        command_id: id,
        target_user_id: Number(data.sender_user_id),
        ...(typeof data.sender_device_id === 'string' && { target_device_id: data.sender_device_id }),
        from_user_id: device.userId,
        from_device_id: device.deviceId,
      })
    }
    if (action === WITHDRAW) return withdrawals.get(id)?.abort()
    // A question about an unknown id finds no state and gets no answer; it never starts a print.
    if (jobs.has(id) || action === ASK) return tell()

    const withdrawal = new AbortController()
    withdrawals.set(id, withdrawal)
    // Set before the first await: a second copy that arrives during the claim finds the id and
    // does not print again.
    jobs.set(id, 'claiming')
    if (await device.claim(id)) {
      jobs.set(id, 'printing')
      // Told before executing, because the job may still wait behind others for longer than the
      // sender bears silence.
      tell()
      const print_data = isRecord(data.print_data) ? data.print_data : {}
      const sale_number = String(data.sale_number ?? '')
      const job = { action, print_data, sale_number, command_id: id, withdrawn: withdrawal.signal }
      jobs.set(id, await outcomeOf(device.execute(job)))
      tell()
    }
    withdrawals.delete(id)
    // The time counts from the end of the job, not from its arrival.
    setTimeout(() => jobs.delete(id), KEEP_OUTCOME_MS)
  }
}

function isMeantFor({ userId, branchId, deviceId }: PrintingDevice, job: Record<string, unknown>): boolean {
  // The person must match, while a missing device or branch fits any. Branches are compared as
  // text, so 2 and "2" are the same.
  return (
    Number(job.target_user_id) === userId &&
    (!job.target_device_id || job.target_device_id === deviceId) &&
    (!job.branch_id || !branchId || String(job.branch_id) === String(branchId))
  )
}

/**
 * Never rejects, so a failed print also leaves an outcome to tell.
 */
const outcomeOf = (printing: Promise<void>): Promise<Outcome> =>
  printing.then(
    () => ({ ok: true }),
    error => {
      console.warn('[V3RemotePrint] execute failed:', error)
      return { ok: false, message: errorMessage(error) || 'Print failed' }
    },
  )
