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

const AVATAR_COLORS = [
  ...['#FF6B6B', '#4ECDC4', '#45B7D1', '#96CEB4', '#FFEAA7'],
  ...['#DDA0DD', '#F8B739', '#52B788', '#FF6B9D', '#85C1E2'],
]

/** Somebody without a photo has the same colour everywhere. */
export function avatarColor(name = ''): string | undefined {
  let hash = 0
  for (let at = 0; at < name.length; at++) hash = name.charCodeAt(at) + (hash << 5) - hash
  return AVATAR_COLORS[Math.abs(hash) % AVATAR_COLORS.length]
}

export const initialOf = (name: string) => ([...name.trim()][0] ?? '?').toUpperCase()
