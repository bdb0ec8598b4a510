/*
 * Tells which business, branch and user the present work belongs to, and whether a record belongs
 * to a given business and branch. Ids in records may be numbers or texts, so they are converted
 * before they are compared.
 */
import { authService } from './authService'

export interface UserContext {
  business_id: number | null
  branch_id: number | null
  user_id: number | null
  email: string | null
}

/** Whose work it is right now; all null when nobody is signed in. */
export async function getCurrentUserContext(): Promise<UserContext> {
  const user = await authService.getUser()
  return {
    business_id: user?.business_id ?? null,
    branch_id: user?.branch_id ?? null,
    user_id: user?.id ?? null,
    email: user?.email ?? null,
  }
}

export async function getCurrentUserName(): Promise<string | null> {
  const user = await authService.getUser()
  // `||` rather than `??`, so that an empty name also falls through to the next one.
  return user?.full_name || user?.username || user?.email || null
}

interface ScopedRecord {
  business_id?: unknown
  branch_id?: unknown
}

/**
 * 0 counts as present; only null, undefined and the empty string do not.
 */
const present = (value: unknown) => value !== null && value !== undefined && value !== ''

/** A record without the field belongs everywhere. */
export function matchesScope(
  record: ScopedRecord,
  businessId: number | null,
  branchId: number | null,
): boolean {
  // A missing value on either side never differs, so a null branch matches all branches. "10"
  // equals 10.
  const differs = (own: unknown, wanted: number | null) =>
    present(wanted) && present(own) && Number(own) !== Number(wanted)
  return !differs(record.business_id, businessId) && !differs(record.branch_id, branchId)
}

/**
 * `Number('')` is 0, so empties must be sorted out first; "abc" gives NaN and thus null.
 */
const finiteOrNull = (value: unknown) =>
  present(value) && Number.isFinite(Number(value)) ? Number(value) : null

export function branchScopeId(record: ScopedRecord | null | undefined): number | null {
  const id = finiteOrNull(record?.branch_id)
  // "7" gives 7, while 0, negative ids and a missing record give null.
  return id !== null && id > 0 ? id : null
}
