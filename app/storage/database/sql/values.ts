/*
 * Turns structured values into tagged JSON and back, so that what plain JSON would lose or alter,
 * such as undefined, NaN, dates, maps and binary data, survives as text. Encoding walks the value
 * synchronously and collects a promise for each blob; the tree is complete only after these have
 * settled. Decoding is synchronous throughout. `{ a: 1, b: undefined }` becomes
 * `["o",[["a",["v",1]],["b",["u"]]]]`.
 */
import { bytesOf } from './keys'

/** A value as JSON can hold it: each part with a letter that says what it was. */
type Tagged =
  | ['u']
  | ['n' | 'i', string]
  | ['d', string | null]
  | ['v', unknown]
  | ['b', base64: string, type: string, name: string | null, modifiedAt: number | null]
  | ['a', base64: string, kind: string]
  | ['l' | 's', Tagged[]]
  | ['m', [Tagged, Tagged][]]
  | ['o', [string, Tagged][]]

/**
 * Each slice is spread into the arguments of one call, and engines limit how many a call may take.
 */
const BYTES_PER_SLICE = 16_384

/**
 * Views are looked up by constructor name, so a type must be listed here to be revived.
 */
const VIEWS: (new (buffer: ArrayBuffer) => ArrayBufferView)[] = [
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  BigInt64Array,
  BigUint64Array,
  Float32Array,
  Float64Array,
  DataView,
]

export async function encodeValue(value: unknown): Promise<Tagged> {
  const blobs: Promise<void>[] = []
  const tree = tag(value, new Set(), blobs)
  await Promise.all(blobs)
  return tree
}

/** Keys hold no blobs, so nothing has to be waited for. */
export const keyToJson = (key: unknown) => JSON.stringify(tag(key, new Set(), []))

/**
 * `above` holds just the objects on the path from the root. An object found twice side by side is
 * encoded twice and comes back as two objects; one that contains itself throws. Functions and
 * symbols throw as well.
 */
function tag(value: unknown, above: Set<object>, blobs: Promise<void>[]): Tagged {
  if (value === undefined) return ['u']
  // JSON would turn NaN and the infinities into null, so they travel as strings.
  if (typeof value === 'number') return Number.isFinite(value) ? ['v', value] : ['n', String(value)]
  if (typeof value === 'bigint') return ['i', String(value)]
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return ['v', value]
  if (typeof value !== 'object' || above.has(value))
    throw new DOMException('Unsupported or circular database value', 'DataCloneError')
  if (value instanceof Date) return ['d', value.toJSON()] // null for an invalid date
  if (value instanceof ArrayBuffer) return ['a', toBase64(value), '']
  // An empty kind stands for a plain ArrayBuffer, any other for the view's constructor.
  if (ArrayBuffer.isView(value)) return ['a', toBase64(value), value.constructor.name]
  if (value instanceof Blob) return tagBlob(value, blobs)

  above.add(value)
  const inner = (part: unknown) => tag(part, above, blobs)
  try {
    // `Array.from` visits holes too, so they come back as undefined.
    if (Array.isArray(value)) return ['l', Array.from(value, inner)]
    if (value instanceof Set) return ['s', Array.from(value, inner)]
    if (value instanceof Map) return ['m', Array.from(value, ([key, part]) => [inner(key), inner(part)])]
    // Own enumerable string fields are kept; a class instance comes back as a plain object.
    return ['o', Object.entries(value).map(([field, part]) => [field, inner(part)])]
  } finally {
    above.delete(value)
  }
}

/**
 * Returns at once with empty base64, which the promise fills in later. Turning the tree into text
 * before that would store an empty blob.
 */
function tagBlob(blob: Blob, blobs: Promise<void>[]): Tagged {
  const file = blob instanceof File ? blob : null
  const tagged: Tagged = ['b', '', blob.type, file?.name ?? null, file?.lastModified ?? null]
  blobs.push(
    blob.arrayBuffer().then(bytes => {
      tagged[1] = toBase64(bytes)
    }),
  )
  return tagged
}

export const fromJson = (text: string) => reviveValue(JSON.parse(text))

function reviveValue(tree: Tagged): unknown {
  switch (tree[0]) {
    case 'u':
      return undefined
    case 'v':
      return tree[1]
    case 'n':
      return Number(tree[1])
    case 'i':
      return BigInt(tree[1])
    case 'd':
      // An invalid date was stored as null, and NaN makes it invalid again.
      return new Date(tree[1] ?? Number.NaN)
    case 'l':
      return tree[1].map(reviveValue)
    case 's':
      return new Set(tree[1].map(reviveValue))
    case 'm':
      return new Map(tree[1].map(([key, part]) => [reviveValue(key), reviveValue(part)]))
    case 'o':
      return Object.fromEntries(tree[1].map(([field, part]) => [field, reviveValue(part)]))
    case 'b': {
      const [, base64, type, name, modifiedAt] = tree
      const parts = [fromBase64(base64)]
      if (name === null) return new Blob(parts, { type })
      return new File(parts, name, { type, lastModified: modifiedAt ?? undefined })
    }
    case 'a': {
      if (!tree[2]) return fromBase64(tree[1])
      const View = VIEWS.find(({ name }) => name === tree[2])
      if (!View) throw new DOMException('Unknown binary type', 'DataCloneError')
      // The view covers the whole of its new buffer, starting at offset 0.
      return new View(fromBase64(tree[1]))
    }
  }
}

function toBase64(binary: ArrayBuffer | ArrayBufferView): string {
  const bytes = bytesOf(binary)
  let text = ''
  // 40000 bytes go in slices of 16384, 16384 and 7232. Only the joined text is encoded, so slices
  // need not be multiples of 3 bytes.
  for (let at = 0; at < bytes.length; at += BYTES_PER_SLICE)
    text += String.fromCharCode(...bytes.subarray(at, at + BYTES_PER_SLICE))
  return btoa(text)
}

const fromBase64 = (text: string) => Uint8Array.from(atob(text), letter => letter.charCodeAt(0)).buffer
