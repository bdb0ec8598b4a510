import { readNumber } from '../text/numbers'

// Who among the employees may sell, and what he may do. Records come from devices of every age, so that a flag is
// read in every form that it was ever stored in.

type Employee = Readonly<Record<string, unknown>>

export function isActiveEmployee({ deleted_at, status }: Employee): boolean {
  return (
    !deleted_at &&
    ['', 'ACTIVE', 'IN', '1'].includes(
      String(status ?? '')
        .trim()
        .toUpperCase(),
    )
  )
}

export function isPosCashierEmployee({ is_pos_cashier }: Employee): boolean {
  return Boolean(is_pos_cashier) && is_pos_cashier !== 'false' && is_pos_cashier !== '0'
}

/** Rights are only given by what says yes beyond doubt: the text "true" does not. */
export const isYes = (flag: unknown) => flag === true || flag === 1 || flag === '1' || flag === 't'

/** Approves what other cashiers may not do alone. */
export function isCashierAdminEmployee({ is_cashier_admin }: Employee): boolean {
  return isYes(is_cashier_admin)
}

/** Approves and edits attendance, with his PIN or his ID card. */
export const isEmployeesAdmin = (employee: Employee | null | undefined) => isYes(employee?.is_employees_admin)

export function getEmployeeDisplayName({ name, full_name, employee_id, employee_code }: Employee): string {
  return String(name || full_name || employee_id || employee_code || 'Cashier').trim()
}

/** What a cashier may give without a limit of his own. */
export const DEFAULT_POS_MAX_DISCOUNT_PERCENT = 15

/** The highest discount that he gives without asking anybody; null when he may give none. */
export function maxDiscountPercentOf({
  pos_allow_discount,
  pos_max_discount_percent,
}: Employee): number | null {
  if (!isYes(pos_allow_discount)) return null
  const limit = readNumber(pos_max_discount_percent)
  return limit !== null && limit >= 0 ? limit : DEFAULT_POS_MAX_DISCOUNT_PERCENT
}

const ACTION_FLAGS: Readonly<Record<string, string>> = {
  refund: 'pos_allow_refund',
  exchange: 'pos_allow_exchange',
  add_stock: 'pos_allow_add_stock',
}

/** Whether his PIN stands for this action. Discounts and changes of a bill are for cashier admins, others for nobody. */
export function employeeHasPosAction(employee: Employee, action: string): boolean {
  const flag = ACTION_FLAGS[action]
  if (!flag && action !== 'discount' && action !== 'edit_bill') return false
  return isCashierAdminEmployee(employee) || (flag !== undefined && isYes(employee[flag]))
}
