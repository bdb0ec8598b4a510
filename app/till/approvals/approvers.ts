import { Refusal } from '../../../common/refusal'
import {
  employeeHasPosAction,
  getEmployeeDisplayName,
  isCashierAdminEmployee,
} from '../../../common/staff/employees'
import { confirmApproverPin } from '../access/cashierPin'
import { readPosCashierSession } from '../access/cashierSession'
import { type Employee, getEmployeeRowId, getVisiblePosCashiersForLogin } from '../access/cashiers'
import type { ApprovalAction, Approver } from './approvalRequest'

const NOT_HIS: Partial<Record<ApprovalAction, string>> = {
  edit_bill: 'Only a Cashier Admin can approve edit bill',
  discount: 'Only a Cashier Admin can approve discounts',
}

/** Nobody approves what he does himself. */
export async function getApproversForPosAction(action: ApprovalAction): Promise<Employee[]> {
  const own = readPosCashierSession()?.employee_id
  return (await getVisiblePosCashiersForLogin()).filter(
    employee => getEmployeeRowId(employee) !== own && employeeHasPosAction(employee, action),
  )
}

/** Throws a `Refusal` with the sentence to show. */
export async function verifyApproverCashierPin(
  employee: Employee,
  typed: string,
  action: ApprovalAction,
): Promise<Approver> {
  const id = getEmployeeRowId(employee)
  if (!id) throw new Refusal('Approver not found')
  if (!employeeHasPosAction(employee, action))
    throw new Refusal(NOT_HIS[action] ?? 'This cashier cannot approve this action')
  const pin = typed.trim()
  if (!pin) throw new Refusal('Enter approver PIN')
  const confirmed = await confirmApproverPin(employee, id, pin, action)
  return {
    type: 'cashier',
    approver_type: isCashierAdminEmployee(employee) ? 'cashier_admin' : 'cashier',
    approver_employee_id: id,
    approver_name: confirmed.name || getEmployeeDisplayName(employee),
  }
}
