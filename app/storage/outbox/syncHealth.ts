import { emitAppEvent, showToast } from '../../foundation/events'

const TOAST_FROM_ISSUES = 4
const TOAST_INTERVAL_MS = 10 * 60_000
const SOFT_REPORTS_PER_ISSUE = 5
/** Waiting for a server id is usual on a weak network, so it counts only when it does not stop. */
const SOFT_SOURCES = new Set(['pushOutboxWait'])

let issues = 0
let lastToastAt = 0
const softStreaks = new Map<string, number>()

/** Counts trouble that staff cannot see. When it piles up they are told, now and then, that their data is safe. */
export function reportSyncHealthIssue(source: string, message = '', { soft = false } = {}): void {
  const name = source || 'unknown'
  if (soft || SOFT_SOURCES.has(name)) {
    const streak = (softStreaks.get(name) ?? 0) + 1
    softStreaks.set(name, streak % SOFT_REPORTS_PER_ISSUE)
    if (streak < SOFT_REPORTS_PER_ISSUE) return
  } else {
    softStreaks.set(name, 0)
  }
  issues += 1
  console.warn(`[SyncHealth] ${name}: ${message}`)
  emitAppEvent('syncHealthIssue', { source: name, message, total: issues })
  if (issues < TOAST_FROM_ISSUES || Date.now() - lastToastAt <= TOAST_INTERVAL_MS) return
  lastToastAt = Date.now()
  showToast('Sync is degraded — some local reads/pushes are failing. Your data stays saved on this device.', {
    duration: 8000,
    type: 'warning',
  })
}

export function reportSyncHealthRecovery(count = 2): void {
  issues = Math.max(0, issues - Math.max(1, Number(count) || 1))
  softStreaks.clear()
}
