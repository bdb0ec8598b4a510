/*
 * Searches employees by the typed text and shows them as cards; a tap on one starts clocking that
 * person in or out. The text passes through a debounce before it becomes the query. The last list
 * that arrived is kept in state, so the cards do not vanish while the next search runs.
 */
import { useState } from 'react'
import { EmployeeAvatar } from '../../backoffice/staff/EmployeeAvatar'
import { employeeName } from '../../data/employees/employees'
import { keyOf } from '../../data/records/links'
import { searchEmployeesByQrPrefix } from '../../data/timecards/toggleClock'
import { useLive } from '../../storage/live/useLive'
import { useDebounced } from '../../ui/form/useDebounced'
import type { Till } from '../screen/tillStore'
import { clockEmployeeFromPos } from './clockEmployee'

const SEARCH_AFTER_MS = 250

/** The employees that the text behind the "&" finds, over the cart. */
export function EmployeeResults({ till, typed }: { till: Till; typed: string }) {
  const query = useDebounced(typed, SEARCH_AFTER_MS)
  const { data, error } = useLive(['employees'], () => searchEmployeesByQrPrefix(query), query)
  // The former list stands until the next one is there.
  const [shown, setShown] = useState(data)
  // Setting state while drawing makes React draw again at once, and the comparison ends that. It
  // relies on useLive handing back the same array until there is a new result.
  if (data && data !== shown) setShown(data)
  // An empty array is truthy, so a search that found nobody goes on to the notice below. An error
  // is shown there too, but only when no filled list is standing.
  if (!shown && !error) return null
  return (
    <section className="till-results" data-full="true" aria-label="Employees">
      {shown?.length ? (
        <ul className="till-results__grid">
          {shown.map(employee => (
            <li key={keyOf(employee)} className="till-card">
              <button
                type="button"
                className="till-card__main"
                onClick={() => void clockEmployeeFromPos(till, employee)}
              >
                <EmployeeAvatar employee={employee} className="size-12 rounded-full" />
                <span className="till-card__name wrap-anywhere">{employeeName(employee)}</span>
                {/* Never the code of his card: whoever reads that can approve in his name. */}
                <span className="till-card__code">{employee.employee_code || '—'}</span>
                <span className="text-muted text-sm">Tap to clock in/out</span>
              </button>
            </li>
          ))}
        </ul>
      ) : (
        <p className="grid px-4 py-10 text-center text-muted">
          <b className="font-semibold text-ink">No employees</b>
          {error ?? 'Try name, code, or scan ID card'}
        </p>
      )}
    </section>
  )
}
