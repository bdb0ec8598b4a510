import { getEmployeeDisplayName, isCashierAdminEmployee } from '../../../common/staff/employees'
import { authService } from '../../auth/authService'
import { readTillCashier } from '../../data/registers/session'
import { getSelectedCashierId } from '../../data/selectedCashier'
import { getLocalStaff, staffName } from '../../data/staff/staff'
import type { Option } from '../../ui/controls/Select'
import { getActivePosCashierEmployees } from '../access/cashiers'

const HOLDERS = ['cashier', 'staff', 'manager']

interface DrawerChoice {
  options: Option<number>[]
  /** That of whoever has signed in with a PIN, the one that was used here last, or one's own. */
  preset: number | null
}

/** Whose drawer an owner may open: his own, and those of the people who sell. */
export async function readDrawerChoice(): Promise<DrawerChoice> {
  const [me, members, cashiers] = await Promise.all([
    authService.getUser(),
    getLocalStaff(),
    getActivePosCashierEmployees().catch(() => []),
  ])
  if (!me) return { options: [], preset: null }
  const admins = cashiers.filter(isCashierAdminEmployee).map(employee => ({
    value: Number(employee.linked_user_id),
    label: `${getEmployeeDisplayName(employee)} (Cashier Admin)`,
  }))
  const staff = members
    .filter(({ role }) => HOLDERS.includes(role))
    .map(member => ({ value: member.user_id, label: `${staffName(member)} (${member.role})` }))
  const cashier = readTillCashier()
  // Whatever her role: her bills are kept under her account.
  const own = cashier?.employee_id
    ? [{ value: Number(cashier.linked_user_id), label: cashier.name || 'Signed-in cashier' }]
    : []
  const options = [...admins, ...staff, ...own].filter(
    ({ value }, at, all) =>
      value > 0 && value !== me.id && all.findIndex(other => other.value === value) === at,
  )
  const holder = Number(cashier?.employee_id ? cashier.linked_user_id : getSelectedCashierId(me.branch_id))
  return {
    options: [{ value: me.id, label: 'Me (Current user)' }, ...options],
    preset: options.find(({ value }) => value === holder)?.value ?? me.id,
  }
}
