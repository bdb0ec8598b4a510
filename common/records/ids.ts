/** Server ids are positive whole numbers, also as text; everything else (UUIDs, `local_…`, `temp-…`) was made on a device. */
export function isServerId(value: unknown): boolean {
  if (typeof value === 'string') return /^\d+$/.test(value) && isServerId(Number(value))
  return Number.isSafeInteger(value) && Number(value) > 0
}

/** A random UUID. `crypto.randomUUID` is missing where a page comes over plain http; random bytes never are. */
export function newLocalId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  // Version 4 and the standard variant, as every reader of UUIDs expects.
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80
  const hex = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-')
}

/** In letters, of those that devices make. Longer ones take their length several times, in each index. */
export const LONGEST_ID = 300
