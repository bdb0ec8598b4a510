import { lsColon } from '../slot'

const BURST = lsColon('stale-chunk-burst')
const LAST_RELOAD = lsColon('stale-chunk-last-reload')
const MOST_RELOADS = 5
const LEAST_GAP_MS = 800

const messageOf = (error: unknown) => String((error as { message?: unknown } | null)?.message ?? error)

/** The browsers' words for a code or style file that is no longer there: an update has replaced it. */
const MISSING_FILE =
  /dynamically imported module|Importing a module script failed|Unable to preload CSS|Failed to fetch.*(\.m?js\b|assets\/)/is

export function isStaleChunkError(error: unknown): boolean {
  return MISSING_FILE.test(messageOf(error))
}

/**
 * Loads the current version of the application, unless that has just failed to help. True when the page reloads.
 * The counter lives as long as the window, so a page that fails at every start stops after five attempts.
 */
export function reloadForStaleChunk(reload = () => location.reload()): boolean {
  if (!navigator.onLine) return false
  try {
    const reloads = Number(sessionStorage.getItem(BURST) ?? 0)
    if (Date.now() - Number(sessionStorage.getItem(LAST_RELOAD) ?? 0) < LEAST_GAP_MS) return false
    if (reloads >= MOST_RELOADS) return false
    sessionStorage.setItem(LAST_RELOAD, String(Date.now()))
    sessionStorage.setItem(BURST, String(reloads + 1))
  } catch {
    // Without a store nothing would stop a loop of reloads.
    return false
  }
  reload()
  return true
}

/** The application has run long enough to count as started. */
export function clearStaleChunkBurst(): void {
  try {
    sessionStorage.removeItem(BURST)
  } catch {
    // Nothing was stored either.
  }
}
