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

export type Pair = Pick<Grants['items'][number], 'module' | 'action'>

/** The whole catalogue in one list. */
export const PAIRS: readonly Pair[] = Object.entries(PERMISSIONS).flatMap(([module, actions]) =>
  actions.map(action => ({ module, action })),
)

export const isPair = (one: Pair, other: Pair) => one.module === other.module && one.action === other.action

const GRANTED_FLAGS: readonly unknown[] = [true, 1, '1', 't', 'true', 'TRUE', 'True']

/** Whatever a database may have made of "yes". */
export const isGrantedFlag = (value: unknown) => GRANTED_FLAGS.includes(value)

/** The one right that everybody has until it is withdrawn. */
const isDefaultGrantedPermission = (pair: Pair) =>
  isPair(pair, { module: 'cash_registry', action: 'view_sales_summary' })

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
  return isFullRole(role) || isGranted(grants, { module, action })
}

export function isGranted(grants: Grants['items'], pair: Pair): boolean {
  const grant = grants.find(item => isPair(item, pair))
  return grant ? isGrantedFlag(grant.is_granted) : isDefaultGrantedPermission(pair)
}

/** All rights of a person as they are stored and sent: what is granted, and a "no" only where silence would grant. */
export function toGrantSet(isWanted: (pair: Pair) => boolean): Grants['items'] {
  return PAIRS.map(pair => ({ ...pair, is_granted: isWanted(pair) })).filter(
    item => item.is_granted || isDefaultGrantedPermission(item),
  )
}

/** The server keeps the rights of a person as one record, devices keep a row for each, which needs an id of its own. */
export const withGrantIds = ({ id, items }: Pick<Grants, 'id' | 'items'>) =>
  items.map(item => ({ id: id * 1000 + PAIRS.findIndex(pair => isPair(pair, item)), ...item }))

/** Managers and above work everywhere in the business (null), others in the branches shared with them, or else at home. */
export function openBranchIds(member: Place): readonly number[] | null {
  if (isFullRole(member.role) || roleOf(member.role) === 'manager') return null
  const shared = member.permissions?.branch_ids ?? []
  return shared.length > 0 ? shared : [member.branch_id ?? 0]
}

export const hasBranchAccess = (member: Place, branchId: number): boolean =>
  openBranchIds(member)?.includes(branchId) ?? true

/** A new cashier can work at once: everything but the two restrictions and the activity of others. */
export function newStaffGrants(): Grants['items'] {
  const withheld = ['pos.supervisor_exchange', 'pos.supervisor_refund', 'activity_center.view']
  return toGrantSet(({ module, action }) => !withheld.includes(`${module}.${action}`))
}
