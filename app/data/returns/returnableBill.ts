import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readReturnedProducts } from '../../../common/sale/exchangeLines'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import {
  type EarlierReturn,
  isBillExchangeReturnLine,
  type ReturnableLine,
  returnedQuantities,
} from '../../../common/sale/returnValue'
import { type BillOrigin, originOfBill, originOfToken } from '../../../common/sale/tokenOrigin'
import { plainText } from '../../../common/text/cleanText'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { RowOf, TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import { findShopRow } from '../records/shopRows'
import { indexKeys, isVisible, type Shop, uniqueRows } from '../records/storedRows'
import { saleNumberLookupKeys } from '../sales/findSale'
import { dedupeMergeSaleItemRows, linesOfSale } from '../sales/mergeSaleLines'
import { newestSales } from '../sales/newestSales'
import { byPosition } from '../sales/saleLines'
import { SALE_LINE_TABLES, SALE_TABLES, type SaleLineRow, type SaleRow } from '../sales/storedSales'
import { toExchangeToken } from './exchangeTokens'

type Source = Pick<WriteTransaction, 'getAllByIndex'>

/** A bill by its ids; by its number only where it has none, since numbers are not unique. */
export type BillReference = Pick<StoredSale, 'id' | 'server_id' | 'local_id' | 'sale_number'>

/** A stored bill with all that decides what of it may still come back, and for how much. */
export interface ReturnableBill extends BillOrigin {
  sale: SaleRow
  lines: ReturnableLine[]
}

/** What a screen that shows such a bill has to follow. */
export const RETURN_KINDS = ['sales', 'sale_items', 'refunds', 'refund_items', 'exchange_tokens'] as const

export const BILL_NOT_HERE =
  'Original sale is not available in this branch’s offline database. Sync the bill and reopen it before refunding.'

/** Null when this branch has no such bill on this device. Also from within a transaction, which gives its `shop`. */
export async function readReturnableBill(
  reference: BillReference,
  shop?: Shop,
  source: Source = { getAllByIndex },
): Promise<ReturnableBill | null> {
  const reader = readerOf(source, shop ?? (await getCurrentUserContext()))
  const sale = await reader.findSale(reference)
  if (!sale) return null
  const [lines, earlier] = await Promise.all([readLines(reader, sale), readEarlierReturns(reader, sale)])
  const returned = returnedQuantities(lines, earlier)
  return {
    sale,
    lines: lines.map((line, position) => ({ line, returned: returned[position] ?? 0 })),
    ...(await readWorth(reader, sale, lines)),
  }
}

/** Of several bills on credit the one that names whose debt goods come off. One refund cannot stand on two accounts. */
export function requireOneDebtor(bills: readonly StoredSale[], refusal: string): StoredSale | undefined {
  const accounts = new Map(
    bills.map(sale => {
      const { employee_id, customer_local_id, customer_id, customer_phone } = sale
      const customer = customer_local_id || customer_id || customer_phone
      return [employee_id ? `employee ${employee_id}` : String(customer), sale]
    }),
  )
  if (accounts.size > 1) throw new Refusal(refusal)
  return accounts.values().next().value
}

/** The bill that goods are taken back from, as it stands in this transaction. */
export async function requireReturnableBill(
  tx: Source,
  reference: BillReference,
  shop: Shop,
  missing: string,
) {
  const bill = await readReturnableBill(reference, shop, tx)
  if (!bill) throw new Refusal(missing)
  // Such a bill, or its last edit, is booked once more when its products have their ids, and then with other lines.
  const isHeld = bill.sale._server_sync_hold && !serverIdOf(bill.sale)
  const waits = ({ line }: ReturnableLine) =>
    Boolean(line._local_product_unresolved) && !isServerId(line.product_id)
  if (isHeld || bill.lines.some(waits)) {
    throw new Refusal('This bill has a new product that the server does not know yet. Sync, then try again.')
  }
  return bill
}

type Reader = ReturnType<typeof readerOf>

function readerOf(source: Source, shop: Shop) {
  async function read<Row extends RowOf<object> = TableRow>(
    tables: readonly string[],
    index: string,
    values: readonly unknown[],
  ) {
    const found = await Promise.all(
      indexKeys(tables, values).map(key =>
        source.getAllByIndex<Row & { _local_deleted?: boolean }>('tables', index, key),
      ),
    )
    return found.flat().filter(row => isVisible(row, shop) && !row._local_deleted)
  }
  return {
    async findSale(sale: BillReference) {
      const ids = { server_id: serverIdOf(sale) || null, local_id: sale.local_id }
      if (ids.server_id || ids.local_id) return findShopRow('sales', ids, shop, source)
      const numbers = saleNumberLookupKeys(sale.sale_number)
      return newestSales(await read<SaleRow>(SALE_TABLES, 'table_sale_number', numbers))[0] ?? null
    },
    async findToken(id: unknown) {
      const [row] = id ? await read(['exchange_tokens', 'exchange_token'], 'table_token_id', [id]) : []
      return row && toExchangeToken(row)
    },
    async partsOf<Row extends RowOf<object> = TableRow>(sale: StoredSale, tables: readonly string[]) {
      const found = await Promise.all([
        read<Row>(tables, 'table_sale_id', [serverIdOf(sale) || null]),
        read<Row>(tables, 'table_local_sale_id', [sale.local_id]),
      ])
      return uniqueRows(found.flat())
    },
  }
}

async function readLines(reader: Reader, sale: StoredSale): Promise<StoredSaleLine[]> {
  const rows = await reader.partsOf<SaleLineRow>(sale, SALE_LINE_TABLES)
  return dedupeMergeSaleItemRows(linesOfSale(sale, rows.sort(byPosition)))
}

/** Refunds and tokens reach every till of the branch; the marks on a line don't say how much came back. */
async function readEarlierReturns(reader: Reader, sale: StoredSale): Promise<EarlierReturn[]> {
  const [refunds, items, tokens] = await Promise.all([
    reader.partsOf(sale, ['refunds', 'refund']),
    reader.partsOf(sale, ['refund_items', 'refund_item']),
    reader.partsOf(sale, ['exchange_tokens', 'exchange_token']),
  ])
  const undone = refunds.filter(({ status }) => ['cancelled', 'void', 'deleted'].includes(plainText(status)))
  const isUndone = (item: TableRow) =>
    undone.some(refund => refund.local_id === item.local_refund_id || serverIdOf(refund) === item.refund_id)
  const once = (rows: TableRow[]) => [...new Map(rows.map(row => [row.local_id ?? row.pk, row])).values()]
  return [
    ...once(items).filter(item => !isUndone(item)),
    ...once(tokens).flatMap(token => (readReturnedProducts(token.products) ?? []).map(one => ({ ...one }))),
  ]
}

/** Goods may have been exchanged several times; `later` are the bills that led here. */
async function readWorth(
  reader: Reader,
  sale: StoredSale,
  lines: readonly StoredSaleLine[],
  later: readonly unknown[] = [],
): Promise<BillOrigin> {
  const origins = new Map<unknown, BillOrigin>()
  const seen = [...later, sale.pk]
  for (const { exchange_token_id: id, exchange_original_bill: number } of lines.filter(
    isBillExchangeReturnLine,
  )) {
    if (origins.has(id ?? number)) continue
    const token = await reader.findToken(id)
    if (token?.paid_by) {
      origins.set(id, originOfToken(token))
      continue
    }
    const origin = await reader.findSale({ sale_number: String(number ?? '') })
    if (!origin || seen.includes(origin.pk)) continue
    origins.set(id ?? number, await readWorth(reader, origin, await readLines(reader, origin), seen))
  }
  return originOfBill(sale, lines, origins)
}
