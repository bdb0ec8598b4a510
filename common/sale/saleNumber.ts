const CHARACTERS = 'abcdefghijklmnopqrstuvwxyz0123456789'
const LENGTH = 6
/** The greatest multiple of 36 in a byte: what lies above would favour the first characters. */
const FAIR_BYTES = 252

/** One form for all ways in which a bill's number is written: #AB12, ab12. Numbers are not unique. */
export function normalizeSaleNumberKey(number: unknown): string {
  return String(number ?? '')
    .replace(/^#+/, '')
    .trim()
    .toLowerCase()
}

/** A number that is not known yet. It opens the public page of the bill, so nobody may guess it from others. */
export function drawSaleNumber(known: ReadonlySet<string>): string {
  for (;;) {
    const bytes = [...crypto.getRandomValues(new Uint8Array(LENGTH * 2))].filter(byte => byte < FAIR_BYTES)
    const number = bytes
      .slice(0, LENGTH)
      .map(byte => CHARACTERS[byte % CHARACTERS.length])
      .join('')
    if (number.length === LENGTH && !known.has(number)) return number
  }
}
