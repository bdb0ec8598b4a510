import type { StoredSaleLine } from '../../../common/sale/records'
import { authService } from '../../auth/authService'
import { callServer } from '../../foundation/api'
import { serverIdOf } from '../../storage/database/records'
import { getSaleItemRowsForSale } from './saleLines'

/** Further ids are left for another call. */
export const SALES_PER_REQUEST = 200
const TIME_LIMIT_MS = 15_000

/** A row of the server as the appliers of sync take it. */
export interface SaleLineChange {
  entity: 'sale_item'
  entity_id: number
  action: 'update'
  data: StoredSaleLine
  timestamp: string | null
  table: 'sale_items'
}

interface Options {
  /** Stores server rows the way every other one is stored. */
  apply: (changes: SaleLineChange[]) => Promise<unknown>
  /** Asks also for sales whose lines are here. */
  force?: boolean
}

/** Fetches the lines of sales that came without them. A failure leaves them for the next time. */
export async function ensureSaleItemsForSaleIds(
  saleIds: readonly unknown[],
  { apply, force = false }: Options,
): Promise<{ checked: number; missing: number; applied: number }> {
  const wanted = [...new Set(saleIds.map(Number).filter(id => Number.isFinite(id) && id > 0))]
  const ids = wanted.slice(0, SALES_PER_REQUEST)
  const missing = force ? ids : await withoutLines(ids)
  const result = { checked: ids.length, missing: missing.length, applied: 0 }
  const token = missing.length > 0 ? await authService.getToken() : null
  if (!token) return result

  const query = new URLSearchParams({ sale_ids: missing.join(','), _rt: String(Date.now()) })
  const answer = await callServer<{ sale_items?: StoredSaleLine[] }>(`/api/v1/sync/sale_items?${query}`, {
    token,
    timeoutInMs: TIME_LIMIT_MS,
  })
  if (!answer.ok) {
    console.warn('[Sync] ensureSaleItemsForSaleIds failed', answer.status, answer.message)
    return result
  }
  const lines = answer.data?.sale_items ?? []
  if (lines.length === 0) return result
  try {
    await apply(lines.map(toChange))
  } catch (error) {
    console.warn('[Sync] ensureSaleItems apply failed', error)
    return result
  }
  return { ...result, applied: lines.length }
}

async function withoutLines(saleIds: readonly number[]): Promise<number[]> {
  const missing: number[] = []
  for (const id of saleIds) {
    const lines = await getSaleItemRowsForSale({ server_id: id }).catch(() => [])
    if (lines.length === 0) missing.push(id)
  }
  return missing
}

function toChange(line: StoredSaleLine): SaleLineChange {
  return {
    entity: 'sale_item',
    entity_id: serverIdOf({ id: line.id, server_id: line.id ? null : line.server_id }),
    action: 'update',
    data: line,
    timestamp: line.updated_at || line.created_at || null,
    table: 'sale_items',
  }
}
