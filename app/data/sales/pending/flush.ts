import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext } from '../../../auth/scope'
import { onAppEvent } from '../../../foundation/events'
import { commitPendingSale, whileAlone } from './commitPendingSale'
import { changePendingSale, listPendingSales, type PendingSale, takeFormerRecords } from './records'

const FIRST_WAIT_MS = 400
const LONGEST_WAIT_MS = 30_000

let attempts = 0
let timer: ReturnType<typeof setTimeout> | undefined
let running: Promise<void> | null = null
let isAsked = false

/** Finishes the sales that are paid and not through. Each failure waits longer, up to half a minute. */
export function schedulePendingSaleFlush(): void {
  if (timer !== undefined) return
  const waitMs = Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** attempts++)
  timer = setTimeout(() => {
    timer = undefined
    void flushPendingSales()
  }, waitMs)
}

export function flushPendingSales(): Promise<void> {
  isAsked = true
  running ??= flushWhileAsked()
  return running
}

/** A sale that is paid while others are being booked is not in their list. */
async function flushWhileAsked(): Promise<void> {
  while (isAsked) {
    isAsked = false
    if (await flush()) attempts = 0
    else schedulePendingSaleFlush()
  }
  running = null
}

/** True when nothing is left that would go through by itself. */
async function flush(): Promise<boolean> {
  try {
    const { user_id, business_id } = await getCurrentUserContext()
    const isDue = ({ refusal, saleData: { _scope } }: PendingSale) =>
      !refusal && (Number(_scope?.business_id) === business_id || Number(_scope?.id) === user_id)
    const due = (await listPendingSales()).filter(isDue)
    let isDone = true
    for (const pending of due) if (!(await attempt(pending, user_id))) isDone = false
    return isDone
  } catch (error) {
    console.warn('[pending sale] flush failed:', error)
    return false
  }
}

/** Whoever took the money may never sign in here again. The record knows who sold, where and when. */
async function attempt(pending: PendingSale, userId: number | null): Promise<boolean> {
  const saleData = { ...pending.saleData, _scope: { ...pending.saleData._scope, id: userId } }
  try {
    const sale = await whileAlone(pending.commit_id, () => commitPendingSale({ ...pending, saleData }), false)
    return sale !== null && !sale._server_sync_held
  } catch (error) {
    console.warn('[pending sale] retry failed:', pending.saleData.sale_number, error)
    return error instanceof Refusal
  }
}

/** For the staff, who have removed the reason of a refusal. */
export async function retryRefusedSale(commitId: string): Promise<void> {
  await changePendingSale(commitId, pending => ({ ...pending, refusal: undefined }))
  await flushPendingSales()
}

/** Runs while somebody is signed in: what an earlier run of the page left is finished at once. */
export function startPendingSales(): () => void {
  attempts = 0
  void takeFormerRecords().then(flushPendingSales)
  const stop = onAppEvent('itemCodeAssigned', () => {
    // After a long outage the next try may be half a minute away.
    forgetTimer()
    attempts = 0
    schedulePendingSaleFlush()
  })
  return () => {
    stop()
    forgetTimer()
  }
}

function forgetTimer(): void {
  clearTimeout(timer)
  timer = undefined
}
