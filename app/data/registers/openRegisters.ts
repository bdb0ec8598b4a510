import { wasOpenedOnThisDevice } from '../../foundation/device'
import { belongsToScope } from '../tillScope'
import type { RegisterSession, TillCashier } from './session'

type Id = string | number | null | undefined

const isGiven = (id: Id): id is string | number => id !== null && id !== undefined && id !== ''
const isSameId = (a: Id, b: Id) => isGiven(a) && isGiven(b) && Number(a) === Number(b)

export function isOpenRegister(register: RegisterSession): boolean {
  return !register.deleted_at && !register.closed_at && register.status === 'open'
}

export function openRegistersOf<Register extends RegisterSession>(
  registers: readonly Register[],
  shop: { business_id?: unknown; branch_id?: unknown },
): Register[] {
  return registers.filter(register => isOpenRegister(register) && belongsToScope(register, shop))
}

export function oldestFirst(registers: readonly RegisterSession[]): RegisterSession[] {
  const openedAt = ({ opened_at }: RegisterSession) => opened_at ?? ''
  return [...registers].sort((a, b) => (openedAt(a) < openedAt(b) ? -1 : 1))
}

const lastChange = ({ updated_at, opened_at }: RegisterSession) => String(updated_at || opened_at || '')
export const latestChangeFirst = (registers: readonly RegisterSession[]) =>
  [...registers].sort((a, b) => (lastChange(a) < lastChange(b) ? 1 : -1))

/** The chosen one; when a number is chosen and not among them, none: no bill goes into another drawer unasked. */
function choose(registers: readonly RegisterSession[], chosen: string | null): RegisterSession | null {
  if (chosen) return registers.find(register => register.register_number === chosen) ?? null
  const latest = latestChangeFirst(registers)
  const here = latest.filter(wasOpenedOnThisDevice)
  // One that was recalled has changed last, and may name no device.
  return (
    here.find(one => one.opened_device_id) ??
    here[0] ??
    // Cashiers with a PIN work under the account of somebody else.
    latest.find(one => !one.employee_id) ??
    latest[0] ??
    null
  )
}

export function findRegisterOfUser(
  registers: readonly RegisterSession[],
  userId: Id,
  chosen: string | null,
): RegisterSession | null {
  return choose(
    registers.filter(register => isSameId(register.cashier_id, userId)),
    chosen,
  )
}

export function findRegisterOfEmployee(
  registers: readonly RegisterSession[],
  employeeId: Id,
  chosen: string | null,
): RegisterSession | null {
  return choose(
    registers.filter(register => isSameId(register.employee_id, employeeId)),
    chosen,
  )
}

/** Of several that an employee has open the chosen one, or the newest of this device: an earlier one may have been recalled. */
export function findOpenOf(
  registers: readonly RegisterSession[],
  employeeId: Id,
  chosen: string | null,
): RegisterSession | null {
  const own = registers.filter(register => isSameId(register.employee_id, employeeId))
  const newestFirst = oldestFirst(own).reverse()
  return (
    newestFirst.find(({ register_number }) => chosen !== null && register_number === chosen) ??
    newestFirst.find(wasOpenedOnThisDevice) ??
    newestFirst[0] ??
    null
  )
}

/** The cashier's register among open ones: the chosen one if it is his, else his own, else that of his account. */
export function findRegisterOfCashier(
  registers: readonly RegisterSession[],
  cashier: TillCashier | null,
  chosen: string | null,
): RegisterSession | null {
  if (!cashier) return null
  const { employee_id, linked_user_id } = cashier
  const agrees = (own: Id, wanted: Id) => !isGiven(own) || !isGiven(wanted) || isSameId(own, wanted)
  const ofAccount = registers.filter(register => agrees(register.employee_id, employee_id))
  return (
    ofAccount.find(
      ({ register_number, cashier_id }) =>
        chosen !== null &&
        register_number === chosen &&
        (!isGiven(linked_user_id) || isSameId(cashier_id, linked_user_id)),
    ) ??
    findOpenOf(registers, employee_id, chosen) ??
    ofAccount.find(register => isSameId(register.cashier_id, linked_user_id)) ??
    null
  )
}
