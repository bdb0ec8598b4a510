/*
 * Draws the parts of a salary report that are lists: advances, days off, loans and the daily
 * breakdown. Each card takes the whole report and picks its own part; none of them loads or
 * changes data. The first three turn their entries into lines of the same shape for one shared
 * list, while the daily rows go into a table whose columns are built from field names.
 */
import { type ReactNode, useState } from 'react'
import {
  formatDisplayDate,
  formatDisplayDays,
  formatSalaryRupees as rupees,
} from '../../../../common/payroll/display'
import { roundToCents } from '../../../../common/payroll/rounding'
import type { SalaryReport } from '../../../../common/payroll/salaryReport'
import type { TimecardFields, TimecardFigures } from '../../../../common/records/fields/payroll'
import { Card } from '../../../ui/controls/Card'
import { Facts } from '../../../ui/lists/Facts'
import { List } from '../../../ui/lists/List'
import { type Column, Table } from '../../../ui/lists/Table'
import { Status } from '../Status'

interface Props {
  report: SalaryReport
}

/**
 * What stands out, the muted details after it, and a status that gets a badge if there is one.
 */
type Line = [what: ReactNode, details: string, status?: string]

/**
 * The position serves as the key, because a line carries no id. That is enough here, as a line is
 * plain text without state of its own.
 */
function Lines({ lines, none = '' }: { lines: Line[]; none?: string }) {
  const renderLine = ([what, details, status]: Line) => (
    <p className="flex flex-wrap items-center gap-x-3 py-1.5 tabular-nums">
      <span className="font-semibold">{what}</span>
      {status && <Status of={status} />}
      <span className="min-w-0 text-sm text-muted [overflow-wrap:anywhere]">{details}</span>
    </p>
  )
  return <List items={lines} getKey={(_, index) => index} renderItem={renderLine} empty={{ title: none }} />
}

/**
 * Leaves out null and empty parts, so that a missing note leaves no dangling dot: "5 March" and
 * null give just "5 March".
 */
const joined = (...parts: (string | null)[]) => parts.filter(Boolean).join(' · ')

export function Advances({ report }: Props) {
  const { advances } = report.deductions
  // Without advances there is no card at all, unlike days off, whose card stays and says "None".
  if (advances.length === 0) return null
  return (
    <Card title={`Advances in period (${advances.length})`}>
      <Lines
        lines={advances.map(one => [rupees(one.amount), joined(formatDisplayDate(one.date), one.notes)])}
      />
    </Card>
  )
}

/**
 * Starts folded, with a hint to open it only if there are entries. Days and entries are counted
 * apart, as one entry can span several days: a single leave of three days can read as 3 days and 1
 * entry.
 */
export function DayOffs({ report: { dayoffs, attendance } }: Props) {
  const [isOpen, setOpen] = useState(false)
  const toggle = isOpen ? 'Hide details' : 'Show details'
  return (
    <Card
      title={`Day offs in period (${attendance.dayOffDays} days · ${dayoffs.length} entries)`}
      headerExtra={
        <span className="text-sm font-normal text-muted">{dayoffs.length > 0 ? toggle : 'None'}</span>
      }
      collapsible
      open={isOpen}
      onOpenChange={setOpen}
      folded={dayoffs.length > 0 && 'Archived — tap “Show details” to view each day'}
    >
      <Lines
        none="No day offs in this range"
        lines={dayoffs.map(one => [
          one.dayoff_type === 'day_off' ? 'Day off' : one.dayoff_type,
          joined(formatDisplayDays(one), one.notes),
          one.status,
        ])}
      />
    </Card>
  )
}

export function Loans({ report: { loans } }: Props) {
  // An installment without `paid_at` passes null to `joined`, which drops it, so the line then
  // tells only the due date.
  const lines = loans.installments.map(
    ({ seq, amount, status, due_date, paid_at }): Line => [
      `#${seq} · ${rupees(amount)}`,
      joined(`Due ${formatDisplayDate(due_date)}`, paid_at && `Paid ${formatDisplayDate(paid_at)}`),
      status,
    ],
  )
  // The figures are shown even if the period has no installments. The list is left out in that
  // case, so no empty notice stands beside them.
  return (
    <Card title="Loans">
      <div className="grid grid-cols-1 gap-x-12 gap-y-2 wide:grid-cols-2">
        <Facts
          facts={[
            ['Active loans', loans.activeLoans],
            ['Outstanding', rupees(loans.outstandingTotal)],
            ['Due this period', rupees(loans.dueAmount)],
            ['Paid this period', rupees(loans.paidAmount)],
          ]}
        />
        <div>{lines.length > 0 && <Lines lines={lines} />}</div>
      </div>
    </Card>
  )
}

/**
 * Makes a number column from a field and its format. The name is limited to the keys of
 * `TimecardFigures`, so a mistyped or non-figure field fails to compile. The format has to take
 * any value, since the field is handed over as it is.
 */
const figure = (title: string, name: keyof TimecardFigures, format: (value: unknown) => ReactNode) => ({
  title,
  number: true,
  cell: (card: TimecardFields) => format(card[name]),
})

/**
 * Hours are only rounded, while pay, earnings and EPF are shown as rupees.
 */
const COLUMNS: Column<TimecardFields>[] = [
  { title: 'Date', cell: card => formatDisplayDate(card.work_date) },
  figure('Hours', 'working_hours', roundToCents),
  figure('OT', 'ot_hours', roundToCents),
  figure('Regular', 'regular_pay', rupees),
  figure('OT pay', 'ot_pay', rupees),
  figure('Product', 'product_earnings', rupees),
  figure('EPF', 'epf_employee', rupees),
]

/**
 * Rows are keyed by their place in the list. `indexOf` compares the objects themselves, so two
 * cards of the same day still get different keys.
 */
export function DailyBreakdown({ report: { dailyRows } }: Props) {
  const title = `Daily breakdown (${dailyRows.length})`
  return (
    <Card title={title}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: on a phone it scrolls sideways, also by the keys */}
      <section aria-label={title} tabIndex={0} className="overflow-x-auto">
        <Table
          label="Daily breakdown"
          columns={COLUMNS}
          rows={dailyRows}
          getKey={card => dailyRows.indexOf(card)}
          empty={{ title: 'No completed attendance in this period' }}
        />
      </section>
    </Card>
  )
}
