import { readJsonSetting, readRecordSetting } from '../foundation/settingsStore'
import { lsColon, lsUnderscore } from '../foundation/slot'
import { keepWindowName } from '../foundation/takeForWindow'
import { copySettings, restoreSettings } from '../storage/database/settingsCopy'
import {
  type DatabaseCopy,
  deleteDatabaseCopy,
  readDatabaseCopy,
  TOKEN_KEY,
  USER_KEY,
  writeDatabaseCopy,
} from './authDatabase'
import { chooseCopy } from './sessionRules'
import type { Session, SessionUser } from './types'

// The session lies in two places under the same two keys, because a browser may empty either of them. Other parts
// read the token and the user there as well.

const SIGNED_OUT_KEY = lsUnderscore('signed_out_at')
/** The Google account behind the session ends with it. */
export const GOOGLE_ACCOUNT_KEY = lsColon('google_account')

const WINDOW_KEY = lsUnderscore('window_session')
const WINDOW_NAME_KEY = lsUnderscore('window_name')
/** Those of the latest windows once more, where a power cut does not reach them. */
const ALL_WINDOWS_KEY = lsUnderscore('window_sessions')
const MOST_WINDOWS = 10
/** Stays when somebody signs in again, unlike the mark above. */
const LAST_SIGN_OUT_KEY = lsUnderscore('last_sign_out')
const LAST_PLACE_KEY = lsUnderscore('last_place')

/** A till whose power is cut would else go on in the branch that it had left, or for somebody who had signed out. */
const COPIED = [TOKEN_KEY, USER_KEY, SIGNED_OUT_KEY, LAST_SIGN_OUT_KEY, LAST_PLACE_KEY, ALL_WINDOWS_KEY]

const DATABASE_PATIENCE_MS = 1000

interface WindowCopy extends Session {
  window: string | null
  storedAt: number
  /** The last one of this device before the session: any later one has ended it. */
  signOut: string | null
}

/** Two windows may work in different branches or for two colleagues: each goes on as it was after a reload. */
export function keepInWindow(session: Session | null): void {
  try {
    const window = sessionStorage.getItem(WINDOW_NAME_KEY)
    const signOut = localStorage.getItem(LAST_SIGN_OUT_KEY)
    const own: WindowCopy | null = session && { ...session, window, signOut, storedAt: Date.now() }
    sessionStorage.setItem(WINDOW_KEY, JSON.stringify(own))
    const others = readAllWindows().filter(other => other.window !== window)
    const latest = [own ?? [], others].flat().slice(0, MOST_WINDOWS)
    localStorage.setItem(ALL_WINDOWS_KEY, JSON.stringify(latest))
  } catch (error) {
    console.warn('This window cannot keep its own branch; it starts in the latest one of the device:', error)
  }
}

const readAllWindows = () => (readJsonSetting(ALL_WINDOWS_KEY) ?? []) as WindowCopy[] // written above

/** Only while the device still has a session of the same person, or of a colleague who has signed in beside it. */
function readWindowCopy({ user }: Session): Session | null {
  try {
    const kept: WindowCopy | null = JSON.parse(sessionStorage.getItem(WINDOW_KEY) ?? 'null') // written above
    const copied = readAllWindows().find(({ window }) => window === kept?.window)
    const own = copied && copied.storedAt > (kept?.storedAt ?? 0) ? copied : kept
    if (!own?.user || !user) return null
    const isColleague = own.user.business_id === user.business_id
    const lasts = own.signOut === localStorage.getItem(LAST_SIGN_OUT_KEY)
    return own.user.id === user.id || (isColleague && lasts) ? { token: own.token, user: own.user } : null
  } catch {
    return null
  }
}

/** Where this device worked last, whoever it was. The next sign-in asks to go on there. */
export const readLastPlace = () => readRecordSetting(LAST_PLACE_KEY)

export function keepLastPlace({ business_id, branch_id }: SessionUser): void {
  localStorage.setItem(LAST_PLACE_KEY, JSON.stringify({ business_id, branch_id }))
}

function readSettingsCopy(): Session | null {
  try {
    const token = localStorage.getItem(TOKEN_KEY)
    if (!token) return null
    return { token, user: JSON.parse(localStorage.getItem(USER_KEY) ?? 'null') }
  } catch {
    return null
  }
}

function writeSettingsCopy({ token, user }: Session): void {
  try {
    localStorage.removeItem(SIGNED_OUT_KEY)
    localStorage.setItem(TOKEN_KEY, token)
    localStorage.setItem(USER_KEY, JSON.stringify(user))
    if (user?.branch_id) keepLastPlace(user)
  } catch (error) {
    console.warn('The settings store took no session; the auth database keeps it:', error)
    removeSettingsCopy()
  }
}

