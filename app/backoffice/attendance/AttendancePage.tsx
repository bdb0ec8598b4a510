/*
 * Shows one month of attendance, either as a searchable list of employees or, once the page
 * parameters name an employee, as that employee's own month. The chosen month is shared state: it
 * selects the timecards read, decides which inactive people are listed, and is handed to the month
 * view and the recalculation dialog. Choosing a row does not set state here but opens the page
 * again with the employee's key, and the next render finds that employee. For an owner, the chosen
 * person and month also start a refresh from the server.
 */
import { useEffect, useState } from 'react'
import { formatDisplayDate } from '../../../common/payroll/display'
import { addDays, businessMonthRangeYmd } from '../../../common/time/time'
import { usePermissions } from '../../auth/permissions'
import { employeeName, searchEmployees } from '../../data/employees/employees'
import { useEmployees } from '../../data/employees/useEmployees'
import { isLinked, keyOf } from '../../data/records/links'
import { getLocalTimecards } from '../../data/timecards/timecards'
import { serverIdOf } from '../../storage/database/records'
import { useLive } from '../../storage/live/useLive'
import { Choice } from '../../ui/controls/Choice'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { back, cash, edit, forward, refresh, users } from '../../ui/controls/icons'
import type { DayRange } from '../../ui/form/DateRangeField'
import { SearchField } from '../../ui/form/SearchField'
import { List, ListRow } from '../../ui/lists/List'
import { ListCard } from '../../ui/lists/ListCard'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { usePage } from '../../ui/page/usePage'
import { EarningItemsDialog } from '../staff/EarningItemsDialog'
import { EmployeeAvatar } from '../staff/EmployeeAvatar'
import { isListedActive } from '../staff/isListedActive'
import { ManualAttendance } from './ManualAttendance'
import { EmployeeMonth } from './month/EmployeeMonth'
import { PayRecalculationDialog } from './recalculation/PayRecalculationDialog'
import { refreshAttendanceFromServer } from './recalculation/payRecalculation'

/**
 * The day before a month's first day lies in the month before, whatever its length: a range
 * starting on 1 March gives the last day of February, and from that the whole of February. It
 * takes a range and returns one, so it can be handed to setMonth as an updater.
 */
const monthBefore = ({ start }: DayRange) => businessMonthRangeYmd(addDays(start, -1))

