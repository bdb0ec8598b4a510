import type { Grants, Membership } from '../records/kinds'

/**
 * What a person may be allowed to do, module by module, in the order of the screens. Two entries are restrictions
 * and never open anything: `pos.supervisor_exchange` and `pos.supervisor_refund`.
 */
export const PERMISSIONS = {
  products: ['view', 'add', 'edit', 'delete', 'view_summary', 'view_supply_summary'],
  staff: ['view', 'add', 'edit', 'delete'],
  suppliers: ['view', 'add', 'edit', 'delete'],
  categories: ['view', 'add', 'edit', 'delete'],
  customers: ['view', 'add', 'edit', 'delete', 'add_payment', 'edit_payment', 'delete_payment'],
  reports: [
    'view',
    'delete',
    'view_sales',
    'view_profit',
    'view_gross_profit',
    'view_stocks',
    'view_categories',
    'view_receipts',
    'view_exchange',
    'view_tax',
    'view_discount',
    'view_avg_sales',
    'view_customers',
    'view_payment_modes',
    'view_sold_by',
  ],
  pos: [
    'view',
    'add',
    'edit',
    'delete',
    'exchange',
    'refund',
    'add_items',
    'allow_sale_out_of_stock',
    'adjust_stock',
    'supervisor_exchange',
    'supervisor_refund',
    'redeem_voucher',
  ],
  cash_registry: ['view', 'edit', 'recall', 'view_sales_summary'],
  business_settings: ['view', 'add', 'edit', 'delete'],
  activity_center: ['view'],
  gift_vouchers: ['view', 'create', 'cancel', 'export', 'reprint'],
} as const

export type Module = keyof typeof PERMISSIONS
export type Action<M extends Module> = (typeof PERMISSIONS)[M][number]

type Place = Pick<Membership, 'role' | 'branch_id' | 'permissions'>

const roleOf = (role: string | null | undefined) => role?.trim().toLowerCase() ?? ''

/** Owners and admins may do everything in their business. */
export function isFullRole(role: string | null | undefined): boolean {
  return ['owner', 'admin'].includes(roleOf(role))
}

export function hasPermission<M extends Module>(
  role: string,
  grants: Grants['items'],
  module: M,
  action: Action<M>,
): boolean {
  if (isFullRole(role)) return true
  const grant = grants.find(item => item.module === module && item.action === action)
  if (grant) return [true, 1, '1', 't', 'true', 'TRUE', 'True'].includes(grant.is_granted)
  return module === 'cash_registry' && action === 'view_sales_summary'
}

/** Managers and above work everywhere in the business, others in the branches shared with them, or else at home. */
export function hasBranchAccess(member: Place, branchId: number): boolean {
  if (isFullRole(member.role) || roleOf(member.role) === 'manager') return true
  const shared = member.permissions?.branch_ids ?? []
  return shared.length > 0 ? shared.includes(branchId) : member.branch_id === branchId
}

/** A new cashier can work at once: everything but the two restrictions and the activity of others. */
export function newStaffGrants(): Grants['items'] {
  const withheld = ['pos.supervisor_exchange', 'pos.supervisor_refund', 'activity_center.view']
  return Object.entries(PERMISSIONS)
    .flatMap(([module, actions]) => actions.map(action => ({ module, action, is_granted: true })))
    .filter(({ module, action }) => !withheld.includes(`${module}.${action}`))
}
