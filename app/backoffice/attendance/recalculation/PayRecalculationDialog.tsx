/*
 * Lets the user choose employees and an attendance period, see what recalculating their pay would
 * change, and then save it. One submit button serves both steps: with no preview held it asks for
 * one, and with one held it saves that preview. The choices live in component state, and every
 * change to the employees or the period passes through choosing, which discards the preview. The
 * requests and their permission checks are in payRecalculation.ts, and refusals thrown along the
 * way run inside task, whose fault the form shows.
 */
import { useState } from 'react'
import { formatDisplayDate, formatPay } from '../../../../common/payroll/display'
import { type AttendanceSelection, NO_VALID_RANGE } from '../../../../common/payroll/recalculation'
import { Refusal } from '../../../../common/refusal'
import { type Employee, employeeName, searchEmployees } from '../../../data/employees/employees'
import { showToast } from '../../../foundation/events'
import { serverIdOf } from '../../../storage/database/records'
import { Button } from '../../../ui/controls/Button'
import { Choice } from '../../../ui/controls/Choice'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { DateField } from '../../../ui/form/DateField'
import type { DayRange } from '../../../ui/form/DateRangeField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FormSection } from '../../../ui/form/FormSection'
import { SearchField } from '../../../ui/form/SearchField'
import { useTask } from '../../../ui/form/useTask'
import { type Preview, previewPayRecalculation, savePayRecalculation } from './payRecalculation'

const PERIODS = [
  { value: 'range', label: 'Selected date range' },
  { value: 'all', label: 'All attendance dates' },
] as const

/**
 * month supplies the starting dates and selected the starting employee. Both are read when the
 * dialog mounts, so later changes to these props do not alter what the user has chosen.
 */
interface Props {
  employees: readonly Employee[]
  selected?: Employee
  month: DayRange
  onClose: () => void
}

/**
 * Employees without a server id are dropped, because the empty array adds nothing to the flattened
 * list. Employees with ids 4, none and 9 give [4, 9].
 */
const idsOf = (employees: readonly Employee[]) => employees.flatMap(employee => serverIdOf(employee) || [])

