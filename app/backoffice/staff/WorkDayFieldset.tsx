/*
 * Draws the fields for regular hours, break and overtime, and keeps the start of overtime in step
 * with the other two. It holds no state: each field or switch hands its one change to `change`,
 * which works out the mode and the start of overtime and passes a whole new day to the parent. The
 * parent's value then comes back to be checked and shown.
 */
import { formatHoursMinutes } from '../../../common/payroll/display'
import {
  findWorkDayFault,
  regularPlusBreakHours,
  type WorkDaySettings,
} from '../../../common/payroll/workDay'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { NumberField } from '../../ui/form/NumberField'

type Hours = 'regular_work_hours' | 'break_hours' | 'calculate_ot_after'

/** Begins as `normalizeWorkDaySettings` gives it, and goes through that again to be stored. An emptied field is ''. */
export type TypedWorkDay = Omit<WorkDaySettings, Hours> & Record<Hours, number | ''>

interface WorkDayFieldsetProps {
  value: TypedWorkDay
  onChange: (value: TypedWorkDay) => void
}

/**
 * An emptied field counts as 0 here, since Number('') is 0.
 */
const earliestStart = (day: TypedWorkDay) =>
  regularPlusBreakHours(Number(day.regular_work_hours), Number(day.break_hours), day.break_enabled)

/** Says by itself what is wrong; its form refuses to save with `validateWorkDaySettings`. */
export function WorkDayFieldset({ value, onChange }: WorkDayFieldsetProps) {
  const earliest = earliestStart(value)
  const faults = findWorkDayFault(value)

  // The order matters: a typed start first decides the mode, and only then does automatic mode
  // overwrite the start. Say the earliest start is 9: typing 9 sets 'automatic', while typing 10
  // or emptying the field sets 'custom', so the entry stays. Had the mode stayed automatic, the
  // last step would replace the entry at once. Changing the regular hours or the break moves the
  // start along in automatic mode only.
  function change(changes: Partial<TypedWorkDay>) {
    const next = { ...value, ...changes }
    if ('calculate_ot_after' in changes)
      next.ot_mode = next.calculate_ot_after === earliest ? 'automatic' : 'custom'
    if (next.ot_mode === 'automatic') next.calculate_ot_after = earliestStart(next)
    onChange(next)
  }

  // The day keeps an empty field as '' and the number field takes null, so the value is translated
  // both ways.
  const hours = (name: Hours, label: string) => (
    <NumberField
      label={label}
      kind="quantity"
      end="h"
      value={value[name] === '' ? null : value[name]}
      onChange={typed => change({ [name]: typed ?? '' })}
      fault={faults[name]}
    />
  )
  const toggle = (name: 'break_enabled' | 'ot_enabled', label: string) => (
    <ToggleRow label={label} checked={value[name]} onChange={isOn => change({ [name]: isOn })} />
  )

  return (
    <fieldset className="col-span-full grid min-w-0 gap-2">
      <legend className="sr-only">Regular hours, break & overtime</legend>
      <div className="flex flex-wrap gap-x-6">
        {toggle('break_enabled', 'Enable break')}
        {toggle('ot_enabled', 'Enable OT')}
      </div>
      <div className="grid grid-cols-2 gap-3.5 sm:grid-cols-3">
        {hours('regular_work_hours', 'Regular hours')}
        {value.break_enabled && hours('break_hours', 'Daily break hours')}
        {value.ot_enabled && hours('calculate_ot_after', 'OT starts after')}
      </div>
      <p className="text-xs text-muted">
        {value.ot_enabled
          ? `OT starts after ${formatHoursMinutes(Number(value.calculate_ot_after))} of total attendance. Minimum: regular hours + enabled break hours (${formatHoursMinutes(earliest)}).`
          : 'Overtime is disabled. OT hours and OT pay will be zero.'}
      </p>
    </fieldset>
  )
}
