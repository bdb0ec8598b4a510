/*
 * Gathers the reasons for which stock is taken out and reads what a stored movement says about its
 * removal. The names offered come from the built-in pair, from local storage for one business, and
 * from the caller's own data. They pass through one canonical form and are compared without regard
 * to case. Adding a name writes to local storage alone; the movement carries its category itself.
 */
import { STOCK_BALANCE } from '../../../common/products/stock'
import { Refusal } from '../../../common/refusal'
import { readRecordSetting } from '../../foundation/settingsStore'
import type { StockMovement } from './stockMovement'

export const DEFAULT_STOCK_REMOVE_CATEGORY = STOCK_BALANCE
export const STOCK_REMOVE_RETURN_NONE = 'none'
export const STOCK_REMOVE_RETURN_NEED_RETURN = 'need_return'
export const STOCK_REMOVE_RETURN_RETURNED = 'returned'

const BUILT_IN = [DEFAULT_STOCK_REMOVE_CATEGORY, 'Damaged']
/** The picker's entry for a new category. */
const ADD_CHOICE = '__add__'
/** Shared by all app slots. */
const STORAGE_KEY = 'tavro_stock_remove_categories'

interface OfBusiness {
  businessId?: number | string | null
}

/**
 * Null and undefined become an empty string, which callers treat as no category. The renamed
 * spelling is matched with its exact case after trimming.
 */
export function canonicalStockRemoveCategory(category: unknown): string {
  const name = String(category ?? '').trim()
  return name === 'Damage Stock Balance' ? DEFAULT_STOCK_REMOVE_CATEGORY : name
}

/** The categories to offer, each once in whatever case it was entered; `extraNames` are those in the data shown. */
export function listStockRemoveCategories({
  businessId,
  extraNames = [],
}: OfBusiness & { extraNames?: readonly unknown[] } = {}): string[] {
  const names = new Map<string, string>()
  // The first spelling met is kept, so the order matters: 'damaged' among the extra names is still
  // offered as the built-in 'Damaged'.
  for (const given of [...BUILT_IN, ...addedCategories(businessId), ...extraNames]) {
    const name = canonicalStockRemoveCategory(given)
    const key = name.toLowerCase()
    if (name && name !== ADD_CHOICE && !names.has(key)) names.set(key, name)
  }
  return [...names.values()]
}

export function addStockRemoveCategory(category: string, { businessId }: OfBusiness = {}): string {
  const name = canonicalStockRemoveCategory(category)
  if (!name) throw new Refusal('Category name is required')
  const added = addedCategories(businessId)
  const isKnown = added.some(
    known => canonicalStockRemoveCategory(known).toLowerCase() === name.toLowerCase(),
  )
  if (!isKnown) {
    // The spread keeps the lists of other businesses, which share this one stored record.
    const all = { ...readRecordSetting(STORAGE_KEY), [businessKey(businessId)]: [...added, name] }
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(all))
    } catch {
      // The removal itself still carries its category.
    }
  }
  // A name that was known already comes back in the spelling just given, not the stored one.
  return name
}

/**
 * Null, an empty string and 0 share the key 'default'; 5 and '5' give the same key.
 */
const businessKey = (businessId: OfBusiness['businessId']) => String(businessId || 'default')

function addedCategories(businessId: OfBusiness['businessId']): unknown[] {
  const names = readRecordSetting(STORAGE_KEY)[businessKey(businessId)]
  return Array.isArray(names) ? names : []
}

export function isDamageCategory(category: unknown): boolean {
  return /damag/i.test(String(category ?? ''))
}

/** Somebody took the goods out and said why. Sales take stock too, but are no removals. */
export function isCategorizedStockRemoval(movement: StockMovement): boolean {
  const notes = movement.notes ?? ''
  const isSale = movement.source === 'sale_item' || /^sale:|pos sale/i.test(notes)
  return (
    String(movement.movement_type).toLowerCase() === 'out' &&
    !isSale &&
    canonicalStockRemoveCategory(movement.stock_remove_category) !== ''
  )
}

export function getStockRemoveReturnStatus(movement: StockMovement): string {
  const status = String(movement.stock_remove_return_status ?? '').toLowerCase()
  // Case is ignored, and an empty or unknown status reads as 'none'.
  const isOpen = status === STOCK_REMOVE_RETURN_NEED_RETURN || status === STOCK_REMOVE_RETURN_RETURNED
  return isOpen ? status : STOCK_REMOVE_RETURN_NONE
}
