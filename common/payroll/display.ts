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

const AVATAR_COLORS = [
  ...['#FF6B6B', '#4ECDC4', '#45B7D1', '#96CEB4', '#FFEAA7'],
  ...['#DDA0DD', '#F8B739', '#52B788', '#FF6B9D', '#85C1E2'],
]

const PLACE_COLORS = [
  ...['#FF6B6B', '#4ECDC4', '#45B7D1', '#96CEB4', '#FFEAA7', '#DDA0DD', '#98D8C8', '#F7DC6F', '#BB8FCE'],
  ...['#85C1E2', '#F8B739', '#52B788', '#FF6B9D', '#C44569', '#8E44AD', '#3498DB', '#E74C3C', '#1ABC9C'],
  ...['#F39C12', '#9B59B6', '#2ECC71', '#E67E22', '#34495E', '#16A085', '#27AE60'],
]

function colorOf(text: string, colors: readonly string[]): string | undefined {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = text.charCodeAt(at) + (hash << 5) - hash
  return colors[Math.abs(hash) % colors.length]
}

/** Somebody without a photo has the same colour everywhere, and so has a working place. */
export const avatarColor = (name = '') => colorOf(name, AVATAR_COLORS)
export const placeColor = (place: string) => colorOf(place, PLACE_COLORS)

export const initialOf = (name: string) => ([...name.trim()][0] ?? '?').toUpperCase()

/** Of the first and the last word; of a single word its first two letters. */
export function initialsOf(name: string): string {
  const [first = '', ...others] = name.trim().split(/\s+/)
  const last = others.at(-1)
  return last ? initialOf(first) + initialOf(last) : [...first].slice(0, 2).join('').toUpperCase() || '?'
}
