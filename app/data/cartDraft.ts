import { Refusal } from '../../common/refusal'
import { readRecordSetting } from '../foundation/settingsStore'
import { lsColon } from '../foundation/slot'
import { copySettings } from '../storage/database/settingsCopy'
import { belongsToScope, isSameScope, type PosScope, posScopeKey } from './tillScope'

interface ScopedLine {
  business_id?: unknown
  branch_id?: unknown
}

/** The cart as it was left, kept for each user and branch. */
export interface PosDraft<Line = ScopedLine, Customer = unknown> {
  scope: PosScope
  cart: Line[]
  discountAmount: number
  taxAmount: number
  notes: string
  customer: Customer | null
  /** What else the till keeps of the bill, such as the sale that it changes. Older drafts have none. */
  bill?: Record<string, unknown>
}

/** A further `window` of the same till has a key of its own, beside the first. */
const draftKey = (scope: PosScope | null | undefined, window?: string) => {
  const key = posScopeKey(scope)
  return key && lsColon(`pos:draft:${key}${window === undefined ? '' : `:${window}`}`)
}

/** Null when there is none, and for a draft that holds anything of another shop. */
export function readPosDraft<Line extends ScopedLine, Customer = unknown>(
  scope: PosScope | null | undefined,
  window?: string,
): PosDraft<Line, Customer> | null {
  const key = draftKey(scope, window)
  if (!key) return null
  const draft = readRecordSetting(key) as unknown as Partial<PosDraft<Line, Customer>> // written by savePosDraft
  const isOwn =
    isSameScope(draft.scope, scope) &&
    Array.isArray(draft.cart) &&
    draft.cart.every(line => belongsToScope(line, scope))
  return isOwn ? (draft as PosDraft<Line, Customer>) : null
}

/** Those of all windows. */
export function listPosDrafts<Line extends ScopedLine, Customer = unknown>(
  scope: PosScope,
): PosDraft<Line, Customer>[] {
  const start = draftKey(scope, '')
  if (!start) return []
  const windows = Object.keys(localStorage).flatMap(key =>
    key.startsWith(start) ? key.slice(start.length) : [],
  )
  return [undefined, ...windows].flatMap(window => readPosDraft<Line, Customer>(scope, window) ?? [])
}

export function removeWindowDraft(scope: PosScope, window: string): void {
  const key = draftKey(scope, window)
  if (!key || localStorage.getItem(key) === null) return
  localStorage.removeItem(key)
  void copySettings(key)
}

export function savePosDraft(
  scope: PosScope | null | undefined,
  data: {
    cart?: readonly ScopedLine[]
    discountAmount?: number | string
    taxAmount?: number | string
    notes?: string
    customer?: unknown
    bill?: Record<string, unknown>
  },
  window?: string,
): void {
  const key = draftKey(scope, window)
  if (!key || !scope) return
  const { id, business_id, branch_id } = scope
  const cart = data.cart ?? []
  const isForeign = (own: unknown, wanted: unknown) => own != null && String(own) !== String(wanted)
  if (cart.some(line => isForeign(line.business_id, business_id) || isForeign(line.branch_id, branch_id))) {
    throw new Refusal('Cart contains items from another business or branch')
  }
  // Discount, tax and notes belong to the bill: without lines there is none.
  const isEmpty = cart.length === 0
  const draft: PosDraft = {
    scope: { id, business_id, branch_id },
    cart: cart.map(line => ({ ...line, business_id, branch_id })),
    discountAmount: isEmpty ? 0 : Number(data.discountAmount) || 0,
    taxAmount: isEmpty ? 0 : Number(data.taxAmount) || 0,
    notes: isEmpty ? '' : (data.notes ?? ''),
    customer: data.customer ?? null,
    ...(data.bill && { bill: data.bill }),
  }
  localStorage.setItem(key, JSON.stringify(draft))
  void copySettings(key)
}
