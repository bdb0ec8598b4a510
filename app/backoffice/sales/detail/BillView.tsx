/*
 * Shows the body of a stored bill, and for an edited one lets the user switch between before,
 * after and both side by side. The earlier state is parsed from the snapshot kept on the bill; if
 * there is none, a notice says so and the comparison falls back to the present bill. The present
 * bill is built once and placed wherever the chosen tab calls for it.
 */
import { useState } from 'react'
import { formatRupeesCompact, readCents, toRupees } from '../../../../common/money'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { Tabs } from '../../../ui/controls/Tabs'
import { BillLines } from './BillLines'
import { BillFacts, BillSummary } from './BillSummary'
import { formatBillPaymentText, parseOriginalBillSnapshot, type ShownBill } from './billTotals'
import type { BillDetail } from './useBillDetail'

/**
 * `as const` keeps the ids as literals, and the type of the tab state is taken from them, so a new
 * tab needs no second list.
 */
const TABS = [
  { id: 'compare', label: 'Compare' },
  { id: 'current', label: 'After edit' },
  { id: 'original', label: 'Original' },
] as const

/** A bill in full; an edited one also as it was before. */
export function BillView({ bill, lines }: BillDetail) {
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('compare')
  // Null covers an unedited bill as well as a snapshot that can't be read. What is drawn from the
  // snapshot below checks for it first.
  const original = bill.is_edited_sale ? parseOriginalBillSnapshot(bill.original_bill_data) : null
  // Serves an unedited bill, the "After edit" tab, and "Compare" without a snapshot. It uses
  // `lines`, which carry the returned quantities, where the panels use bill.items.
  const current = (
    <>
      <BillLines title={`Items (${lines.length})`} lines={lines} />
      <BillSummary bill={bill} />
    </>
  )
  return (
    <>
      {original && <EditedBillDelta before={original} after={bill} />}
      <BillFacts bill={bill} />
      {bill.is_edited_sale ? (
        <Tabs label="Edited bill view" tabs={TABS} value={tab} onChange={setTab}>
          <div className="grid gap-4 pt-4">
            {!original && (
              <p className="text-sm text-muted">
                This bill is marked edited, but the original snapshot is not available on this device.
              </p>
            )}
            {(tab === 'current' || (tab === 'compare' && !original)) && current}
            {original && tab === 'original' && (
              <Panel title="Original bill (before edit)" bill={original} isOriginal />
            )}
            {original && tab === 'compare' && (
              <div className="grid items-start gap-3 sm:grid-cols-2">
                <Panel title="Original bill" bill={original} isOriginal />
                <Panel title="After edit" bill={bill} />
              </div>
            )}
          </div>
        </Tabs>
      ) : (
        current
      )}
    </>
  )
}

function EditedBillDelta({ before, after }: { before: ShownBill; after: ShownBill }) {
  // Subtracted in cents, so that fractions of a rupee don't leave a tiny false difference. From
  // 650 to 700 the result is 5000 cents, shown with a plus put in by hand; the sign of a fall is
  // left to the formatter.
  const cents = readCents(after.total_amount) - readCents(before.total_amount)
  // Compared as finished text, so the arrow appears when the split between methods changes as well
  // as when the method does.
  const [paidBefore, paidNow] = [before, after].map(formatBillPaymentText)
  return (
    <div className="rounded-control bg-warn-soft px-3 py-2.5 text-sm tabular-nums [&_span]:inline-block">
      <p>
        Original total {formatRupeesCompact(before.total_amount)}{' '}
        <span>→ Now {formatRupeesCompact(after.total_amount)}</span>{' '}
        {cents !== 0 && (
          <span>
            ({cents > 0 && '+'}
            {formatRupeesCompact(toRupees(cents))})
          </span>
        )}
      </p>
      <p>
        Payment: {paidBefore} {paidNow !== paidBefore && <span>→ {paidNow}</span>}
      </p>
    </div>
  )
}

/**
 * Both sides of the comparison use this, so their rows line up in kind. The snapshot knows nothing
 * of later returns, so `returned` is set to 0, and isPlain keeps the flag that would use it from
 * being drawn. Passing undefined for the texts lets the children's own defaults, "No items found"
 * and "Total", apply.
 */
function Panel({ title, bill, isOriginal }: { title: string; bill: ShownBill; isOriginal?: boolean }) {
  return (
    <div className="grid min-w-0 gap-3 rounded-card border border-line p-3">
      <BillLines
        isPlain
        title={`${title} · ${bill.items.length} items`}
        lines={bill.items.map(line => ({ line, returned: 0 }))}
        empty={isOriginal ? 'No original items stored' : undefined}
      />
      <BillSummary isShort bill={bill} totalLabel={isOriginal ? 'Original total' : undefined} />
      {isOriginal && !!bill.edited_at && (
        <p className="text-sm text-muted">Snapshot saved {formatApiDateTime(bill.edited_at)}</p>
      )}
    </div>
  )
}
