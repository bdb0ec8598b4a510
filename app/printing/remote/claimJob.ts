import { newLocalId } from '../../../common/records/ids'

const MARK = 'v3_remote_print_done:'
const REMEMBER_MS = 20_000
/** In this time what one window has written reaches all others. */
const SETTLED_MS = 300

export function removeOldMarks(): void {
  try {
    for (const key of Object.keys(localStorage)) {
      const markedAt = Number.parseInt(localStorage.getItem(key) ?? '', 10)
      if (key.startsWith(MARK) && !(Math.abs(Date.now() - markedAt) < REMEMBER_MS))
        localStorage.removeItem(key)
    }
  } catch {
    // Without settings there are no marks.
  }
}

/** Who has the job: whoever asked first. The mark outlives a reload, and each copy of the job renews it. */
function holderOf(id: string, asking: string): string {
  removeOldMarks()
  try {
    const holder = localStorage.getItem(MARK + id)?.split(' ')[1] ?? asking
    localStorage.setItem(MARK + id, `${Date.now()} ${holder}`)
    return holder
  } catch {
    return asking
  }
}

/**
 * True in the one window of this device that is to print the job. All windows get it in the same moment, before any
 * sees the mark of another, so a lock decides. Plain http has none: there the last mark counts, once all have seen it.
 */
export async function claimJob(id: string): Promise<boolean> {
  const me = newLocalId()
  const isMine = () => holderOf(id, me) === me
  if (!navigator.locks) {
    if (!isMine()) return false
    await new Promise(resolve => setTimeout(resolve, SETTLED_MS))
    return isMine()
  }
  return new Promise(resolve => {
    void navigator.locks.request(MARK + id, { ifAvailable: true }, lock => {
      resolve(lock !== null && isMine())
      return lock && new Promise(release => setTimeout(release, REMEMBER_MS))
    })
  })
}
