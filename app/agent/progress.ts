/** How far the download of a version has come. */
interface UpdateProgress {
  version: string
  done: number
  total: number
  percent: number
}

const MOST_VERSIONS = 4
const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0

/** In the order of the last report. */
const updateProgressCache = new Map<string, UpdateProgress>()

export const getUpdateDownloadProgress = (version: string) => updateProgressCache.get(version) ?? null

/** Takes what the agent reports; null when it makes no sense. */
export function recordUpdateProgress(report: {
  version?: unknown
  done?: unknown
  total?: unknown
}): UpdateProgress | null {
  const { version, done, total } = report
  if (typeof version !== 'string' || !version || !isCount(done) || !isCount(total) || total === 0) return null
  const percent = done >= total ? 100 : Math.min(99, Math.floor((done * 100) / total))
  const progress = { version, done: Math.min(done, total), total, percent }
  updateProgressCache.delete(version)
  updateProgressCache.set(version, progress)
  const [oldest] = updateProgressCache.keys()
  if (updateProgressCache.size > MOST_VERSIONS && oldest) updateProgressCache.delete(oldest)
  return progress
}
