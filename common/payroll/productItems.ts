import type { ProductItem } from '../records/fields/payroll'
import { readStoredList } from '../text/storedJson'

interface EarningItem {
  id?: number | null
  server_id?: number | null
  local_id?: string | null
  product_name: string | null
  rate: number
}

export const parseTimecardProductItems = (stored: unknown) => readStoredList<ProductItem>(stored)

/** Every earning item with what the timecard says of it (else 0 pieces), then the timecard's items that exist no more. */
export function mergeEarningsItems(
  done: readonly ProductItem[],
  items: readonly EarningItem[],
): ProductItem[] {
  const left = new Set(done)
  const current = items.map(({ id, server_id, local_id, product_name, rate }) => {
    // A timecard may name the item by the id that it had before the server knew it.
    const names = [id, server_id, local_id].filter(Boolean).map(String)
    const stored = done.find(one => names.includes(String(one.item_id ?? one.id)))
    if (stored) left.delete(stored)
    const item_id = id ?? server_id ?? local_id ?? ''
    return { id: item_id, item_id, product_name, rate: Number(rate) || 0, quantity: 0, ...stored }
  })
  return [...current, ...left]
}
