/**
 * What was read from this JSON text, fit for the database: a broken scanner can type characters that PostgreSQL
 * refuses, and one of them must not hold up a sale for ever.
 */
export function storable(json: string, value: unknown): unknown {
  if (!/\\u(0000|d[89a-f])/i.test(json)) return value
  return JSON.parse(JSON.stringify(value), (_key, part) =>
    typeof part === 'string' ? part.replaceAll('\0', '').toWellFormed() : part,
  )
}
