/** No record lies nearly as deep. Whatever walks through a far deeper one runs out of stack. */
const MAX_DEPTH = 40
/** The first would change what an object inherits, the second makes it throw wherever it is read as text. */
const HARMFUL_NAMES = new Set(['__proto__', 'toString'])
/** A NUL, or half of a character. JSON can only hold them in this form. */
const UNSTORABLE = /\\u(0000|d[89a-f])/i

/** What a device has sent as JSON, fit for this server and its database. Throws when it is no JSON. */
export function readCleanJson(text: string): unknown {
  return clean(JSON.parse(text), UNSTORABLE.test(text))
}

/**
 * Takes out what no code here and no database can work with, and leaves all the rest: a broken scanner can type such
 * characters, and one bad value must not hold up the good sales beside it. Objects are changed in place.
 */
export function clean(value: unknown, hasBadText = true, depth = 0): unknown {
  if (typeof value === 'string') return hasBadText ? storable(value) : value
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (typeof value !== 'object' || value === null || Buffer.isBuffer(value)) return value
  if (depth === MAX_DEPTH) return null
  if (Array.isArray(value)) return value.map(item => clean(item, hasBadText, depth + 1))

  const fields = value as Record<string, unknown> // what is left of JSON
  for (const name of Object.keys(fields)) {
    const sent = fields[name]
    const cleaned = clean(sent, hasBadText, depth + 1)
    if (HARMFUL_NAMES.has(name) || (hasBadText && storable(name) !== name)) delete fields[name]
    else if (cleaned !== sent) fields[name] = cleaned
  }
  return fields
}

const storable = (text: string) => text.replaceAll('\0', '').toWellFormed()
