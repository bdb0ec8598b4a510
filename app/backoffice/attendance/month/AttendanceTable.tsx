/*
 * Draws the days of a period in the order it receives them, each as a shift that can be opened or
 * as a day off. It starts with 40 rows and adds 40 at each press of the button. For a shift, the
 * completion is worked out once and feeds both the shading of the row and its badge, so the two
 * cannot disagree. Opening a row only passes its card to `onOpen`.
 */
import { useState } from 'react'
import { formatDisplayDate, formatPay } from '../../../../common/payroll/display'
import { formatApiTimeShort } from '../../../../common/time/dateDisplay'
import type { Employee } from '../../../data/employees/employees'
import { keyOf } from '../../../data/records/links'
import type { Timecard } from '../../../data/timecards/timecards'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import {
  type AttendanceCompletion,
  clockOutText,
  getAttendanceCompletion,
  getTimecardDisplayFigures,
  statusOf,
} from './attendance'

const ROWS_AT_ONCE = 40
/**
 * Looked up with the lower-case status from `statusOf`, and used only where a card has no
 * completion percentage to show.
 */
const STATUS_LABELS: Record<string, string> = {
  clocked_out: 'Completed',
  clocked_in: 'Clocked In',
  manual: 'Manual',
}
/**
 * Keyed by the completion state, not by the saved status.
 */
const TONES = {
  complete: 'good',
  half: 'warn',
  partial: 'warn',
  pending: 'info',
  unknown: undefined,
} as const

interface Props {
  /**
   * Without a `record` the row is a day off, and `work_date` is all there is to show.
   */
  rows: readonly { work_date: string; record?: Timecard }[]
  employee: Employee
  onOpen: (card: Timecard) => void
}

/** On a phone the times stand under the date, and the status under the pay. */
export function AttendanceTable({ rows, employee, onOpen }: Props) {
  // Counts days off as well as shifts. With 100 rows the button offers 60 remaining, then 20, and
  // then disappears.
  const [shown, setShown] = useState(ROWS_AT_ONCE)

  function renderShift(card: Timecard) {
    const completion = getAttendanceCompletion(card, employee)
    const { pending, balance } = getTimecardDisplayFigures(card)
    const date = formatDisplayDate(card.work_date)
    // A clock out on a later day than the clock in carries its date in front of the time.
    const [from, to] = [formatApiTimeShort(card.clock_in) || '--', clockOutText(card)]
    const badge = <AttendanceStatusBadge status={statusOf(card)} completion={completion} />
    // The key comes from the card and not from its date, since one day can hold two shifts.
    return (
      <tr key={keyOf(card)} style={{ backgroundImage: shadeOf(completion) }}>
        <td>
          <button
            type="button"
            className="ui-table__open"
            aria-label={`View attendance ${date}`}
            onClick={() => onOpen(card)}
          >
            {date}
          </button>
          <div className="text-sm sm:hidden">{pending ? `Since ${from}` : `${from} – ${to}`}</div>
        </td>
        <td className="max-sm:hidden">{from}</td>
        <td className="max-sm:hidden">{to}</td>
        <td className="ui-table__number max-sm:pr-5">
          {pending ? 'Pending' : formatPay(balance)}
          <div className="sm:hidden">{badge}</div>
        </td>
        <td className="text-right max-sm:hidden">{badge}</td>
      </tr>
    )
  }

  // The day itself can be the key: a day off stands in the list only where no card has that date.
  const renderDayOff = (day: string) => (
    <tr key={day} className="text-muted">
      <td>{formatDisplayDate(day)}</td>
      <td colSpan={4} title="No attendance record" className="max-sm:text-right">
        Day off
      </td>
    </tr>
  )

  return (
    <>
      <table className="ui-table tabular-nums" aria-label="Attendance">
        <thead>
          <tr>
            <th scope="col">Date</th>
            <th scope="col" className="max-sm:hidden">
              In
            </th>
            <th scope="col" className="max-sm:hidden">
              Out
            </th>
            <th scope="col" className="ui-table__number max-sm:pr-5">
              Total pay
            </th>
            <th scope="col" className="ui-table__number max-sm:hidden">
              Status
            </th>
          </tr>
        </thead>
        <tbody>
          {rows
            .slice(0, shown)
            .map(({ work_date, record }) => (record ? renderShift(record) : renderDayOff(work_date)))}
        </tbody>
      </table>
      {rows.length > shown && (
        <Button variant="ghost" block onClick={() => setShown(shown + ROWS_AT_ONCE)}>
          Load more · {rows.length - shown} remaining
        </Button>
      )}
    </>
  )
}

/** As far across the row as the day was worked. */
function shadeOf({ state, percent }: AttendanceCompletion) {
  const color = `color-mix(in srgb, var(--ui-${state === 'complete' ? 'good' : 'warn'}) 7%, transparent)`
  // Two stops at the same percentage make a hard edge, so at 50 exactly the left half is tinted.
  // Both null and 0 leave the row without a shade.
  return percent ? `linear-gradient(to right, ${color} ${percent}%, transparent ${percent}%)` : undefined
}

function AttendanceStatusBadge({ status, completion }: { status: string; completion: AttendanceCompletion }) {
  const tone = TONES[completion.state]
  // Compared with null because 0 is a real result and must read `Partial day · 0%`. Without a
  // percentage the saved status is shown, in its raw form if it has no label, or as `Unknown` if
  // it is empty.
  if (completion.percent === null)
    return <State tone={tone}>{STATUS_LABELS[status] ?? (status || 'Unknown')}</State>
  // The completion text takes the place of the status here, so a manual card needs its own note.
  return (
    <>
      <State tone={tone}>{completion.text}</State>
      {status === 'manual' && <small className="block">Manual entry</small>}
    </>
  )
}
