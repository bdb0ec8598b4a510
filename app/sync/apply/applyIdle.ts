const works = new Set<() => boolean>()

/** Whoever writes server rows over a longer time says here how to tell that he is at it. */
export function addApplyWork(isBusy: () => boolean): void {
  works.add(isBusy)
}

/** Whether rows from the server are being written: comparing with the server makes no sense then. */
function isSyncChangesApplyBusy(): boolean {
  return [...works].some(isBusy => isBusy())
}

const LONGEST_WAIT_MS = 180_000
const LOOK_EVERY_MS = 250

/** Waits until nothing is being written any more; false when that takes too long. */
export async function waitUntilSyncChangesApplyIdle(): Promise<boolean> {
  const end = performance.now() + LONGEST_WAIT_MS
  while (isSyncChangesApplyBusy()) {
    if (performance.now() >= end) return false
    await new Promise(resolve => setTimeout(resolve, LOOK_EVERY_MS))
  }
  return true
}
