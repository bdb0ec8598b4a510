import { Refusal } from '../../../common/refusal'
import {
  getEmployeeDisplayName,
  isActiveEmployee,
  isCashierAdminEmployee,
} from '../../../common/staff/employees'
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import { authService } from '../../auth/authService'
import { matchesScope } from '../../auth/scope'
import type { SessionUser } from '../../auth/types'
import { isOwnerOrAdmin } from '../../data/registers/currentSession'
import type { RegisterSession } from '../../data/registers/session'
import { posScopeKey } from '../../data/tillScope'
import { emitAppEvent } from '../../foundation/events'
import { type Employee, getActivePosCashierEmployees, getEmployeeRowId } from './cashiers'

// Who stands at the till. These records live in the window's own store: they survive a reload and end with the window.

const SESSION = 'tavro_pos_cashier_session'
const LOCK = 'tavro_pos_cashier_locked'
const OWN_NAME = 'tavro_pos_own_name'

interface Scope {
  main_user_id: number | null
  business_id: number | null
  branch_id: number | null
}

export interface PosCashierSession extends Scope {
  employee_id: number
  linked_user_id: number | null
  name: string
  is_cashier_admin: boolean
  main_user_name: string | null
  verified_at: string
}

interface PosCashierLock extends Scope {
  employee_id: number
  name: string | null
  locked_at: string
}

/** A record of another person, business or branch stays where it is and does not count here. */
function readOwn<Stored extends Scope & { employee_id: number }>(key: string): Stored | null {
  try {
    const stored: Stored | null = JSON.parse(sessionStorage.getItem(key) ?? 'null')
    const user = authService.user
    const isOwn =
      !user ||
      (stored?.main_user_id === user.id &&
        stored.business_id === user.business_id &&
        stored.branch_id === user.branch_id)
    return stored?.employee_id && isOwn ? stored : null
  } catch {
    return null
  }
}

export const readPosCashierSession = () => readOwn<PosCashierSession>(SESSION)
/** While it stands, only the PIN of the cashier who locked the till opens it. */
export const readPosCashierLock = () => readOwn<PosCashierLock>(LOCK)

export const clearPosCashierLock = () => sessionStorage.removeItem(LOCK)

/** An owner sells without a PIN where cashiers have one: his bills and his drawer are nobody else's. */
export function startUnderOwnName(): void {
  clearPosCashier()
  sessionStorage.setItem(OWN_NAME, posScopeKey(authService.user) ?? '')
}

export function sellsUnderOwnName(): boolean {
  const own = posScopeKey(authService.user)
  return own !== null && sessionStorage.getItem(OWN_NAME) === own
}

/** Nobody stands at the till any more, and it is not locked either. */
export function clearPosCashier(): void {
  sessionStorage.removeItem(SESSION)
  sessionStorage.removeItem(OWN_NAME)
  clearPosCashierLock()
  emitAppEvent('posCashierSessionChanged')
}

/** Throws a `Refusal` when this employee may not sell for the signed-in person. */
export function assertCashierMayStart(
  employee: Employee,
  user: SessionUser | null,
): asserts user is SessionUser {
  if (!user?.id) throw new Refusal('Main login is unavailable. Sign in before opening POS.')
  if (!isActiveEmployee(employee)) throw new Refusal('This employee is not active')
  if (!matchesScope(employee, user.business_id, user.branch_id))
    throw new Refusal('The cashier belongs to a different business or branch')
}

/** Lets the employee sell. Null for one whom the server does not know yet. */
export function setPosCashierSession(employee: Employee, user: SessionUser | null): PosCashierSession | null {
  const employee_id = getEmployeeRowId(employee)
  if (!employee_id) return null
  assertCashierMayStart(employee, user)
  const session: PosCashierSession = {
    employee_id,
    linked_user_id: readNumber(employee.linked_user_id),
    name: getEmployeeDisplayName(employee),
    is_cashier_admin: isCashierAdminEmployee(employee),
    business_id: user.business_id,
    branch_id: user.branch_id,
    main_user_id: user.id,
    main_user_name: (user.full_name || user.username || user.email || '').trim() || null,
    verified_at: nowIsoUtc(),
  }
  sessionStorage.setItem(SESSION, JSON.stringify(session))
  sessionStorage.removeItem(OWN_NAME)
  emitAppEvent('posCashierSessionChanged')
  return session
}

/** Leaves the till for a while; false when no cashier is signed in. */
export function temporaryLogoffPosCashier(): boolean {
  const session = readPosCashierSession()
  if (!session) return false
  const { employee_id, name, main_user_id, business_id, branch_id } = session
  const lock: PosCashierLock = {
    employee_id,
    name,
    main_user_id,
    business_id,
    branch_id,
    locked_at: nowIsoUtc(),
  }
  sessionStorage.setItem(LOCK, JSON.stringify(lock))
  sessionStorage.removeItem(SESSION)
  emitAppEvent('posCashierSessionChanged')
  return true
}

/** The PIN of one who was hired without a network cannot be checked yet. He must not shut the till for everybody. */
const canSignIn = (cashier: Employee) =>
  getEmployeeRowId(cashier) !== null && (Boolean(cashier.pos_cashier_pin_hash) || navigator.onLine)

/** Whether the till must ask for a PIN: it is locked, or cashiers work here and none of them is signed in. */
export async function requiresPosCashierLogin(
  cashiers: Promise<Employee[]> | Employee[] = getActivePosCashierEmployees(),
): Promise<boolean> {
  if (readPosCashierLock()) return true
  const known = await cashiers
  if (!known.some(canSignIn)) return false
  const session = readPosCashierSession()
  const employee = known.find(cashier => getEmployeeRowId(cashier) === session?.employee_id)
  if (!session || !employee) return true
  const account = readNumber(employee.linked_user_id)
  // He was given another account since: what he sells would count for the wrong person.
  return account !== null && session.linked_user_id !== null && account !== session.linked_user_id
}

/** The owner may reach into the drawers of his cashiers, but not past the lock of a till. */
export async function isDrawerLocked({ employee_id }: RegisterSession): Promise<boolean> {
  if (readPosCashierLock()) return true
  return Boolean(employee_id) && !(await isOwnerOrAdmin()) && (await requiresPosCashierLogin())
}
