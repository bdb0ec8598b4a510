import { redact } from '../../../common/text/redact'
import { readSessionUser } from '../logger/entry'
import { readJsonSetting } from '../settingsStore'
import { lsUnderscore } from '../slot'

const KEY = lsUnderscore('debug_errors')
const MOST_ENTRIES = 8

export interface SavedError {
  type: 'error' | 'unhandledrejection' | 'caught'
  message: string
  stack: string
  timestamp: string
  userAgent: string
  email: string | null
}

/** The last errors of this device, newest first. They outlive a crashed page, for devices without developer tools. */
export function getSavedErrors(): SavedError[] {
  const saved = readJsonSetting(KEY)
  return Array.isArray(saved) ? saved : []
}

export function clearSavedErrors(): void {
  localStorage.removeItem(KEY)
}

function save(type: SavedError['type'], message: string, stack: unknown): void {
  try {
    const entry = redact<SavedError>({
      type,
      message,
      stack: String(stack ?? ''),
      timestamp: new Date().toISOString(),
      userAgent: navigator.userAgent,
      email: readSessionUser()?.email ?? null,
    })
    localStorage.setItem(KEY, JSON.stringify([entry, ...getSavedErrors()].slice(0, MOST_ENTRIES)))
  } catch {
    // A full or refused store: the error itself has its other ways out.
  }
}

/** For errors that the application caught and went on from. */
export function recordCaughtError(tag: string, error: unknown): void {
  const { message = 'error', stack } = (error ?? {}) as Partial<Error>
  save('caught', `[${tag}] ${message}`, stack)
}

export function installDebugErrorLogger(): void {
  window.addEventListener('error', event => {
    save('error', event.message || String(event.error?.message ?? event.error ?? event), event.error?.stack)
  })
  window.addEventListener('unhandledrejection', ({ reason }) => {
    save('unhandledrejection', String(reason?.message || reason || 'Unknown rejection'), reason?.stack)
  })
}
