/**
 * Whether JSON gives back exactly this value: no dates, no absent fields, no special numbers, and nothing that
 * appears twice, since a copy would separate what was one.
 */
export function isPlainData(value: unknown): boolean {
  const seen = new Set<object>()
  const isPlain = (part: unknown): boolean => {
    if (part === null || typeof part === 'string' || typeof part === 'boolean') return true
    if (typeof part === 'number') return Number.isFinite(part)
    if (typeof part !== 'object' || seen.has(part)) return false
    seen.add(part)
    if (Array.isArray(part)) return part.every(isPlain)
    const prototype = Object.getPrototypeOf(part)
    if (prototype !== Object.prototype && prototype !== null) return false
    return Object.values(part).every(isPlain)
  }
  return isPlain(value)
}
