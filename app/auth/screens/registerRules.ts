/*
 * Checks what was entered for a registration and gives one message for each field. It keeps no
 * state, so it can be asked again after each change.
 */
import { isMobileNumber } from '../../../common/text/phone'
import { isCode } from './CodeField'
import { SAMPLE_NUMBER } from './useMobileCode'

export interface RegisterValues {
  username: string
  email: string
  fullName: string
  password: string
  confirmation: string
  phone: string
  /** Null until one was sent. */
  code: string | null
}

/** The first fault of each field, '' where there is none. */
export function registerFaults(values: RegisterValues) {
  const username = values.username.trim()
  const email = values.email.trim()
  const { phone, code, password, confirmation } = values
  // The rules stand in order of precedence: '' breaks both rules for the user name and gives
  // 'Username is required', while 'ni' breaks just the second. All conditions are worked out
  // before one is picked, so a later rule must bear input that an earlier one refuses.
  const first = (...rules: [boolean, string][]) => rules.find(([isBroken]) => isBroken)?.[1] ?? ''
  return {
    username: first(
      [!username, 'Username is required'],
      [username.length < 3, 'Username must be at least 3 characters'],
    ),
    email: first(
      [!email, 'Email is required'],
      [!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email), 'Please enter a valid email address'],
    ),
    phone: first(
      [!/\d/.test(phone), 'Mobile number is required to verify your account.'],
      [!isMobileNumber(phone), `Enter a Sri Lankan mobile number, such as ${SAMPLE_NUMBER}.`],
    ),
    code: first([code !== null && !isCode(code), 'Enter the 6-digit code sent to your mobile.']),
    password: first(
      [!password, 'Password is required'],
      [password.length < 6, 'Password must be at least 6 characters'],
    ),
    confirmation: first([confirmation !== password, 'Passwords do not match']),
  }
}
