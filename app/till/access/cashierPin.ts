/*
 * Turns a typed PIN into a stored cashier session. Refusals that need no PIN check come first,
 * then checkPin is awaited. During that wait the caller may abort or the login may change, so both
 * are tested again before setPosCashierSession writes anything.
 */
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { authService } from '../../auth/authService'
import { checkPin } from '../../data/employees/pinCheck'
import { forgetWrongPins } from '../../data/employees/wrongPins'
import { isSameScope } from '../../data/tillScope'
import {
  assertCashierMayStart,
  type PosCashierSession,
  readPosCashierLock,
  setPosCashierSession,
} from './cashierSession'
import { type Employee, getEmployeeRowId } from './cashiers'

/** Signs the cashier in at the till, unless `signal` ends the check. Throws a `Refusal` with the sentence to show. */
export async function verifyAndStartPosCashierSession(
  employee: Employee,
  typed: string,
  signal: AbortSignal,
): Promise<PosCashierSession> {
  const id = getEmployeeRowId(employee)
  if (!id) throw new Refusal('Employee not found')
  const pin = typed.trim()
  if (!pin) throw new Refusal('Enter cashier PIN')
  const user = await authService.getUser()
  assertCashierMayStart(employee, user)
  const lock = readPosCashierLock()
  if (lock && lock.employee_id !== id) throw new Refusal('Enter the PIN of the cashier who locked POS')

  // The steps below take any returned answer as accepted and read only linked_user_id from it.
  const answer = await checkPin(employee, id, pin, { signal })
  // With 7 in the answer and 5 on the record the session gets 7; null in the answer leaves 5.
  const account = answer.linked_user_id ?? readNumber(employee.linked_user_id)
  if (signal.aborted) throw new Refusal('PIN check cancelled')
  if (!isSameScope(user, await authService.getUser()))
    throw new Refusal('The account or branch changed during PIN verification. Reopen POS.')
  forgetWrongPins(id)
  const session = setPosCashierSession({ ...employee, linked_user_id: account }, user)
  if (!session) throw new Refusal('Could not start cashier session')
  return session
}
