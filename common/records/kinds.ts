/**
 * All kinds of records of a business, by the name of their table. A kind that is new here also needs its partition
 * of `records`, in a migration.
 */
export const KINDS: Readonly<Record<Kind, KindRule>> = {
  businesses: { everyBranch: true },
  branches: { everyBranch: true },
  users: { everyBranch: true, pushedAs: ['user'] },
  business_users: { everyBranch: true, pushedAs: ['business_user'] },
  user_permissions: { everyBranch: true, pushedAs: ['user_permission'] },
  employees: { pushedAs: ['employee'], refersTo: { linked_user_id: 'users' } },

  categories: { everyBranch: true, pushedAs: ['category'], refersTo: { parent_id: 'categories' } },
  suppliers: { everyBranch: true, pushedAs: ['supplier'] },
  supplier_bills: { pushedAs: ['supplier_bill'], refersTo: { supplier_id: 'suppliers' } },
  products: {
    pushedAs: ['product'],
    refersTo: { category_id: 'categories', supplier_id: 'suppliers' },
  },
  stock_movements: {
    pushedAs: ['stock_movement'],
    refersTo: { product_id: 'products', supplier_id: 'suppliers', bill_id: 'supplier_bills' },
  },

  sales: { pushedAs: ['sale'], refersTo: { customer_id: 'customers', employee_id: 'employees' } },
  sale_items: {
    pushedAs: ['sale_item'],
    refersTo: { sale_id: 'sales', product_id: 'products', supplier_id: 'suppliers' },
  },
  sale_payments: { refersTo: { sale_id: 'sales' } },
  refunds: { pushedAs: ['refund'], refersTo: { sale_id: 'sales' } },
  refund_items: {
    pushedAs: ['refund_item'],
    refersTo: { refund_id: 'refunds', sale_item_id: 'sale_items', product_id: 'products' },
  },
  exchange_tokens: { pushedAs: ['exchange_token'], refersTo: { sale_id: 'sales' } },
  held_bills: { pushedAs: ['held_bill', 'pos_v3_held_bills'] },
  cash_registers: { pushedAs: ['cash_register'], refersTo: { employee_id: 'employees' } },

  customers: { everyBranch: true, pushedAs: ['customer'] },
  customer_payments: {
    everyBranch: true,
    pushedAs: ['customer_payment'],
    refersTo: { customer_id: 'customers', sale_id: 'sales', account_id: 'accounts' },
  },
  accounts: { pushedAs: ['account'] },
  transactions: {
    everyBranchWith: 'customer_id',
    pushedAs: ['transaction'],
    refersTo: {
      from_account_id: 'accounts',
      to_account_id: 'accounts',
      supplier_id: 'suppliers',
      customer_id: 'customers',
      employee_id: 'employees',
    },
  },
  banks: { everyBranch: true },
  bank_account_profiles: { pushedAs: ['bank_account_profile'], refersTo: { bank_id: 'banks' } },
  expenses: {
    pushedAs: ['expense'],
    refersTo: { employee_id: 'employees', supplier_id: 'suppliers', salary_payment_ref: 'salary_payments' },
  },

  timecards: { pushedAs: ['timecard'], refersTo: { employee_id: 'employees' } },
  salary_payments: {
    pushedAs: ['salary_payment'],
    refersTo: { employee_id: 'employees', loan_id: 'employee_loans' },
  },
  employee_loans: { pushedAs: ['employee_loan'], refersTo: { employee_id: 'employees' } },
  employee_dayoffs: { pushedAs: ['employee_dayoff'], refersTo: { employee_id: 'employees' } },
  employee_earnings_items: { pushedAs: ['employee_earnings_item'], refersTo: { employee_id: 'employees' } },

  pos_v3_payment_methods: {
    pushedAs: ['pos_v3_payment_method'],
    refersTo: { ledger_account_id: 'accounts' },
  },
  pos_v3_printers: { pushedAs: ['pos_v3_printer'] },
  pos_v3_custom_buttons: {
    everyBranch: true,
    pushedAs: ['pos_v3_custom_button', 'custom_button', 'custom_buttons'],
  },
  barcode_sticker_settings: { pushedAs: ['barcode_sticker_setting'] },
  print_jobs: { pushedAs: ['print_job'] },

  general_settings: { everyBranch: true },
  business_receipt_settings: { everyBranch: true },
  user_notification_preferences: { everyBranch: true },
}

export interface KindRule {
  /**
   * Its rows go to every branch of the business. Their `branch_id`, if any, is information and may change. Rows of
   * other kinds go to their own branch, or to all when they name none.
   */
  everyBranch?: true
  /**
   * Those of its rows that name such a record go to every branch as well: a customer pays in any, and his own one adds
   * up what he owes.
   */
  everyBranchWith?: string
  /** Devices send its changes, under the table's name or one of these. Without names only the server writes it. */
  pushedAs?: readonly string[]
  /** Fields with the id of another record. What a device knows by its local id only: see `localIdField`. */
  refersTo?: Readonly<Record<string, Kind>>
}

export type Kind = keyof KindRecords

