/*
 * Shows the figures of a session in the order cash, cash outs, other rows and finally the counted
 * total with its reconciliation. The parent owns both the count and the short or full view;
 * holding the total only asks it to switch. The list of cash outs appears in the full view alone,
 * and the reconciliation rows wait until something has been counted. The only state kept here is
 * whether the edited bills are open.
 */
import { useState } from 'react'
import { formatRupees } from '../../../common/money'
import type { CashEntry } from '../../../common/records/fields/registers'
import { isCardEntry } from '../../../common/register/registerCash'
import { formatRegisterTime } from '../../../common/register/registerReport'
import type { RegisterFigures } from '../../../common/register/registerSummary'
import { readStoredJson } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import { EditedBillsModal } from '../../backoffice/registers/EditedBillsModal'
import { FigureRows } from '../../backoffice/registers/FigureRows'
import { FullViewSwitch } from './FullViewSwitch'
import { cashRows, otherRows, reconciliationRows } from './summaryRows'

interface CloseSummaryProps {
  /**
   * Replaced by the parent as sales come in, so everything below is worked out again on each
   * render.
   */
  summary: RegisterFigures
  /** Null until something is counted. */
  counted: number | null
  isFull: boolean
  onSwitchView: () => void
}

/** What the session brought in and, once the drawer is counted, whether the count agrees. */
export function CloseSummary({ summary, counted, isFull, onSwitchView }: CloseSummaryProps) {
  const [showsEdited, setShowsEdited] = useState(false)
  return (
    <section aria-label="This session" className="grid min-w-0 grid-cols-1 content-start gap-1.5">
      <h3 className="mb-1.5 font-medium text-muted text-sm">This session</h3>
      <FigureRows rows={cashRows(summary, isFull)} />
      {isFull && <CashOuts entries={summary.cashOutEntries} />}
      <FigureRows rows={otherRows(summary, isFull, () => setShowsEdited(true))} />
      <div className="mt-1.5 grid grid-cols-1 gap-1.5 rounded-control bg-raised px-3 py-2.5">
        <FullViewSwitch onSwitch={onSwitchView} className="flex justify-between gap-4 font-semibold">
          Total Counted: <span className="tabular-nums">{formatRupees(counted)}</span>
        </FullViewSwitch>
        {counted !== null && <FigureRows rows={reconciliationRows(summary, isFull, counted)} />}
      </div>
      {showsEdited && <EditedBillsModal bills={summary.editedBills} onClose={() => setShowsEdited(false)} />}
    </section>
  )
}

function CashOuts({ entries }: { entries: readonly CashEntry[] }) {
  // Says so in words, because the full view would otherwise look as if the list had failed to
  // appear.
  if (entries.length === 0) return <p className="pl-4 text-muted text-sm">No cash outs this session.</p>
  // Copied first, since sort works in place and the entries belong to the summary that others read
  // too.
  const oldestFirst = [...entries].sort(
    (a, b) => getApiDateTimeMs(a.created_at) - getApiDateTimeMs(b.created_at),
  )
  // The position serves as key only for an entry without a local_id. Time, notes and note count
  // are joined by line breaks after the empty ones are dropped, so a missing note leaves no blank
  // line.
  return (
    <ul className="grid grid-cols-1 gap-1.5 pl-4 text-sm">
      {oldestFirst.map((entry, position) => (
        <li key={entry.local_id ?? position} className="flex justify-between gap-4">
          <span className="min-w-0 [overflow-wrap:anywhere]">
            {entry.reason || 'Cash out'} · {isCardEntry(entry) ? 'Card' : 'Cash'}
            <span className="block whitespace-pre-wrap text-muted">
              {[formatRegisterTime(entry.created_at), entry.notes, noteCountOf(entry)]
                .filter(Boolean)
                .join('\n')}
            </span>
          </span>
          <span className="shrink-0 tabular-nums">{formatRupees(entry.amount)}</span>
        </li>
      ))}
    </ul>
  )
}

/** Smallest first. */
function noteCountOf({ cash_breakdown }: CashEntry): string {
  // A breakdown that reads as null becomes an empty object and so an empty string, which the
  // caller drops. { "500": 2, "20": 3, "10": 0 } gives "Rs. 20×3  Rs. 500×2": the zero is filtered
  // out and the values are compared as numbers, not as text.
  return Object.entries(readStoredJson(cash_breakdown) ?? {})
    .filter(([, pieces]) => Number(pieces) > 0)
    .sort(([a], [b]) => Number(a) - Number(b))
    .map(([value, pieces]) => `Rs. ${Number(value).toLocaleString()}×${pieces}`)
    .join('  ')
}
