import { textsIn } from '../../../common/text/storedJson'
import { deviceSetting } from '../../foundation/deviceSetting'
import { SALARY, SUPPLIER_PAYMENT } from './expenses'

const DEFAULT_EXPENSE_CATEGORIES = [SUPPLIER_PAYMENT, 'Shop Expense', SALARY, 'Others']

const custom = deviceSetting('expense_custom_categories', textsIn)

/** The usual ones, then those that were added on this device. */
export const useExpenseCategories = () => [...new Set([...DEFAULT_EXPENSE_CATEGORIES, ...custom.use()])]

/** False for a name that is empty or there already. */
export function addCustomExpenseCategory(typed: string): boolean {
  const name = typed.trim()
  if (!name || [...DEFAULT_EXPENSE_CATEGORIES, ...custom.read()].includes(name)) return false
  custom.write([...custom.read(), name])
  return true
}
