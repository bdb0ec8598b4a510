import { authService } from '../../auth/authService'
import type { SessionUser } from '../../auth/types'
import { callServer, type ServerAnswer } from '../../foundation/api'
import { findPosDeviceId } from '../../foundation/device'
import { readClock, takeUpClock } from '../../foundation/deviceClock'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { emitAppEvent } from '../../foundation/events'
import { inOneWindow } from '../../foundation/inOneWindow'
import { isServerAlive } from '../../foundation/isServerAlive'
import { IDB_NAMES } from '../../foundation/slot'
import type { OutboxEntry } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { listOutbox, markOutboxSendAttempt, readNewestChange } from '../../storage/outbox/outbox'
import { getByIds } from '../../storage/reads/queries'
import { addApplyWork } from '../apply/applyIdle'
import { judge, keepForMaker, type PushAnswer } from './answer'
import { notOvertaking, selectPushBatch, sortOutboxForPush } from './batches'
import { recordSyncConflicts } from './conflicts'
import { lookUpCreates } from './lookUp'
import { prepareBatch } from './prepare'
import { setOutboxPhase } from './progress'
import { requeueLostChanges } from './retries'
import { putBack, settle } from './settle'
import { fetchTrueRecords } from './trueRecords'
import { toPushChange } from './wire'

const MOST_REQUESTS_PER_RUN = 30
const TIME_LIMIT_MS = 45_000
/** The session has ended, or the server is busy or restarting: no fault of the changes, however often it happens. */
const PASSING_STATUS = new Set([0, 401, 403, 408, 425, 429, 502, 503, 504])
const REFUSES_BULK_EDIT = new Set([400, 403, 404, 422])

export interface PushRunResult {
  /** How many changes the server took. */
  applied: number
  conflicts: Record<string, unknown>[]
  errors: Record<string, unknown>[]
}

let running: Promise<PushRunResult> | null = null
let isAskedAgain = false

addApplyWork(() => running !== null)

/**
 * Sends what waits in the outbox. Whoever asks while a push runs gets its result, and one more run follows for what
 * was queued meanwhile. It never fails: what could not be sent stays in the queue with the reason.
 */
export function pushOutbox(): Promise<PushRunResult> {
  if (running) {
    isAskedAgain = true
    return running
  }
  running = runTwiceAtMost().finally(() => {
    running = null
    emitAppEvent('outboxChange', { pushFinished: true })
    // Beside the queue: the next sale does not wait for a slow answer.
    void fetchTrueRecords()
  })
  return running
}

async function runTwiceAtMost(): Promise<PushRunResult> {
  const result: PushRunResult = { applied: 0, conflicts: [], errors: [] }
  try {
    for (let run = 1; run === 1 || (run === 2 && isAskedAgain); run++) {
      isAskedAgain = false
      setOutboxPhase('waiting')
      await whileAlone(() => pushWaiting(result))
    }
    setOutboxPhase('complete')
  } catch (error) {
    console.warn('[Outbox] Push ended early; the changes stay in the queue:', error)
    setOutboxPhase('error', { message: errorMessage(error) })
  }
  return result
}

/** All windows of a device send from one queue, so one at a time does. */
const whileAlone = (work: () => Promise<void>) => inOneWindow(`outbox:${IDB_NAMES.offline}`, work)

async function pushWaiting(result: PushRunResult): Promise<void> {
  const newest = await readNewestChange()
  if (newest?.clock) takeUpClock(newest.clock)
  // Also without a network: what a restart hides is the time since the last reading.
  readClock()
  const user = await authService.getUser()
  if (!user?.business_id || !(await mayReachServer())) return
  setOutboxPhase('checking')
  await takeBackUnfinished()
  const outcome = await sendPending(user, result)
  // Rows may still be pending: what they wait for can be among the failed ones.
  const isAtRest = outcome !== 'stop' && result.applied === 0 && result.errors.length === 0
  if (isAtRest && (await requeueLostChanges())) await sendPending(user, result)
}

/** Of every business that the device was used for: the server knows where this person may do what. */
async function sendPending(user: SessionUser, result: PushRunResult): Promise<'stop' | undefined> {
  const read = () => listOutbox('pending', { strict: true })
  let waiting = await read()
  /** They have had their turn, in this run or under this person, and still wait. */
  let passed = waiting.filter(
    ({ refused_to, refused_in = user.business_id }) =>
      refused_to === user.id && refused_in === user.business_id,
  )
  const done = new Set(passed.map(({ id }) => id))
  let held: number[] = []
  // What is held back makes no request: however much of it there is, the changes behind it get their turn.
  for (let requests = 0; requests < MOST_REQUESTS_PER_RUN; ) {
    if (isAskedAgain) {
      // A sale that is made while thousands of imported products go out does not wait for them.
      isAskedAgain = false
      waiting = await read()
    }
    const open = waiting.filter(({ id }) => !done.has(id))
    const next = selectPushBatch(sortOutboxForPush(notOvertaking(open, passed)))
    if (next.length === 0) return
    for (const { id } of next) done.add(id)

    const batch = await take(next)
    const prepared = await prepareBatch(batch)
    await putBack([...prepared.held, ...prepared.invalid.map(one => ({ ...one, status: 'error' as const }))])
    held.push(...prepared.held.flatMap(({ entry, isWorthRetrying }) => (isWorthRetrying ? [entry.id] : [])))
    passed.push(...prepared.held.map(({ entry }) => entry))
    if (prepared.ready.length === 0) continue
    requests++
    const outcome = await send(prepared.ready, user, result)
    if (outcome === 'stop') return outcome
    passed.push(...(await stillPending(prepared.ready.filter(({ action }) => action === 'update'))))
    if (outcome === 'applied' && prepared.ready.some(({ action }) => action === 'create')) {
      // What waited for these records can go now.
      for (const id of held) done.delete(id)
      passed = passed.filter(({ id }) => done.has(id))
      held = []
    }
  }
}

