import { emitAppEvent } from '../../foundation/events'
import { logPerfDebug, perfNow } from '../../foundation/perfDebug'

type PushPhase =
  | 'idle'
  | 'waiting'
  | 'checking'
  | 'preparing'
  | 'uploading_images'
  | 'sending'
  | 'applying'
  | 'complete'
  | 'error'

/** What the push of this window is doing, as the screens show it. */
interface OutboxProgress {
  phase: PushPhase
  /** When this push began to wait for its turn, in ms. */
  runStartedAt: number
  /** When the present phase began, in ms. */
  startedAt: number
  elapsedMs: number
  /** The changes being sent. */
  count?: number
  /** Why the push failed. */
  message?: string
}

let progress: OutboxProgress = { phase: 'idle', runStartedAt: 0, startedAt: 0, elapsedMs: 0 }
let phaseMark = perfNow()

export function setOutboxPhase(phase: PushPhase, extra: { count?: number; message?: string } = {}): void {
  const now = Date.now()
  logPerfDebug(`Outbox.${progress.phase}`, phaseMark, { nextPhase: phase, ...extra })
  phaseMark = perfNow()
  progress =
    phase === 'waiting'
      ? { phase, runStartedAt: now, startedAt: now, elapsedMs: 0, ...extra }
      : { ...progress, phase, startedAt: now, elapsedMs: now - progress.runStartedAt, ...extra }
  Reflect.set(globalThis, '__TAVRO_OUTBOX_PROGRESS__', progress)
  emitAppEvent('outboxProgress', { ...progress })
}
