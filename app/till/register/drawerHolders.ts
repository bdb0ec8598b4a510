import { getEmployeeDisplayName, isCashierAdminEmployee } from '../../../common/staff/employees'
import { authService } from '../../auth/authService'
import { listShopRows } from '../../data/records/shopRows'
import { getSelectedCashierId } from '../../data/selectedCashier'
import type { Option } from '../../ui/controls/Select'
import { getActivePosCashierEmployees } from '../access/cashiers'

const HOLDERS = ['cashier', 'staff', 'manager']

interface DrawerChoice {
  options: Option<number>[]
  /** Whose drawer was used here last, or one's own. */
  preset: number | null
}

/** Whose drawer an owner may open: his own, and those of the people who sell. */
export async function readDrawerChoice(): Promise<DrawerChoice> {
  const [me, members, users, cashiers] = await Promise.all([
    authService.getUser(),
    listShopRows('business_users'),
    listShopRows('users'),
    getActivePosCashierEmployees().catch(() => []),
  ])
  if (!me) return { options: [], preset: null }
  const sellers = members.filter(
    ({ role, is_active }) => is_active !== false && HOLDERS.includes(String(role).toLowerCase()),
  )
  const admins = cashiers.filter(isCashierAdminEmployee).map(employee => ({
    value: Number(employee.linked_user_id),
    label: `${getEmployeeDisplayName(employee)} (Cashier Admin)`,
  }))
  const staff = sellers.flatMap(({ user_id, role }) => {
    const user = users.find(({ id }) => Number(id) === Number(user_id))
    const name = user?.full_name || user?.username || user?.email
    return name ? [{ value: Number(user_id), label: `${name} (${role})` }] : []
  })
  const options = [...admins, ...staff].filter(
    ({ value }, at, all) =>
      value > 0 && value !== me.id && all.findIndex(other => other.value === value) === at,
  )
  const remembered = Number(getSelectedCashierId(me.branch_id))
  return {
    options: [{ value: me.id, label: 'Me (Current user)' }, ...options],
    preset: options.find(({ value }) => value === remembered)?.value ?? me.id,
  }
}
