/**
 * The kinds of shop records, by the name of their table. A kind that is new here also needs its partition of
 * `records`, in a migration.
 */
export const KINDS = {
  businesses: { everyBranch: true },
  branches: { everyBranch: true },
  users: { everyBranch: true },
  business_users: { everyBranch: true },
  user_permissions: { everyBranch: true },
} satisfies Record<keyof KindRecords, KindRule>

export interface KindRule {
  /** Its rows go to every branch of the business. Their `branch_id`, if any, is information and may change. */
  everyBranch: boolean
}

export type Kind = keyof KindRecords

/** What stands behind each kind. Records may hold further fields, which everybody keeps. */
export interface KindRecords {
  businesses: Business
  branches: Branch
  users: User
  business_users: Membership
  user_permissions: Grants
}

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
  }
}

/** All rights of one membership, in one record of the membership's id: they change and travel as one set. */
export interface Grants extends RecordBase {
  business_user_id: number
  items: { module: string; action: string; is_granted: boolean }[]
}
