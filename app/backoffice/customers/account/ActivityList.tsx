/*
 * Lists a customer's bills and payments, a few rows at first and more on request. The parent holds
 * the number of rows, while this component remembers which payment is unfolded, whose images are
 * viewed and which bill is open. Bills open in a dialog that is loaded when first needed; payments
 * unfold in place and can show their attachments in a viewer.
 */
import { lazy, Suspense, useRef, useState } from 'react'
import type { StoredSale } from '../../../../common/sale/records'
import { collectAttachmentUrls } from '../../../data/ledger/attachments'
import { Button } from '../../../ui/controls/Button'
import { receipt } from '../../../ui/controls/icons'
import { Notice } from '../../../ui/lists/ListNotice'
import { TransactionAttachmentViewer } from '../../ledger/TransactionAttachmentViewer'
import { BillRow, PaymentRow } from './ActivityRows'
import type { Activity } from './activity'
import type { PaymentActions } from './usePaymentActions'

/**
 * `lazy` wants a module with a default export, so the named one is handed over as such.
 */
const SaleBillDetailModal = lazy(async () => ({
  default: (await import('../../sales/SaleBillDetailModal')).SaleBillDetailModal,
}))

export const FIRST_ROWS = 5
const MORE_ROWS = 20

interface ActivityListProps {
  /**
   * Expected newest first: the heading says so, and nothing in here sorts.
   */
  activity: readonly Activity[]
  /** How many rows may be shown. */
  count: number
  onCount: (count: number) => void
  actions: PaymentActions
}

export function ActivityList({ activity, count, onCount, actions }: ActivityListProps) {
  const heading = useRef<HTMLHeadingElement>(null)
  const [openKey, setOpenKey] = useState<string | null>(null)
  // A key and not the payment itself, so that the viewer gets the current payment, new images
  // included, when the activity changes.
  const [viewedKey, setViewedKey] = useState<string | null>(null)
  const [bill, setBill] = useState<StoredSale | null>(null)
  // The count may exceed the length. Of 30 rows 5 are shown and "Show more (20)" makes it 25; then
  // "Show more (5)" sets 45, and the slice still ends at 30.
  const shown = activity.slice(0, count)
  const hidden = activity.length - shown.length
  // Looked up in the whole activity, not just in the rows shown. If the payment is gone, or has no
  // images, the viewer is not drawn.
  const viewed = activity.filter(row => 'payment' in row).find(row => row.key === viewedKey)?.payment
  const images = viewed ? collectAttachmentUrls(viewed) : []

  function showLess() {
    onCount(FIRST_ROWS)
    // Otherwise a payment unfolded further down would still be open when its row is shown again.
    setOpenKey(null)
    // The button just pressed disappears with this change, and the focus would be lost with it.
    // The heading's `tabIndex` of -1 lets it take focus from code without being a tab stop.
    heading.current?.focus()
  }

  return (
    <section className="overflow-clip rounded-card bg-surface">
      <div className="flex flex-wrap items-baseline justify-between gap-x-3 border-b border-line/55 px-4 py-3 text-sm text-muted">
        <h2 ref={heading} tabIndex={-1} className="font-semibold">
          Recent activity
        </h2>
        <p className="tabular-nums">
          {shown.length > 0
            ? `Showing ${shown.length} of ${activity.length} · Newest first`
            : 'No bills or payments yet'}
        </p>
      </div>
      {shown.length === 0 && <Notice icon={receipt} title="No transactions for this customer" />}
      <div className="ui-list">
        {shown.map(row =>
          'sale' in row ? (
            <BillRow key={row.key} sale={row.sale} onOpen={() => setBill(row.sale)} />
          ) : (
            <PaymentRow
              key={row.key}
              listed={row}
              isOpen={row.key === openKey}
              actions={actions}
              onToggle={() => setOpenKey(row.key === openKey ? null : row.key)}
              onViewImages={() => setViewedKey(row.key)}
            />
          ),
        )}
      </div>
      {(hidden > 0 || count > FIRST_ROWS) && (
        <div className="flex justify-center gap-2 border-t border-line/55 p-2">
          {hidden > 0 && (
            <Button variant="ghost" onClick={() => onCount(count + MORE_ROWS)}>
              Show more ({Math.min(MORE_ROWS, hidden)})
            </Button>
          )}
          {count > FIRST_ROWS && (
            <Button variant="ghost" onClick={showLess}>
              Show less
            </Button>
          )}
        </div>
      )}
      {viewed && images.length > 0 && (
        <TransactionAttachmentViewer
          images={images}
          busy={actions.isBusy}
          onUploadMore={actions.offeredFor(viewed).onAddImage}
          onClose={() => setViewedKey(null)}
        />
      )}
      <Suspense>{bill && <SaleBillDetailModal bill={bill} onClose={() => setBill(null)} />}</Suspense>
    </section>
  )
}
