import { files, tellWindows, version } from './scope'

const total = files.length
let done = 0
let lastPercent = -1

/** Counts from the start of this agent's run: an agent that was stopped and started again reports 0. */
export function precacheProgress() {
  // 100 only when the last file is in.
  const percent = done >= total ? 100 : Math.min(99, Math.floor((done * 100) / total))
  return { type: 'PRECACHE_PROGRESS', version, done, total, percent: total === 0 ? 0 : percent }
}

export function reportProgress(): void {
  const progress = precacheProgress()
  if (progress.percent === lastPercent) return
  lastPercent = progress.percent
  tellWindows(progress).catch(() => undefined)
}

export function countFile(): void {
  done++
  reportProgress()
}
