/*
 * Settles where a line of the feed leads and whether the viewer may follow it. TARGETS divides the
 * entities: those with a page travel by openPageOf, which sends an app event, and the other four
 * are drawn by RecordDialog. The check from useMayOpen is separate from both, so it has to be
 * asked before either is used.
 */
import { lazy, Suspense } from 'react'
import { usePermissions } from '../../auth/permissions'
import type { Expense } from '../../data/expenses/expenses'
import { emitAppEvent } from '../../foundation/events'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { findPage } from '../pages'
import type { Viewer } from '../workspace'
import { productOf } from './feed'
import type { ActivityItem } from './items'
import type { Entity } from './kinds'

/**
 * lazy expects a default export, so the named one is wrapped. The dialog's code is fetched when it
 * is first rendered, which keeps it out of the load of the feed.
 */
const SaleBillDetailModal = lazy(async () => ({
  default: (await import('../../backoffice/sales/SaleBillDetailModal')).SaleBillDetailModal,
}))
const StockAdjustmentModal = lazy(async () => ({
  default: (await import('../../backoffice/stock/StockAdjustmentModal')).StockAdjustmentModal,
}))
const SupplierBillDetails = lazy(async () => ({
  default: (await import('../../backoffice/bills/SupplierBillDetails')).SupplierBillDetails,
}))
const ExpenseModal = lazy(async () => ({
  default: (await import('../../backoffice/expenses/ExpenseModal')).ExpenseModal,
}))

/** Where a line leads: to a page, or without one to a dialog. */
export const TARGETS: Record<Entity, { label: string; page?: string }> = {
  sales: { label: 'Open bill' },
  stock_movements: { label: 'Open stock movement' },
  supplier_bills: { label: 'Open supplier bill' },
  expenses: { label: 'Open expense' },
  products: { label: 'Open product', page: 'editProduct' },
  customers: { label: 'Open customer', page: 'customers' },
  timecards: { label: 'Open employees', page: 'employees' },
  employees: { label: 'Open employees', page: 'employees' },
  cash_registers: { label: 'Open cash registry', page: 'cashRegistry' },
  accounts: { label: 'Open accounts', page: 'accounts' },
  transactions: { label: 'Open accounts', page: 'accounts' },
  held_bills: { label: 'Open POS', page: 'pos' },
  exchange_tokens: { label: 'Open POS', page: 'pos' },
}

/** A line is no way around a right: it opens only what the person could also reach from the home page. */
export function useMayOpen(viewer: Viewer): (item: ActivityItem) => boolean {
  const { may } = usePermissions()
  return ({ entity, data }) => {
    // The dialog is opened by product, so a movement that names none cannot be opened, whatever
    // the rights.
    if (entity === 'stock_movements') return Boolean(productOf(data)) && may(entity, 'create')
    // The line of a deleted product may still be listed, but there is nothing left to edit.
    if (entity === 'products') return !data.deleted_at && may(entity, 'update')
    if (entity === 'expenses') return may(entity, 'update')
    // Sales and supplier bills name no page. Where no page is found, or it has no isOffered, the
    // answer is yes.
    return findPage(TARGETS[entity].page ?? '')?.isOffered?.(viewer) ?? true
  }
}

/**
 * Prefers the server's id and falls back to the local one for a record that has not received it
 * yet.
 */
const idOf = (record: ActivityItem['data']) => serverIdOf(record) || String(record.local_id)

/**
 * Only products and customers carry their record along; for the others the spread of false adds
 * nothing to the event.
 */
export function openPageOf({ entity, data }: ActivityItem, page: string): void {
  emitAppEvent('navigateToPage', {
    page,
    ...(entity === 'products' && { productId: idOf(data) }),
    ...(entity === 'customers' && { openCustomerAccount: stripStoreFields(data) }),
  })
}

/**
 * An entity that has a page in TARGETS renders nothing here. Suspense has no fallback, so the
 * screen stays as it is until the dialog's code has arrived.
 */
export function RecordDialog({ item, onClose }: { item: ActivityItem; onClose: () => void }) {
  const { entity, data } = item
  // Storage keeps rows without types; the entity says what they are.
  return (
    <Suspense>
      {entity === 'sales' && <SaleBillDetailModal saleId={idOf(data)} showRefundExchange onClose={onClose} />}
      {entity === 'expenses' && <ExpenseModal expense={data as Expense} onClose={onClose} />}
      {entity === 'supplier_bills' && <SupplierBillDetails bill={data} onClose={onClose} />}
      {entity === 'stock_movements' && (
        <StockAdjustmentModal productId={productOf(data) ?? ''} onClose={onClose} />
      )}
    </Suspense>
  )
}