/** Who works here or did in that month, and the month of the one whom the history's entry names. */
export function AttendancePage() {
  const { params, openPage } = usePage()
  const isOwner = usePermissions().userRole === 'owner'
  const { data = [], forms } = useEmployees()
  // Worked out once, when the page mounts, so "This month" and "Last month" keep their meaning if
  // the page stays open past the end of the month.
  const [thisMonth] = useState(() => businessMonthRangeYmd())
  // Every month can be reached: a shift is paid wherever a mistyped day has put it.
  const [month, setMonth] = useState(thisMonth)
  // Until the cards have been read the list is empty, so people who have left join the list only
  // when the month's cards arrive.
  const { data: cards = [] } = useLive(['timecards'], () => getLocalTimecards(month), month)
  const [search, setSearch] = useState('')
  // A single value for all three dialogs, so opening one replaces another.
  const [dialog, setDialog] = useState<'manual' | 'earnings' | 'recalculation' | null>(null)
  const close = () => setDialog(null)
  // Inactive people are kept for the months in which they have a card, or their old shifts could
  // not be opened from the list. Somebody who left and has a card in January only is listed in
  // January and is absent from February.
  const employees = data.filter(
    employee => isListedActive(employee) || cards.some(card => isLinked(card, 'employee_id', employee)),
  )
  const found = searchEmployees(employees, search)
  // Searched for in all employees and not in the filtered list, so stepping to a month without a
  // card of his does not throw the user out of an inactive person's view. With no id in the
  // parameters, or before the employees have loaded, nobody is chosen and the list is shown.
  const chosen = data.find(employee => keyOf(employee) === params.employeeId)
  const period = `${formatDisplayDate(month.start)} – ${formatDisplayDate(month.end)}`
  // Passing null turns the refresh off, both for those who are not owners and while nobody is
  // chosen.
  useServerRefresh(isOwner && chosen ? serverIdOf(chosen) : null, month)

  // One element for both views, since only one of them is drawn at a time. The arrow goes back a
  // month from the latest state at each press, so quick presses add up. The choice identifies a
  // month by its first day and rebuilds the range from it; a month older than the last one matches
  // neither option.
  const monthChoice = (
    <div className="flex flex-wrap items-center gap-3 max-sm:w-full">
      <p className="text-sm text-muted tabular-nums">{period}</p>
      <div className="flex items-center gap-1">
        <IconButton name="Month before" icon={back} onClick={() => setMonth(monthBefore)} />
        <Choice
          label="Month"
          hideLabel
          options={[
            { value: monthBefore(thisMonth).start, label: 'Last month' },
            { value: thisMonth.start, label: 'This month' },
          ]}
          value={month.start}
          onChange={start => setMonth(businessMonthRangeYmd(start))}
        />
      </div>
    </div>
  )
  // The heading follows what the search has found and not the whole list: one inactive person
  // among the results changes "Active employees" to "Employees". An empty result counts as active,
  // because every() is true for an empty array.
  const everybody = (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search employee"
          placeholder="Search employee..."
          className="min-w-0 flex-1 sm:max-w-96"
          value={search}
          onChange={setSearch}
        />
        <IconButton
          name="Manual entry (Employees Admin approval)"
          icon={edit}
          onClick={() => setDialog('manual')}
        />
        <IconButton name="Earning items" icon={cash} onClick={() => setDialog('earnings')} />
        <div className="max-sm:w-full sm:ml-auto">{monthChoice}</div>
      </div>
      <ListCard title={found.every(isListedActive) ? 'Active employees' : 'Employees'} count={found.length}>
        <List
          {...forms}
          items={found}
          getKey={keyOf}
          loadingText="Loading attendance…"
          faultTitle="Failed to load data"
          empty={{ icon: users, title: 'No employees found' }}
          renderItem={employee => (
            <ListRow
              start={<EmployeeAvatar employee={employee} />}
              title={employeeName(employee)}
              note={!isListedActive(employee) && 'Inactive'}
              end={<Icon of={forward} size={16} className="text-muted" />}
              onClick={() => openPage('employees', { section: 'attendance', employeeId: keyOf(employee) })}
            />
          )}
        />
      </ListCard>
    </>
  )
  // The month view's key joins employee and month, so a change of either mounts it anew and no
  // state from the previous person or month is carried over.
  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        <ManagementActionsMenu
          items={[
            { label: 'Manual entry', icon: <Icon of={edit} />, onSelect: () => setDialog('manual') },
            { label: 'Earning items', icon: <Icon of={cash} />, onSelect: () => setDialog('earnings') },
            isOwner && {
              label: 'Recalculate pay',
              icon: <Icon of={refresh} />,
              // The role is tested again where the dialog is drawn, so it disappears if the user
              // stops being an owner while it is open.
              onSelect: () => setDialog('recalculation'),
            },
          ]}
        />
      </PageHeaderActions>
      {chosen ? (
        <>
          {monthChoice}
          <EmployeeMonth key={`${keyOf(chosen)} ${month.start}`} employee={chosen} month={month} />
        </>
      ) : (
        everybody
      )}
      {dialog === 'manual' && <ManualAttendance employee={chosen} onClose={close} />}
      {dialog === 'earnings' && <EarningItemsDialog onClose={close} />}
      {dialog === 'recalculation' && isOwner && (
        <PayRecalculationDialog employees={employees} selected={chosen} month={month} onClose={close} />
      )}
    </div>
  )
}

/** The owner decides on pay, so he sees what the server has even while this device is still catching up. */
function useServerRefresh(employeeId: number | null, { start, end }: DayRange): void {
  // Depends on the two dates and not on the range object, so a new object with the same dates does
  // not ask the server again.
  useEffect(() => {
    if (!employeeId) return
    let isCurrent = true
    // The second argument lets the refresh find out whether its person and month are still the
    // ones shown. A failure is dropped on purpose: the page goes on showing the records on this
    // device.
    refreshAttendanceFromServer(
      { employee_ids: [employeeId], period: 'range', start_date: start, end_date: end },
      () => isCurrent,
    ).catch(() => {})
    // Runs when the person or month changes and when the page goes away, and marks the running
    // refresh as outdated; it does not abort it.
    return () => {
      isCurrent = false
    }
  }, [employeeId, start, end])
}
