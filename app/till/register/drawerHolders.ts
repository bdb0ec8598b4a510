import { authService } from '../../auth/authService'
import { listShopRows } from '../../data/records/shopRows'
import { getSelectedCashierId } from '../../data/selectedCashier'
import type { Option } from '../../ui/controls/Select'

const HOLDERS = ['cashier', 'staff', 'manager']

interface DrawerChoice {
  options: Option<number>[]
  /** Whose drawer was used here last, or one's own. */
  preset: number | null
}

/** Whose drawer an owner may open: his own, and those of the people who sell. */
export async function readDrawerChoice(): Promise<DrawerChoice> {
  const [me, members, users] = await Promise.all([
    authService.getUser(),
    listShopRows('business_users'),
    listShopRows('users'),
  ])
  if (!me) return { options: [], preset: null }
  const sellers = members.filter(
    ({ role, is_active, user_id }) =>
      is_active !== false && HOLDERS.includes(String(role).toLowerCase()) && Number(user_id) !== me.id,
  )
  const options = sellers.flatMap(({ user_id, role }) => {
    const user = users.find(({ id }) => Number(id) === Number(user_id))
    const name = user?.full_name || user?.username || user?.email
    return name ? [{ value: Number(user_id), label: `${name} (${role})` }] : []
  })
  const remembered = Number(getSelectedCashierId(me.branch_id))
  return {
    options: [{ value: me.id, label: 'Me (Current user)' }, ...options],
    preset: options.find(({ value }) => value === remembered)?.value ?? me.id,
  }
}
