/*
 * Lists the days off of a period, filters them, and lets each be approved, edited, cancelled or
 * deleted. The period decides what the live query loads; type, status and search then narrow that
 * result in memory, and both the list and the summary use the narrowed rows. Approving, cancelling
 * and deleting share one task, so they share its busy state and its fault message. Adding and
 * editing go through a dialog that has its own form. No action touches the list directly: it
 * follows the live query on the day-off table.
 */
import { useState } from 'react'
import { inclusiveDayCount, summarizeDayOffs } from '../../../common/payroll/dayOffs'
import { formatDisplayDays } from '../../../common/payroll/display'
import { plainText } from '../../../common/text/cleanText'
import { addDays, businessMonthRangeYmd, formatBusinessDateYmd } from '../../../common/time/time'
import { useEmployees } from '../../data/employees/useEmployees'
import {
  approveDayOff,
  cancelDayOff,
  type DayOff,
  deleteDayOff,
  getLocalDayOffs,
} from '../../data/payroll/dayOffs'
import { employeeOf, nameOn } from '../../data/payroll/ofEmployee'
import { keyOf } from '../../data/records/links'
import { showToast } from '../../foundation/events'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { ChipGroup } from '../../ui/controls/Chip'
import { calendar } from '../../ui/controls/icons'
import { Select } from '../../ui/controls/Select'
import { State } from '../../ui/controls/State'
import { Message } from '../../ui/form/Message'
import { SearchField } from '../../ui/form/SearchField'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { List } from '../../ui/lists/List'
import { Figures } from '../../ui/page/Figures'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { requestEmployeesAdminApproval } from '../approval/employeesAdminApproval'
import { EmployeeAvatar } from '../staff/EmployeeAvatar'
import { DAY_OFF_TYPES, DayOffDialog } from './DayOffDialog'
import { PeriodFilter } from './PeriodFilter'
import { Status } from './Status'

/**
 * The value "all" matches no day-off type, so it can stand for no filter.
 */
const TYPES = [{ value: 'all', label: 'All types' }, ...DAY_OFF_TYPES]
/**
 * The values are the labels in lower case, as the records hold them: "Pending" filters for
 * "pending". Changing a label therefore changes what it filters for.
 */
const STATUSES = ['All', 'Approved', 'Pending', 'Cancelled'].map(label => ({
  label,
  value: label.toLowerCase(),
}))

