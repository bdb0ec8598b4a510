/*
 * Shows one timecard in full and hands the wish to edit or delete it to its callbacks. Hours, pay
 * and completion come from the helpers in `./attendance`, which read what the card holds, so the
 * pay is not computed anew from the employee's present rates. Products and allowances are first
 * brought to the same shape of name and amount, which lets `amounts` draw both inside a `Part`.
 */
import type { ReactNode } from 'react'
import { formatDisplayDate, formatHoursMinutes, formatPay } from '../../../../common/payroll/display'
import { allowancesOf } from '../../../../common/payroll/payTerms'
import { parseTimecardProductItems } from '../../../../common/payroll/productItems'
import { readNumber } from '../../../../common/text/numbers'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { type Employee, employeeName } from '../../../data/employees/employees'
import type { Timecard } from '../../../data/timecards/timecards'
import { Button } from '../../../ui/controls/Button'
import { Dialog } from '../../../ui/layers/Dialog'
import { type Fact, Facts } from '../../../ui/lists/Facts'
import { getAttendanceCompletion, getTimecardDisplayFigures, statusOf } from './attendance'

interface Props {
  record: Timecard
  employee: Employee
  /**
   * Neither callback is guarded here: asking for confirmation or approval is left to the owner of
   * the dialog.
   */
  onEdit: () => void
  onDelete: () => void
  onClose: () => void
}

/**
 * A saved 0 is still shown as an amount; only null or undefined drops the line.
 */
const ifSaved = (label: string, rupees?: number): Fact | false =>
  rupees != null && [label, formatPay(readNumber(rupees))]

export function AttendanceRecordDetailsDialog({ record, employee, onEdit, onDelete, onClose }: Props) {
  // For a shift that is still clocked in, the balance, regular pay and overtime are null even if
  // the card holds values, hence `Pending` below. Total hours fall back on the clock times when no
  // total is saved: 08:00 to 12:30 gives 4.5.
  const figures = getTimecardDisplayFigures(record)
  // `day` is the work day that applies to this card, whose own settings go before those of the
  // employee. With 8 regular hours and an enabled break of 1, the target is 9, and 4.6 hours
  // attended read as 51.1%.
  const { text, targetHours, day } = getAttendanceCompletion(record, employee)
  const allowances = allowancesOf(record).map(({ name, amount }) => ({ name: name || 'Allowance', amount }))
  // A missing quantity counts as 1 and a rate that is no number as 0: rate 150 without a quantity
  // gives `× 1` and 150, with quantity 3 it gives 450. The `Products` line among the pay figures
  // shows the saved `product_earnings` instead, so it does not follow from these amounts.
  const products = parseTimecardProductItems(record.product_items).map(
    ({ product_name, rate, quantity = 1 }) => ({
      name: `${product_name || 'Item'} × ${quantity}`,
      amount: (Number(rate) || 0) * quantity,
    }),
  )
  // `mr-auto` pushes Delete to the far side, apart from the two harmless buttons.
  const footer = (
    <>
      <Button variant="danger" className="mr-auto" onClick={onDelete}>
        Delete
      </Button>
      <Button variant="ghost" onClick={onClose}>
        Close
      </Button>
      <Button onClick={onEdit}>Edit attendance</Button>
    </>
  )
  return (
    <Dialog
      title="Attendance details"
      size="lg"
      closeName="Close attendance details"
      focusesClose
      footer={footer}
      onClose={onClose}
    >
      <p className="-mt-2.5 text-sm text-muted">
        {employeeName(employee)} · {formatDisplayDate(record.work_date)}
      </p>
      <div className="mt-3 grid grid-cols-1 gap-x-10 gap-y-3 text-ink sm:grid-cols-2">
        <Facts
          facts={[
            ['Clock in', record.clock_in ? formatApiDateTime(record.clock_in) : '—'],
            ['Clock out', record.clock_out ? formatApiDateTime(record.clock_out) : '—'],
            ['Total attendance', formatHoursMinutes(figures.totalHours)],
            ['Completion', text],
            ['Regular hours setting', formatHoursMinutes(day.regular_work_hours)],
            ['Daily break setting', day.break_enabled ? formatHoursMinutes(day.break_hours) : 'Disabled'],
            ['UI completion target', formatHoursMinutes(targetHours)],
            ['Break deducted', formatHoursMinutes(figures.breakHours)],
          ]}
        />
        <Facts
          facts={[
            ['Regular pay', formatPay(figures.regularPay)],
            ['OT hours', formatHoursMinutes(figures.otHours)],
            ['OT amount', formatPay(figures.otAmount)],
            ['OT starts after', day.ot_enabled ? formatHoursMinutes(day.calculate_ot_after) : 'Disabled'],
            ['Products', formatPay(readNumber(record.product_earnings))],
            ['Advance deducted', formatPay(readNumber(record.advance))],
            ['Pay balance', figures.pending ? 'Pending' : formatPay(figures.balance)],
            ifSaved('Total earnings', record.total_earnings),
            ifSaved('Employee EPF', record.epf_employee),
            ifSaved('Company EPF', record.epf_company),
            ifSaved('Company ETF', record.etf_company),
          ]}
        />
        <p className="col-span-full text-xs text-muted">
          UI target: regular hours + enabled break hours. Payroll figures are the saved amounts.
        </p>
        {statusOf(record) === 'manual' && <p className="col-span-full text-sm">Manual entry</p>}
        <Part title="Products completed">
          {products.length > 0 ? amounts(products) : 'No product details'}
        </Part>
        {allowances.length > 0 && <Part title="Allowances">{amounts(allowances)}</Part>}
        {record.notes && <Part title="Notes">{record.notes}</Part>}
      </div>
    </Dialog>
  )
}

/**
 * The place serves as the key because two lines may have the same name and amount.
 */
const amounts = (lines: { name: string; amount: number }[]) =>
  lines.map(({ name, amount }, place) => (
    <p key={place.toString()} className="flex justify-between gap-4">
      {name}
      <span className="whitespace-nowrap text-ink tabular-nums">{formatPay(amount)}</span>
    </p>
  ))

/**
 * `whitespace-pre-line` keeps the line breaks typed into notes, and `wrap-anywhere` stops a long
 * unbroken word from widening the dialog.
 */
function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid content-start gap-1 border-t border-line pt-3">
      <h3 className="font-semibold">{title}</h3>
      <div className="text-sm whitespace-pre-line text-muted wrap-anywhere">{children}</div>
    </section>
  )
}
