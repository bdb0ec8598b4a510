/*
 * Keeps small settings in `localStorage` under three keys. Discounts and warranties are records by
 * product id, changed by reading the whole record and writing it back; the templates are one list,
 * newest first. Getters check and tidy what they find, so a damaged entry reads as none. A failed
 * write is logged and not thrown.
 */
import { readJsonSetting, readRecordSetting } from './settingsStore'
import { lsColon } from './slot'

// What this device remembers for the till: a discount and a warranty text per product, and warranty templates.

const DISCOUNTS_KEY = lsColon('savedItemDiscounts')
const WARRANTIES_KEY = lsColon('savedItemWarranties')
const TEMPLATES_KEY = lsColon('customWarrantyTemplates')
const MAX_TEXT_LENGTH = 60
const MAX_TEMPLATES = 12

type ProductId = string | number | null | undefined

/**
 * The number 0 counts as an id; only null, undefined and the empty text do not.
 */
const isGiven = (id: ProductId): id is string | number => id !== null && id !== undefined && id !== ''

/**
 * `setItem` throws when the storage is full or blocked. The result tells the template functions
 * whether their new list was really kept.
 */
function store(key: string, value: unknown, operation: string): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(value))
    return true
  } catch (error) {
    console.error(`[generalSettingsService] ${operation} error:`, error)
    return false
  }
}

/**
 * A falsy value removes the product's entry, so that the record does not fill up with zeros and
 * empty texts.
 */
function storeForProduct(key: string, id: string | number, value: unknown, operation: string): void {
  const { [String(id)]: _former, ...others } = readRecordSetting(key)
  store(key, value ? { ...others, [String(id)]: value } : others, operation)
}

export function getSavedItemDiscount(productId: ProductId): number {
  if (!isGiven(productId)) return 0
  // What is not a number becomes 0, and so does a negative one: neither 'abc' nor -5 gives a
  // discount.
  return Math.max(Number(readRecordSetting(DISCOUNTS_KEY)[productId]) || 0, 0)
}

export function setSavedItemDiscount(productId: ProductId, amount: unknown): void {
  if (!isGiven(productId)) return
  const discount = Number(amount)
  // NaN is not above 0 either, so an amount that cannot be read deletes the saved discount, just
  // as 0 does.
  storeForProduct(DISCOUNTS_KEY, productId, discount > 0 ? discount : null, 'setSavedItemDiscount')
}

export function getSavedItemWarranty(productId: ProductId): string | null {
  const text = isGiven(productId) ? readRecordSetting(WARRANTIES_KEY)[productId] : null
  return (typeof text === 'string' && text.trim()) || null
}

export function setSavedItemWarranty(productId: ProductId, text: unknown): void {
  if (!isGiven(productId)) return
  // Anything but text clears the warranty, as blank text does.
  const warranty = typeof text === 'string' ? text.trim().slice(0, MAX_TEXT_LENGTH) : ''
  storeForProduct(WARRANTIES_KEY, productId, warranty, 'setSavedItemWarranty')
}

export function getCustomWarrantyTemplates(): string[] {
  const stored = readJsonSetting(TEMPLATES_KEY)
  if (!Array.isArray(stored)) return []
  return stored
    .filter(entry => typeof entry === 'string' && entry.trim())
    .map(entry => entry.trim())
    .slice(0, MAX_TEMPLATES)
}

function templatesWithout(text: string): string[] {
  return getCustomWarrantyTemplates().filter(entry => entry.toLowerCase() !== text.toLowerCase())
}

/**
 * Returns the list as it now stands, so that a caller need not read it again.
 */
export function addCustomWarrantyTemplate(text: unknown): string[] {
  // The second trim removes a space that the cut at 60 may leave at the end.
  const template = typeof text === 'string' ? text.trim().slice(0, MAX_TEXT_LENGTH).trim() : ''
  if (!template) return getCustomWarrantyTemplates()
  // Adding a known template moves it to the front in its new spelling: '1 YEAR' replaces '1 year'.
  // With 12 others stored, the last one drops out.
  const templates = [template, ...templatesWithout(template)].slice(0, MAX_TEMPLATES)
  return store(TEMPLATES_KEY, templates, 'addCustomWarrantyTemplate')
    ? templates
    : getCustomWarrantyTemplates()
}

export function removeCustomWarrantyTemplate(text: unknown): string[] {
  const template = typeof text === 'string' ? text.trim() : ''
  if (!template) return getCustomWarrantyTemplates()
  const templates = templatesWithout(template)
  // If the write fails, the template is still stored, and the answer still shows it.
  return store(TEMPLATES_KEY, templates, 'removeCustomWarrantyTemplate')
    ? templates
    : getCustomWarrantyTemplates()
}
