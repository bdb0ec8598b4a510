/**
 * How the till tells background work to hold back. `isUiBusy`: a bill is being made. `isUiRecentlyActive`:
 * somebody is typing or scanning at this moment. The state belongs to this window alone.
 */
const ACTIVITY_WINDOW_MS = 450
const TOKEN_LIFE_MS = 60_000

let isBusy = false
let lastActivityAt = 0
const heldTokens = new Set<symbol>()

/** Set by the till while its cart holds a line. */
export function setUiBusy(flag: boolean): void {
  isBusy = flag
}

export function isUiBusy(): boolean {
  return isBusy || heldTokens.size > 0
}

/** Called on every key at the till. */
export function markUiActivity(): void {
  lastActivityAt = Date.now()
}

export function isUiRecentlyActive(): boolean {
  return heldTokens.size > 0 || Date.now() - lastActivityAt < ACTIVITY_WINDOW_MS
}

const LOOK_AGAIN_MS = 20

/** For background work that a sale, or the next key, would have to wait for. */
export async function untilUiRests(): Promise<void> {
  while (isUiRecentlyActive()) await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS))
}

/** Holds background work back until the returned function is called, at most for a minute. */
export function acquireUiBusyToken(): () => void {
  const token = Symbol()
  heldTokens.add(token)
  const timer = setTimeout(release, TOKEN_LIFE_MS)
  function release() {
    clearTimeout(timer)
    heldTokens.delete(token)
  }
  return release
}
