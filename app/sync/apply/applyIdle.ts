const works = new Set<() => boolean>()

/** Whoever writes server rows over a longer time says here how to tell that he is at it. */
export function addApplyWork(isBusy: () => boolean): void {
  works.add(isBusy)
}

/** Whether rows from the server are being written: comparing with the server makes no sense then. */
function isSyncChangesApplyBusy(): boolean {
  return [...works].some(isBusy => isBusy())
}

export interface ApplyIdleResult {
  idle: boolean
  waited_ms: number
  timed_out: boolean
}

/** Waits until nothing is being written any more, or until the time is up. */
export async function waitUntilSyncChangesApplyIdle({
  timeoutMs = 180_000,
  pollMs = 250,
} = {}): Promise<ApplyIdleResult> {
  const since = performance.now()
  const waited = () => Math.round(performance.now() - since)
  if (!isSyncChangesApplyBusy()) return { idle: true, waited_ms: 0, timed_out: false }
  while (waited() < timeoutMs) {
    await new Promise(resolve => setTimeout(resolve, pollMs))
    if (!isSyncChangesApplyBusy()) return { idle: true, waited_ms: waited(), timed_out: false }
  }
  return { idle: false, waited_ms: waited(), timed_out: true }
}
