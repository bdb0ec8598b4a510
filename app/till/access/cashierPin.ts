import { compare } from 'bcryptjs'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { authService } from '../../auth/authService'
import { isSameScope } from '../../data/tillScope'
import { callServer } from '../../foundation/api'
import {
  assertCashierMayStart,
  type PosCashierSession,
  readPosCashierLock,
  setPosCashierSession,
} from './cashierSession'
import { type Employee, getEmployeeRowId } from './cashiers'
import { forgetWrongPins, noteWrongPin, pinWaitInMs } from './wrongPins'

const SERVER_CHECK_MS = 15_000

interface CheckedPin {
  success?: boolean
  employee_id?: number
  linked_user_id?: number | null
  name?: string
}

interface ServerCheck {
  signal?: AbortSignal
  required_action?: string
}

/** By the hash that the device has of the PIN, without any network. */
export async function verifyCashierPinLocal(employee: Employee, pin: string): Promise<boolean> {
  const hash = employee.pos_cashier_pin_hash
  if (typeof hash !== 'string' || !hash || !pin) return false
  return compare(pin, hash).catch(() => false)
}

/** For PINs whose hash this device does not have, or not the newest. Throws a `Refusal` unless the server confirms. */
async function requestCashierPinCheck(
  employee_id: number,
  pin: string,
  { signal, required_action }: ServerCheck,
): Promise<CheckedPin> {
  const answer = await callServer<CheckedPin>('/api/v1/employees/verify-cashier-pin', {
    body: { employee_id, pin, required_action },
    signal,
    timeoutInMs: SERVER_CHECK_MS,
    fallback: 'Invalid PIN',
  })
  if (answer.ok) return answer.data ?? {}
  if (answer.failure === 'aborted') throw new Refusal('PIN check cancelled')
  if (answer.failure === 'timeout') throw new Refusal('PIN verification timed out. Try again.')
  throw new Refusal(answer.failure === 'unreachable' ? 'Invalid PIN' : answer.message)
}

interface PinCheck {
  /** Whether the person at the till still waits for this very check. */
  isCurrent?: () => boolean
  signal?: AbortSignal
}

/** Signs the cashier in at the till. Throws a `Refusal` with the sentence to show. */
export async function verifyAndStartPosCashierSession(
  employee: Employee,
  typed: string,
  { isCurrent = () => true, signal }: PinCheck = {},
): Promise<PosCashierSession> {
  const id = getEmployeeRowId(employee)
  if (!id) throw new Refusal('Employee not found')
  const pin = typed.trim()
  if (!pin) throw new Refusal('Enter cashier PIN')
  const user = await authService.getUser()
  assertCashierMayStart(employee, user)
  const lock = readPosCashierLock()
  if (lock && lock.employee_id !== id) throw new Refusal('Enter the PIN of the cashier who locked POS')

  const answer = await checkPin(employee, id, pin, { signal })
  const account = answer.linked_user_id ?? readNumber(employee.linked_user_id)
  if (!isCurrent() || signal?.aborted) throw new Refusal('PIN check cancelled')
  if (!isSameScope(user, await authService.getUser()))
    throw new Refusal('The account or branch changed during PIN verification. Reopen POS.')
  forgetWrongPins(id)
  const session = setPosCashierSession({ ...employee, linked_user_id: account }, user)
  if (!session) throw new Refusal('Could not start cashier session')
  return session
}

/** Gives what the server says of him; nothing when the device knew the PIN itself. */
async function checkPin(employee: Employee, id: number, pin: string, ask: ServerCheck): Promise<CheckedPin> {
  const seconds = Math.ceil(pinWaitInMs(id) / 1000)
  if (seconds > 0) throw new Refusal(`Too many wrong PINs. Try again in ${seconds} seconds.`)
  if (await verifyCashierPinLocal(employee, pin)) return {}
  // Counted before the server is asked: pulling the plug in between gains nothing.
  noteWrongPin(id)
  if (!navigator.onLine) throw new Refusal('Invalid PIN')
  const answer = await requestCashierPinCheck(id, pin, ask)
  if (answer.success !== true) throw new Refusal('PIN verification was not confirmed')
  if (answer.employee_id !== undefined && answer.employee_id !== id)
    throw new Refusal('Cashier verification did not match')
  return answer
}

/** Wrong PINs count as at the sign-in: an admin's could otherwise be guessed here at leisure. */
export async function confirmApproverPin(employee: Employee, id: number, pin: string, action: string) {
  const answer = await checkPin(employee, id, pin, { required_action: action })
  forgetWrongPins(id)
  return answer
}

/** Opens the employees page to those who look after it. */
export async function verifyEmployeesAdminPin(employee: Employee, pin: string): Promise<boolean> {
  if (await verifyCashierPinLocal(employee, pin)) return true
  if (!navigator.onLine) {
    if (employee.pos_cashier_pin_hash) return false
    throw new Refusal('Connect to verify the admin PIN, or scan the admin ID card.')
  }
  const id = getEmployeeRowId(employee)
  if (!id) throw new Refusal('Employee not found')
  return (await requestCashierPinCheck(id, pin, { required_action: 'employees_admin' })).success === true
}
