import { isRedirected } from '../banks/payees'
import { hasNoName } from '../customers/mobile'
import type { Grants, Kind } from '../records/kinds'
import { isRefundReceipt, isReportableSale, namesRefundedBill } from '../sale/classification'
import { normalizeSmsPhone } from '../text/phone'
import { decidesApproval } from './approvers'
import {
  type Action,
  hasPermission,
  isFullRole,
  isGranted,
  type Module,
  PAIRS,
  type Pair,
} from './permissions'

export type WriteAction = 'create' | 'update' | 'delete'

/** A granted right, or just being a member with access to the branch, or an owner or admin. */
type Right = { [M in Module]: `${M}.${Action<M>}` }[Module] | 'member' | 'owner'

/**
 * Any one of them is enough. The first is what the kind's own screen asks for; the others open the places that write
 * the same on the side, such as the till.
 */
type Rights = readonly Right[]

interface Rule extends Record<WriteAction, Rights> {
  /** Who else may edit just these fields. */
  fields?: Readonly<Record<string, Rights>>
  /** A new record that has these takes a right of its own. */
  whenNew?: Readonly<Record<string, Rights>>
  /** Every member may fill these in, as long as they are empty. */
  whileEmpty?: readonly string[]
  /** Whoever made the record may write these, as long as the field that is named behind each is empty. */
  ofMaker?: Readonly<Record<string, string>>
  /** Some changes of what is stored take one of these, whoever may write the rest. */
  guards?: { rights: Rights; isMeant: (fields: Fields, stored: Fields) => boolean }
  /** These changes are for owners and admins. */
  isReserved?: (action: WriteAction, fields: Fields, stored?: Fields) => boolean
  /** It belongs to the person in this field. Owners and admins write it too: they send what others left waiting. */
  belongsTo?: 'user_id' | 'created_by'
}

const MEMBER: Rights = ['member']
/** The stock dialog opens from the catalogue and from the till. */
const ADJUSTS_STOCK: Rights = ['products.edit', 'pos.adjust_stock']

const each = (rights: Rights, ...fields: string[]) => Object.fromEntries(fields.map(field => [field, rights]))

/** Written by the server alone, or through a route that asks for a right of its own. */
const CLOSED: Rule = { create: [], update: [], delete: [] }
/** Selling writes these, or a screen that is open to all. */
const OPEN: Rule = { create: MEMBER, update: MEMBER, delete: MEMBER }
/**
 * The money has changed hands, and an approval was checked at the till: a refusal would only lose the record of it.
 * No till deletes any, and with a bill or a drawer nobody would miss its cash.
 */
const SOLD: Rule = { ...OPEN, delete: ['owner'] }
/** Goods that came back have come back: changed or deleted, they could come back once more. */
const RETURNED: Rule = { create: MEMBER, update: [], delete: [] }
/** Staff are taken out of service by an edit, so removing them is one. */
const STAFF: Rule = { create: ['staff.add'], update: ['staff.edit'], delete: ['staff.edit'] }

