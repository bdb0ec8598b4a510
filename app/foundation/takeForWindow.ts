import { newLocalId } from '../../common/records/ids'

/** A window that has just closed gives up what it held a moment later. */
const CLOSING_MS = 1000

/**
 * Takes something that only one window may have, until it closes, crashes or calls the function that this gives. Null
 * while another one has it. Browsers offer locks only to https:// and localhost: see `navigator.locks` first.
 */
export function takeForWindow(name: string): Promise<(() => void) | null> {
  return new Promise(answer => {
    const ask = (options: LockOptions, refused = () => answer(null)) =>
      navigator.locks.request(name, options, lock =>
        lock ? new Promise<void>(release => answer(release)) : refused(),
      )
    const askNow = (refused?: () => void) => ask({ ifAvailable: true }, refused)
    ask({ signal: AbortSignal.timeout(CLOSING_MS) })
      // A busy device may have used up the time by itself. What came too late for it still counts as taken, for once.
      .catch(() => askNow(() => void askNow()))
      .catch(() => answer(() => {}))
  })
}

function isReload(): boolean {
  const [entry] = performance.getEntriesByType('navigation')
  return entry instanceof PerformanceNavigationTiming && entry.type === 'reload'
}

/**
 * Under `key` this window keeps a name that no other one has, also when the browser brings it back. False for a new name:
 * a duplicated tab begins with a copy of what the first one keeps, its name too. Without locks only a reload is known to be none.
 */
export async function keepWindowName(key: string): Promise<boolean> {
  const former = sessionStorage.getItem(key)
  if (former && (navigator.locks ? await takeForWindow(former) : isReload())) return true
  const name = `${key}:${newLocalId()}`
  sessionStorage.setItem(key, name)
  if (navigator.locks) await takeForWindow(name)
  return false
}
