/** No record lies nearly as deep. Whatever walks through a far deeper one runs out of stack. */
const MAX_DEPTH = 40
/** The first would change what an object inherits, the second makes it throw wherever it is read as text. */
const HARMFUL_NAMES = new Set(['__proto__', 'toString'])

/** A database writes 1e300 and 1e-300 with all their digits, thousands of times as long as they came. */
function soundNumber(value: number): number | null {
  if (!(Math.abs(value) < 1e21)) return null
  return Math.abs(value) < 1e-20 ? 0 : value
}

/** Takes out of parsed JSON what no code here can work with, and leaves all the rest. Objects are changed in place. */
export function withoutHarm(value: unknown, cleanText = (text: string) => text, depth = 0): unknown {
  if (typeof value === 'string') return cleanText(value)
  if (typeof value === 'number') return soundNumber(value)
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value
  if (depth === MAX_DEPTH) return null
  if (Array.isArray(value)) return value.map(item => withoutHarm(item, cleanText, depth + 1))

  const fields = value as Record<string, unknown> // what is left of JSON
  for (const name of Object.keys(fields)) {
    const sent = fields[name]
    const cleaned = withoutHarm(sent, cleanText, depth + 1)
    if (HARMFUL_NAMES.has(name) || cleanText(name) !== name) delete fields[name]
    else if (cleaned !== sent) fields[name] = cleaned
  }
  return fields
}
