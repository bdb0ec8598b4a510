/*
 * Shows one employee's attendance over a period: totals, a table of days, and the dialogs to view,
 * edit or delete a card. `readMonth` gathers cards, payments and sums into one object, and
 * `useLive` supplies it again after changes to the tables it names. Choosing a row stores only the
 * key of its card, and the details dialog finds the card by that key in the latest data. From
 * there, edit and delete both have to pass `isApproved` before a card can be changed.
 */
import { useState } from 'react'
import { formatHoursMinutes, formatPay } from '../../../../common/payroll/display'
import { sumToCents } from '../../../../common/payroll/rounding'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { type Employee, employeeName } from '../../../data/employees/employees'
import { getLocalSalaryPayments } from '../../../data/payroll/salaryPayments'
import { keyOf } from '../../../data/records/links'
import { getLocalTimecards, type Timecard } from '../../../data/timecards/timecards'
import { deleteTimecard } from '../../../data/timecards/timecardWrites'
import { useLive } from '../../../storage/live/useLive'
import { Card } from '../../../ui/controls/Card'
import { clock } from '../../../ui/controls/icons'
import type { DayRange } from '../../../ui/form/DateRangeField'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { Facts } from '../../../ui/lists/Facts'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { Figures } from '../../../ui/page/Figures'
import { EmployeeAvatar } from '../../staff/EmployeeAvatar'
import { EditAttendanceDialog } from '../entry/EditAttendanceDialog'
import { isApproved } from '../entry/isApproved'
import { AttendanceRecordDetailsDialog } from './AttendanceRecordDetailsDialog'
import { AttendanceTable } from './AttendanceTable'
import { mergeAttendanceWithDayOffs, summarizeAttendance } from './attendance'
import { DoubledHours } from './DoubledHours'
import { PrintSlipButton } from './PrintSlipButton'

/**
 * The advances are summed first because the summary subtracts them: card balances of 800.10 with
 * 300 paid out leave a net of 500.10. The summary is spread beside `cards` and `rows`, so the view
 * reads everything from one level.
 */
async function readMonth(employee: Employee, month: DayRange) {
  const asked = { employee, ...month }
  // Neither read needs the other, so they run together. If one fails the whole result fails, and
  // no net is shown with its advances left out.
  const [cards, payments] = await Promise.all([getLocalTimecards(asked), getLocalSalaryPayments(asked)])
  const advance = sumToCents(payments, payment => payment.advance_payment)
  // Today's date keeps days that are still to come from being listed as days off.
  const rows = mergeAttendanceWithDayOffs(cards, month.start, month.end, formatBusinessDateYmd())
  return { cards, advance, rows, ...summarizeAttendance(cards, advance) }
}

interface Props {
  employee: Employee
  month: DayRange
}

export function EmployeeMonth({ employee, month }: Props) {
  // Read again when his server id arrives: records from other devices name him by that.
  const { data, forms } = useLive(['timecards', 'salary_payments', 'employees'], () =>
    readMonth(employee, month),
  )
  // A key and not the card, because each new read may bring fresh objects; the open dialog thus
  // shows the current record.
  const [openKey, setOpenKey] = useState('')
  // Holds the card itself, so the edit dialog keeps the one it was opened with even if the data is
  // read again meanwhile.
  const [edited, setEdited] = useState<Timecard | null>(null)
  const task = useTask()

  // Covers loading, failure and an empty period alike. Past days without a card still give rows,
  // so a valid period is empty only when it has no cards and lies wholly after today. The hooks
  // have to stay above this return, as React needs them called in the same order at each render.
  if (!data || data.rows.length === 0) {
    const empty = {
      icon: clock,
      title: 'No attendance in this period',
      text: 'Clock in from Timeclock to create records',
    }
    return (
      <Card>
        <ListNotice
          {...forms}
          loadingText="Loading attendance…"
          faultTitle="Failed to load data"
          empty={empty}
        />
      </Card>
    )
  }

  // Approval comes first: if it is refused, the details stay open and nothing has changed. Once
  // given, the details close as the edit dialog opens, so the two are not stacked.
  async function edit(card: Timecard) {
    if (!(await isApproved('edit'))) return
    setOpenKey('')
    setEdited(card)
  }

  // Asks for confirmation before approval, so nobody is called to approve a deletion that is then
  // cancelled. The details close between the two steps and stay closed even if approval is
  // refused. Only the deletion runs inside `task`, whose fault is shown above the table.
  async function remove(card: Timecard) {
    if (!(await confirmDialog({ title: 'Delete this attendance record?', confirm: 'Delete', danger: true })))
      return
    setOpenKey('')
    if (await isApproved('delete')) await task.run(() => deleteTimecard(card), 'Failed to delete')
  }

  // Once the card has left the data, for instance after its deletion, this is undefined and the
  // details are not drawn.
  const open = data.cards.find(card => keyOf(card) === openKey)
  // Formatted once because each amount appears twice, in the figures at the top and in the lines
  // under the table.
  const [advance, net] = [formatPay(data.advance), formatPay(data.netAfterAdvance)]
  return (
    <>
      <header className="flex items-center gap-3">
        <EmployeeAvatar employee={employee} className="size-11 rounded-full" />
        <h2 className="min-w-0 flex-1 truncate font-semibold">{employeeName(employee)}</h2>
        <PrintSlipButton employee={employee} month={month} />
      </header>
      <Figures
        label="Period totals"
        figures={[
          {
            label: 'Total hours',
            value: formatHoursMinutes(data.totalHours),
            note: `${data.cards.length} attendance records`,
          },
          { label: 'OT hours', value: formatHoursMinutes(data.otHours), note: 'Saved overtime hours' },
          { label: 'OT amount', value: formatPay(data.otAmount), note: 'Included in pay balance' },
          { label: 'Net after advance', value: net, note: `Advance: ${advance}`, isMain: true },
        ]}
      />
      <Message isFault>{task.fault}</Message>
      <DoubledHours cards={data.cards} />
      <section className="ui-card overflow-clip p-0">
        <div className="grid gap-1 px-5 pt-4">
          <div className="flex flex-wrap items-baseline justify-between gap-x-4">
            <h2 className="font-semibold">Attendance & overtime</h2>
            <span className="text-sm text-muted">
              {data.completed} completed · {data.active} clocked in
            </span>
          </div>
          <p className="text-xs text-muted">
            Hours are shown as hours and minutes. Pay uses saved payroll figures; — means unavailable. Open
            shifts are pending.
            {data.lacksOvertime && ' OT totals include available saved values only.'} Completion target:
            regular hours + enabled break hours. Select an attendance for full details and actions.
          </p>
          <p className="text-xs text-muted">
            Manual entry, edit and delete require Employees Admin approval by ID card or PIN.
          </p>
        </div>
        <AttendanceTable rows={data.rows} employee={employee} onOpen={card => setOpenKey(keyOf(card))} />
        {data.advance > 0 && (
          <div className="border-t border-line px-5 py-4">
            <Facts
              facts={[
                ['Salary / advance (this period)', `− ${advance}`],
                ['Net after advance', net],
              ]}
            />
          </div>
        )}
      </section>
      {open && (
        <AttendanceRecordDetailsDialog
          record={open}
          employee={employee}
          onEdit={() => edit(open)}
          onDelete={() => remove(open)}
          onClose={() => setOpenKey('')}
        />
      )}
      {edited && <EditAttendanceDialog card={edited} employee={employee} onClose={() => setEdited(null)} />}
    </>
  )
}
