import type { Session } from './types'

const DAY_MS = 86_400_000
const REFRESH_AFTER_DAYS = 30

/** The time of issue in seconds; undefined for text that is no token, null for a token that does not say. */
function issuedAt(token: string): number | null | undefined {
  try {
    const payload = JSON.parse(atob((token.split('.')[1] ?? '').replace(/-/g, '+').replace(/_/g, '/')))
    return typeof payload.iat === 'number' ? payload.iat : null
  } catch {
    return undefined
  }
}

export function needsRefresh(token: string, nowInMs: number): boolean {
  const issued = issuedAt(token)
  if (issued === undefined) return false
  return issued === null || nowInMs - issued * 1000 >= REFRESH_AFTER_DAYS * DAY_MS
}

/**
 * Token and user always come from the same copy, or one person would work under the name of another. Of two copies
 * the newer session counts; with the same token the settings store is newer, because it is written first.
 */
export function chooseCopy(
  settings: Session | null,
  database: (Session & { storedAt: string }) | null,
  signedOutAt: string | null,
): Session | null {
  const ended = database && signedOutAt && database.storedAt <= signedOutAt
  if (!database || ended) return settings
  const copy = { token: database.token, user: database.user }
  if (!settings) return copy
  const isNewer = (issuedAt(copy.token) ?? 0) > (issuedAt(settings.token) ?? 0)
  const completes = copy.token === settings.token && !settings.user
  return isNewer || completes ? copy : settings
}
