import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/records'
import { idValueForms } from '../../storage/rows'
import type { TableRow } from '../../storage/schema'
import type { WriteTransaction } from '../../storage/writeTogether'
import { enrichSaleItemsWithVariantNames } from '../products/productLookups'
import { findSaleRowByAnyId, saleNumberLookupKeys } from './findSale'
import { dedupeMergeSaleItemRows, extractEmbeddedSaleItems, linesOfSale } from './mergeSaleLines'
import { indexKeys, readByIndex, SALE_LINE_TABLES, type Shop, uniqueRows } from './storedSales'

export type SaleWithItems = StoredSale & { items: StoredSaleLine[] }

/** Line 10 comes after line 2, which the order of the keys as text would not give. */
const inBillOrder = new Intl.Collator('en', { numeric: true })

/** Where the lines of a sale may be found: under its ids, or its number while only that is known. */
const lineReferences = (sale: StoredSale): [index: string, values: readonly unknown[]][] => [
  ['table_sale_id', [sale.server_id, sale.id].flatMap(idValueForms)],
  ['table_local_sale_id', [sale.local_id]],
  ['table_sale_number', saleNumberLookupKeys(sale.sale_number)],
]

const byPosition = (a: StoredSaleLine, b: StoredSaleLine) => inBillOrder.compare(a.pk ?? '', b.pk ?? '')

/** Every stored row that may be a line of the sale. */
export async function getSaleItemRowsForSale(sale: StoredSale, shop?: Shop): Promise<StoredSaleLine[]> {
  const scope = shop ?? (await getCurrentUserContext())
  const found = await Promise.all(
    lineReferences(sale).map(([index, values]) =>
      readByIndex<StoredSaleLine>(index, SALE_LINE_TABLES, values, scope),
    ),
  )
  return uniqueRows(found.flat()).sort(byPosition)
}

/** The same for whoever changes the lines in this transaction; deleted ones are among them. */
export async function readLinesToChange(tx: WriteTransaction, sale: StoredSale): Promise<TableRow[]> {
  const found = await Promise.all(
    lineReferences(sale).flatMap(([index, values]) =>
      indexKeys(SALE_LINE_TABLES, values).map(key => tx.getAllByIndex('tables', index, key)),
    ),
  )
  return uniqueRows(found.flat())
}

/** The lines of a sale as screens show them, each once. */
export async function readSaleLines(sale: StoredSale, shop?: Shop): Promise<StoredSaleLine[]> {
  const lines = extractEmbeddedSaleItems(sale) ?? linesOfSale(sale, await getSaleItemRowsForSale(sale, shop))
  return dedupeMergeSaleItemRows(lines).map(stripStoreFields)
}

export async function attachSaleLines(sale: StoredSale, shop?: Shop): Promise<SaleWithItems> {
  const items = await enrichSaleItemsWithVariantNames(await readSaleLines(sale, shop))
  return { ...stripStoreFields(sale), items: [...items] }
}

/**
 * A sale with its lines, by any of its ids or its number. With `includeMeta` the rows come as they are stored, each
 * once, for those who write them back.
 */
export async function getLocalSaleById(
  id: unknown,
  { includeMeta = false } = {},
): Promise<SaleWithItems | null> {
  const sale = await findSaleRowByAnyId(id)
  if (!sale) return null
  if (!includeMeta) return attachSaleLines(sale)

  const lines = new Map<string, StoredSaleLine>()
  for (const row of await getSaleItemRowsForSale(sale)) {
    if (row._local_deleted) continue
    const serverId = serverIdOf(row)
    const key = serverId ? `server:${serverId}` : `local:${row.local_id || row.pk}`
    const isServerRow = SALE_LINE_TABLES.some(table => row.pk === `${table}:${serverId}`)
    if (!lines.has(key) || isServerRow) lines.set(key, row)
  }
  return { ...sale, items: [...lines.values()] }
}