/** Half a copy, or the copy of an earlier session, is worse than none. */
function removeSettingsCopy(): void {
  try {
    localStorage.removeItem(TOKEN_KEY)
    localStorage.removeItem(USER_KEY)
  } catch {
    // Without a settings store there is no copy either.
  }
}

function signedOutAt(): string | null {
  try {
    return localStorage.getItem(SIGNED_OUT_KEY)
  } catch {
    return null
  }
}

/** A slow or broken database must not hold up the till: it has one second, then the settings store decides. */
async function readDatabaseInTime(): Promise<DatabaseCopy | null> {
  const late = new Promise<null>(resolve => setTimeout(resolve, DATABASE_PATIENCE_MS, null))
  try {
    return await Promise.race([readDatabaseCopy(), late])
  } catch (error) {
    console.warn('The auth database cannot be read; the settings store serves:', error)
    return null
  }
}

export async function restoreSession(): Promise<Session | null> {
  const [database, isRestored] = await Promise.all([
    readDatabaseInTime(),
    restoreSettings(),
    keepWindowName(WINDOW_NAME_KEY).catch(() => {}),
  ])
  const session = chooseCopy(readSettingsCopy(), database, signedOutAt())
  if (!session) return null
  const own = readWindowCopy(session) ?? session
  // Copies that could not be read may be newer.
  if (isRestored) {
    keepInWindow(own)
    void saveSession(session)
  }
  return own
}

/** Never fails: what could not be stored lives on in memory until the page is closed. */
export async function saveSession(session: Session): Promise<void> {
  writeSettingsCopy(session)
  await Promise.all([
    copySettings(...COPIED),
    writeDatabaseCopy(session).catch(error => {
      console.warn('The auth database took no session; the settings store keeps it:', error)
    }),
  ])
}

/** What another window has stored for the same person, in the same branch. */
export function findStoredSession({ id, business_id, branch_id }: SessionUser): Session | null {
  const stored = readSettingsCopy()
  const { user } = stored ?? {}
  const isSame = user?.id === id && user.business_id === business_id && user.branch_id === branch_id
  return isSame ? stored : null
}

/** The stored session is the same person's, who went to another branch in another window. */
export function isStoredElsewhere({ id, business_id, branch_id }: SessionUser): boolean {
  const stored = readSettingsCopy()?.user
  return stored?.id === id && (stored.business_id !== business_id || stored.branch_id !== branch_id)
}

/** Somebody of another business works on this device now, and the data of this one have made room. Colleagues share theirs. */
export function isTakenOver({ id, business_id }: SessionUser): boolean {
  const stored = readSettingsCopy()?.user
  return Boolean(stored) && stored?.id !== id && stored?.business_id !== business_id
}

/** False when another window has signed out or signed somebody else in since. */
export function isStoredSession(token: string): boolean {
  try {
    const stored = localStorage.getItem(TOKEN_KEY)
    return stored ? stored === token : !localStorage.getItem(SIGNED_OUT_KEY)
  } catch {
    return true
  }
}

export const onSignOutElsewhere = (listener: () => void) => onWrittenElsewhere(SIGNED_OUT_KEY, listener)
export const onSignInElsewhere = (listener: () => void) => onWrittenElsewhere(USER_KEY, listener)

/** Browsers tell of a change in the settings store to every window but the one that made it. */
function onWrittenElsewhere(written: string, listener: () => void): () => void {
  const hear = ({ key, newValue }: StorageEvent) => {
    // Without a key the whole store was emptied, which alone ends no session.
    if (key === written && newValue) listener()
  }
  addEventListener('storage', hear)
  return () => removeEventListener('storage', hear)
}

export async function eraseSession(): Promise<void> {
  removeSettingsCopy()
  try {
    localStorage.removeItem(GOOGLE_ACCOUNT_KEY)
    localStorage.removeItem(ALL_WINDOWS_KEY)
    // Should the rows below survive, this mark keeps them from signing anybody in again.
    const now = new Date().toISOString()
    localStorage.setItem(SIGNED_OUT_KEY, now)
    localStorage.setItem(LAST_SIGN_OUT_KEY, now)
  } catch {
    // The deletion below is then the only safeguard.
  }
  await Promise.all([
    copySettings(...COPIED),
    deleteDatabaseCopy().catch(error => {
      console.warn('Failed to clear auth from IndexedDB:', error)
    }),
  ])
}
