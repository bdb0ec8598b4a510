/*
 * Builds the rows of a report by supplier from products, trade sums and names. The generator adds
 * up present stock under each supplier's key, and the map it returns goes into the row builder,
 * where trades and names are looked up by the same keys. A supplier needs only one of the two,
 * stock entry or trade, to get a row; the missing half is filled with zeros.
 */
import { toCents } from '../../../../../common/money'
import { stockOf, unitCostOf } from '../../../../../common/products/summary'
import { firstText } from '../../../../../common/text/cleanText'
import { readNumber } from '../../../../../common/text/numbers'
import type { Product } from '../../../../data/products/product'
import { noTrade, type TradeSums } from '../../../../data/reports/suppliers/trade'
import { NO_SUPPLIER, supplierKeyOf } from '../../../../data/suppliers/supplierKey'
import { collator } from '../../model/orderProducts'

export interface StockNow {
  quantity: number
  cost: number
  sale: number
}

export interface SupplierReportRow extends TradeSums {
  key: string
  name: string
  stock: StockNow
}

interface Listed {
  name: string
  stock: StockNow
}

/** What is in stock now, by supplier. Pauses now and then, so that a screen can draw in between. */
export function* sumStockInSteps(
  products: readonly Product[],
): Generator<undefined, ReadonlyMap<string, Listed>> {
  const suppliers = new Map<string, Listed>()
  let counted = 0
  for (const product of products) {
    const [key, quantity] = [supplierKeyOf(product), stockOf(product)]
    // The first product of a supplier makes his entry; later ones add to the same object in place.
    const supplier = suppliers.get(key) ?? {
      name: '',
      stock: { quantity: 0, cost: 0, sale: 0 },
    }
    suppliers.set(key, supplier)
    // A deleted supplier is still known by the name on his products.
    if (!supplier.name && !/^\s*supplier\s*#\s*\d+\s*$/i.test(String(product.supplier_name)))
      supplier.name = firstText(product.supplier_name)
    supplier.stock.quantity += quantity
    // Converted product by product, so that the sum only ever adds cents: 100 pieces at a unit
    // cost of 60 add 600,000.
    supplier.stock.cost += toCents(quantity * unitCostOf(product))
    supplier.stock.sale += toCents(quantity * (readNumber(product.selling_price) ?? 0))
    // Pauses after products 512, 1024 and so on. The map is the generator's return value, so a
    // caller must step with `next()` until done; a `for...of` loop would drop it.
    if (++counted % 512 === 0) yield
  }
  return suppliers
}

/** Everybody of whom something is listed, was delivered or was sold; the most profitable first. */
export function buildSupplierReportRows(
  suppliers: ReadonlyMap<string, Listed>,
  trades: ReadonlyMap<string, TradeSums>,
  names: ReadonlyMap<string, string>,
): SupplierReportRow[] {
  const traded = [...trades].filter(
    ([, { added, sold }]) => added.quantity > 0 || sold.value > 0 || sold.quantity > 0,
  )
  return [...new Set([...suppliers.keys(), ...traded.map(([key]) => key)])]
    .map(key => {
      const listed = suppliers.get(key)
      // With `||`, an empty name counts as none: first the names given, then the name from his
      // products, then "Supplier #3".
      const known = key === NO_SUPPLIER ? 'No supplier' : names.get(key) || listed?.name
      return {
        key,
        name: known || `Supplier #${key}`,
        stock: listed?.stock ?? { quantity: 0, cost: 0, sale: 0 },
        ...(trades.get(key) ?? noTrade()),
      }
    })
    .sort(
      (a, b) =>
        b.sold.profit - a.sold.profit || b.added.cost - a.added.cost || collator.compare(a.name, b.name),
    )
}