async function stillPending(entries: readonly OutboxEntry[]): Promise<OutboxEntry[]> {
  const stored = await getByIds<OutboxEntry>(
    'outbox',
    entries.map(({ id }) => id),
  )
  return [...stored.values()].filter(({ status }) => status === 'pending')
}

/** A browser says that it is offline also when the server runs on this very machine. */
export async function mayReachServer(): Promise<boolean> {
  return navigator.onLine || isServerAlive()
}

/** A window was closed while it sent. The server recognises what it has already. */
async function takeBackUnfinished(): Promise<void> {
  const unfinished = await listOutbox('syncing', { strict: true })
  await putBack(unfinished.map(entry => ({ entry, reason: 'Recovered from previous syncing state' })))
}

/** From here on an edit of these records waits behind its change, so that nothing is sent that is changed meanwhile. */
function take(batch: readonly OutboxEntry[]): Promise<OutboxEntry[]> {
  setOutboxPhase('preparing', { count: batch.length })
  const sync_started_at = new Date().toISOString()
  return writeTogether(['outbox'], async tx => {
    const stored = await Promise.all(batch.map(({ id }) => tx.get<OutboxEntry>('outbox', id)))
    const taken = stored.filter(entry => entry?.status === 'pending') as OutboxEntry[] // those that are still there
    const entries = taken.map(entry => ({ ...entry, status: 'syncing' as const, sync_started_at }))
    for (const entry of entries) tx.put('outbox', entry)
    return entries
  })
}

async function send(
  entries: readonly OutboxEntry[],
  user: SessionUser,
  result: PushRunResult,
): Promise<'applied' | 'nothing' | 'stop'> {
  let token: string | null = null
  let reason = 'Missing authentication token'
  try {
    token = await authService.getToken()
  } catch (error) {
    // The server has not confirmed the new branch yet, or has refused it.
    reason = errorMessage(error)
  }
  // Somebody else may have signed in since these changes were chosen.
  if (!token || authService.user?.id !== user.id || authService.user.business_id !== user.business_id) {
    await putBack(entries.map(entry => ({ entry, reason })))
    return 'stop'
  }
  const [last_sent_at, clock] = [new Date().toISOString(), readClock()]
  await markOutboxSendAttempt(
    entries.map(({ id }) => id),
    last_sent_at,
  )

  setOutboxPhase('sending', { count: entries.length })
  const batchId = entries[0]?.bulk_edit_id
  const answer = await callServer<PushAnswer>(batchId ? '/api/v1/products/bulk-edit' : '/api/v1/sync/push', {
    body: {
      changes: entries.map(entry => toPushChange(entry, clock)),
      last_sync: null,
      ...(batchId && { batch_id: batchId }),
      origin_device_id: findPosDeviceId(),
      sent_at: last_sent_at,
    },
    token,
    timeoutInMs: TIME_LIMIT_MS,
  })
  setOutboxPhase('applying', { count: entries.length })
  if (!answer.ok) return settleFailure(entries, answer, user, result)

  const settled = entries.map(entry => ({
    entry,
    verdict: keepForMaker(entry, judge(entry, answer.data ?? {}), user),
  }))
  const applied = await settle(settled, { httpStatus: answer.status, timestamp: answer.data?.timestamp })
  const { conflicts = [], errors = [] } = answer.data ?? {}
  result.applied += applied
  result.conflicts.push(...conflicts)
  result.errors.push(...errors)
  await recordSyncConflicts(conflicts)
  return applied > 0 ? 'applied' : 'nothing'
}

/** The request as a whole came to nothing, or so it seems: the server may have stored it and the answer got lost. */
async function settleFailure(
  entries: readonly OutboxEntry[],
  { status, message, data, failure }: ServerAnswer<unknown> & { ok: false },
  user: SessionUser,
  result: PushRunResult,
): Promise<'applied' | 'nothing' | 'stop'> {
  const isBulkEdit = Boolean(entries[0]?.bulk_edit_id)
  const isRefused = isBulkEdit && REFUSES_BULK_EDIT.has(status)
  // The sign-in page of a public Wi-Fi comes with the status of a success.
  const isPassing = (PASSING_STATUS.has(status) && !isRefused) || failure === 'unreadable'
  const known = isBulkEdit ? new Map<string, number>() : await lookUpCreates(entries)
  const settled = entries.map(entry => {
    const serverId = entry.action === 'create' && known.get(entry.local_id ?? '')
    if (serverId) {
      const reason = `Reconciled after lost HTTP ack (server_id=${serverId})`
      return { entry, verdict: { status: 'applied', serverId, reason } as const }
    }
    const reason = message || `API request failed (HTTP ${status})`
    const error = typeof data === 'object' && data !== null ? { ...data } : undefined
    if (isRefused) {
      const verdict = {
        status: 'error',
        reason,
        error,
        isRefusal: true,
        isForbidden: status === 403,
      } as const
      return { entry, verdict: keepForMaker(entry, verdict, user) }
    }
    return { entry, verdict: { status: 'pending', reason, isCounted: !isPassing && !isBulkEdit } as const }
  })
  const applied = await settle(settled, { httpStatus: status })
  result.applied += applied
  if (isPassing && applied === 0) return 'stop'
  return applied > 0 ? 'applied' : 'nothing'
}
