/*
 * Tells when goods of a product last came in, and which products are on the chosen bills. The
 * dates are kept as a promise, while the keys of movements stored since then gather in a set; the
 * next call reads just those and lays their dates over the former ones. A change of scope, a
 * change to "all" or too many keys drops both, and the next call reads everything again.
 */
import { readBilledProducts } from '../../../data/reports/readSupplierTrade'
import { buildProductIdsForBillKeys } from '../../../data/stock/billMovements'
import {
  buildLatestStockInDateByProductIdMap,
  buildProductStockReferenceMaps,
} from '../../../data/stock/referenceMaps'
import { isStockInMovement, type StockMovement } from '../../../data/stock/stockMovement'
import { onAppEvent } from '../../../foundation/events'
import { onStored } from '../../../storage/live/onStored'
import { getByIds } from '../../../storage/reads/queries'
import type { BillFacts } from './filterProducts'
import { NO_BILL_FILTER_ID } from './filters'
import type { StockInDates } from './orderProducts'

// Movements grow with every sale. They are read whole once; after that only those that were stored since.

const MOST_CHANGED = 2_000

/**
 * A promise and not its value, so that calls made during the first reading share it.
 */
let known: Promise<StockInDates> | null = null
const changedKeys = new Set<string>()

function forget(): void {
  known = null
  changedKeys.clear()
}

onAppEvent('scopeChanged', forget)
onStored(['stock_movements'], ({ stock_movements: keys = [] }) => {
  if (keys === 'all' || changedKeys.size + keys.length > MOST_CHANGED) return forget()
  // With nothing known the next reading is a whole one, so there is no need to note the keys.
  if (known) for (const key of keys) changedKeys.add(key)
})

/** The same object for as long as no goods came in. */
export function readStockInDates(): Promise<StockInDates> {
  // Keys are taken and cleared before anything is awaited. What is stored during the reading is
  // noted for the next call.
  const keys = [...changedKeys]
  changedKeys.clear()
  const reading = known?.then(dates => withChanges(dates, keys)) ?? buildLatestStockInDateByProductIdMap()
  known = reading
  // After a failure the next call starts from nothing, as the keys taken here are gone. The caller
  // still gets the error.
  reading.catch(forget)
  return reading
}

async function withChanges(dates: StockInDates, keys: string[]): Promise<StockInDates> {
  const movements = await getByIds<StockMovement>('stock_movements', keys)
  const productIds = [...movements.values()].filter(isStockInMovement).map(row => String(row.product_id))
  // Sales end here. Giving back the same object lets the kept order of the list stand.
  if (productIds.length === 0) return dates
  const { stockInDateMap } = await buildProductStockReferenceMaps({ productIds })
  if (productIds.every(id => stockInDateMap[id] === dates[id])) return dates
  // A product left without a date gets 0, which covers its former date and makes newestMs fall
  // back on its creation.
  return { ...dates, ...Object.fromEntries(productIds.map(id => [id, stockInDateMap[id] ?? 0])) }
}

export async function readBillFacts(chosen: readonly string[]): Promise<BillFacts> {
  // Products on any bill are read only if those without a bill are asked for. Otherwise onAny is
  // empty, which does not mean that no product was billed.
  const [onChosen, billed] = await Promise.all([
    buildProductIdsForBillKeys(chosen),
    chosen.includes(NO_BILL_FILTER_ID) ? readBilledProducts() : [],
  ])
  return { onChosen, onAny: new Set(billed) }
}
