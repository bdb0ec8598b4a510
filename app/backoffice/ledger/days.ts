import { formatApiDateNumeric } from '../../../common/time/dateDisplay'

// Days of the ledger are YYYY-MM-DD texts and are compared as such: they stay the same day in every zone.

/** "04.03.2024 - 10.03.2024", or the one day that is known. */
export function formatDateRange(start: string, end: string): string {
  const days = new Set([start, end].map(day => formatApiDateNumeric(day)).filter(Boolean))
  return [...days].join(' - ') || 'Unknown period'
}
