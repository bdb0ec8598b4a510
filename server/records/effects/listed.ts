import { isSwitchedOff } from '../../../common/products/summary'
import type { Kind } from '../../../common/records/kinds'
import { isActiveEmployee } from '../../../common/staff/employees'
import type { Fields } from './effects'

/** As the lists of devices have it. */
const ARE_ACTIVE: Partial<Record<Kind, (record: Fields) => boolean>> = {
  customers: ({ is_active }) => is_active !== false,
  products: product => !isSwitchedOff(product),
  suppliers: ({ is_active }) => is_active !== false,
  accounts: ({ status }) => status === 'active',
  employees: isActiveEmployee,
}

/** What is not is in no total either: its debt, money or stock is out of sight as if it were deleted. */
export const isListed = (kind: Kind, record: Fields) =>
  !record.deleted_at && (ARE_ACTIVE[kind]?.(record) ?? true)

/** Owners hear of what somebody takes off these. */
export const hasList = (kind: Kind) => kind in ARE_ACTIVE

export function leavesLists(kind: Kind, record: Fields, changes: Fields): boolean {
  if (!hasList(kind)) return false
  return Boolean(changes.deleted_at) || (isListed(kind, record) && !isListed(kind, { ...record, ...changes }))
}
