import { listRecords } from '../../data/records/listRecords'
import {
  findOpenRegisterForPosCashierSession,
  getAllOpenRegisters,
  getCurrentSession,
  isOwnerOrAdmin as readOwnerOrAdmin,
} from '../../data/registers/currentSession'
import { findRegisterOfCashier, findRegisterOfUser } from '../../data/registers/openRegisters'
import type { RegisterSession } from '../../data/registers/session'
import { getSelectedCashierId, getSelectedCashRegisterNumber } from '../../data/selectedCashier'
import { canUseRegisterOnThisDevice, wasOpenedOnThisDevice } from '../../foundation/device'
import {
  ensureSkipCashRegistryDay,
  isSkipCashRegistryEnabled,
  wasClosedByHand,
} from '../register/dailyRegister'
import type { Till } from '../screen/tillStore'
import {
  readPosCashierLock,
  readPosCashierSession,
  requiresPosCashierLogin,
  sellsUnderOwnName,
} from './cashierSession'
import { type Employee, getEmployeeRowId, isActivePosCashier } from './cashiers'
import type { GateFacts, GateIntent } from './gate'

/** Read anew for each decision: nothing is decided on what was true a moment ago. */
export async function collectPosGateFacts(till: Till, intent: GateIntent): Promise<GateFacts> {
  // The device follows the branch's choice by itself; no cashier waits for an answer of the server here.
  const opening = isSkipCashRegistryEnabled() ? ensureSkipCashRegistryDay() : null
  const lock = readPosCashierLock()
  // A till that was locked is locked at once when it is loaded anew, whatever its register waits for.
  const daily = lock ? null : await opening
  const [isOwnerOrAdmin, employees, registers, currentSession] = await Promise.all([
    readOwnerOrAdmin(),
    listRecords('employees'),
    getAllOpenRegisters(),
    getCurrentSession(),
  ])
  const cashiers = employees.filter(isActivePosCashier)
  const isUnderOwnName = isOwnerOrAdmin && sellsUnderOwnName()
  const needsCashierLogin = !isUnderOwnName && (await requiresPosCashierLogin(cashiers))
  const cashier = readPosCashierSession()
  const openRegisters = registersFor(registers, cashier)
  const ownRegister =
    isOwnerOrAdmin || cashier
      ? findOpenRegisterForPosCashierSession(openRegisters, cashier)
      : findRegisterOfUser(openRegisters, till.scope.id, null)
  const isDoubtful = (register: RegisterSession | null) =>
    !cashier && register !== null && isOfStranger(register, employees)
  const own = isOwnerOrAdmin && !cashier ? openRegisters.filter(one => isOwnDrawer(till, one)) : []
  const current = own.length > 1 ? findOfThisTill(own) : currentSession
  const use = ownRegister && canUseRegisterOnThisDevice(ownRegister, { isOwnerOrAdmin })
  return {
    intent,
    isOwnerOrAdmin,
    lockedEmployeeId: lock?.employee_id ?? null,
    needsCashierLogin,
    hasCashiers: cashiers.length > 0,
    cashier,
    ownRegister: isDoubtful(ownRegister) ? null : ownRegister,
    ownRegisterFault: use?.ok === false ? use.message : null,
    selectedRegister: findSelected(openRegisters, till.scope.branch_id),
    currentSession: isDoubtful(current) ? null : current,
    isOwnInDoubt: isDoubtful(ownRegister),
    openRegisters,
    wasClosedHere: wasClosedByHand(till.scope.branch_id),
    daily,
  }
}

/** Whoever signed in with a PIN sells into a drawer of his own; an owner may take any. */
export function registersFor(
  registers: readonly RegisterSession[],
  cashier: ReturnType<typeof readPosCashierSession>,
): RegisterSession[] {
  return registers.filter(register => !cashier || findRegisterOfCashier([register], cashier, null))
}

/** Opened by an owner for himself: those of cashiers may lie under his account, too. */
export const isOwnDrawer = ({ scope }: Till, { cashier_id, employee_id }: RegisterSession) =>
  !employee_id && Number(cashier_id) === Number(scope.id)

/** An owner may have a drawer at each till, and sells into that of another one by choice only. */
function findOfThisTill(registers: readonly RegisterSession[]): RegisterSession | null {
  const [found, another] = registers.filter(wasOpenedOnThisDevice)
  return found && !another ? found : null
}

/** Its employee has not come to this device yet, and may have a PIN. */
export const isOfStranger = ({ employee_id }: RegisterSession, employees: readonly Employee[]) =>
  Boolean(employee_id) && !employees.some(employee => getEmployeeRowId(employee) === Number(employee_id))

export function findSelected(registers: readonly RegisterSession[], branchId: Till['scope']['branch_id']) {
  const cashierId = getSelectedCashierId(branchId)
  const number = getSelectedCashRegisterNumber(branchId)
  const isSelected = ({ cashier_id, register_number }: RegisterSession) =>
    String(cashier_id) === cashierId && (!number || register_number === number)
  return registers.find(isSelected) ?? null
}
