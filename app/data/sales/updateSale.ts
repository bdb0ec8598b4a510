import { readCents, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { shouldHoldSaleSync } from '../../../common/sale/lineKinds'
import { type CostedLine, toBillLine, toLineRecord, toSyncItem } from '../../../common/sale/lines'
import { clampSaleAmounts } from '../../../common/sale/moneyLimit'
import { billSums, settle } from '../../../common/sale/newSale'
import { paymentsToSend } from '../../../common/sale/payments'
import type { SalePayload, SalePayloadItem, StoredSale } from '../../../common/sale/records'
import { readNumber } from '../../../common/text/numbers'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { redeemExchangeTokens } from '../../storage/commits/exchangeTokens'
import { serverIdOf } from '../../storage/database/records'
import { makePk, type TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { queueChange } from '../../storage/outbox/queueChange'
import { moveMoneyOfEdit } from '../registers/cashMovements'
import { endPartPayments } from '../registers/endPartPayments'
import { belongsToScope, inShopOf, requirePosWriteScope } from '../tillScope'
import { findSaleRowByAnyId } from './findSale'
import { linesOfSale } from './mergeSaleLines'
import { moveEditedStock, waitsForProducts } from './moveEditedStock'
import { dropEarlierEdits, type PendingSale, pendingSaleKey } from './pending/records'
import { costLines } from './saleCosts'
import { readLinesToChange } from './saleLines'
import type { SaleLineRow, SaleRow } from './storedSales'

/** The fields to change. With `items`, also an empty list, the bill has these lines from now on and no others. */
export interface SaleUpdate extends SalePayload {
  total_amount?: number | null
  is_edited_sale?: boolean
  original_bill_data?: object | string | null
  /** Leaves the lines as they are, whatever `items` holds. */
  _preserve_items?: boolean
  /** The server must not learn of it yet: the same edit will come again without this. */
  _defer_server_sync?: boolean
}

export type UpdatedSale = Omit<SaleRow, 'items'> & {
  items?: readonly SalePayloadItem[]
  _server_sync_held?: boolean
}

/**
 * Changes a stored bill. An edit that was paid at the till (it has a `_commit_id`) also moves the stock by what it sells
 * more or less, and takes its pending payment away: all of it or nothing. One that `isPending` is left out once that
 * record is gone: another window has booked it since it was read, and perhaps a later edit, which it would undo.
 */
export async function updateSale(
  reference: unknown,
  update: SaleUpdate,
  { isPending = false } = {},
): Promise<UpdatedSale> {
  const current = await getCurrentUserContext()
  const context = requirePosWriteScope(isPending ? inShopOf(update._scope, current) : current, update._scope)
  const found = await findSaleToEdit(reference, context)
  const items = update._preserve_items ? undefined : update.items
  const lines = items && (await costLines(items.map(toBillLine))).filter(line => line.quantity > 0)
  const isDeferred = Boolean(update._defer_server_sync) || shouldHoldSaleSync(items)
  const now = new Date().toISOString()
  const { _commit_id: commitId, _registerSession } = update

  const updated = await writeTogether(
    commitId ? ['tables', 'outbox', 'products', 'stock_movements'] : ['tables', 'outbox'],
    async tx => {
      const stored = await readAgain(tx, found)
      const pending = commitId
        ? await tx.get<PendingSale & TableRow>('tables', pendingSaleKey(commitId))
        : null
      if (isPending && commitId && !pending) return { sale: stored, isQueued: true }
      const changes = changesOf(update, lines, stored)
      const sale: SaleRow = {
        ...stored,
        ...changes,
        ...(commitId && { _commit_id: commitId }),
        updated_at: now,
        _local_updated: true,
        _local_updated_at: now,
      }
      // An edit that waited for its products comes a second time.
      if (commitId && _registerSession && stored._commit_id !== commitId && !pending?.isMoneyMoved) {
        await moveMoneyOfEdit(tx, [stored, sale], _registerSession, context)
        await endPartPayments(tx, update.payments ?? [], _registerSession, context, update._paid_at ?? now)
      }
      if (commitId && isUnknownToServer(stored)) {
        // The money has changed hands, and the drawers may be closed before the products are known.
        if (pending) tx.put('tables', { ...pending, isMoneyMoved: true })
        return null
      }
      const former = lines ? await deleteLines(tx, sale, now) : []
      const editId = newLocalId()
      const current = lines?.map((line, position) =>
        addLine(tx, sale, line, `${editId}-item-${position}`, now),
      )
      const edit = { sale, former, current: current ?? [], context }
      const moved_stock = commitId && current ? await moveEditedStock(tx, edit) : undefined
      const spent = new Set(former.map(line => line.exchange_token_id))
      const unspent = edit.current.filter(line => !spent.has(line.exchange_token_id))
      await redeemExchangeTokens(tx, sale, unspent, now)
      if (commitId) await dropEarlierEdits(tx, stored, update)

      // A sale that waits for its products is not known to the server, so its edits wait too.
      const isWaiting = isDeferred || isUnknownToServer(sale)
      tx.put('tables', { ...sale, ...(moved_stock && { _moved_stock: isWaiting ? moved_stock : null }) })
      if (isWaiting) return { sale, isQueued: false }
      if (commitId) tx.delete('tables', pendingSaleKey(commitId))
      const { partial_payments, payments, ...fields } = changes
      const data = {
        ...fields,
        ...(payments !== undefined && { payments: paymentsToSend(payments) }),
        ...(current && { items: current.map(toSyncItem) }),
        sale_number: sale.sale_number,
      }
      // Without server id the server finds the sale by its local id: its create stands before this in the queue.
      const ids = { entity_id: serverIdOf(sale) || null, local_id: sale.local_id ?? null }
      const change = { entity: 'sales', action: 'update', ...ids } as const
      const sent = { ...data, ...(moved_stock && { moved_stock }), created_by: context.user_id }
      // Its money lay in the drawer from then on, however long it has waited for its products.
      const paid = { client_timestamp: update._paid_at ?? undefined, clock: update._clock }
      queueChange(tx, sale, { ...change, data: sent, ...paid }, now)
      return { sale, isQueued: true }
    },
    { durability: 'strict', failure: 'Sale edit aborted' },
  )
  if (!updated) throw waitsForProducts()
  const { sale, isQueued } = updated
  return {
    ...sale,
    items: update.items,
    ...(isQueued ? {} : { _server_sync_held: true }),
  }
}

async function findSaleToEdit(reference: unknown, context: UserContext): Promise<StoredSale> {
  const anywhere = { business_id: null, branch_id: null }
  const sale =
    (await findSaleRowByAnyId(reference, context)) ?? (await findSaleRowByAnyId(reference, anywhere))
  if (!sale) throw new Refusal('Sale not found')
  if (!belongsToScope(sale, context)) throw new Refusal('Sale belongs to another business or branch')
  return sale
}

/** Sync may have moved the sale to its server key since it was found. */
async function readAgain(tx: WriteTransaction, found: StoredSale): Promise<SaleRow> {
  const stored =
    (await tx.get<SaleRow>('tables', found.pk ?? '')) ??
    (found.local_id
      ? (await tx.getAllByIndex<SaleRow>('tables', 'table_local_id', ['sales', found.local_id]))[0]
      : null)
  if (!stored) throw new Refusal('Sale not found')
  return stored
}

/** The changed fields of the sale's own record. What steers the edit, and whose sale it is, is not among them. */
function changesOf(update: SaleUpdate, lines: readonly CostedLine[] | undefined, stored: SaleRow) {
  const { items, ...given } = update
  const fields = Object.fromEntries(
    Object.entries(given).filter(([field, value]) => !field.startsWith('_') && value !== undefined),
  ) as Omit<SaleUpdate, 'items'> // the same fields, less those that steer
  const payments = update.payments ?? update.partial_payments
  const sums = lines
    ? billSums({ ...knownOfBill(stored), ...fields }, lines)
    : payments?.length
      ? settle(update, readCents(update.total_amount ?? stored.total_amount))
      : {}
  return clampSaleAmounts({ ...fields, ...(payments && { payments, partial_payments: payments }), ...sums })
}

/** What of the bill stays when the edit does not say otherwise. */
function knownOfBill(stored: SaleRow): SalePayload {
  const { subtotal, tax_amount, total_amount, payment_method, paid_amount, change_amount, is_refund } = stored
  return {
    // The stored discount holds those of the former lines too; what the lines don't explain is the bill's own.
    discount_amount: toRupees(
      readCents(subtotal ?? total_amount) + readCents(tax_amount) - readCents(total_amount),
    ),
    tax_amount: readNumber(tax_amount),
    payment_method: payment_method ? String(payment_method) : null,
    paid_amount: readNumber(paid_amount),
    change_amount: readNumber(change_amount),
    is_refund: Boolean(is_refund),
  }
}

const isUnknownToServer = (sale: SaleRow) => Boolean(sale._server_sync_hold && !serverIdOf(sale))

/** The former lines stay as deleted ones, so that late news of them finds them deleted. */
async function deleteLines(tx: WriteTransaction, sale: SaleRow, now: string): Promise<SaleLineRow[]> {
  const rows = await readLinesToChange(tx, sale)
  const current = new Set(linesOfSale(sale, rows).map(line => line.pk))
  const lines = rows.filter(({ pk }) => current.has(pk))
  for (const line of lines) {
    tx.put('tables', { ...line, deleted_at: now, _local_deleted: true, _local_updated_at: now })
  }
  return lines
}

function addLine(tx: WriteTransaction, sale: SaleRow, line: CostedLine, localId: string, now: string) {
  const record = toLineRecord(line, localId, {
    local_id: String(sale.local_id ?? ''),
    sale_number: String(sale.sale_number ?? ''),
    business_id: Number(sale.business_id),
    branch_id: Number(sale.branch_id),
    updated_at: now,
  })
  const sale_id = serverIdOf(sale) || null
  const waiting = { status: 'pending_sync', _pending_server_sync: true }
  const pk = makePk('sale_items', null, localId)
  tx.put('tables', { ...record, ...waiting, created_at: now, updated_at: now, pk, sale_id })
  return record
}