export function PayRecalculationDialog({ employees, selected, month, onClose }: Props) {
  // An employee who has no server id yet leaves this empty, and the form then cannot be submitted
  // until somebody else is ticked.
  const [ids, setIds] = useState(idsOf(selected ? [selected] : []))
  const [period, setPeriod] = useState<AttendanceSelection['period']>('range')
  const [start, setStart] = useState(month.start)
  const [end, setEnd] = useState(month.end)
  const [search, setSearch] = useState('')
  const [preview, setPreview] = useState<Preview | null>(null)
  const task = useTask()
  // The request names employees by server id, so those without one are not offered at all.
  const synced = employees.filter(serverIdOf)
  // The search narrows the visible rows and nothing else. Ticked employees stay ticked while
  // hidden, and "Select all" takes the whole synced list, not just the matches.
  const shown = searchEmployees(synced, search)

  /** A preview holds only for what was chosen when it was made. */
  function choosing<Value>(set: (value: Value) => void) {
    // Wraps a state setter so that the new value, the dropped preview and the cleared fault go
    // together. A new field that affects the calculation must use it too, or the button would save
    // totals made for other choices. The search text is left out because it does not change the
    // selection.
    return (value: Value) => {
      set(value)
      setPreview(null)
      task.setFault('')
    }
  }
  const chooseIds = choosing(setIds)

  // Throws instead of setting a fault itself, since submit runs it inside task. If the request
  // fails, setPreview is not reached and the button keeps offering a preview.
  async function showPreview() {
    const isRange = period === 'range'
    // Equal dates pass, so a single day is a valid range. A start after the end or an empty date
    // is refused before any request is made.
    if (isRange && (!start || !end || start > end)) throw new Refusal(NO_VALID_RANGE)
    // With period 'all' both dates go out as null, although start and end keep their state, so
    // switching back to 'range' shows the earlier dates again.
    const days = { start_date: isRange ? start : null, end_date: isRange ? end : null }
    setPreview(await previewPayRecalculation({ employee_ids: ids, period, ...days }))
  }

  // Takes the preview as an argument, so what is saved is the one the user was shown when pressing
  // the button.
  async function save(seen: Preview) {
    // The preview is dropped whether saving succeeds or fails. Another attempt therefore has to
    // begin with a new preview and its own token.
    const { record_count, warning } = await savePayRecalculation(seen).finally(() => setPreview(null))
    // A warning still means that the pay was saved on the server. It takes the place of the
    // success text and shows as an error so that it is noticed.
    showToast(warning || `Recalculated ${record_count} attendance records`, {
      type: warning ? 'error' : 'success',
    })
  }

  // The preview tested at the end is the one from the render that made this function. After a
  // preview request it is still null here, even though showPreview has just set the state, so the
  // result is false. Only a successful save gives true.
  const submit = async () =>
    (await task.run(
      () => (preview ? save(preview) : showPreview()),
      'Unable to recalculate attendance pay',
    )) && preview !== null

  return (
    <FormDialog
      title="Recalculate pay"
      about="Owner or platform super admin"
      closeName="Close recalculation"
      form={{ submit, fault: task.fault, isBusy: task.isBusy, isChanged: preview !== null }}
      saveLabel={preview ? `Recalculate ${preview.record_count} records` : 'Preview calculation'}
      busyLabel="Please wait…"
      cannotSave={ids.length === 0 || preview?.record_count === 0}
      onClose={onClose}
    >
      <p className="text-sm text-muted">
        Use each selected employee’s current rates, regular hours, break, OT and EPF settings for their saved
        attendance. This replaces record-specific pay settings. Times, products, notes and advances stay as
        recorded.
      </p>
      <FormSection title={`Employees (${ids.length} selected)`}>
        <SearchField
          label="Find employee"
          placeholder="Find employee"
          clearName="Clear search"
          value={search}
          onChange={setSearch}
        />
        <div className="flex items-end gap-2">
          <Button variant="quiet" onClick={() => chooseIds(idsOf(synced))}>
            Select all
          </Button>
          <Button variant="ghost" onClick={() => chooseIds([])}>
            Clear
          </Button>
        </div>
        <div className="col-span-full grid max-h-44 grid-cols-1 gap-x-3.5 overflow-y-auto sm:grid-cols-2">
          {shown.map(employee => {
            // Rows come from synced, so an id is present. The includes test below compares
            // strictly and needs a number.
            const id = Number(serverIdOf(employee))
            return (
              <ToggleRow
                key={id}
                label={employeeName(employee)}
                checked={ids.includes(id)}
                onChange={isOn => chooseIds(isOn ? [...ids, id] : ids.filter(one => one !== id))}
              />
            )
          })}
          {shown.length === 0 && <p className="text-muted">No employees match.</p>}
        </div>
      </FormSection>
      <FormSection
        title="Attendance period"
        about={
          period === 'all'
            ? 'Includes every saved completed attendance record in this branch, across all dates.'
            : `${formatDisplayDate(start)} – ${formatDisplayDate(end)}`
        }
      >
        <Choice
          label="Recalculate"
          hideLabel
          className="col-span-full"
          options={PERIODS}
          value={period}
          onChange={choosing(setPeriod)}
        />
        {period === 'range' && (
          <>
            <DateField label="From" value={start} onChange={choosing(setStart)} />
            <DateField label="To" min={start} value={end} onChange={choosing(setEnd)} />
          </>
        )}
      </FormSection>
      {preview && <PreviewTotals preview={preview} />}
      <p role="status" className="text-sm text-muted empty:hidden">
        {task.isBusy && (preview ? 'Recalculating attendance…' : 'Preparing calculation preview…')}
      </p>
    </FormDialog>
  )
}

/**
 * Pairs each label with the key that is read from both before and after, so a row added here needs
 * that key in both totals.
 */
const TOTALS = [
  ['Regular pay', 'regular_pay'],
  ['OT pay', 'ot_pay'],
  ['Attendance balance', 'balance'],
] as const

/** It must have been seen before the same button saves it. */
const bringIntoView = (element: HTMLElement | null) => {
  // Being defined once at module level, it is the same ref function on every render, so React
  // calls it when the section appears and not at each update, which would keep pulling the scroll
  // position back. React passes null on removal, hence the optional call.
  element?.scrollIntoView({ block: 'nearest' })
}

/**
 * Sets the saved totals beside the new ones. Since any changed choice clears the preview, the
 * section unmounts and a later preview scrolls into view again.
 */
function PreviewTotals({ preview }: { preview: Preview }) {
  const { record_count, employee_count, skipped_count, before, after } = preview
  return (
    <section
      ref={bringIntoView}
      aria-label="Recalculation preview"
      className="grid gap-2 rounded-control bg-raised p-3"
    >
      <p className="text-sm">
        {record_count} completed records · {employee_count} employees · {skipped_count} open or unavailable
        records skipped
      </p>
      <dl className="grid gap-2 text-sm tabular-nums">
        {TOTALS.map(([label, name]) => (
          <div key={name} className="grid grid-cols-2 gap-x-3 sm:grid-cols-3">
            <dt className="max-sm:col-span-full">{label}</dt>
            <dd className="text-muted sm:text-right">Saved {formatPay(before[name])}</dd>
            <dd className="text-right font-semibold">New {formatPay(after[name])}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
