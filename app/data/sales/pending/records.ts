import { readCents, sumOf, toRupees } from '../../../../common/money'
import { billSums, settle } from '../../../../common/sale/newSale'
import type { Id, SalePayload, SalePayloadItem, StoredSale } from '../../../../common/sale/records'
import { readSetting } from '../../../foundation/settingsStore'
import { lsUnderscore } from '../../../foundation/slot'
import { makePk, PENDING_SALES, type TableRow } from '../../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../../storage/database/writeTogether'
import { getAllByIndex, getById } from '../../../storage/reads/queries'
import { getAllFromTablesByTable } from '../../../storage/reads/rows'
import type { WaitingChange } from '../../merge/waiting'
import { findSaleRowByAnyId } from '../findSale'
import type { SaleLineRow, SaleRow } from '../storedSales'

/** A bill that the customer has paid and that is not a sale of this device yet, or one held back from the server. */
export interface PendingSale {
  /** The sale's `_commit_id`. */
  commit_id: string
  kind: 'create' | 'update'
  /** The sale that an edit changes. */
  sale_id?: Id | null
  saleData: SalePayload
  savedAt: string
  /** It is a sale of this device; the server may know it once it knows all of its products. */
  hold?: boolean
  /** What an edit has moved between two drawers stands there already. */
  isMoneyMoved?: boolean
  /** Why it can't become a sale as it is. A person has to decide. */
  refusal?: string
}

export const pendingSaleKey = (commitId: string) => makePk(PENDING_SALES, null, commitId)

/** Survives a power cut once it resolves: the customer is told that he has paid because of it. */
export async function rememberPendingSale(pending: PendingSale): Promise<void> {
  const { business_id, branch_id } = pending.saleData._scope ?? {}
  const row = {
    ...pending,
    pk: pendingSaleKey(pending.commit_id),
    table: PENDING_SALES,
    local_id: pending.commit_id,
    business_id: Number(business_id),
    branch_id: Number(branch_id),
  }
  await writeTogether(['tables'], tx => tx.put('tables', row), { durability: 'strict' })
}

export async function forgetPendingSale(
  commitId: string,
  durability: 'strict' | 'relaxed' = 'strict',
): Promise<void> {
  await writeTogether(['tables'], tx => tx.delete('tables', pendingSaleKey(commitId)), { durability })
}

/** Changes a record that is still there. False when its sale is through. */
export async function changePendingSale(
  commitId: string,
  change: (pending: PendingSale) => PendingSale,
): Promise<boolean> {
  return writeTogether(
    ['tables'],
    async tx => {
      const stored = await tx.get<PendingSale & TableRow>('tables', pendingSaleKey(commitId))
      if (stored) tx.put('tables', change(stored))
      return stored !== null
    },
    { durability: 'strict' },
  )
}

/**
 * The server has numbered a product that was made here. The device may have forgotten the product by the time its bill is
 * booked, or hear no more of it where the cashier works by then.
 */
export async function noteProductId(tx: WriteTransaction, localId: string, serverId: number): Promise<void> {
  const isOfProduct = (line: SalePayloadItem) =>
    line._local_product_unresolved && line.source_product_id === localId
  for (const pending of await tx.getAllByIndex<PendingSale & TableRow>('tables', 'table', PENDING_SALES)) {
    const { items = [] } = pending.saleData
    if (!items.some(isOfProduct)) continue
    const known = { product_id: serverId, _local_product_unresolved: false }
    const lines = items.map(line => (isOfProduct(line) ? { ...line, ...known } : line))
    tx.put('tables', { ...pending, saleData: { ...pending.saleData, items: lines } })
  }
}

/**
 * The newest edit decides the lines of a bill. An earlier one that waits for the id of a product would bring its own
 * lines back once it goes through.
 */
export async function dropEarlierEdits(
  tx: WriteTransaction,
  sale: StoredSale,
  { _commit_id, _paid_at }: SalePayload,
): Promise<void> {
  const ids = [sale.server_id, sale.id, sale.local_id].filter(Boolean).map(String)
  const pending = await tx.getAllByIndex<PendingSale & TableRow>('tables', 'table', PENDING_SALES)
  for (const edit of pending.filter(isHeldEdit)) {
    const isEarlier = edit.commit_id !== _commit_id && (!_paid_at || edit.savedAt <= _paid_at)
    if (isEarlier && ids.includes(String(edit.sale_id))) tx.delete('tables', edit.pk)
  }
}

const isHeldEdit = ({ kind, hold }: PendingSale) => kind === 'update' && hold