/** Who may write what. Screens, the push and the relay all ask here. */
const RULES: Readonly<Record<Kind, Rule>> = {
  businesses: CLOSED,
  branches: CLOSED,
  users: STAFF,
  business_users: STAFF,
  // A set replaces the one before, whatever its action is called.
  user_permissions: { ...STAFF, create: STAFF.update },
  // A photo that is slow to upload follows its new record as an edit.
  employees: {
    ...STAFF,
    fields: each(['staff.add'], 'employee_photo', 'photo_url', 'nic_front', 'nic_back'),
    isReserved: decidesApproval,
  },

  categories: {
    create: ['categories.add', 'member'],
    update: ['categories.edit'],
    delete: ['categories.delete'],
  },
  suppliers: {
    create: ['suppliers.add', 'products.add', 'pos.add_items', ...ADJUSTS_STOCK],
    update: ['suppliers.edit'],
    delete: ['suppliers.delete'],
  },
  supplier_bills: { ...OPEN, delete: ['suppliers.view', 'products.add', ...ADJUSTS_STOCK] },
  products: {
    create: ['products.add', 'member'],
    update: ['products.edit'],
    delete: ['products.delete'],
    fields: {
      ...each(['pos.allow_sale_out_of_stock'], 'allow_sale_out_of_stock'),
      ...each(MEMBER, 'purchased_quantity', 'need_to_purchase', 'is_favorite'),
      ...each(MEMBER, 'barcode_sticker_count', 'barcode_sticker_status', 'barcode_sticker_batch'),
      ...each(MEMBER, 'barcode_last_print_count'),
      // They follow a corrected delivery.
      ...each([...ADJUSTS_STOCK, 'suppliers.edit'], 'average_cost', 'supplier_id', 'supplier_local_id'),
    },
    // A sticker needs one. Two products whose codes were swapped would be sold at each other's price.
    whileEmpty: ['barcode'],
    // Photos that are slow to upload follow their new product as an edit.
    ofMaker: { product_images: 'product_images' },
  },
  stock_movements: {
    ...OPEN,
    // The average cost of its product follows a corrected delivery.
    update: [...ADJUSTS_STOCK, 'suppliers.edit'],
    fields: {
      ...each(MEMBER, 'stock_remove_return_status'),
      // The goods follow their supplier's bill, which every member may correct.
      ...each(MEMBER, 'supplier_id', 'supplier_local_id', 'bill_id', 'supplier_bill_local_id'),
    },
    delete: ['products.delete', 'products.edit'],
  },

  sales: SOLD,
  sale_items: SOLD,
  sale_payments: CLOSED,
  refunds: RETURNED,
  refund_items: RETURNED,
  // The bill that it pays for completes it.
  exchange_tokens: { ...RETURNED, update: MEMBER },
  held_bills: OPEN,
  cash_registers: {
    ...SOLD,
    // Nobody has recalled a new one: it is given back to a server that has lost it.
    whenNew: each(['owner'], 'recalled_at', 'recall_cash_adjustment', 'count_changes', 'deleted_entries'),
  },

  customers: {
    create: ['customers.add', 'member'],
    update: ['customers.edit'],
    delete: ['customers.delete'],
    // To whoever gives his number at the till his bill is sent. One who changes both takes over what another owes.
    whileEmpty: ['customer_name', 'phone'],
    ofMaker: { customer_name: 'phone' },
    // It pays for what is bought on credit.
    whenNew: each(['customers.add'], 'opening_balance'),
  },
  customer_payments: {
    create: ['customers.add_payment', 'member'],
    update: ['customers.edit_payment'],
    delete: ['customers.delete_payment'],
    // The photo of a cheque may follow its payment.
    whileEmpty: ['pictures'],
  },
  accounts: OPEN,
  transactions: OPEN,
  banks: CLOSED,
  // Payments keep the account that they have named, for the next one.
  bank_account_profiles: { ...OPEN, guards: { rights: ['suppliers.edit'], isMeant: isRedirected } },
  expenses: OPEN,

  timecards: OPEN,
  salary_payments: OPEN,
  employee_loans: OPEN,
  employee_dayoffs: OPEN,
  employee_earnings_items: OPEN,

  pos_v3_payment_methods: OPEN,
  // What a person prints comes out of his own.
  pos_v3_printers: { ...OPEN, belongsTo: 'created_by' },
  pos_v3_custom_buttons: { ...OPEN, belongsTo: 'user_id' },
  barcode_sticker_settings: OPEN,
  print_jobs: OPEN,

  general_settings: CLOSED,
  business_receipt_settings: CLOSED,
  user_notification_preferences: CLOSED,
}

export interface Holder {
  role: string
  grants: Grants['items']
  user_id?: number
}

type Fields = Readonly<Record<string, unknown>>

export interface Write {
  kind: Kind
  action: WriteAction
  fields: Fields
}

function holds({ role, grants }: Holder, right: Right): boolean {
  if (right === 'owner') return isFullRole(role)
  // `Right` pairs a module with its own actions only.
  const [module, action] = right.split('.') as ['products', 'view']
  return right === 'member' || hasPermission(role, grants, module, action)
}

/** Whoever is granted these needs an approval that others do without. */
const RESTRICTIONS = ['pos.supervisor_exchange', 'pos.supervisor_refund']

/** He has this right, or this restriction does not bind him. */
export function isFree({ role, grants }: Holder, pair: Pair): boolean {
  return (
    isFullRole(role) || isGranted(grants, pair) !== RESTRICTIONS.includes(`${pair.module}.${pair.action}`)
  )
}

