/** Control characters come in with scans and pasted printer names, and some printers and servers choke on them. */
export function stripControlChars<Value>(value: Value): Value | string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
  return typeof value === 'string' ? value.replace(/[\u0000-\u001f\u007f]/g, '').trim() : value
}

/** A copy of a record whose text fields are free of control characters. Other values come back unchanged. */
export function sanitizeStringFields<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
  const fields = Object.entries(value).map(([name, field]) => [name, stripControlChars(field)])
  return Object.fromEntries(fields) // same fields, and text stays text
}

/** The first that says something, without blanks around it; empty when none does. */
export const firstText = (...values: unknown[]) =>
  values.map(value => String(value ?? '').trim()).find(Boolean) ?? ''

/** For comparing what people or devices wrote: without blanks around it and in small letters. */
export const plainText = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

/** Cells of a sheet hold line breaks, where a name needs a blank between its words. */
export const inOneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

export const isBlank = (value: unknown) => String(value ?? '').trim() === ''

/** Never in the middle of an emoji: half of one is no text, and the database refuses the whole record. */
export const cutText = (text: string, most: number) => {
  const start = text.slice(0, most)
  return /^[\ud800-\udbff]$/.test(start.slice(-1)) ? start.slice(0, -1) : start
}
