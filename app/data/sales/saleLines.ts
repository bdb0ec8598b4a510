import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getByIndexRange } from '../../storage/reads/queries'
import { idValueForms, lookupValueForms } from '../../storage/reads/rows'
import { enrichSaleItemsWithVariantNames } from '../products/productLookups'
import { indexKeys, readByIndex, type Shop, uniqueRows } from '../records/storedRows'
import { findSaleRowByAnyId } from './findSale'
import { dedupeMergeSaleItemRows, extractEmbeddedSaleItems, linesOfSale } from './mergeSaleLines'
import { SALE_LINE_TABLES, type SaleLineRow } from './storedSales'

export type SaleWithItems = StoredSale & {
  items: StoredSaleLine[]
  /** This device does not hold it. */
  _loadedFromServerOnly?: true
}

/** Line 10 comes after line 2, which the order of the keys as text would not give. */
const inBillOrder = new Intl.Collator('en', { numeric: true })

type References = [index: string, values: readonly unknown[]][]

const referencesById = (sales: readonly StoredSale[], byLocalId = sales): References => [
  ['table_sale_id', sales.flatMap(sale => [sale.server_id, sale.id]).flatMap(idValueForms)],
  ['table_local_sale_id', byLocalId.map(sale => sale.local_id)],
]

const referencesByNumber = (sales: readonly StoredSale[]): References => [
  ['table_sale_number', sales.flatMap(sale => lookupValueForms(sale.sale_number))],
]

export const byPosition = (a: StoredSaleLine, b: StoredSaleLine) =>
  inBillOrder.compare(a.pk ?? '', b.pk ?? '')

const hasAny = async (index: string, range: IDBKeyRange) =>
  (await getByIndexRange('tables', index, range, 1)).length > 0

/** Every stored row that may be a line of these sales. Only where ids find none can the number be all that is known. */
async function readLineRows(sales: readonly StoredSale[], shop: Shop): Promise<StoredSaleLine[]> {
  const [hasOtherTable, hasTextIds] = await Promise.all([
    hasAny('table', IDBKeyRange.only('sale_item')),
    hasAny('table_sale_id', IDBKeyRange.bound(['sale_items', ''], ['sale_items', []])),
  ])
  // Hardly any device has lines in these forms, and asking for them bill by bill takes three times the requests.
  const tables = hasOtherTable ? SALE_LINE_TABLES : ['sale_items']
  const isPossible = (index: string, value: unknown) =>
    hasOtherTable || hasTextIds || index !== 'table_sale_id' || typeof value === 'number'
  const read = async (references: References) => {
    const found = await Promise.all(
      references.map(([index, values]) =>
        readByIndex<StoredSaleLine>(
          index,
          tables,
          [...new Set(values)].filter(value => isPossible(index, value)),
          shop,
        ),
      ),
    )
    return found.flat()
  }
  // The lines of a bill that the server knows carry its id, unless it was edited here. A list relies on that.
  const isSettled = (sale: StoredSale) => sales.length > 1 && serverIdOf(sale) > 0 && !sale._local_updated
  const known = await read(
    referencesById(
      sales,
      sales.filter(sale => !isSettled(sale)),
    ),
  )
  const found = new Set(known.map(line => line.sale_id))
  const without = sales.filter(
    sale => !(isSettled(sale) && found.has(serverIdOf(sale))) && linesOfSale(sale, known).length === 0,
  )
  const others =
    without.length > 0 ? await read([...referencesById([], without), ...referencesByNumber(without)]) : []
  return uniqueRows([...known, ...others]).sort(byPosition)
}

export async function getSaleItemRowsForSale(sale: StoredSale, shop?: Shop): Promise<StoredSaleLine[]> {
  return readLineRows([sale], shop ?? (await getCurrentUserContext()))
}

/** The same for whoever changes the lines in this transaction; deleted ones are among them. */
export async function readLinesToChange(tx: WriteTransaction, sale: StoredSale): Promise<SaleLineRow[]> {
  const found = await Promise.all(
    [...referencesById([sale]), ...referencesByNumber([sale])].flatMap(([index, values]) =>
      indexKeys(SALE_LINE_TABLES, values).map(key => tx.getAllByIndex<SaleLineRow>('tables', index, key)),
    ),
  )
  return uniqueRows(found.flat())
}

/** The lines of each sale as screens show them. All are read at once: a list of bills asks for many. */
export async function readSaleLines(sales: readonly StoredSale[], shop?: Shop): Promise<StoredSaleLine[][]> {
  const embedded = sales.map(extractEmbeddedSaleItems)
  const others = sales.filter((_, index) => !embedded[index])
  const rows = others.length > 0 ? await readLineRows(others, shop ?? (await getCurrentUserContext())) : []
  return sales.map((sale, index) =>
    dedupeMergeSaleItemRows(embedded[index] ?? linesOfSale(sale, rows)).map(stripStoreFields),
  )
}

export async function attachSaleLines(sale: StoredSale, shop?: Shop): Promise<SaleWithItems> {
  const [lines = []] = await readSaleLines([sale], shop)
  const items = await enrichSaleItemsWithVariantNames(lines)
  return { ...stripStoreFields(sale), items: [...items] }
}

/** A sale with its lines, by any of its ids or its number. */
export async function getLocalSaleById(id: unknown): Promise<SaleWithItems | null> {
  const sale = await findSaleRowByAnyId(id)
  return sale && attachSaleLines(sale)
}
