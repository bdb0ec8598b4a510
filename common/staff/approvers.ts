import { hasCard } from './cardCodes'
import {
  DEFAULT_POS_MAX_DISCOUNT_PERCENT,
  isCashierAdminEmployee,
  isEmployeesAdmin,
  isPosCashierEmployee,
  isYes,
} from './employees'

/*
 * Whoever may edit staff could give an approver a PIN of his own choice, or make one of himself. So only owners and
 * admins decide who approves, and with what.
 */

export const ONLY_OWNERS_DECIDE =
  'Only the owner or an admin decides who sells and approves with a PIN or an ID card.'

type Fields = Readonly<Record<string, unknown>>

const FLAGS = [
  ...['is_pos_cashier', 'is_cashier_admin', 'is_employees_admin'],
  ...['pos_allow_refund', 'pos_allow_exchange', 'pos_allow_add_stock', 'pos_allow_discount'],
]
const LINKS = ['linked_user_id', 'linked_user_local_id']
const VALUES = ['pos_max_discount_percent', 'pos_cashier_pin_hash', ...LINKS]
/** Without any cashier admin, no till asks for an approval. */
const ENDS = ['status', 'deleted_at']

const NEW_EMPLOYEE: Fields = { pos_max_discount_percent: DEFAULT_POS_MAX_DISCOUNT_PERCENT }

/** His card says at the till or in the office what his PIN says. */
export const approvesByCard = (employee: Fields) =>
  isPosCashierEmployee(employee) || isEmployeesAdmin(employee)

/** The code of his card was open to others until now, so that theirs would approve in his name. */
export const needsNewCard = (before: Fields, after: Fields) =>
  hasCard(before) && !approvesByCard(before) && approvesByCard(after)

/** Whether this change of an employee is for owners and admins. An edit without the `stored` one at hand may be. */
export function decidesApproval(action: string, fields: Fields, stored?: Fields): boolean {
  const before = action === 'create' ? NEW_EMPLOYEE : stored
  if (!before)
    return action === 'delete' || [...FLAGS, ...VALUES, ...ENDS, 'qr_code'].some(name => name in fields)
  // Older devices send whole records, with ids and flags in forms of their own.
  const isChanged = (name: string) =>
    name in fields && String(before[name] ?? null) !== String(fields[name] ?? null)
  const isSwitched = (name: string) =>
    name in fields &&
    (isYes(before[name]) !== isYes(fields[name]) || isSet(before[name]) !== isSet(fields[name]))
  return (
    VALUES.some(isChanged) ||
    FLAGS.some(isSwitched) ||
    (isCashierAdminEmployee(before) && (action === 'delete' || ENDS.some(isChanged))) ||
    (approvesByCard(before) && !hasCard(before) && isChanged('qr_code'))
  )
}

/** To tills, the text "true" makes a cashier. */
const isSet = (is_pos_cashier: unknown) => isPosCashierEmployee({ is_pos_cashier })
