/*
 * Lets the user move a report from one period to the next or choose its dates in a dialog. The
 * period belongs to the caller: every choice goes out through `onChange` and comes back as the
 * `period` prop, and only the open state of the dialog is kept here. Changes made in the dialog
 * take effect at once, so its "Show reports" button merely closes it.
 */
import { useState } from 'react'
import { type Period, QUICK_RANGES, stepPeriod } from '../../../common/reports/period'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { Button } from '../../ui/controls/Button'
import { DateField } from '../../ui/form/DateField'
import { Dialog } from '../../ui/layers/Dialog'
import { periodText } from './formats'

/** A slip in the year must not draw a chart of centuries. */
const LIMITS = { min: '2000-01-01', max: '2099-12-31' }

export function DateBar({ period, onChange }: { period: Period; onChange: (period: Period) => void }) {
  const [isOpen, setOpen] = useState(false)
  const close = () => setOpen(false)
  // Replaces one end of the period and keeps the other, and sets the unit to `day`, since
  // hand-picked dates need not fit a month or year. With 2024-03-01 to 2024-03-31, a new start of
  // 2024-03-10 gives 2024-03-10 to 2024-03-31 by day. An emptied field is ignored, so the period
  // keeps its last date.
  const setDay = (field: 'start' | 'end') => (day: string) =>
    day && onChange({ ...period, [field]: day, unit: 'day' })
  // "Next" is disabled while the period ends on the current business date. The "Choose dates"
  // button lies invisibly over the whole label, which makes all of that box clickable while the
  // text stays readable as live text.
  return (
    <div className="flex items-center gap-2">
      <Button
        variant="quiet"
        size="lg"
        aria-label="Previous period"
        onClick={() => onChange(stepPeriod(period, -1))}
      >
        Prev
      </Button>
      <div className="relative grid min-h-11 min-w-0 flex-1 content-center rounded-control bg-surface px-2 text-center hover:bg-raised wide:w-64 wide:flex-none">
        <span className="text-xs text-muted">Reporting period</span>
        <span className="font-semibold tabular-nums" aria-live="polite">
          {periodText(period)}
        </span>
        <button
          type="button"
          aria-label="Choose dates"
          className="absolute inset-0 rounded-control"
          onClick={() => setOpen(true)}
        />
      </div>
      <Button
        variant="quiet"
        size="lg"
        aria-label="Next period"
        disabled={period.end === formatBusinessDateYmd()}
        onClick={() => onChange(stepPeriod(period, 1))}
      >
        Next
      </Button>
      <Dialog
        open={isOpen}
        title="Report dates"
        closeName="Close date filter"
        focusesClose
        onClose={close}
        footer={<Button onClick={close}>Show reports</Button>}
      >
        <p className="-mt-2 text-sm text-muted">Choose a period</p>
        <h3 className="font-semibold">Quick ranges</h3>
        <div className="grid grid-cols-2 gap-2 sm:grid-cols-4">
          {Object.entries(QUICK_RANGES).map(([name, periodFor]) => (
            <Button
              key={name}
              variant="quiet"
              onClick={() => {
                // A quick range is worked out from the business date at the moment of the click,
                // so a page left open overnight doesn't use yesterday's.
                onChange(periodFor(formatBusinessDateYmd()))
                close()
              }}
            >
              {name}
            </Button>
          ))}
        </div>
        <h3 className="font-semibold">Custom range</h3>
        <div className="grid grid-cols-2 items-start gap-2">
          <DateField label="Start date" {...LIMITS} value={period.start} onChange={setDay('start')} />
          <DateField label="End date" {...LIMITS} value={period.end} onChange={setDay('end')} />
        </div>
      </Dialog>
    </div>
  )
}
