import type { CloudAccount } from '../foundation/logger/cloud/account'
import { cloudProject } from '../foundation/logger/cloud/project'

const IDENTITY = 'https://identitytoolkit.googleapis.com/v1/accounts'
const FRESH_TOKEN = 'https://securetoken.googleapis.com/v1/token'

/** Who Google says the person is. Only the identity token proves it; the server reads nothing else. */
export interface GoogleIdentity {
  localId: string
  email: string
  displayName?: string
  photoUrl?: string
  refreshToken: string
}

/** Without the cloud project's settings Google sign-in is not offered. */
export const isGoogleOffered = cloudProject !== null

const FAULTS: [RegExp, () => string][] = [
  [
    /OPERATION_NOT_ALLOWED/,
    () =>
      'Google Authentication is not enabled in Firebase. Enable it in Firebase Console > Authentication > Sign-in method > Google',
  ],
  [
    /UNAUTHORIZED_DOMAIN/,
    () =>
      `${location.hostname} is not authorized for Google sign-in in Firebase. Add it under Authentication > Settings > Authorized domains.`,
  ],
  [/INVALID|EXPIRED|MISSING/, () => 'Google sign-in session expired. Please try again.'],
]

async function ask<T>(address: string, body: object): Promise<T> {
  const response = await fetch(`${address}?key=${encodeURIComponent(cloudProject?.apiKey ?? '')}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  }).catch(() => {
    throw new Error('Network error. Please check your connection.')
  })
  const answer = await response.json().catch(() => ({}))
  if (response.ok) return answer
  const code = String(answer.error?.message ?? '')
  const fault = FAULTS.find(([pattern]) => pattern.test(code))
  throw new Error(fault ? fault[1]() : 'Failed to sign in with Google')
}

/** The address of Google's own page, and the number under which its answer can be taken up. */
export async function prepareGooglePage(): Promise<{ address: string; sessionId: string }> {
  const { authUri, sessionId } = await ask<{ authUri: string; sessionId: string }>(
    `${IDENTITY}:createAuthUri`,
    {
      providerId: 'google.com',
      continueUri: location.origin + import.meta.env.BASE_URL,
      customParameter: { prompt: 'select_account' },
    },
  )
  return { address: authUri, sessionId }
}

export function takeUpGoogleAnswer(requestUri: string, sessionId: string): Promise<GoogleIdentity> {
  return ask(`${IDENTITY}:signInWithIdp`, { requestUri, sessionId, returnSecureToken: true })
}

/** Identity tokens live for an hour, so each use takes a new one. */
export async function freshIdToken({ refreshToken }: GoogleIdentity): Promise<string> {
  const { id_token } = await ask<{ id_token: string }>(FRESH_TOKEN, {
    grant_type: 'refresh_token',
    refresh_token: refreshToken,
  })
  return id_token
}

export function toCloudAccount(identity: GoogleIdentity): CloudAccount {
  return { uid: identity.localId, email: identity.email, idToken: () => freshIdToken(identity) }
}
