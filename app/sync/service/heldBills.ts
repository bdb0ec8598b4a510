import { getHeldBills } from '../../data/heldBills/heldBills'
import { callServer } from '../../foundation/api'
import { recordKey, serverIdOf } from '../../storage/database/records'
import { getByIds } from '../../storage/reads/queries'
import { applyServerRows } from '../apply/applyServerRows'
import { fetchRecords } from '../push/trueRecords'
import { watchScope } from './watchScope'

const CHECK_EVERY_MS = 4 * 60 * 60_000

let lastCheckAt = Number.NEGATIVE_INFINITY

/**
 * Compares the held bills of this device with the server's: a bill that was put aside at one till can be recalled at
 * every other, and only once. Without `force` it looks now and then only.
 */
export async function ensureHeldBillsIntegrity({ force = false } = {}): Promise<void> {
  const isDue = document.visibilityState === 'visible' && performance.now() - lastCheckAt >= CHECK_EVERY_MS
  if (!force && !isDue) return

  const isCurrent = watchScope()
  const answer = await callServer<{ held_bills?: Bill[] }>('/api/v1/sync/held_bills')
  if (!answer.ok) return
  const bills = answer.data.held_bills ?? []
  const keyOf = (bill: Bill) => recordKey('held_bills', bill.id)
  const stored = await getByIds('tables', bills.map(keyOf))
  const missing = bills.filter(bill => !stored.has(keyOf(bill)) && hasLines(bill))
  if (missing.length > 0) {
    const rows = missing.map(data => ({ entity: 'held_bills', entity_id: data.id, action: 'create', data }))
    await applyServerRows(rows, { road: 'server', isCurrent })
  }
  await settleClosed(new Set(bills.map(({ id }) => id)))
  lastCheckAt = performance.now()
}

/** Of those that are open here alone the server says what became of them: one may have been put aside since the answer. */
async function settleClosed(openIds: ReadonlySet<number>): Promise<void> {
  const doubtful = (await getHeldBills()).filter(bill => serverIdOf(bill) && !openIds.has(serverIdOf(bill)))
  if (doubtful.length > 0) await fetchRecords('held_bills', doubtful)
}

const HISTORY_DAYS = 90

/** Fetches the bills that were closed lately. Without a network the history is what this device knows. */
export async function hydrateHeldBillHistoryFromServer(): Promise<void> {
  const isCurrent = watchScope()
  try {
    const answer = await callServer<{ held_bills?: Bill[] }>(
      `/api/v1/sync/held_bills?include_deleted=1&deleted_within_days=${HISTORY_DAYS}`,
    )
    if (!answer.ok) return
    const closed = (answer.data.held_bills ?? []).filter(bill => bill.deleted_at)
    const rows = closed.map(data => ({ entity: 'held_bills', entity_id: data.id, action: 'delete', data }))
    await applyServerRows(rows, { road: 'server', isCurrent })
  } catch (error) {
    console.warn('[HeldBills] history hydrate failed:', error)
  }
}

interface Bill {
  id: number
  cart_data?: unknown
  [field: string]: unknown
}

const hasLines = ({ cart_data }: Bill) => Array.isArray(cart_data) && cart_data.length > 0
