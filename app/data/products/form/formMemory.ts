import { authService } from '../../../auth/authService'
import { readJsonSetting, readRecordSetting } from '../../../foundation/settingsStore'
import { lsColon } from '../../../foundation/slot'
import { keepWindowName, takeForWindow } from '../../../foundation/takeForWindow'
import { copySettings } from '../../../storage/database/settingsCopy'

// What the product form remembers on this device, for each user in each branch.

type Text = string | number | null | undefined

function keyFor(name: string): string {
  const { id, business_id, branch_id } = authService.user ?? {}
  return [lsColon(name), id ?? 'none', business_id ?? 'none', branch_id ?? 'none'].join(':')
}

export interface LastSelectionValues {
  resolvedSupplierId?: Text
  supplierName?: string
  resolvedCategoryId?: Text
  categoryName?: string
  brand?: string
  productName?: string
  supplierBillNumericId?: Text
  supplierBillStringId?: string | null
  foreignMode?: boolean
  packetMode?: boolean
  currencyRate?: Text
  foreignCost?: Text
  qtyInBill?: Text
  qtyPerPacket?: Text
}

/** What the next product will probably share with this one. */
export function buildLastSelections(form: LastSelectionValues) {
  const { foreignMode, packetMode, currencyRate, foreignCost, qtyInBill, qtyPerPacket } = form
  return {
    supplier_id: form.resolvedSupplierId || '',
    supplier_name: form.supplierName || '',
    category_id: form.resolvedCategoryId || '',
    category_name: form.categoryName || '',
    brand: form.brand || '',
    product_name: form.productName || '',
    variant_name: '',
    supplier_bill_numeric_id: form.supplierBillNumericId || '',
    supplier_bill_id: form.supplierBillStringId || '',
    foreignMode,
    packetMode,
    currencyRate,
    foreignCost,
    qtyInBill,
    qtyPerPacket,
  }
}

export function getLastSelections(): Record<string, unknown> {
  return readRecordSetting(keyFor('productFormLastSelections'))
}

export function saveLastSelections(selections: object | null): void {
  try {
    localStorage.setItem(keyFor('productFormLastSelections'), JSON.stringify(selections ?? {}))
  } catch (error) {
    // The goods are booked by now: told that it failed, the user would book them again.
    console.warn('[productLastSelections] save failed:', error)
  }
}

const DRAFT = 'productAddFormDraft'
const WINDOW = lsColon('productAddFormWindow')
let ownsDraft = true
let claim: Promise<unknown> | undefined

/**
 * Two windows that went on with one draft would both save its product. The first to ask has the draft of the device;
 * each other one keeps its own until it is closed. Without locks all windows are one.
 */
export function claimProductAddFormDraft(): Promise<unknown> {
  claim ??= navigator.locks
    ? Promise.all([takeForWindow(lsColon(DRAFT)), forgetCopy()]).then(([release]) => decide(release))
    : Promise.resolve()
  return claim
}

/** That of the tab which this one is a duplicate of. */
async function forgetCopy(): Promise<void> {
  if (!(await keepWindowName(WINDOW))) sessionStorage.removeItem(keyFor(DRAFT))
}

function decide(release: (() => void) | null): void {
  ownsDraft = release !== null && !sessionStorage.getItem(keyFor(DRAFT))
  // This one goes on with its own, and leaves the device's to the next window.
  if (!ownsDraft) release?.()
}

/** The draft of this window goes with it. */
export const isDraftOfWindow = () => !ownsDraft

/** The product that was being entered when the form was left. */
export function getProductAddFormDraft(): Record<string, unknown> | null {
  const key = keyFor(DRAFT)
  if (!ownsDraft) return JSON.parse(sessionStorage.getItem(key) ?? 'null')
  return readJsonSetting(key) ? readRecordSetting(key) : null
}

export function saveProductAddFormDraft(draft: object): void {
  const key = keyFor(DRAFT)
  try {
    const place = ownsDraft ? localStorage : sessionStorage
    place.setItem(key, JSON.stringify(draft))
    if (ownsDraft) void copySettings(key)
  } catch (error) {
    console.warn('[productAddDraft] save failed:', error)
  }
}

export function clearProductAddFormDraft(): void {
  try {
    const place = ownsDraft ? localStorage : sessionStorage
    place.removeItem(keyFor(DRAFT))
  } catch {
    // A device that refuses its storage holds no draft either.
  }
}
