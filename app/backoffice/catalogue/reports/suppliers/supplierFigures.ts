import { toCents } from '../../../../../common/money'
import { stockOf, unitCostOf } from '../../../../../common/products/summary'
import { firstText } from '../../../../../common/text/cleanText'
import { readNumber } from '../../../../../common/text/numbers'
import type { Product } from '../../../../data/products/product'
import { noTrade, type Trade } from '../../../../data/reports/suppliers/trade'
import { NO_SUPPLIER, supplierKeyOf } from '../../../../data/suppliers/supplierKey'

export interface StockNow {
  quantity: number
  cost: number
  sale: number
}

export interface SupplierReportRow extends Trade {
  key: string
  name: string
  stock: StockNow
}

/** Everybody of whom something is listed, was delivered or was sold; the most profitable first. */
export function buildSupplierReportRows(
  products: readonly Product[],
  trades: ReadonlyMap<string, Trade>,
  names: ReadonlyMap<string, string>,
): SupplierReportRow[] {
  const rows = new Map<string, SupplierReportRow>()
  function rowOf(key: string): SupplierReportRow {
    const row = rows.get(key) ?? {
      key,
      name: key === NO_SUPPLIER ? 'No supplier' : (names.get(key) ?? ''),
      stock: { quantity: 0, cost: 0, sale: 0 },
      ...(trades.get(key) ?? noTrade()),
    }
    rows.set(key, row)
    return row
  }
  for (const product of products) {
    const [row, stock] = [rowOf(supplierKeyOf(product)), stockOf(product)]
    // A deleted supplier is still known by the name on his products.
    if (!row.name && !/^\s*supplier\s*#\s*\d+\s*$/i.test(String(product.supplier_name)))
      row.name = firstText(product.supplier_name)
    row.stock.quantity += stock
    row.stock.cost += toCents(stock * unitCostOf(product))
    row.stock.sale += toCents(stock * (readNumber(product.selling_price) ?? 0))
  }
  for (const [key, { added, sold }] of trades)
    if (added.quantity > 0 || sold.value > 0 || sold.quantity > 0) rowOf(key)
  return [...rows.values()]
    .map(row => ({ ...row, name: row.name || `Supplier #${row.key}` }))
    .sort(
      (a, b) => b.sold.profit - a.sold.profit || b.added.cost - a.added.cost || a.name.localeCompare(b.name),
    )
}
