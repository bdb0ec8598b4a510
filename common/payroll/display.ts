import { formatApiDateLong } from '../time/dateDisplay'

const NONE = '—'

/** "1h 30m". */
export function formatHoursMinutes(hours: number | null | undefined): string {
  if (hours == null) return NONE
  const minutes = Math.round(Math.max(0, hours || 0) * 60)
  return `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, '0')}m`
}

/** "05.03.2024"; what is no date stays as it is. */
export const formatDisplayDate = (value: unknown) =>
  value ? formatApiDateLong(value) || String(value) : NONE

const rupees = new Intl.NumberFormat('en-LK', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

/** "Rs. 1,234.50", alike on every device and slip. */
export const formatPay = (amount: number | null | undefined) =>
  amount == null ? NONE : `Rs. ${rupees.format(amount)}`

/** "1,234.50". */
export const formatLoanAmount = (amount: unknown) => rupees.format(Number(amount) || 0)

/** "Rs.1,234.50", as on the slip. */
export const formatSalaryRupees = (amount: unknown) => `Rs.${formatLoanAmount(amount)}`

/** One day, or "10.03.2025 → 14.03.2025". */
export const formatDisplayDays = ({ start_date, end_date }: { start_date: string; end_date: string }) =>
  [...new Set([start_date, end_date])].map(formatDisplayDate).join(' → ')
