/*
 * Two routes about the employees of a business: one gives the code of an ID card, the other checks
 * a cashier's four-digit PIN for a till. Both take business and branch from the request, require a
 * session and a membership there, and only then look up the employee. The PIN route settles what
 * the employee may do before it compares anything, and isPinOf asks two limits on wrong guesses
 * before it looks at the hash.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { ShopRecord } from '../../common/records/kinds'
import { approvesByCard } from '../../common/staff/approvers'
import {
  employeeHasPosAction,
  getEmployeeDisplayName,
  isActiveEmployee,
  isEmployeesAdmin,
  isPosCashierEmployee,
} from '../../common/staff/employees'
import { requireSession } from '../accounts/gate'
import { forgetMisses, mayGuess, tryInTurn } from '../accounts/misses'
import { matchesSecret } from '../accounts/passwords'
import { requireFullRole, requireMember } from '../accounts/rights'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'
import { askedPlace } from '../sync/reads'

const MAX_MISSES = 10
const MAX_MISSES_OF_ALL = 50

const cardParams = z.object({ id: z.coerce.number().int().positive() })

const pinForm = z.object({
  employee_id: z.coerce.number().int().positive(),
  pin: z.string().regex(/^\d{4}$/, 'A PIN has four digits.'),
  /** What the PIN shall allow; without it, to sell. */
  required_action: z.string().max(50).nullish(),
})

/** For tills that do not have the PIN's hash, or an older one. */
export async function employeeRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  /** What an ID card says, for its printing. */
  app.get('/api/v1/employees/:id/card', async request => {
    const { id } = cardParams.parse(request.params)
    const { businessId, branchId } = askedPlace(request)
    const member = await requireMember(database, requireSession(request), businessId, branchId)
    const employee = await findRecord(database, 'employees', businessId, id)
    // A branch_id of null stands for every branch of the business. Somebody from another branch
    // gets the same 404 as somebody who does not exist.
    if (!employee || ![null, branchId].includes(employee.branch_id))
      throw new Refusal(404, 'This employee does not work in this branch.')
    if (approvesByCard(employee)) requireFullRole(member)
    const [card] = await database.query<{ code: string }>(
      'select code from employee_cards where business_id = $1 and employee_id = $2',
      [businessId, id],
    )
    if (!card) throw new Refusal(404, 'This employee has no ID card.')
    return card
  })

  app.post('/api/v1/employees/verify-cashier-pin', async request => {
    const { employee_id, pin, required_action } = pinForm.parse(request.body)
    const { businessId, branchId } = askedPlace(request)
    const session = requireSession(request)
    await requireMember(database, session, businessId, branchId)
    const employee = await findRecord(database, 'employees', businessId, employee_id)
    if (!employee || !isActiveEmployee(employee) || ![null, branchId].includes(employee.branch_id))
      throw new Refusal(404, 'This employee does not work in this branch.')
    // 403: 401 would end the session of the device.
    if (!mayDo(employee, required_action)) throw new Refusal(403, 'This employee may not do this.')
    // The key names the business and the employee but not the guesser, so attempts on one PIN
    // share it whichever session sends them.
    const isRight = await tryInTurn(`pin ${businessId} ${employee_id}`, () =>
      isPinOf(database, employee, pin, String(session.person.id)),
    )
    // An employee without a stored hash ends here too, with the same answer as a wrong PIN.
    if (!isRight) throw new Refusal(403, 'Invalid PIN')
    const { linked_user_id = null } = employee
    return { success: true, employee_id, linked_user_id, name: getEmployeeDisplayName(employee) }
  })
}

/**
 * 'employees_admin' is a question for isEmployeesAdmin alone, so such a person need not be a
 * cashier. Any other action needs a cashier who also has that action; null, undefined and '' ask
 * for the cashier only.
 */
function mayDo(employee: ShopRecord, action: string | null | undefined): boolean {
  if (action === 'employees_admin') return isEmployeesAdmin(employee)
  return isPosCashierEmployee(employee) && (!action || employeeHasPosAction(employee, action))
}

async function isPinOf(
  queries: Queries,
  employee: ShopRecord,
  pin: string,
  guesser: string,
): Promise<boolean> {
  const hash = employee.pos_cashier_pin_hash
  if (typeof hash !== 'string') return false
  // One name for both limits; the guesser's id or 'all' tells them apart. The shared limit of 50
  // is asked only if the guesser's own of 10 still lets him go on.
  const secret = `pin ${employee.business_id} ${employee.id}`
  // Whoever guesses at a colleague's must not keep him from his till.
  const isOpen =
    (await mayGuess(queries, secret, guesser, MAX_MISSES)) &&
    (await mayGuess(queries, secret, 'all', MAX_MISSES_OF_ALL))
  if (!isOpen) throw new Refusal(429, 'Too many wrong PINs. Please wait ten minutes and try again.')
  if (!(await matchesSecret(pin, hash, 'signed in'))) return false
  // A right PIN clears this guesser's misses and the shared ones. Those of other guessers stay.
  for (const one of [guesser, 'all']) await forgetMisses(queries, secret, one)
  return true
}