/** What stands here and not in the outbox yet. What the server says of the bills and their goods must not undo it. */
export async function readHeldChanges(tx: WriteTransaction): Promise<WaitingChange[]> {
  const pending = await tx.getAllByIndex<PendingSale & TableRow>('tables', 'table', PENDING_SALES)
  const sums = billSums({}, [])
  const edits = pending.filter(isHeldEdit).map(({ sale_id, saleData }) => ({
    entity: 'sales',
    action: 'update' as const,
    entity_id: sale_id,
    // Its movements are in the outbox already: the edit has yet to say which they are.
    data: { ...saleData, ...sums, _moved_stock: null },
  }))
  const sales = pending.filter(({ kind }) => kind === 'create')
  return [...edits, ...(await Promise.all(sales.map(sale => readHeldSale(tx, sale)))).flat()]
}

/** With the lines whose goods have left the stock. Once it is released, its change in the outbox tells of them. */
async function readHeldSale(tx: WriteTransaction, { saleData }: PendingSale): Promise<WaitingChange[]> {
  const id = saleData._local_id
  if (!id) return []
  const [sale] = await tx.getAllByIndex<SaleRow>('tables', 'table_local_id', ['sales', id])
  if (!sale?._server_sync_hold) return []
  const lines = await tx.getAllByIndex<SaleLineRow>('tables', 'table_local_sale_id', ['sale_items', id])
  const items = lines.filter(line => line._local_stock_applied)
  return [{ entity: 'sales', action: 'create', local_id: id, data: { items } }]
}

/** With bills as their paid edits leave them which are yet to be booked: that money lies in the drawer. */
export function withPaidEdits<Sale extends StoredSale>(
  sales: readonly Sale[],
  pending: readonly PendingSale[],
): Sale[] {
  const edits = pending.filter(({ kind, hold }) => kind === 'update' && !hold)
  return sales.map(sale => {
    const ids = [sale.server_id, sale.id, sale.local_id].filter(Boolean).map(String)
    const edit = edits.findLast(({ sale_id }) => ids.includes(String(sale_id)))
    if (!edit) return sale
    const total = totalCentsOf(edit)
    return { ...sale, total_amount: toRupees(total), ...settle(edit.saleData, total) }
  })
}

/** The customer that was attached after the payment belongs to the sale however late it is booked. */
export function patchPendingSaleCustomer(
  commitId: string,
  customer: Pick<SalePayload, 'customer_id' | 'customer_local_id' | 'customer_name' | 'customer_phone'>,
): Promise<boolean> {
  return changePendingSale(commitId, pending => ({
    ...pending,
    saleData: { ...pending.saleData, ...customer },
  }))
}

export function totalCentsOf({ saleData }: PendingSale): number {
  const { items = [], discount_amount, tax_amount } = saleData
  return sumOf(items, line => readCents(line.line_total)) - readCents(discount_amount) + readCents(tax_amount)
}

/** Oldest first, of every person and branch. */
export async function listPendingSales(): Promise<PendingSale[]> {
  const rows = await getAllFromTablesByTable<PendingSale>(PENDING_SALES)
  return rows.sort((a, b) => (a.savedAt < b.savedAt ? -1 : 1))
}

/**
 * Whether a bill was paid for good, by the id under which it was paid. A cart that is still there although it was paid
 * belongs to nobody: the page went away in the moment between the two.
 */
export async function isPaidBill(billId: string, editedSale?: StoredSale | null): Promise<boolean> {
  if (await getById('tables', pendingSaleKey(billId))) return true
  const sales = await getAllByIndex('tables', 'table_local_id', ['sales', billId])
  if (sales.length > 0) return true
  const edited = editedSale && (await findSaleRowByAnyId(editedSale.local_id ?? editedSale.id))
  return edited?._commit_id === billId
}

const FORMER_KEY = lsUnderscore('pending_sale_commits')

/** Earlier versions kept the records in the device's settings. What can't be read is set aside, never dropped. */
export async function takeFormerRecords(): Promise<void> {
  const text = readSetting(FORMER_KEY)
  if (!text) return
  try {
    const records = JSON.parse(text) as (PendingSale & { local_saved?: boolean })[] // written by earlier versions
    for (const { commit_id, kind, sale_id, saleData, savedAt, hold, local_saved } of records) {
      const _paid_at = saleData._paid_at ?? savedAt
      const isHeld = Boolean(hold && local_saved)
      const pending = { commit_id, kind, sale_id, savedAt, saleData: { ...saleData, _paid_at }, hold: isHeld }
      await rememberPendingSale(pending)
    }
  } catch (error) {
    console.error('[pending sale] Former records could not be read:', error)
    localStorage.setItem(`${FORMER_KEY}_unreadable`, text)
  }
  localStorage.removeItem(FORMER_KEY)
}
