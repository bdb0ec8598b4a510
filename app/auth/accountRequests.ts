/*
 * Sends what a person can ask before signing in: a phone code, a new account, a password reset.
 * Each request passes through one helper, which by default sends no token and throws when the
 * answer is not ok. A registration carries the code requested beforehand and ends in a sign-in
 * through authService.
 */
import { internationalPhone } from '../../common/text/phone'
import { callServer, type ServerCall } from '../foundation/api'
import { authService } from './authService'
import type { Session } from './types'

interface Message {
  message?: string
}

/** What can be asked of the server without a session. Its refusal is thrown as a sentence for the screen. */
async function ask(path: string, call: ServerCall): Promise<Message> {
  const answer = await callServer<Message | null>(`/api/v1/auth/${path}`, { token: null, ...call })
  if (!answer.ok) throw new Error(answer.message)
  return answer.data ?? {}
}

export function requestRegistrationOtp(phone: string): Promise<Message> {
  return ask('register/otp/request', {
    body: { phone: internationalPhone(phone) },
    fallback: 'Could not send verification code.',
  })
}

export interface NewAccount {
  username: string
  email: string
  password: string
  fullName: string
  phone: string
  code: string
}

/** Creates the account and signs it in. */
export async function register(account: NewAccount): Promise<Session> {
  // Trimmed once for both calls: " anna " is registered as "anna" and must sign in under that same
  // name.
  const username = account.username.trim()
  await ask('register', {
    body: {
      username,
      email: account.email.trim(),
      password: account.password,
      full_name: account.fullName.trim() || undefined,
      phone: internationalPhone(account.phone),
      phone_otp_code: account.code,
    },
    fallback: 'Registration failed',
  })
  // The server has accepted the account by now, so an error from here means that only the sign-in
  // failed.
  return authService.login(username, account.password)
}

const RESET_FAILED = 'Password reset failed. Please try again.'

export function requestPasswordReset(identifier: string): Promise<Message> {
  return ask('password-reset/request', { body: { identifier }, fallback: RESET_FAILED })
}

export function confirmPasswordReset(
  identifier: string,
  code: string,
  newPassword: string,
): Promise<Message> {
  return ask('password-reset/confirm', {
    body: { identifier, code, new_password: newPassword },
    fallback: RESET_FAILED,
  })
}
