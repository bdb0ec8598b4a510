/*
 * Builds a salary report for one employee and one period, shows it and prints its slip. The period
 * is the single source for the year, the month and both day fields: the selects write a whole
 * month into it and read their values back from its start. A press on the view button reads the
 * report into state, and both the sheet and the print button work from that object. Choosing
 * another employee or typing a day drops the shown report, so it has to be asked for again.
 */
import { useState } from 'react'
import type { SalaryReport } from '../../../common/payroll/salaryReport'
import { addDays, businessMonthRangeYmd, formatBusinessDateYmd } from '../../../common/time/time'
import type { Employee } from '../../data/employees/employees'
import { useEmployees } from '../../data/employees/useEmployees'
import { buildSalaryReport } from '../../data/payroll/salaryReport'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { chart } from '../../ui/controls/icons'
import { Select } from '../../ui/controls/Select'
import { DateField } from '../../ui/form/DateField'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { ListNotice } from '../../ui/lists/ListNotice'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { EmployeePicker } from '../staff/EmployeePicker'
import { printSalarySlip } from './printSalarySlip'
import { ReportSheet } from './report/ReportSheet'

/**
 * The zone has to match `Date.UTC` below. In a zone west of Greenwich, midnight UTC on the first
 * would still be the last day of the month before, and every label would be one month off.
 */
const monthName = new Intl.DateTimeFormat('en', { month: 'long', timeZone: 'UTC' })
/**
 * Values have two digits, since they are put into a date and compared with the month cut out of
 * one: index 0 gives "01" with January. The year 2000 serves only to make a date.
 */
const MONTH_OPTIONS = Array.from({ length: 12 }, (_, index) => ({
  value: String(index + 1).padStart(2, '0'),
  label: monthName.format(Date.UTC(2000, index)),
}))

/**
 * Eight years, newest first, beginning with the next one: in 2025 they run from 2026 down to 2019.
 */
function yearOptions() {
  const next = new Date().getFullYear() + 1
  return Array.from({ length: 8 }, (_, back) => ({ value: String(next - back), label: String(next - back) }))
}

/**
 * Any year and month as a range of days, asked for by the month's first day: "2025" and "02" ask
 * for the month of 2025-02-01.
 */
const wholeMonth = (year: string, month: string) => businessMonthRangeYmd(`${year}-${month}-01`)
/**
 * The day before the first of this month lies in the previous month, however long that is: from 1
 * March it goes to the last day of February, and from there to that whole month.
 */
const previousMonth = () => businessMonthRangeYmd(addDays(businessMonthRangeYmd().start, -1))

/** The report stays as it was when it was asked for: what is printed is what was read. */
export function SalaryReportPage() {
  // Inactive ones too: whoever has left is still owed his last month.
  const { data: employees = [], forms } = useEmployees()
  const [employee, setEmployee] = useState<Employee | null>(null)
  // The function itself is passed, not its result, so the previous month is worked out once, on
  // the first render.
  const [period, setPeriod] = useState(previousMonth)
  const [report, setReport] = useState<SalaryReport | null>(null)
  // Two tasks, so that building and printing each have their own busy state and fault. Of two
  // faults the one from building is shown.
  const [building, printing] = [useTask(), useTask()]
  // A start of 2025-03-15 gives "2025" and "03". When the start is cleared, today's business date
  // steps in, so that the selects still have a year and a month to build a range from.
  const [year = '', month = ''] = (period.start || formatBusinessDateYmd()).split('-')
  const { start, end } = wholeMonth(year, month)
  // Of typed days none is marked, so that any month can be pressed.
  const chosenMonth = period.start === start && period.end === end ? month : null

  // Takes the old report away first, along with the fault of its printing, which would mean
  // nothing beside a new one. The button stays disabled until there is an employee and both days,
  // so the build gets all three.
  function view() {
    setReport(null)
    printing.setFault('')
    const build = async () => setReport(await buildSalaryReport(employee, period.start, period.end))
    void building.run(build, 'Failed to build salary report')
  }
  // Gets the report from the button that is drawn only while there is one, so the slip is made
  // from the very object on the sheet. The toast depends on the outcome of `run`; a failure is
  // told by the message under the form.
  async function print(shown: SalaryReport) {
    if (await printing.run(() => printSalarySlip(shown), 'Failed to print salary slip'))
      showToast('Salary slip printed (summary with company logo)', { type: 'success' })
  }
  // The shown report belongs to the employee chosen before, so it goes with that choice.
  function choose(other: Employee | null) {
    setEmployee(other)
    setReport(null)
  }
  // Makes the handler for one edge and leaves the other as it is: with 1 to 31 March set,
  // `setDay('end')` given the 15th leaves 1 to 15 March. No month is then marked, as the range is
  // no longer a whole one.
  const setDay = (edge: 'start' | 'end') => (day: string) => {
    setPeriod({ ...period, [edge]: day })
    setReport(null)
  }

  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        {report && (
          <Button busy={printing.isBusy} onClick={() => print(report)}>
            {printing.isBusy ? 'Printing…' : 'Print slip'}
          </Button>
        )}
      </PageHeaderActions>
      <Card>
        <p className="mb-3 text-sm text-muted">
          Select employee, year & month — dates fill automatically. Adjust range if needed, then view full
          salary summary.
        </p>
        <div className="grid grid-cols-2 items-end gap-3 xl:grid-cols-[2fr_0.8fr_1fr_1.1fr_1.1fr_auto]">
          <EmployeePicker
            label="Employee *"
            placeholder="Select employee…"
            className="max-xl:col-span-2"
            employees={employees}
            value={employee}
            onChange={choose}
          />
          <Select
            label="Year"
            options={yearOptions()}
            value={year}
            onChange={other => setPeriod(wholeMonth(other, month))}
          />
          <Select
            label="Month"
            options={MONTH_OPTIONS}
            value={chosenMonth}
            onChange={other => setPeriod(wholeMonth(year, other))}
          />
          <DateField label="Start date" value={period.start} onChange={setDay('start')} />
          <DateField label="End date" value={period.end} onChange={setDay('end')} />
          <Button
            variant={report ? 'quiet' : 'primary'}
            className="max-xl:col-span-2"
            disabled={!employee || !period.start || !period.end}
            busy={building.isBusy}
            onClick={view}
          >
            {building.isBusy ? 'Loading…' : 'View report'}
          </Button>
        </div>
      </Card>
      <Message isFault>{building.fault || printing.fault}</Message>
      {report && <ReportSheet report={report} />}
      {!report && !building.isBusy && !building.fault && (
        <Card>
          <ListNotice
            {...forms}
            loadingText="Loading salary report…"
            faultTitle="Failed to load employees"
            empty={{
              icon: chart,
              title: 'No report yet',
              text: 'Choose an employee and period, then tap View report to see earnings, deductions, attendance, day offs, and loans.',
            }}
          />
        </Card>
      )}
    </div>
  )
}
