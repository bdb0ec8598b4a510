import { emitAppEvent, type SyncProgressDetail } from '../../foundation/events'

let progress: SyncProgressDetail = {
  phase: null,
  rows: 0,
  total: 0,
  percent: null,
  active: false,
  done: false,
}

/** Fewer changes are stored before figures that lack them could mislead anybody. */
export const FEW_CHANGES = 500

export const getStreamProgress = (): SyncProgressDetail => progress

/** This device was away for long, or others send more at once than it can store: its figures are old meanwhile. */
export const isFarBehind = (): boolean => progress.phase === 'catchup' && progress.total > FEW_CHANGES

export function showProgress(
  phase: 'initial' | 'catchup',
  rows: number,
  total: number,
  table?: string,
): void {
  const percent = syncProgressPercent(rows, total)
  tell({ phase, rows, total, percent, active: true, done: false, table })
}

/** Of changes that were received and wait to be stored: a few are no work to speak of, but many are it to the last. */
export function showWaiting(count: number): void {
  const total = Math.max(count, isFarBehind() ? progress.total : 0)
  if (count > 0 && total > FEW_CHANGES) showProgress('catchup', total - count, total)
  else endProgress()
}

/** The person no longer has to wait; loading may go on behind the screen. */
export function endProgress(): void {
  if (progress.active)
    tell({ ...progress, phase: null, percent: 100, active: false, done: true, table: undefined })
}

function tell(next: SyncProgressDetail): void {
  progress = next
  emitAppEvent('syncV3Progress', next)
}

/** Without a known total the end is never in sight. */
function syncProgressPercent(rows: number, total: number): number {
  if (total <= 0) return rows > 0 ? 99 : 0
  return Math.min(100, Math.floor((rows * 100) / total))
}
