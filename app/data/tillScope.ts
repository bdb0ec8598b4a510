import { Refusal } from '../../common/refusal'
import type { SaleScope } from '../../common/sale/records'
import type { UserContext } from '../auth/scope'

/** For whom the till works: `id` is the user. The signed-in user's record serves as it is. */
export type PosScope = SaleScope

interface ScopedRecord {
  business_id?: unknown
  branch_id?: unknown
}

/** Names the scope in stored keys; null when a part of it is missing. */
export function posScopeKey(scope: PosScope | null | undefined): string | null {
  if (scope?.id == null || scope.business_id == null || scope.branch_id == null) return null
  return JSON.stringify([scope.id, scope.business_id, scope.branch_id].map(String))
}

export function isSameScope(a: PosScope | null | undefined, b: PosScope | null | undefined): boolean {
  const key = posScopeKey(a)
  return key !== null && key === posScopeKey(b)
}

/** The strict test, for caches and writes: a record without business or branch belongs nowhere. */
export function belongsToScope(
  record: ScopedRecord | null | undefined,
  scope: ScopedRecord | null | undefined,
): boolean {
  const isSame = (field: keyof ScopedRecord) =>
    record?.[field] != null && scope?.[field] != null && String(record[field]) === String(scope[field])
  return isSame('business_id') && isSame('branch_id')
}

/** A paid bill is booked where the money was taken, also when its cashier has moved on to another branch or business. */
export const inShopOf = (bill: PosScope | null | undefined, context: UserContext): UserContext => ({
  ...context,
  business_id: Number(bill?.business_id) || context.business_id,
  branch_id: Number(bill?.branch_id) || context.branch_id,
})

/** What was prepared for one user and branch is never written for another: somebody may have switched meanwhile. */
export function requirePosWriteScope<
  Context extends Pick<UserContext, 'user_id' | 'business_id' | 'branch_id'>,
>(context: Context, expected: PosScope | null | undefined): Context {
  if (expected && !isSameScope({ ...context, id: context.user_id }, expected)) {
    throw new Refusal('The business or branch changed. Reopen POS before saving.')
  }
  return context
}
