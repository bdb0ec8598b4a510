import type { StoredSale } from '../../../common/sale/records'
import { getApiDateTimeMs } from '../../../common/time/time'
import { serverIdOf } from '../../storage/database/records'

/** Copies of one sale have the same identity. Its number would not do: two tills can draw the same one. */
export function saleIdentity(sale: StoredSale): string {
  return String(sale.local_id || serverIdOf(sale) || sale.pk || '')
}

export function saleTimeMs(sale: StoredSale): number {
  return getApiDateTimeMs(sale.created_at || sale.sale_date) || getApiDateTimeMs(sale.updated_at)
}

/** One row for each sale, newest first. The server's copy stands before the one that only this device has. */
export function newestSales<Sale extends StoredSale>(rows: readonly Sale[]): Sale[] {
  const kept = new Map<string, Sale>()
  for (const row of rows) {
    const held = kept.get(saleIdentity(row))
    if (!held || isBetterCopy(row, held)) kept.set(saleIdentity(row), row)
  }
  return [...kept.values()]
    .map(sale => ({ sale, at: saleTimeMs(sale), id: serverIdOf(sale) }))
    .sort((a, b) => b.at - a.at || b.id - a.id)
    .map(({ sale }) => sale)
}

function isBetterCopy(row: StoredSale, held: StoredSale): boolean {
  const [isKnown, wasKnown] = [serverIdOf(row) > 0, serverIdOf(held) > 0]
  if (isKnown !== wasKnown) return isKnown
  return getApiDateTimeMs(row.updated_at) > getApiDateTimeMs(held.updated_at)
}
