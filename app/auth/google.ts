import { callServer } from '../foundation/api'
import type { CloudAccount } from '../foundation/logger/cloud/account'
import { readJsonSetting } from '../foundation/settingsStore'
import { lsColon } from '../foundation/slot'
import { authService, deviceAndPlace } from './authService'
import {
  freshIdToken,
  type GoogleIdentity,
  prepareGooglePage,
  takeUpGoogleAnswer,
  toCloudAccount,
} from './googleIdentity'
import { GOOGLE_ACCOUNT_KEY } from './sessionCopies'
import type { Session, SessionUser } from './types'

// Google's page always opens in place of ours: a popup is blocked on phones and in installed applications, and then
// the page would have to be left all the same.

/** What this window waits for: Google's answer, or the mobile number of a new account. Survives a reload. */
type Pending = { sessionId: string } | { identity: GoogleIdentity }

const PENDING_KEY = lsColon('pending_google_signin')

export type GoogleResult = { session: Session } | { needsMobileNumber: true }

function readPending(): Pending | null {
  try {
    return JSON.parse(sessionStorage.getItem(PENDING_KEY) ?? 'null')
  } catch {
    return null
  }
}

export const isGoogleSignInPending = () => readPending() !== null

function setPending(pending: Pending): void {
  sessionStorage.setItem(PENDING_KEY, JSON.stringify(pending))
}

export function cancelGoogleSignIn(): void {
  sessionStorage.removeItem(PENDING_KEY)
}

export async function leaveForGoogle(): Promise<void> {
  const { address, sessionId } = await prepareGooglePage()
  setPending({ sessionId })
  location.assign(address)
}

let completion: Promise<GoogleResult | null> | undefined

/** Goes on after Google's page, or after a reload while the mobile number was asked for. Null: nothing waits. */
export function completeGoogleSignIn(): Promise<GoogleResult | null> {
  completion ??= complete().finally(() => {
    completion = undefined
  })
  return completion
}

async function complete(): Promise<GoogleResult | null> {
  const pending = readPending()
  if (!pending) return null
  if ('identity' in pending) return exchange(pending.identity)

  cancelGoogleSignIn()
  const answer = new URL(location.href)
  if (!answer.searchParams.has('state')) return null
  // Its code is good for one use and must not stay in the address.
  history.replaceState(history.state, '', location.pathname)
  if (answer.searchParams.has('error')) throw new Error('Sign-in was cancelled')
  return exchange(await takeUpGoogleAnswer(answer.href, pending.sessionId))
}

async function exchange(
  identity: GoogleIdentity,
  mobile?: { phone: string; code: string },
): Promise<GoogleResult> {
  const answer = await callServer<{ access_token?: string; user?: SessionUser }>('/api/v1/auth/google', {
    token: null,
    body: {
      firebase_uid: identity.localId,
      email: identity.email,
      name: identity.displayName ?? null,
      photo_url: identity.photoUrl ?? null,
      google_token: null,
      id_token: await freshIdToken(identity),
      ...deviceAndPlace(),
      ...(mobile && { phone: mobile.phone, phone_otp_code: mobile.code }),
    },
    fallback: 'Google sign-in could not be completed.',
  })
  if (answer.status === 428) {
    setPending({ identity })
    return { needsMobileNumber: true }
  }
  if (!answer.ok) throw new Error(answer.message)
  const { access_token: token, user } = answer.data ?? {}
  if (!token || !user) throw new Error('Google sign-in returned an incomplete response.')
  cancelGoogleSignIn()
  const session = await authService.signIn({ token, user })
  localStorage.setItem(GOOGLE_ACCOUNT_KEY, JSON.stringify(identity))
  return { session }
}

export async function verifyGoogleMobile(phone: string, code: string): Promise<Session> {
  const pending = readPending()
  if (!pending || !('identity' in pending)) throw new Error('Google sign-in expired. Please try again.')
  const result = await exchange(pending.identity, { phone, code })
  if ('session' in result) return result.session
  throw new Error('Mobile verification is required.')
}

/** For the cloud's copy of the log, which only a Google account may write. */
export function signedInGoogleAccount(): CloudAccount | null {
  // Only `exchange` writes this setting.
  const identity = readJsonSetting(GOOGLE_ACCOUNT_KEY) as GoogleIdentity | undefined
  return identity ? toCloudAccount(identity) : null
}
