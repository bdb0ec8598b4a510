/** One form for all ways in which a bill's number is written: #AB12, ab12. Numbers are not unique. */
export function normalizeSaleNumberKey(number: unknown): string {
  return String(number ?? '')
    .replace(/^#+/, '')
    .trim()
    .toLowerCase()
}