/** Whether one member may do anything that the other may not. */
export function mayDoMore(one: Holder, other: Holder): boolean {
  if (isFullRole(one.role) || isFullRole(other.role)) return !isFullRole(other.role)
  return PAIRS.some(pair => isFree(one, pair) && !isFree(other, pair))
}

/** The stock dialog also opens for whoever has signed in as cashier of a till, which only that till knows. */
export const mayAdjustStock = (holder: Holder) => ADJUSTS_STOCK.some(right => holds(holder, right))

/** Whether the kind's own screen offers the action. What it offers, `mayWrite` never refuses. */
export function isOffered(holder: Holder, kind: Kind, action: WriteAction): boolean {
  const [own] = RULES[kind][action]
  return own !== undefined && holds(holder, own)
}

/**
 * Whether a change may be stored. Whatever sets `deleted_at` is a deletion. Some devices send whole records: with the
 * `stored` one at hand, only the fields that differ from it count.
 */
export function mayWrite(holder: Holder, { kind, action, fields }: Write, stored?: Fields): boolean {
  const rule = RULES[kind]
  const holdsAny = (rights: Rights = []) => rights.some(right => holds(holder, right))
  if (
    rule.belongsTo &&
    !isFullRole(holder.role) &&
    !isHis(holder, rule.belongsTo, action === 'create' ? fields : stored, fields)
  )
    return false
  if (!isFullRole(holder.role) && rule.isReserved?.(action, fields, stored)) return false
  if (rule.guards && action !== 'create' && !holdsAny(rule.guards.rights)) {
    const changes = action === 'delete' ? { deleted_at: true } : fields
    if (!stored || rule.guards.isMeant(changes, stored)) return false
  }
  if (action === 'create' && !holdsAny(rule.create)) return false
  const begunWith = action === 'create' ? Object.entries(rule.whenNew ?? {}) : []
  if (begunWith.some(([name, rights]) => !isEmpty(fields[name]) && !holdsAny(rights))) return false
  if (action === 'delete' || fields.deleted_at || leavesSums({ kind, action, fields }, stored))
    return holdsAny(rule.delete)
  if (holdsAny(rule[action])) return true
  if (!(rule.fields || rule.whileEmpty)) return false
  const isMaker = holder.user_id !== undefined && Number(stored?.created_by) === holder.user_id
  return Object.keys(fields).every(
    name =>
      (rule.fields && Object.hasOwn(rule.fields, name) && holdsAny(rule.fields[name])) ||
      (stored && isSame(stored[name], fields[name])) ||
      (stored && isUnset(name, stored) && rule.whileEmpty?.includes(name)) ||
      (stored && isMaker && isUnset(rule.ofMaker?.[name], stored)),
  )
}

/** A bill that counts no more, "voided" say, or as money that was paid back, is in no report, as if it were deleted. */
function leavesSums({ kind, action, fields }: Write, stored?: Fields): boolean {
  if (kind !== 'sales' || action === 'delete') return false
  // Its goods are gone from the stock, so money is expected for it.
  if (action === 'create') return !isReportableSale({ status: String(fields.status ?? ''), total_amount: 1 })
  if (namesRefundedBill(fields) && !(stored && isRefundReceipt(stored))) return true
  return (
    fields.status !== undefined &&
    (!stored || isReportableSale(stored)) &&
    !isReportableSale({ ...stored, ...fields, deleted_at: null })
  )
}

/** Before the change and after it. */
const isHis = ({ user_id }: Holder, owner: string, before: Fields | undefined, fields: Fields) =>
  [before, { ...before, ...fields }].every(record => Number(record?.[owner]) === user_id)

const isSame = (a: unknown, b: unknown) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

/** As the till sees it: a number to which no message could go is none, and neither is a name that repeats it. */
const isUnset = (name: string | undefined, record: Fields) =>
  name !== undefined &&
  (isEmpty(record[name]) ||
    (name === 'phone' && !normalizeSmsPhone(String(record[name]))) ||
    (name === 'customer_name' && hasNoName(record)))

const isEmpty = (value: unknown) => (Array.isArray(value) ? value.length === 0 : !value)
