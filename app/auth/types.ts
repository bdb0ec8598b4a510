/** The signed-in person as the server describes them. Stored whole, fields unknown here included. */
export interface SessionUser {
  id: number
  username: string
  email: string
  phone?: string | null
  full_name?: string | null
  business_id: number | null
  branch_id: number | null
  branch_name?: string | null
  branch_code?: string | null
  role: string
  is_owner: boolean
  /** Set by the server for the one account that looks after the whole platform. */
  is_platform_owner?: boolean
}

/** A token and the person it belongs to; the two are never stored or restored apart. */
export interface Session {
  token: string
  user: SessionUser | null
}

export interface Business {
  id: number
  business_name: string
  business_code: string | null
  currency: string | null
  address: string | null
  city: string | null
  state: string | null
  country: string | null
  timezone: string
  phone: string | null
  email: string | null
  is_active: boolean
  updated_at: string
}

export interface Branch {
  id: number
  business_id: number | null
  branch_name: string | null
  branch_code: string | null
  is_main_branch: boolean
  is_active: boolean
  updated_at: string
  email?: string | null
  phone?: string | null
  address?: string | null
  city?: string | null
  state?: string | null
  /** Link key to address; some servers and older rows hold it as JSON text. */
  social_media_links?: Record<string, string> | string | null
}

export interface BranchAccessUser {
  user_id: number
  has_access: boolean
  can_toggle: boolean
  full_name?: string | null
  username?: string | null
  email?: string | null
  role?: string | null
  is_external?: boolean
  other_business_name?: string | null
  /** In words, for people of another business. */
  proved_number?: string | null
  /** `all` works in every branch, `home` is this person's own branch; anything else is access by sharing. */
  access_mode?: string | null
}

export interface InvitedUser {
  user_id: number
  business_user_id: number
  business_id: number
  email: string
  username: string
  full_name: string | null
  role: string
  share_only: boolean
}

/** Every answer of the business service: done, or one sentence for the screen. */
export type Outcome<T = unknown> = ({ success: true } & T) | { success: false; message: string }
