/*
 * Runs the Google sign-in from the moment the browser comes back from Google's page, against a
 * fake server. Each test puts a waiting sign-in into the session store and an answer into the
 * address, then lets `completeGoogleSignIn` take up both. One path leads through the mobile number
 * to a session and a logout, the other ends in a refusal.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lsColon } from '../foundation/slot'
import { authService } from './authService'
import {
  completeGoogleSignIn,
  isGoogleSignInPending,
  signedInGoogleAccount,
  verifyGoogleMobile,
} from './google'
import { fakeServer, newToken, person } from './testing'

const page = location.href
let server: ReturnType<typeof fakeServer>

beforeEach(() => {
  sessionStorage.clear()
  server = fakeServer()
  server.routes['/v1/accounts:signInWithIdp'] = ({ body }) =>
    body.sessionId === 'session-1' && String(body.requestUri).includes('code=abc')
      ? { body: { localId: 'uid-1', email: 'nimali@example.com', refreshToken: 'refresh-1' } }
      : { status: 400, body: { error: { message: 'INVALID_IDP_RESPONSE' } } }
  server.routes['/v1/token'] = () => ({ body: { id_token: 'identity-1' } })
})

afterEach(async () => {
  // `completeGoogleSignIn` cuts the query off the address, so the address the page began with is
  // put back for the next test.
  history.replaceState(null, '', page)
  await authService.logout()
  vi.restoreAllMocks()
})

function returnFromGoogle(query: string, sessionId = 'session-1') {
  sessionStorage.setItem(lsColon('pending_google_signin'), JSON.stringify({ sessionId }))
  history.replaceState(null, '', `${location.pathname}?${query}`)
}

test('an account that the server does not know is made once its mobile number is verified, also after a reload', async () => {
  const token = newToken()
  // Three answers: a right code gives the session, a wrong one 400, and none at all 428, which
  // asks for the number.
  server.routes['auth/google'] = ({ body }) =>
    body.phone_otp_code === '123456' && body.id_token === 'identity-1'
      ? { body: { access_token: token, user: person() } }
      : body.phone_otp_code
        ? { status: 400, body: { detail: 'This code is wrong.' } }
        : { status: 428 }

  returnFromGoogle('state=s&code=abc')
  // Both calls share one run, hence a single request: Google's code is good for one use.
  const [first, second] = await Promise.all([completeGoogleSignIn(), completeGoogleSignIn()])
  expect([first, second]).toEqual([{ needsMobileNumber: true }, { needsMobileNumber: true }])
  expect(server.count('auth/google')).toBe(1)
  expect(location.search).toBe('')
  expect(await authService.isAuthenticated()).toBe(false)

  // The waiting entry now holds the identity instead of the session id, so this works without a
  // query in the address, as after a reload.
  expect(await completeGoogleSignIn()).toEqual({ needsMobileNumber: true })
  // A refused code leaves the identity waiting, which is why the next line can try again.
  await expect(verifyGoogleMobile('0771234567', '999999')).rejects.toThrow('This code is wrong.')
  await verifyGoogleMobile('0771234567', '123456')
  expect(await authService.getToken()).toBe(token)
  expect(isGoogleSignInPending()).toBe(false)
  expect(signedInGoogleAccount()).toMatchObject({ uid: 'uid-1' })

  await authService.logout()
  expect(signedInGoogleAccount()).toBeNull()
})

// The first row fails before Google is asked. In the second the foreign session id gets
// INVALID_IDP_RESPONSE, which is worded as an expired session.
test.each([
  ['error=access_denied&state=s', 'session-1', 'Sign-in was cancelled'],
  ['code=abc&state=s', 'of-another-window', 'Google sign-in session expired. Please try again.'],
])('coming back with %s as %s signs nobody in', async (query, sessionId, message) => {
  returnFromGoogle(query, sessionId)
  await expect(completeGoogleSignIn()).rejects.toThrow(message)
  expect(await authService.isAuthenticated()).toBe(false)
  // The waiting entry was removed before the failure, so a second call finds nothing to go on
  // with.
  expect(await completeGoogleSignIn()).toBeNull()
})