const kindsByName = new Map(
  Object.entries(KINDS).flatMap(([kind, rule]) =>
    // The table holds every kind and nothing else.
    [kind, ...(rule.pushedAs ?? [])].map(name => [name, kind as Kind] as const),
  ),
)

/** The kind that a device means: it says "sale" or "sales", in any case. */
export function kindNamed(name: string): Kind | undefined {
  return kindsByName.get(name.trim().toLowerCase())
}

const LOCAL_ID_FIELDS: Readonly<Record<string, string>> = {
  sale_id: 'local_sale_id',
  sale_item_id: 'local_sale_item_id',
  refund_id: 'local_refund_id',
  bill_id: 'supplier_bill_local_id',
}

/** Where a record keeps the local id of what `customer_id` names: mostly in `customer_local_id`. */
export function localIdField(idField: string): string {
  return LOCAL_ID_FIELDS[idField] ?? idField.replace(/_id$/, '_local_id')
}

/** What stands behind each kind. Records may hold further fields, which everybody keeps. */
export interface KindRecords {
  businesses: Business
  branches: Branch
  users: User
  business_users: Membership
  user_permissions: Grants
  employees: ShopRecord
  categories: ShopRecord
  suppliers: ShopRecord
  supplier_bills: ShopRecord
  products: ShopRecord
  stock_movements: ShopRecord
  sales: ShopRecord
  sale_items: ShopRecord
  sale_payments: ShopRecord
  refunds: ShopRecord
  refund_items: ShopRecord
  exchange_tokens: ShopRecord
  held_bills: ShopRecord
  cash_registers: ShopRecord
  customers: ShopRecord
  customer_payments: ShopRecord
  accounts: ShopRecord
  transactions: ShopRecord
  banks: ShopRecord
  bank_account_profiles: ShopRecord
  expenses: ShopRecord
  timecards: ShopRecord
  salary_payments: ShopRecord
  employee_loans: ShopRecord
  employee_dayoffs: ShopRecord
  employee_earnings_items: ShopRecord
  pos_v3_payment_methods: ShopRecord
  pos_v3_printers: ShopRecord
  pos_v3_custom_buttons: ShopRecord
  barcode_sticker_settings: ShopRecord
  print_jobs: ShopRecord
  general_settings: ShopRecord
  business_receipt_settings: ShopRecord
  user_notification_preferences: ShopRecord
}

const TOLD_BY_SERVER = new Set<Kind | undefined>([
  ...(['users', 'business_users', 'user_permissions', 'pos_v3_payment_methods'] as const),
  ...(['sales', 'sale_items', 'sale_payments', 'refunds', 'refund_items', 'exchange_tokens'] as const),
  ...(['stock_movements', 'transactions', 'cash_registers', 'expenses', 'customer_payments'] as const),
])

/** Devices tell each other of edits ahead of the server, but not of money, stock and rights: nobody has looked at it. */
export const isToldByServer = (kind: Kind | undefined) => TOLD_BY_SERVER.has(kind)

/** What every record carries. Times are ISO 8601 with milliseconds and `Z`. */
export interface RecordBase {
  id: number
  business_id: number
  branch_id: number | null
  /** Made by the device that created the record; null for records made by the server. */
  local_id: string | null
  created_at: string
  updated_at: string
  deleted_at: string | null
}

/** A record whose fields are the devices' own. Devices of every age send them, so whoever reads one checks it. */
export interface ShopRecord extends RecordBase {
  [field: string]: unknown
}

export interface Business extends RecordBase {
  business_name: string
  business_code: string
  email: string
  phone: string
  address: string
  city: string
  state: string
  country: string
  /** IANA name, such as Asia/Colombo. */
  timezone: string
  currency: string
  is_active: boolean
  created_by: number
}

export interface Branch extends RecordBase {
  branch_name: string
  branch_code: string
  email: string
  phone: string
  address: string
  city: string
  state: string
  social_media_links: Record<string, string>
  is_main_branch: boolean
  is_active: boolean
  /** Deleted with all its rows. One that its owner has only deleted keeps them, and still takes late sales. */
  is_wiped?: boolean
  created_by: number
}

/** A person, as each of his businesses sees him. He has the same id in all of them. */
export interface User extends RecordBase {
  username: string
  email: string
  full_name: string | null
  phone: string | null
  is_active: boolean
}

export type Role = 'owner' | 'admin' | 'manager' | 'cashier' | 'staff' | 'viewer'

/** A person's place in one business; `branch_id` is his home branch there. */
export interface Membership extends RecordBase {
  user_id: number
  role: Role
  is_active: boolean
  permissions: {
    /** The branches he may work in, where they are other than his home branch. */
    branch_ids?: number[]
    /** He belongs to another business and only helps out in `branch_ids`. */
    branch_share_only?: boolean
    /** Where he worked until then. */
    left_branches?: { id: number; at: string }[]
  }
}

/** All rights of one membership, in one record of the membership's id: they change and travel as one set. */
export interface Grants extends RecordBase {
  business_user_id: number
  items: { module: string; action: string; is_granted: boolean }[]
}
