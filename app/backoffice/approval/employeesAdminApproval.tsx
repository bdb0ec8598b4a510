import { createRoot } from 'react-dom/client'
import { isActiveEmployee, isEmployeesAdmin } from '../../../common/staff/employees'
import { type Employee, getLocalEmployees } from '../../data/employees/employees'
import {
  type AdminQuestion,
  type Approver,
  EmployeesAdminApprovalDialog,
} from './EmployeesAdminApprovalDialog'

export async function getEmployeesAdmins(): Promise<Employee[]> {
  return (await getLocalEmployees()).filter(
    employee => isActiveEmployee(employee) && isEmployeesAdmin(employee),
  )
}

let isAsking = false

/** Asks for an Employees Admin's PIN or ID card, and waits. Null when it was cancelled, and for a second tap. */
export async function requestEmployeesAdminApproval(question: AdminQuestion): Promise<Approver | null> {
  if (isAsking) return null
  isAsking = true
  const root = createRoot(document.createElement('div'))
  try {
    const admins = await getEmployeesAdmins()
    return await new Promise(resolve => {
      root.render(<EmployeesAdminApprovalDialog {...question} admins={admins} onAnswer={resolve} />)
    })
  } finally {
    root.unmount()
    isAsking = false
  }
}
