import { withoutHarm } from './cleanJson'

/** A stored list or object, which older records hold as JSON text; undefined for all that is neither. */
export function readStoredJson(stored: unknown): unknown {
  if (typeof stored === 'object') return stored
  if (typeof stored !== 'string') return undefined
  if (!/^\s*[[{]/.test(stored)) return undefined
  try {
    return withoutHarm(JSON.parse(stored))
  } catch {
    return undefined
  }
}

/** The entries of a stored list; none when it can't be read. */
export function readStoredList<Entry extends object>(stored: unknown): Entry[] {
  const list = readStoredJson(stored)
  return Array.isArray(list) ? list.filter(entry => typeof entry === 'object' && entry !== null) : []
}

/** The texts of a list that the device keeps; none when it holds something else. */
export const textsIn = (stored: unknown): string[] =>
  Array.isArray(stored) ? stored.filter(text => typeof text === 'string') : []
