/*
 * Lays out one employee's finished salary report as a page of cards. The amounts, hours and counts
 * come ready-made in the report, and this code only picks, labels and formats them. ReportSheet
 * takes the report apart for the heading, the summary figures and the four cards, and hands the
 * daily rows to DoubledHours and the whole report to the list components. Because nothing is added
 * up again here, a wrong total has to be traced to where the report is built.
 */
import { formatDisplayDate, formatSalaryRupees as rupees } from '../../../../common/payroll/display'
import type { SalaryReport } from '../../../../common/payroll/salaryReport'
import { employeeName } from '../../../data/employees/employees'
import { Card } from '../../../ui/controls/Card'
import { type Fact, Facts } from '../../../ui/lists/Facts'
import { Figures } from '../../../ui/page/Figures'
import { DoubledHours } from '../../attendance/month/DoubledHours'
import { EmployeeAvatar } from '../../staff/EmployeeAvatar'
import { Advances, DailyBreakdown, DayOffs, Loans } from './ReportLists'

/**
 * Closes a card with its sum under a thin line. The amount arrives already formatted, so the
 * caller decides on currency and sign.
 */
function Total({ label, amount }: { label: string; amount: string }) {
  return (
    <p className="mt-2 flex justify-between gap-4 border-t border-line/55 pt-2 font-semibold tabular-nums">
      <span>{label}</span> <span>{amount}</span>
    </p>
  )
}

export function ReportSheet({ report }: { report: SalaryReport }) {
  const { employee, period, attendance, earnings, deductions, employer, netPay } = report
  // The employee's own code wins. An empty or absent one falls back to the record id, so the
  // heading can still identify the person.
  const code = employee.employee_code || employee.employee_id
  // Parts may be empty here. They are filtered out before joining, so a person with a position but
  // no department gets no doubled dot between the parts.
  const about = [code && `Code ${code}`, employee.position, employee.department, employee.pay_type]
  // The salary stands in when basic pay is empty, null or zero. With neither field present Number
  // gives NaN, which fails the later test for more than 0, so the basic pay row is left out
  // instead of showing NaN.
  const basicPay = Number(employee.basic_pay || employee.salary)
  // Builds one row per allowance, in the report's order. An empty list gives no rows, and the
  // Earnings card then shows a single Allowances row of zero; with two allowances that row is
  // false and the two named rows stand alone.
  const allowances = earnings.allowances.map(
    ({ name, amount }): Fact => [`Allowance · ${name}`, rupees(amount)],
  )
  // Gross and net pay appear both in the summary and under their cards, read from the same fields
  // so that the two places agree. The minus before a deduction is plain text put in front of the
  // formatted amount, so the report has to hold deductions as positive numbers. Leave per month
  // falls back to 0 when it is absent or not a number.
  return (
    <>
      <div className="ui-card flex flex-wrap items-center gap-3">
        <EmployeeAvatar employee={employee} className="size-11 rounded-full" />
        <div className="min-w-0 flex-1 basis-48 [overflow-wrap:anywhere]">
          <h2 className="font-semibold">{employeeName(employee)}</h2>
          <p className="text-sm text-muted">{about.filter(Boolean).join(' · ')}</p>
        </div>
        <p className="tabular-nums">
          {formatDisplayDate(period.startDate)} → {formatDisplayDate(period.endDate)}
        </p>
      </div>
      <DoubledHours cards={report.dailyRows} />
      <Figures
        label="Summary"
        figures={[
          { label: 'Days worked', value: String(attendance.daysWorked) },
          { label: 'Day offs', value: String(attendance.dayOffDays) },
          { label: 'Hours', value: String(attendance.totalHours) },
          { label: 'Gross', value: rupees(earnings.grossPay) },
          { label: 'Net pay', value: rupees(netPay), isMain: true },
        ]}
      />
      <div className="grid grid-cols-1 gap-space wide:grid-cols-2">
        <Card title="Earnings">
          <Facts
            facts={[
              ['Regular / basic', rupees(earnings.regularPay)],
              ['Overtime', rupees(earnings.otPay)],
              ['Product earnings', rupees(earnings.productEarnings)],
              ...allowances,
              allowances.length === 0 && ['Allowances', rupees(0)],
            ]}
          />
          <Total label="Gross pay" amount={rupees(earnings.grossPay)} />
        </Card>
        <Card title="Deductions">
          <Facts
            facts={[
              ['EPF (employee 8%)', `− ${rupees(deductions.epfEmployee)}`],
              ['Salary advances', `− ${rupees(deductions.advanceDeduction)}`],
              ['Total deductions', `− ${rupees(deductions.totalDeduction)}`],
            ]}
          />
          <Total label="Net salary" amount={rupees(netPay)} />
        </Card>
        <Card title="Attendance & time">
          <Facts
            facts={[
              ['Days worked', attendance.daysWorked],
              ['Day off days', attendance.dayOffDays],
              ['No-record day offs', attendance.noRecordDayOffCount],
              ['Timecards', attendance.completedCount],
              ['Working hours', attendance.workingHours],
              ['OT hours', attendance.otHours],
              ['Break hours', attendance.breakHours],
              ['Total hours', attendance.totalHours],
              ['Hourly rate', rupees(employee.rate)],
              ['OT rate', rupees(employee.ot_rate)],
              basicPay > 0 && ['Basic pay (profile)', rupees(basicPay)],
              ['Leave / month', Number(employee.leave_per_month) || 0],
            ]}
          />
        </Card>
        <div className="grid grid-cols-1 gap-space">
          <Card title="Employer contributions">
            <Facts
              facts={[
                ['EPF company (12%)', rupees(employer.epfCompany)],
                ['ETF company (3%)', rupees(employer.etfCompany)],
                !!employee.epf_number && ['EPF number', employee.epf_number],
              ]}
            />
          </Card>
          <Advances report={report} />
        </div>
      </div>
      <DayOffs report={report} />
      <Loans report={report} />
      <DailyBreakdown report={report} />
    </>
  )
}
