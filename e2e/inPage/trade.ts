import { authService } from '../../app/auth/authService'
import { getCurrentUserContext } from '../../app/auth/scope'
import {
  closeHeldBill,
  getHeldBillHistory,
  getHeldBills,
  saveHeldBill,
} from '../../app/data/heldBills/heldBills'
import { findProductRow } from '../../app/data/products/productLookups'
import { createProduct, updateLocalProduct } from '../../app/data/products/productWrites'
import { setArrivalSource } from '../../app/data/registers/arrival'
import { getCurrentSession } from '../../app/data/registers/currentSession'
import { generateExchangeToken } from '../../app/data/returns/generateExchangeToken'
import { processRefund } from '../../app/data/returns/processRefund'
import { readReturnableBill } from '../../app/data/returns/returnableBill'
import { listPendingSales } from '../../app/data/sales/pending/records'
import { getLocalSaleById } from '../../app/data/sales/saleLines'
import { setTillSession } from '../../app/data/sales/tillSession'
import { createStockAdjustment } from '../../app/data/stock/recordMovement'
import { serverIdOf } from '../../app/storage/database/records'
import { UNSENT } from '../../app/storage/database/schema'
import { setScopeSource } from '../../app/storage/database/scope'
import { setComingSource } from '../../app/storage/live/useRecordsComing'
import { listOutbox } from '../../app/storage/outbox/outbox'
import { getAll } from '../../app/storage/reads/queries'
import { readLocalLines } from '../../app/sync/integrity/localLines'
import { areRecordsComing, awaitArrival } from '../../app/sync/service/arrival'
import { sumOf } from '../../common/money'
import { soldProductId } from '../../common/products/stock'
import { INTEGRITY_TABLES, type IntegrityTable, isIntegrityTable } from '../../common/records/fingerprints'
import { isServerId } from '../../common/records/ids'
import { Refusal } from '../../common/refusal'
import { counterServices } from './counter'
import { moneyServices } from './money'
import { pay, payOnce } from './pay'

/** What was sold of each product; products go by the local id that the device gave them which made them. */
type Lines = Record<string, number>

const PRICE = 100

async function toItems(lines: Lines) {
  return Promise.all(
    Object.entries(lines).map(async ([localId, quantity]) => {
      const product = await findProductRow(localId)
      if (!product) throw new Error(`This device does not have the product ${localId}.`)
      const id = serverIdOf(product) || null
      const own = { source_product_id: localId, _local_product_unresolved: id === null }
      return {
        product_id: id,
        ...own,
        product_name: String(product.product_name),
        quantity,
        unit_price: PRICE,
      }
    }),
  )
}

async function findHeld(notes: string) {
  const bills = [...(await getHeldBills()), ...(await getHeldBillHistory(Number.POSITIVE_INFINITY))]
  return bills.find(bill => bill.notes === notes)
}

async function paidInCash(lines: Lines) {
  const amount = PRICE * sumOf(Object.values(lines), quantity => quantity)
  return { items: await toItems(lines), payments: [{ method: 'cash', amount }] }
}

/**
 * What the random test does at a device, as the screens do it. Whoever did not hear the end of a step takes it again
 * with the same ids. No part of the product imports this.
 */
