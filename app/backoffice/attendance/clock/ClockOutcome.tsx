/*
 * Draws the result of one clock attempt as a row with avatar, name, coloured badge and a line of
 * small text. A success takes its badge from the action and shows `children` as the small text. A
 * failure shows "Failed" and the result's own message instead, and `children` are not drawn.
 */
import type { ReactNode } from 'react'
import { employeeName } from '../../../data/employees/employees'
import type { ClockResult } from '../../../data/timecards/toggleClock'
import { State } from '../../../ui/controls/State'
import { EmployeeAvatar } from '../../staff/EmployeeAvatar'

const BADGES = {
  clock_in: <State tone="good">Clocked in</State>,
  clock_out: <State tone="info">Clocked out</State>,
}

/** Whose card it was and what it did. `children` stand where a failure has its reason. */
export function ClockOutcome({ result, children }: { result: ClockResult; children?: ReactNode }) {
  // A result may come without an employee; the empty object still gives the avatar and the name
  // something to draw from.
  const employee = result.employee ?? {}
  return (
    <span className="flex items-center gap-4 text-left">
      <EmployeeAvatar employee={employee} hasTwoInitials className="size-18 rounded-full text-xl" />
      <span className="grid min-w-0 justify-items-start gap-1">
        <b className="line-clamp-2 wrap-anywhere font-semibold text-ink text-lg leading-tight">
          {employeeName(employee)}
        </b>
        {result.ok ? BADGES[result.action] : <State tone="bad">Failed</State>}
        <span className={`text-sm empty:hidden ${result.ok ? 'text-muted' : 'text-bad'}`}>
          {result.ok ? children : result.message}
        </span>
      </span>
    </span>
  )
}
