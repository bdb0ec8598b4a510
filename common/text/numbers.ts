/** A stored field as a number. Text that reads as one counts; absent, blank and unreadable values give null. */
export function readNumber(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}
