import { ENTRY_LISTS, mergeCashEntries } from '../../../common/register/registerCash'
import { firstRegisterNumber } from '../../../common/register/registers'
import { nowIsoUtc } from '../../../common/time/time'
import { overlay, type Row, type Waiting } from './overlay'

/** A register is closed exactly when it has a closing time. */
function withClosingTime(row: Row): Row {
  const isClosed = Boolean(row.closed_at) && row.closed_at !== 'null'
  if (isClosed) return { ...row, status: 'closed' }
  if (row.status !== 'closed') return { ...row, status: 'open', closed_at: null }
  return { ...row, closed_at: row.updated_at || nowIsoUtc() }
}

/** A register closed on this device stays closed until the server knows of it, or somebody takes it up again. */
function preferLocallyClosedRegister(stored: Row | null, incoming: Row): Row {
  const isClosedHere = stored?.status === 'closed' && stored.closed_at && stored._local_updated
  const isRecalled = incoming.recalled_at && incoming.recalled_at !== stored?.recalled_at
  if (!isClosedHere || isRecalled) return incoming
  return incoming.status === 'closed' || incoming.closed_at ? { ...incoming, _local_updated: false } : stored
}

export function mergeRegisterSession(stored: Row | null, incoming: Row, waiting: Waiting): Row {
  const number = firstRegisterNumber(stored, incoming)
  const named: Row = number ? { ...incoming, register_number: number } : incoming
  // The answer to its opening says neither, and may come after the close.
  const isPart = stored && incoming.status === undefined && incoming.closed_at === undefined
  const told = isPart ? named : withClosingTime(named)
  const kept = overlay(stored, preferLocallyClosedRegister(stored, told), waiting)
  // A server that was put back to a backup has lost the close with all that it had booked: the next one books it anew.
  const isCloseLost = Boolean(stored?.closed_at) && !kept.closed_at && !incoming.close_postings
  return { ...kept, ...(isCloseLost && { close_postings: null }), ...mergedEntries(stored, incoming) }
}

/** Several devices may move money at one drawer, and none of it may be missing when it is counted. */
function mergedEntries(stored: Row | null, incoming: Row): Row {
  const lists = ENTRY_LISTS.filter(name => incoming[name] || stored?.[name])
  return Object.fromEntries(lists.map(name => [name, mergeCashEntries(incoming[name], stored?.[name])]))
}
