import { readSetting } from '../../foundation/settingsStore'

// The server numbers products. The newest number that this device has seen is shown to whoever makes the next one,
// also without a network. All app slots of the device share it.

const KEY = 'tavro:serverItemCode:'

type Id = number | string | null | undefined

const scopeKey = (businessId: Id, branchId: Id) => `${businessId ?? ''}:${branchId ?? ''}`

function parseNumericItemCode(value: unknown): number | null {
  const text = String(value ?? '').trim()
  return /^\d+$/.test(text) ? Number(text) : null
}

/** A code that the server has given to a product. Gives the newest one, or null for a code that is no number. */
export function rememberItemCode(code: unknown, businessId: Id, branchId: Id): string | null {
  const number = parseNumericItemCode(code)
  if (number === null) return null
  const newest = Math.max(number, Number(getCachedLatestItemCode(businessId, branchId) ?? -1))
  return setServerLatestItemCode(newest, businessId, branchId)
}

/** What the server says is its newest code, even if it is lower than the one known here. */
export function setServerLatestItemCode(code: unknown, businessId: Id, branchId: Id): string | null {
  const number = parseNumericItemCode(code)
  const scope = scopeKey(businessId, branchId)
  try {
    if (number === null) localStorage.removeItem(KEY + scope)
    else localStorage.setItem(KEY + scope, String(number))
  } catch {
    // The form then shows no code until the server is asked.
  }
  return number === null ? null : String(number)
}

export const getCachedLatestItemCode = (businessId: Id, branchId: Id) =>
  readSetting(KEY + scopeKey(businessId, branchId))
