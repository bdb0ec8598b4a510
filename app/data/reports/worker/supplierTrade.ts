/*
 * Sums by supplier what a branch has received and sold over its whole history, without holding
 * that history in memory. Products are read first, as a whole; sales and stock movements then pass
 * through generators in portions, which sumTrade takes in. The module keeps one run:
 * readSupplierTrade starts it and returns the sums, readSupplierLines takes the lines behind them
 * from the same run, and endSupplierTrade drops it. readBilledProducts stands apart and needs only
 * movements and bills.
 */
import { toReportBills } from '../../../../common/reports/bills'
import { isWithin } from '../../../../common/reports/period'
import { addDays, formatBusinessDateYmd, setCachedBusinessTimeZone } from '../../../../common/time/time'
import { answer, walk } from '../../../storage/database/requests'
import type { StoreName, TableRow } from '../../../storage/database/schema'
import type { Product } from '../../products/product'
import { newestSales } from '../../sales/newestSales'
import { type Dated, isLater } from '../../stock/laterMovement'
import { movedAtMs } from '../../stock/saleMovements'
import type { StockMovement } from '../../stock/stockMovement'
import type { SupplierBill } from '../../suppliers/billNumbers'
import { buildSupplierBillIndexes, namesBill, resolveMovementBillLabel } from '../../suppliers/billOfMovement'
import { noTrade, sumTrade, type TradeLines, type TradeSums } from '../suppliers/trade'
import { readLines } from './readPeriod'
import { namesOf, type Place, readDays, readRows, readStore } from './readRows'

const ROWS_AT_ONCE = 2_000
const DAYS_AT_ONCE = 31

/** What a branch has in one store, in portions. */
async function* rowsOf<Row extends TableRow>(store: StoreName, { branchId }: Place): AsyncGenerator<Row[]> {
  // The last key of a portion is where the next begins, so 4,500 rows come as 2,000, 2,000 and
  // 500. The end is told by the rows read, not by those left after the filter, which may be none
  // in the middle.
  for (let last: string | undefined = ''; last !== undefined; ) {
    const range = IDBKeyRange.lowerBound(last, true)
    const rows: Row[] = await answer((await readStore(store)).getAll(range, ROWS_AT_ONCE))
    yield rows.filter(row => !row.deleted_at && Number(row.branch_id) === branchId)
    last = rows.length < ROWS_AT_ONCE ? undefined : rows.at(-1)?.pk
  }
}

type Movement = TableRow & StockMovement

const readBills = async () =>
  buildSupplierBillIndexes(
    (await readRows(
      'table',
      namesOf('supplier_bills').map(only => ({ only })),
    )) as unknown as SupplierBill[], // that kind alone
  )

/** The products that name a supplier's bill, by their id as text. */
export async function readBilledProducts(place: Place): Promise<string[]> {
  const bills = await readBills()
  const latest = new Map<string, Dated>()
  for await (const movements of rowsOf<Movement>('stock_movements', place))
    for (const movement of movements) {
      const [id, dated] = [String(movement.product_id ?? ''), { movement, at: movedAtMs(movement) }]
      if (id && namesBill(movement) && isLater(dated, latest.get(id))) latest.set(id, dated)
    }
  return [...latest].flatMap(([id, { movement }]) => (resolveMovementBillLabel(movement, bills) ? [id] : []))
}

/**
 * newest numbers the runs and held is the promise of the last one. A run that finds its number
 * outdated stops with an error at its next portion.
 */
let newest = 0
let held: ReturnType<typeof sumSupplierTrade> | undefined

/** Nobody waits for the sums any more. */
export function endSupplierTrade(): void {
  newest += 1
  held = undefined
}

/** The lines stay here until somebody opens their supplier: those of hundreds would hold up the page. */
export async function readSupplierTrade(place: Place): Promise<Map<string, TradeSums>> {
  // Held before it is awaited, so that a call of readSupplierLines meanwhile waits for the same
  // run.
  held = sumSupplierTrade(place)
  return new Map([...(await held)].map(([key, { added, sold }]) => [key, { added, sold }]))
}

/** The newest deliveries and bills behind the sums of one supplier. */
export async function readSupplierLines({ key }: { key: string }): Promise<TradeLines> {
  return ((await held)?.get(key) ?? noTrade()).lines
}

/** What a branch has received and sold since it began, by supplier: years pass through, and only sums are kept. */
async function sumSupplierTrade(place: Place) {
  setCachedBusinessTimeZone({ timezone: place.zone })
  const own = ++newest
  const checkWanted = () => {
    if (own !== newest) throw new Error('The supplier reports were closed')
  }

  async function* sales() {
    const today = formatBusinessDateYmd()
    // Stretches of 31 days follow each other without overlap: days 1 to 31, then 32 to 62.
    for (let start = await firstDay(place.branchId); start <= today; start = addDays(start, DAYS_AT_ONCE)) {
      checkWanted()
      const source = { ...place, days: { start, end: addDays(start, DAYS_AT_ONCE - 1) } }
      const stored = newestSales(await readDays('sales', place, source.days))
      // readDays gives a little more than the days; without this filter a bill at the edge would
      // count in two stretches.
      const bills = toReportBills(stored, place.zone).filter(({ day }) => isWithin(day, source.days))
      const lines = await readLines(source, bills)
      yield bills.map(bill => ({ sale: bill.sale, lines: lines.get(bill) ?? [] }))
    }
  }

  const products: Product[] = []
  for await (const rows of rowsOf<TableRow & Product>('products', place)) products.push(...rows)
  const bills = await readBills()
  const billOf = (movement: StockMovement) => resolveMovementBillLabel(movement, bills)
  async function* movements() {
    for await (const rows of rowsOf<Movement>('stock_movements', place)) {
      checkWanted()
      yield rows
    }
  }
  return sumTrade({ sales: sales(), movements: movements(), billOf }, products)
}

/** The day before the oldest bill. */
async function firstDay(branchId: number): Promise<string> {
  // Tomorrow, so that a branch without bills gets no stretch at all.
  let first = addDays(formatBusinessDateYmd(), 1)
  const index = (await readStore('tables')).index('table_branch_created')
  // In IndexedDB arrays sort behind texts, so the range covers every creation time stored as text;
  // the walk stops at its first and oldest row.
  for (const name of namesOf('sales'))
    await walk<TableRow>(index, IDBKeyRange.bound([name, branchId], [name, branchId, []]), 'next', row => {
      // The day in the text may differ by one from the business day, hence one day earlier.
      first = [first, addDays(String(row.created_at).slice(0, 10), -1)].sort()[0] ?? first
      return false
    })
  return first
}