const services = {
  ...moneyServices,
  ...counterServices,

  async hasProducts(localIds: string[]): Promise<boolean> {
    return (await Promise.all(localIds.map(id => findProductRow(id)))).every(Boolean)
  },

  async addProduct(localId: string, stock: number): Promise<void> {
    if (await findProductRow(localId)) return
    const context = await getCurrentUserContext()
    const { business_id, branch_id } = context
    const place = { business_id: Number(business_id), branch_id: Number(branch_id) }
    const import_operation = { id: localId, quantity: stock, ...place }
    const fields = { product_name: `Soap ${localId.slice(0, 4)}`, selling_price: PRICE, average_cost: 60 }
    await createProduct({ ...fields, initial_stock: stock, import_operation }, context)
  },

  async sell(billId: string, lines: Lines): Promise<void> {
    await payOnce(billId, () => paidInCash(lines))
  },

  /** False while this device does not have the bill, or does not know what was sold. */
  async canEdit(billId: string): Promise<boolean> {
    const sale = await getLocalSaleById(billId)
    if (!sale?.items.length || (sale._server_sync_hold && !serverIdOf(sale))) return false
    const products = sale.items.map(
      line => isServerId(line.product_id) || findProductRow(soldProductId(line)),
    )
    return (await Promise.all(products)).every(Boolean)
  },

  async editBill(stepId: string, billId: string, lines: Lines): Promise<void> {
    const fields = { is_edited_sale: true, ...(await paidInCash(lines)) }
    await pay({ commit_id: stepId, kind: 'update', sale_id: billId }, fields)
  },

  async hold(notes: string, lines: Lines): Promise<void> {
    if (await findHeld(notes)) return
    const items = (await toItems(lines)).map(line => ({ ...line, line_total: line.quantity * PRICE }))
    await saveHeldBill({ items, notes })
  },

  /** False while this device does not have the bill. */
  async retrieve(notes: string): Promise<boolean> {
    const bill = await findHeld(notes)
    if (bill) await closeHeldBill(bill, 'retrieved')
    return bill !== undefined
  },

  async moveStock(stepId: string, product: string, change: number): Promise<void> {
    const movements = await getAll('stock_movements')
    if (movements.some(({ notes }) => String(notes).includes(stepId))) return
    await createStockAdjustment(product, change > 0 ? 'add' : 'remove', Math.abs(change), { notes: stepId })
  },

  async setPrice(product: string, selling_price: number): Promise<void> {
    await updateLocalProduct(product, { selling_price })
  },

  /** Goods of a bill come back. Gives what they were worth, or null when this device refuses them. */
  async takeBack(
    stepId: string,
    way: 'refund' | 'exchange',
    billId: string,
    product: string,
    quantity: number,
  ): Promise<number | null> {
    const ids = [product, String(serverIdOf((await findProductRow(product)) ?? {}))]
    const bill = await readReturnableBill({ local_id: billId })
    const sold = bill?.lines.find(({ line }) => ids.includes(soldProductId(line)))
    // Also without the line: the step may have been done before the bill lost it.
    const choices = [{ line: {}, returned: 0, ...sold, quantity }]
    const request = { local_id: stepId, sale: { local_id: billId }, choices }
    try {
      return (await (way === 'refund' ? processRefund(request) : generateExchangeToken(request))).amount
    } catch (error) {
      if (error instanceof Refusal) return null
      throw error
    }
  },

  /** What still has to reach the server. */
  async unsent(): Promise<string[]> {
    // They come first: a bill that is booked meanwhile is in the outbox by then.
    const bills = await listPendingSales()
    const entries = await listOutbox(UNSENT, { strict: true })
    return [
      ...entries.map(({ entity, action, status, reason }) => `${entity} ${action}: ${status}, ${reason}`),
      ...bills.map(({ sale_id, refusal }) => `bill ${sale_id}: ${refusal ?? 'waits'}`),
    ]
  },

  /** Every record that is compared with the server, as the line by which it is compared. */
  async lines(): Promise<Record<string, string[]>> {
    const place = await getCurrentUserContext()
    const tables = Object.keys(INTEGRITY_TABLES) as IntegrityTable[] // the table's own keys
    const read = async (table: IntegrityTable) => (await readLocalLines(table, place)).map(({ line }) => line)
    return Object.fromEntries(await Promise.all(tables.map(async table => [table, await read(table)])))
  },

  /** In which this window works. */
  async branch(): Promise<string> {
    return String((await authService.getUser())?.branch_name)
  },

  /** Records that still lie here as if the server did not know them. */
  async strays(): Promise<string[]> {
    const rows = await Promise.all(
      (['tables', 'products', 'stock_movements'] as const).map(name => getAll(name)),
    )
    return rows.flat().flatMap(row => {
      // Lines that an edit replaced before the server knew the sale stay as deleted ones.
      const isStray = !serverIdOf(row) && !row.deleted_at && isIntegrityTable(row.table ?? '')
      return isStray ? [row.pk] : []
    })
  },
}

setScopeSource(getCurrentUserContext)
// What a new device does not know yet, it has to leave alone here as well.
setArrivalSource(awaitArrival)
setComingSource(areRecordsComing)
setTillSession({ getRegisterSession: getCurrentSession, getCashierName: () => null })
/** A window that closes may still be at a step while the other one takes it again, and both would do it. */
const oneAtATime = Object.entries<(...given: never[]) => unknown>(services).map(([name, take]) => [
  name,
  (...given: never[]) => navigator.locks.request('random step', () => take(...given)),
])
Reflect.set(window, 'tradeServices', Object.fromEntries(oneAtATime))
