/*
 * Gathers the sales, stock movements and supplier bills that the supplier figures are worked out
 * from. Sale lines are stored apart from their sales, so they are first filed under every key that
 * could name their sale, and withLines then looks them up sale by sale. That happens lazily, as
 * the sales are walked through, and the result can be walked through only once.
 */
import type { StoredSale, StoredSaleLine } from '../../../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../../../common/sale/saleNumber'
import { getCurrentUserContext } from '../../../../auth/scope'
import { listRecords } from '../../../../data/records/listRecords'
import {
  dedupeMergeSaleItemRows,
  linesOfSale,
  readEmbeddedLines,
} from '../../../../data/sales/mergeSaleLines'
import { getLocalSales } from '../../../../data/sales/salesLists'
import { SALE_LINE_TABLES } from '../../../../data/sales/storedSales'
import { readMovementsOfBranch } from '../../../../data/stock/movementReads'
import { buildSupplierBillIndexes, resolveMovementBillLabel } from '../../../../data/suppliers/billOfMovement'
import { mapInSlices } from '../../../../storage/database/pacing'
import { getAllFromTablesByTableMulti } from '../../../../storage/reads/rows'
import type { History } from './supplierFigures'

/** All that the branch has sold and received, as far as this device has it. */
export async function readHistory(): Promise<History> {
  const shop = await getCurrentUserContext()
  const [sales, rows, movements, bills] = await Promise.all([
    getLocalSales(),
    getAllFromTablesByTableMulti<StoredSaleLine>(SALE_LINE_TABLES, shop.branch_id),
    readMovementsOfBranch(shop),
    listRecords('supplier_bills').then(buildSupplierBillIndexes),
  ])
  // A row may lie here under up to three keys, and a key may hold many rows.
  const filed = new Map<string, StoredSaleLine[]>()
  await mapInSlices(rows, row => {
    for (const key of keysOf(row.sale_id, row.local_sale_id, row.sale_number)) {
      const others = filed.get(key)
      if (others) others.push(row)
      else filed.set(key, [row])
    }
  })
  return {
    sales: withLines(sales, filed),
    movements,
    billOf: movement => resolveMovementBillLabel(movement, bills),
  }
}

/**
 * The kind is part of the key, so that an id 12 does not meet a local id or a bill number 12.
 * Missing names give no key; otherwise all rows lacking one would be filed together.
 */
function keysOf(id: unknown, localId: unknown, number: unknown): string[] {
  const names = { id, localId, number: normalizeSaleNumberKey(number) }
  return Object.entries(names).flatMap(([kind, name]) => (name ? `${kind}:${name}` : []))
}

/** Two bills may share a number: a row that only its number places counts once. */
function* withLines(sales: readonly StoredSale[], filed: ReadonlyMap<string, StoredSaleLine[]>) {
  const counted = new Set<StoredSaleLine>()
  for (const sale of sales) {
    const keys = keysOf(sale.id ?? sale.server_id, sale.local_id, sale.sale_number)
    // The Set removes repeats, as the same row is found once for each key that it shares with the
    // sale.
    const rows = linesOfSale(sale, [...new Set(keys.flatMap(key => filed.get(key) ?? []))])
    const own = rows.filter(row => !counted.has(row))
    for (const row of own) counted.add(row)
    // Asks for `rows`, not `own`: if an earlier sale has counted all of them, this one gives no
    // lines. Falling back to the embedded lines would count the same goods twice.
    yield { sale, lines: rows.length > 0 ? dedupeMergeSaleItemRows(own) : readEmbeddedLines(sale) }
  }
}
