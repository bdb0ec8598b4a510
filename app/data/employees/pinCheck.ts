import { compare } from 'bcryptjs'
import { Refusal } from '../../../common/refusal'
import { callServer } from '../../foundation/api'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow as Employee } from '../../storage/database/schema'
import { forgetWrongPins, noteWrongPin, pinWaitInMs } from './wrongPins'

const SERVER_CHECK_MS = 15_000
const INVALID_PIN = 'Invalid PIN'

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
async function verifyCashierPinLocal(employee: Employee, pin: string): Promise<boolean> {
  const hash = employee.pos_cashier_pin_hash
  if (typeof hash !== 'string' || !hash || !pin) return false
  return compare(pin, hash).catch(() => false)
}

/**
 * For PINs whose hash this device does not have, or not the newest. Throws a `Refusal` unless the server confirms, and
 * gives null when it cannot be asked.
 */
async function requestCashierPinCheck(
  employee_id: number,
  pin: string,
  { signal, required_action }: ServerCheck,
): Promise<CheckedPin | null> {
  if (!navigator.onLine) return null
  const answer = await callServer<CheckedPin>('/api/v1/employees/verify-cashier-pin', {
    body: { employee_id, pin, required_action },
    signal,
    timeoutInMs: SERVER_CHECK_MS,
    fallback: INVALID_PIN,
  })
  if (answer.ok) return answer.data ?? {}
  if (answer.failure === 'aborted') throw new Refusal('PIN check cancelled')
  if (answer.failure === 'timeout') throw new Refusal('PIN verification timed out. Try again.')
  if (answer.failure === 'unreachable') return null
  throw new Refusal(answer.message)
}

function requireNoWait(id: number): void {
  const seconds = Math.ceil(pinWaitInMs(id) / 1000)
  if (seconds > 0) throw new Refusal(`Too many wrong PINs. Try again in ${seconds} seconds.`)
}

/** Gives what the server says of him; nothing when the device knew the PIN itself. */
export async function checkPin(
  employee: Employee,
  id: number,
  pin: string,
  ask: ServerCheck,
): Promise<CheckedPin> {
  requireNoWait(id)
  if (await verifyCashierPinLocal(employee, pin)) return {}
  // Counted before the server is asked: pulling the plug in between gains nothing.
  noteWrongPin(id)
  const answer = await requestCashierPinCheck(id, pin, ask)
  if (!answer) throw new Refusal(INVALID_PIN)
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

/** A wrong PIN is an answer here: the dialog has words of its own for it. */
const askForEmployeesAdmin = (id: number, pin: string) =>
  requestCashierPinCheck(id, pin, { required_action: 'employees_admin' }).catch((error): CheckedPin => {
    if (error instanceof Refusal && error.message === INVALID_PIN) return { success: false }
    throw error
  })

/** Approves attendance and days off. Wrong PINs count here too: it is the PIN with which he opens the till. */
export async function verifyEmployeesAdminPin(employee: Employee, pin: string): Promise<boolean> {
  const id = serverIdOf(employee)
  requireNoWait(id)
  if (!(await verifyCashierPinLocal(employee, pin))) {
    if (id) noteWrongPin(id)
    const answer = id ? await askForEmployeesAdmin(id, pin) : null
    // A right PIN must not be called wrong because nobody here can tell.
    if (!answer && !employee.pos_cashier_pin_hash)
      throw new Refusal('Connect to verify the admin PIN, or scan the admin ID card.')
    if (answer?.success !== true) return false
  }
  forgetWrongPins(id)
  return true
}
