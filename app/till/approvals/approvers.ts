/*
 * Decides who may approve a till action, and turns a PIN or a scanned card into the approver that
 * is handed to the request. Both ways first test the employee's rights in one shared step and then
 * prove the person: the PIN is confirmed, or the card is held against the list of current
 * approvers. Whatever fails throws a refusal.
 */
import { Refusal } from '../../../common/refusal'
import {
  employeeHasPosAction,
  getEmployeeDisplayName,
  isCashierAdminEmployee,
} from '../../../common/staff/employees'
import { getLocalEmployeeByQrCode } from '../../data/employees/employees'
import { confirmApproverPin } from '../../data/employees/pinCheck'
import { readPosCashierSession } from '../access/cashierSession'
import { type Employee, getEmployeeRowId, getVisiblePosCashiersForLogin } from '../access/cashiers'
import type { ApprovalAction, Approver } from './approvalRequest'

/**
 * Actions that are missing here, refund and exchange, get the general sentence.
 */
const NOT_HIS: Partial<Record<ApprovalAction, string>> = {
  edit_bill: 'Only a Cashier Admin can approve edit bill',
  discount: 'Only a Cashier Admin can approve discounts',
}

/** Nobody approves what he does himself. */
export async function getApproversForPosAction(action: ApprovalAction): Promise<Employee[]> {
  // Without a cashier session this is undefined, and then no employee who has an id is left out.
  const own = readPosCashierSession()?.employee_id
  return (await getVisiblePosCashiersForLogin()).filter(
    employee => getEmployeeRowId(employee) !== own && employeeHasPosAction(employee, action),
  )
}

/**
 * Gives the approver as the employee row names him, before any proof that he is the one standing
 * there.
 */
function asApprover(employee: Employee, action: ApprovalAction) {
  const id = getEmployeeRowId(employee)
  if (!id) throw new Refusal('Approver not found')
  if (!employeeHasPosAction(employee, action))
    throw new Refusal(NOT_HIS[action] ?? 'This cashier cannot approve this action')
  return {
    type: 'cashier',
    approver_type: isCashierAdminEmployee(employee) ? 'cashier_admin' : 'cashier',
    approver_employee_id: id,
    approver_name: getEmployeeDisplayName(employee),
  } as const
}

/** Throws a `Refusal` with the sentence to show. */
export async function verifyApproverCashierPin(
  employee: Employee,
  typed: string,
  action: ApprovalAction,
): Promise<Approver> {
  // The rights come before the PIN, so an employee who may not approve is told so whatever was
  // typed.
  const approver = asApprover(employee, action)
  const pin = typed.trim()
  if (!pin) throw new Refusal('Enter approver PIN')
  const confirmed = await confirmApproverPin(employee, approver.approver_employee_id, pin, action)
  // An empty confirmed name falls back to the one from the employee row, too.
  return { ...approver, approver_name: confirmed.name || approver.approver_name }
}

/** Throws a `Refusal` with the sentence to show. */
export async function approvePosActionByEmployeeCard(
  code: string,
  action: ApprovalAction,
): Promise<Approver> {
  const employee = await getLocalEmployeeByQrCode(code)
  if (!employee) throw new Refusal('No employee found for this ID card')
  // The rights are tested before the comparison with the current cashier: a cashier without the
  // right who scans his own card hears about the right, not about the card.
  const approver = asApprover(employee, action)
  if (approver.approver_employee_id === readPosCashierSession()?.employee_id)
    throw new Refusal('Scan a different authorized admin card (not the current cashier)')
  // Also when there is no other approver: whoever has left keeps his card, but not his say.
  if (!(await getApproversForPosAction(action)).some(({ pk }) => pk === employee.pk))
    throw new Refusal('This employee cannot approve this action')
  return { ...approver, approved_by_card: true }
}
