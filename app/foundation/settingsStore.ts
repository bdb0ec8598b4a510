/** What is stored on this device under a key, or null; also null where the browser refuses its storage. */
export function readSetting(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** The stored JSON value, or undefined when nothing readable is stored. The caller checks its shape. */
export function readJsonSetting(key: string): unknown {
  try {
    return JSON.parse(readSetting(key) ?? '')
  } catch {
    return undefined
  }
}

/** The stored JSON object; an empty one in place of anything else. */
export function readRecordSetting(key: string): Record<string, unknown> {
  const value = readJsonSetting(key)
  return value !== null && typeof value === 'object' && !Array.isArray(value)
    ? (value as Record<string, unknown>) // checked in the line above
    : {}
}
