const MARK = 'v3_remote_print_done:'
const REMEMBER_MS = 20_000

export function removeOldMarks(): void {
  try {
    for (const key of Object.keys(localStorage)) {
      const isOld =
        key.startsWith(MARK) && Math.abs(Date.now() - Number(localStorage.getItem(key))) >= REMEMBER_MS
      if (isOld) localStorage.removeItem(key)
    }
  } catch {
    // Without settings there are no marks.
  }
}

/** The mark outlives a reload. Each copy of the job renews it. */
function isRecentRemotePrintCommand(id: string): boolean {
  removeOldMarks()
  try {
    const isKnown = localStorage.getItem(MARK + id) !== null
    localStorage.setItem(MARK + id, String(Date.now()))
    return isKnown
  } catch {
    return false
  }
}

/**
 * True in the one window of this device that is to print the job. All windows get it in the same moment, before any
 * sees the mark of another, so a lock decides. Plain http has none.
 */
export async function claimJob(id: string): Promise<boolean> {
  if (!navigator.locks) return !isRecentRemotePrintCommand(id)
  return new Promise(resolve => {
    void navigator.locks.request(MARK + id, { ifAvailable: true }, lock => {
      resolve(lock !== null && !isRecentRemotePrintCommand(id))
      return lock && new Promise(release => setTimeout(release, REMEMBER_MS))
    })
  })
}
