import { showToast } from '../../../foundation/events'
import { getEmployeesAdmins, requestEmployeesAdminApproval } from '../../approval/employeesAdminApproval'

/** Attendance is changed by hand only with an Employees Admin's PIN or card; not even the owner's password will do. */
export async function isApproved(action: 'manual' | 'edit' | 'delete'): Promise<boolean> {
  if ((await getEmployeesAdmins()).length > 0)
    return (await requestEmployeesAdminApproval({ action })) !== null
  showToast('No Employees Admin set. Enable “Employees admin” on an employee and set a PIN first.', {
    type: 'error',
  })
  return false
}
