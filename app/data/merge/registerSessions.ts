import { nowIsoUtc } from '../../../common/time'

interface RegisterSession {
  status?: unknown
  closed_at?: unknown
  updated_at?: unknown
}

/** A register is closed exactly when it has a closing time. */
export function normalizeRegisterSessionStatus<T extends RegisterSession>(
  row: T,
  change: { timestamp?: unknown } = {},
) {
  const isClosed = Boolean(row.closed_at) && row.closed_at !== 'null'
  if (isClosed) return { ...row, status: 'closed' }
  if (row.status !== 'closed') return { ...row, status: 'open', closed_at: null }
  return { ...row, closed_at: row.updated_at || change.timestamp || nowIsoUtc() }
}
