import { toReportBills } from '../../../../common/reports/bills'
import { isWithin } from '../../../../common/reports/period'
import { addDays, formatBusinessDateYmd, setCachedBusinessTimeZone } from '../../../../common/time/time'
import { answer, walk } from '../../../storage/database/requests'
import type { StoreName, TableRow } from '../../../storage/database/schema'
import type { Product } from '../../products/product'
import { newestSales } from '../../sales/newestSales'
import type { StockMovement } from '../../stock/stockMovement'
import type { SupplierBill } from '../../suppliers/billNumbers'
import { buildSupplierBillIndexes, resolveMovementBillLabel } from '../../suppliers/billOfMovement'
import { sumTrade } from '../suppliers/trade'
import { readLines } from './readPeriod'
import { namesOf, type Place, readDays, readRows, readStore } from './readRows'

const ROWS_AT_ONCE = 2_000
const DAYS_AT_ONCE = 31

let newest = 0

/** Nobody waits for the sums any more. */
export function endSupplierTrade(): void {
  newest += 1
}

/** What a branch has received and sold since it began, by supplier: years pass through, and only sums are kept. */
export async function readSupplierTrade(place: Place) {
  setCachedBusinessTimeZone({ timezone: place.zone })
  const own = ++newest
  const checkWanted = () => {
    if (own !== newest) throw new Error('The supplier reports were closed')
  }

  async function* rowsOf<Row extends TableRow>(store: StoreName): AsyncGenerator<Row[]> {
    for (let last: string | undefined = ''; last !== undefined; ) {
      checkWanted()
      const range = IDBKeyRange.lowerBound(last, true)
      const rows: Row[] = await answer((await readStore(store)).getAll(range, ROWS_AT_ONCE))
      yield rows.filter(row => !row.deleted_at && Number(row.branch_id) === place.branchId)
      last = rows.length < ROWS_AT_ONCE ? undefined : rows.at(-1)?.pk
    }
  }

  async function* sales() {
    const today = formatBusinessDateYmd()
    for (let start = await firstDay(place.branchId); start <= today; start = addDays(start, DAYS_AT_ONCE)) {
      checkWanted()
      const source = { ...place, days: { start, end: addDays(start, DAYS_AT_ONCE - 1) } }
      const stored = newestSales(await readDays('sales', place, source.days))
      const bills = toReportBills(stored, place.zone).filter(({ day }) => isWithin(day, source.days))
      const lines = await readLines(source, bills)
      yield bills.map(bill => ({ sale: bill.sale, lines: lines.get(bill) ?? [] }))
    }
  }

  const products: Product[] = []
  for await (const rows of rowsOf<TableRow & Product>('products')) products.push(...rows)
  const bills = buildSupplierBillIndexes(
    (await readRows('table', tableRanges())) as unknown as SupplierBill[],
  ) // that kind alone
  const billOf = (movement: StockMovement) => resolveMovementBillLabel(movement, bills)
  return sumTrade(
    { sales: sales(), movements: rowsOf<TableRow & StockMovement>('stock_movements'), billOf },
    products,
  )
}

const tableRanges = () => namesOf('supplier_bills').map(only => ({ only }))

/** The day before the oldest bill. */
async function firstDay(branchId: number): Promise<string> {
  let first = addDays(formatBusinessDateYmd(), 1)
  const index = (await readStore('tables')).index('table_branch_created')
  for (const name of namesOf('sales'))
    await walk<TableRow>(index, IDBKeyRange.bound([name, branchId], [name, branchId, []]), 'next', row => {
      first = [first, addDays(String(row.created_at).slice(0, 10), -1)].sort()[0] ?? first
      return false
    })
  return first
}
