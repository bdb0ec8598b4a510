export type KeyPath = string | string[] | null

/** Both ends as `encodeKey` gives them. */
export interface Bounds {
  lower?: string
  upper?: string
  lowerOpen?: boolean
  upperOpen?: boolean
}

/** A text that sorts, byte by byte, as the key sorts in a browser's database. */
export function encodeKey(key: unknown): string {
  const encoded = tryKey(key)
  if (!encoded) throw new DOMException('Invalid database key', 'DataError')
  return encoded
}

/** Null for what is no key. The closing "!" sorts below every digit, so a beginning comes before the whole. */
export function tryKey(key: unknown): string | null {
  if (typeof key === 'number') return sortable('1', key)
  if (key instanceof Date) return sortable('2', key.getTime())
  if (typeof key === 'string') {
    let text = '3'
    for (let at = 0; at < key.length; at++) text += key.charCodeAt(at).toString(16).padStart(4, '0')
    return `${text}!`
  }
  if (key instanceof ArrayBuffer || ArrayBuffer.isView(key)) return `4${hex(bytesOf(key))}!`
  if (!Array.isArray(key)) return null
  const parts = Array.from(key, tryKey)
  return parts.includes(null) ? null : `5${parts.join('')}!`
}

function sortable(tag: string, number: number): string | null {
  if (Number.isNaN(number)) return null
  const view = new DataView(new ArrayBuffer(8))
  view.setFloat64(0, number || 0) // Negative zero is zero.
  const bytes = bytesOf(view).map((byte, at) => (number < 0 ? ~byte : at === 0 ? byte | 0x80 : byte))
  return `${tag}${hex(bytes)}!`
}

const hex = (bytes: Uint8Array) => Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')

export const bytesOf = (binary: ArrayBuffer | ArrayBufferView) =>
  binary instanceof ArrayBuffer
    ? new Uint8Array(binary)
    : new Uint8Array(binary.buffer, binary.byteOffset, binary.byteLength)

export function valueAt(value: unknown, path: string | string[]): unknown {
  if (Array.isArray(path)) return path.map(one => valueAt(value, one))
  let found = value
  for (const field of path ? path.split('.') : []) found = found == null ? undefined : Object(found)[field]
  return found
}

export function setValueAt(value: unknown, path: string, key: number): void {
  const [last = '', ...way] = path.split('.').reverse()
  let holder = Object(value)
  for (const field of way.reverse()) holder = holder[field] ??= {}
  holder[last] = key
}

/** Of a key range or a single key; without either, of everything. */
export function boundsOf(query: unknown): Bounds {
  if (query == null) return {}
  if (typeof query !== 'object' || !('lower' in query || 'upper' in query)) {
    const only = encodeKey(query)
    return { lower: only, upper: only }
  }
  const { lower, upper, lowerOpen, upperOpen }: Partial<IDBKeyRange> = query
  const end = (key: unknown) => (key === undefined ? undefined : encodeKey(key))
  return { lower: end(lower), upper: end(upper), lowerOpen, upperOpen }
}

export const isSingleKey = ({ lower, upper, lowerOpen, upperOpen }: Bounds) =>
  lower !== undefined && lower === upper && !lowerOpen && !upperOpen

/** What follows other conditions, beginning with AND. Its parameters are appended. */
export function keyRangeCondition(bounds: Bounds, column: string, params: (string | number)[]): string {
  const limit = (sign: string, key: string | undefined) => {
    if (key === undefined) return ''
    params.push(key)
    return ` AND ${column} ${sign} ?`
  }
  if (isSingleKey(bounds)) return limit('=', bounds.lower)
  return (
    limit(bounds.lowerOpen ? '>' : '>=', bounds.lower) + limit(bounds.upperOpen ? '<' : '<=', bounds.upper)
  )
}
