/**
 * A stored field as a number. Text that reads as one counts; absent, blank and unreadable values give null, and so do
 * those too large to count with, of which a few add up to infinity.
 */
export function readNumber(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : null
}
