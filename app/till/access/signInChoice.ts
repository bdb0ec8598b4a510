import { getEmployeeDisplayName, isCashierAdminEmployee } from '../../../common/staff/employees'
import { getAllOpenRegisters, isOwnerOrAdmin as readOwnerOrAdmin } from '../../data/registers/currentSession'
import { findOpenOf } from '../../data/registers/openRegisters'
import type { RegisterSession } from '../../data/registers/session'
import { getSelectedCashRegisterNumber } from '../../data/selectedCashier'
import { isRegisterOpenOnThisDevice } from '../../foundation/device'
import { pictureAddress } from '../../foundation/pictures/pictureAddress'
import type { Till } from '../screen/tillStore'
import { type Employee, getEmployeeRowId, getVisiblePosCashiersForLogin } from './cashiers'
import { findSelected } from './gateFacts'

/** A cashier as the sign-in shows him. */
export interface CashierChoice {
  id: number | null
  employee: Employee
  name: string
  isAdmin: boolean
  /** The address of his photo. */
  photo: string | null
  /** His open drawer. */
  register: RegisterSession | null
}

export interface SignInChoice {
  isOwnerOrAdmin: boolean
  /** The drawer that was chosen here is no cashier's, but the owner's own or that of another account. */
  isOfNoCashier: boolean
  cashiers: CashierChoice[]
  /** Why there is nobody to choose. */
  message: string
}

/** Who can sign in here now. In a locked till that is the one who locked it. */
export async function readSignInChoice(till: Till, lockedEmployeeId: number | null): Promise<SignInChoice> {
  const [isOwnerOrAdmin, registers, employees] = await Promise.all([
    readOwnerOrAdmin(),
    getAllOpenRegisters(),
    getVisiblePosCashiersForLogin(),
  ])
  const chosen = getSelectedCashRegisterNumber(till.scope.branch_id)
  const all = employees.map(employee => toCashierChoice(employee, registers, chosen))
  if (lockedEmployeeId) {
    const cashiers = all.filter(({ id }) => id === lockedEmployeeId)
    return { isOwnerOrAdmin, isOfNoCashier: false, cashiers, message: '' }
  }
  const drawer = findSelected(registers, till.scope.branch_id)
  const isOfNoCashier = isOwnerOrAdmin && drawer !== null && !all.some(({ register }) => register === drawer)
  const cashiers = isOwnerOrAdmin
    ? all
    : all.filter(({ register }) => !register || isRegisterOpenOnThisDevice(register))
  const message =
    all.length === 0
      ? 'No POS cashiers configured'
      : 'All cashiers already have an open register on another device. Close it there first, or use an owner/admin account.'
  return { isOwnerOrAdmin, isOfNoCashier, cashiers, message }
}

export function toCashierChoice(
  employee: Employee,
  registers: readonly RegisterSession[],
  chosen: string | null = null,
): CashierChoice {
  const id = getEmployeeRowId(employee)
  const photo = pictureAddress('employee', employee.employee_photo || employee.photo_url)
  return {
    id,
    employee,
    name: getEmployeeDisplayName(employee),
    isAdmin: isCashierAdminEmployee(employee),
    photo: photo || null,
    register: findOpenOf(registers, id, chosen),
  }
}
