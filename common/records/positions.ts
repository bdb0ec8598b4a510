/**
 * The time of a position in the change feed: UTC without zone. Positions are compared as text, so that what the server
 * wrote stays as it is, down to the last digit.
 */
function preserveDbTimestamp(time: unknown): string | null {
  if (typeof time !== 'string') return time === null || time === undefined ? null : utcText(time)
  const text = time.trim()
  if (!text) return null
  const bare = (text.includes('T') ? text : text.replace(' ', 'T')).replace(/z$/i, '')
  if (!/[+-]\d{2}:\d{2}$/.test(bare)) return bare
  return utcText(bare) ?? bare.slice(0, -6)
}

function utcText(time: unknown): string | null {
  const date = time instanceof Date ? time : new Date(typeof time === 'string' ? time : Number(time))
  return Number.isNaN(date.getTime()) ? null : date.toISOString().slice(0, -1)
}

/** Positions were plain numbers once, which the server no longer understands. */
export function isLegacyNumericWm(position: unknown): boolean {
  if (typeof position === 'number') return Number.isFinite(position) && position > 0
  return typeof position === 'string' && /^\s*\d+\s*$/.test(position)
}

/** A stored or received position as it is sent to the server; null starts from the beginning. */
export function normalizeSinceWm(position: unknown): string | null {
  if (!position || isLegacyNumericWm(position)) return null
  return preserveDbTimestamp(position) ?? String(position)
}

/** Without the change stream a first download brings only the last 30 days of these; the rest follows in pages. */
export const HISTORY_KINDS = ['sales', 'sale_items', 'stock_movements'] as const
