/*
 * Lists the salary payments of a chosen period together with their number and the total of their
 * advances. The period is the only state of the page; it drives a live query whose result feeds
 * both the figures and the list. Employees are loaded separately and only supply names and
 * avatars, so the rows can be drawn before they arrive.
 */
import { useState } from 'react'
import { formatPay } from '../../../common/payroll/display'
import { sumToCents } from '../../../common/payroll/rounding'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { addDays, businessMonthRangeYmd, formatBusinessDateYmd, mondayOf } from '../../../common/time/time'
import { useEmployees } from '../../data/employees/useEmployees'
import { employeeOf, nameOn } from '../../data/payroll/ofEmployee'
import { getLocalSalaryPayments, type SalaryPayment } from '../../data/payroll/salaryPayments'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { cash } from '../../ui/controls/icons'
import { List, ListRow } from '../../ui/lists/List'
import { Figures } from '../../ui/page/Figures'
import { EmployeeAvatar } from '../staff/EmployeeAvatar'
import { PeriodFilter } from './PeriodFilter'

/**
 * The week runs from Monday to Sunday: for a Wednesday it starts two days earlier and ends four
 * days later. All three ranges include both their start and their end.
 */
function periodsAround(today: string) {
  const monday = mondayOf(today)
  return {
    Today: { start: today, end: today },
    Week: { start: monday, end: addDays(monday, 6) },
    Month: businessMonthRangeYmd(today),
  }
}

/** Only a list: advances are paid at the time clock, as a Salary expense or as a loan's installment. */
export function AdvancePaymentsPage() {
  // The function itself is handed over, so React calls it once for the first render, and the page
  // opens on the current month.
  const [period, setPeriod] = useState(businessMonthRangeYmd)
  const { data, forms } = useLive(['salary_payments'], () => getLocalSalaryPayments(period), period)
  const { data: employees = [] } = useEmployees()
  // Stays undefined until the data is there, so that loading does not look like a total of zero.
  // The sum is made from the raw amounts and formatted once at the end.
  const total = data && formatPay(sumToCents(data, payment => payment.advance_payment))

  // If no employee matches, the avatar is drawn from the name alone. An unreadable time becomes a
  // dash, while empty notes are dropped together with their separator.
  function renderPayment(payment: SalaryPayment) {
    const name = nameOn(payment, employees)
    return (
      <ListRow
        start={<EmployeeAvatar employee={employeeOf(payment, employees) ?? { name }} />}
        title={name}
        note={[formatApiDateTime(payment.created_at) || '—', payment.notes].filter(Boolean).join(' · ')}
        end={formatPay(payment.advance_payment)}
      />
    )
  }

  return (
    <div className="grid grid-cols-1 gap-space">
      <PeriodFilter value={period} onChange={setPeriod} quick={periodsAround(formatBusinessDateYmd())} />
      <Figures
        label="Totals"
        figures={[
          { label: 'Payments', value: data?.length.toLocaleString() },
          { label: 'Total advances', value: total, isMain: true },
        ]}
      />
      <div className="overflow-clip rounded-card bg-surface">
        <List
          {...forms}
          items={data ?? []}
          getKey={keyOf}
          renderItem={renderPayment}
          loadingText="Loading advance payments…"
          faultTitle="Failed to load payments"
          empty={{
            icon: cash,
            title: 'No advance payments',
            text: 'Nothing in this date range. Add a salary expense on POS or use Time Clock → Advance Payment.',
          }}
        />
      </div>
    </div>
  )
}
