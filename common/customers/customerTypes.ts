export interface CustomerType {
  /** What a customer's record stores. */
  key: string
  name: string
  /** No longer offered. Customers who have it keep it. */
  deleted: boolean
}

export const DEFAULT_CUSTOMER_TYPE = 'regular'
export const LONGEST_TYPE_NAME = 80
export const TYPE_NAME_FAULT = 'Enter a customer type name of 1–80 characters'

const BUILT_IN = { regular: 'Regular', vip: 'VIP', wholesale: 'Wholesale' }

export const isTypeKey = (key: unknown): key is string =>
  typeof key === 'string' && /^[a-z][a-z0-9_-]{0,49}$/.test(key)

/** The built-in types, then those of the list that can be used; a later one with the same key takes the place. */
export function normalizeCustomerTypes(list: unknown): CustomerType[] {
  const types = new Map(Object.entries(BUILT_IN).map(([key, name]) => [key, { key, name, deleted: false }]))
  for (const entry of Array.isArray(list) ? list : []) {
    const { key, name: given, deleted } = Object(entry)
    const name = typeof given === 'string' ? given.trim().slice(0, LONGEST_TYPE_NAME) : ''
    if (isTypeKey(key) && name)
      types.set(key, { key, name, deleted: deleted === true && key !== DEFAULT_CUSTOMER_TYPE })
  }
  return [...types.values()]
}

/** Null when it is empty or too long. */
export function cleanTypeName(typed: string): string | null {
  const name = typed.trim().replace(/\s+/g, ' ')
  return name && name.length <= LONGEST_TYPE_NAME ? name : null
}