export function DayOffManagementPage() {
  // Serves as the first period and as a quick choice. The day after its end lies in the next
  // month, however long this one is, and that is how the "Next month" range is found.
  const month = businessMonthRangeYmd()
  const [period, setPeriod] = useState(month)
  const [type, setType] = useState('all')
  // Cancelled days off are listed too until another status is chosen, as the page starts with
  // "all".
  const [status, setStatus] = useState('all')
  const [search, setSearch] = useState('')
  /** The dialog is open: for this day off, or for a new one. */
  const [form, setForm] = useState<{ dayOff?: DayOff } | null>(null)
  // Undefined until the first load, which keeps the summary figures blank instead of zero.
  const { data, forms } = useLive(['employee_dayoffs'], () => getLocalDayOffs(period), period)
  const { data: employees } = useEmployees()
  const task = useTask()
  // A row stays if it passes all three tests. In the first two, the chosen filter has to be either
  // "all" or the row's own value. The search needs a hit in just one of name, notes or type, and
  // both sides go through plainText so that they are compared in the same form.
  const found = (data ?? []).filter(
    one =>
      ['all', one.dayoff_type].includes(type) &&
      ['all', one.status].includes(status) &&
      [nameOn(one, employees), one.notes, one.dayoff_type].some(text =>
        plainText(text).includes(plainText(search)),
      ),
  )
  // Counts the filtered rows, so choosing "Cancelled" or typing a name changes the summary as
  // well. Today's business date is passed in to tell ongoing from upcoming.
  const summary = data && summarizeDayOffs(found, formatBusinessDateYmd())
  // An empty object opens the dialog for a new day off, while null closes it.
  const add = () => setForm({})

  // The success toast depends on the result of the task; a failure shows up in the message above
  // the list instead.
  async function run(work: () => Promise<unknown>, done: string, failure: string) {
    if (await task.run(work, failure)) showToast(done, { type: 'success' })
  }
  // The approval is asked for before the task starts, so the rows are not disabled while that
  // dialog is open. Closing it without an approver ends here and changes nothing. The approver's
  // name is stored with the approval and repeated in the toast, with a general title if it is
  // empty.
  async function approve(dayOff: DayOff) {
    const approver = await requestEmployeesAdminApproval({ action: 'approve', allowOwnerLogin: true })
    if (!approver) return
    const name = approver.name || 'Owner/Admin'
    await run(() => approveDayOff(dayOff, name), `Day off approved by ${name}`, 'Failed to approve day off')
  }
  // Names the employee and the days, so that the person confirming can see which record is meant.
  // The caller goes on only if the answer is truthy.
  function ask(dayOff: DayOff, title: string, confirm: string) {
    const text = `${nameOn(dayOff, employees)} · ${formatDisplayDays(dayOff)}`
    return confirmDialog({ title, text, confirm, cancel: 'Keep', danger: true })
  }
  async function cancel(dayOff: DayOff) {
    if (await ask(dayOff, 'Cancel this day off?', 'Cancel day off'))
      await run(() => cancelDayOff(dayOff), 'Day off cancelled', 'Failed to cancel')
  }
  // Unlike cancelling, which is offered only until a day off is cancelled, deleting is offered in
  // every status.
  async function remove(dayOff: DayOff) {
    if (await ask(dayOff, 'Delete this day off permanently?', 'Delete'))
      await run(() => deleteDayOff(dayOff), 'Day off deleted', 'Failed to delete')
  }

  // Name and avatar cope with employees that are still loading: the name lookup takes the
  // undefined list, and the avatar falls back to the name alone. While a task runs, the fieldset
  // disables all buttons of every row, so a second action cannot start beside the first.
  function renderDayOff(dayOff: DayOff) {
    const name = nameOn(dayOff, employees)
    // Buttons share this helper so that size and default look stay the same; only "Approve" stands
    // out, and it appears only while the status is pending.
    const action = (label: string, onClick: () => void, variant: 'ghost' | 'accent-soft' = 'ghost') => (
      <Button size="sm" {...{ variant, onClick }}>
        {label}
      </Button>
    )
    return (
      <div className="ui-row flex-wrap">
        <EmployeeAvatar employee={employeeOf(dayOff, employees ?? []) ?? { name }} />
        <div className="min-w-0 flex-1 basis-56 [overflow-wrap:anywhere]">
          <p className="mb-0.5 flex flex-wrap items-center gap-x-2 gap-y-0.5">
            <span className="font-semibold">{name}</span>
            <State>{dayOff.dayoff_type}</State>
            <Status of={dayOff.status} />
          </p>
          <p className="text-sm tabular-nums">
            {formatDisplayDays(dayOff)} · {inclusiveDayCount(dayOff)} day(s)
          </p>
          <p className="whitespace-pre-line text-sm text-muted">{dayOff.notes}</p>
        </div>
        <fieldset aria-label={`Day off of ${name}`} disabled={task.isBusy} className="ml-auto flex gap-1">
          {dayOff.status === 'pending' && action('Approve', () => approve(dayOff), 'accent-soft')}
          {action('Edit', () => setForm({ dayOff }))}
          {dayOff.status !== 'cancelled' && action('Cancel', () => cancel(dayOff))}
          {action('Delete', () => remove(dayOff))}
        </fieldset>
      </div>
    )
  }

  // The dialog is mounted only once the employees have loaded, because its form takes its initial
  // employee from them. Closing it unmounts it, so the next opening starts with a fresh form.
  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        <ManagementActionsMenu isTerse items={[{ label: 'Add Day Off', onSelect: add }]} />
      </PageHeaderActions>
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search employee"
          placeholder="Search employee…"
          className="min-w-0 flex-1 sm:max-w-72"
          value={search}
          onChange={setSearch}
        />
        <Select label="Type" hideLabel className="w-36" options={TYPES} value={type} onChange={setType} />
        <ChipGroup label="Status" options={STATUSES} value={status} onChange={setStatus} />
      </div>
      <PeriodFilter
        value={period}
        onChange={setPeriod}
        quick={{ 'This month': month, 'Next month': businessMonthRangeYmd(addDays(month.end, 1)) }}
      />
      <Figures
        label="Summary"
        figures={[
          { label: 'Active', value: summary?.activeCount.toLocaleString() },
          { label: 'Ongoing', value: summary?.ongoingCount.toLocaleString() },
          { label: 'Upcoming', value: summary?.upcomingCount.toLocaleString() },
        ]}
      />
      <Message isFault>{task.fault}</Message>
      <div className="overflow-clip rounded-card bg-surface">
        <List
          {...forms}
          items={found}
          getKey={keyOf}
          renderItem={renderDayOff}
          loadingText="Loading day offs…"
          faultTitle="Failed to load day offs"
          empty={{
            icon: calendar,
            title: 'No day offs in range',
            text: 'Add leave or holidays for employees. Position & department are managed on the employee profile.',
            action: (
              <Button variant="quiet" onClick={add}>
                + Add Day Off
              </Button>
            ),
          }}
        />
      </div>
      {form && employees && (
        <DayOffDialog employees={employees} dayOff={form.dayOff} onClose={() => setForm(null)} />
      )}
    </div>
  )
}
