/*
 * Sets a period either by a range of days or by one press on a named chip. The caller owns the
 * value, and both ways report through the same `onChange`. A chip is lit by comparing days, not by
 * remembering the press: typing the same start and end lights it too, and two names for the same
 * days light together.
 */
import { Chip } from '../../ui/controls/Chip'
import { DateRangeField, type DayRange } from '../../ui/form/DateRangeField'

interface PeriodFilterProps {
  value: DayRange
  onChange: (period: DayRange) => void
  /** Periods that one press sets, by their names. */
  quick: Record<string, DayRange>
}

export function PeriodFilter({ value, onChange, quick }: PeriodFilterProps) {
  return (
    <div className="flex flex-wrap items-center gap-2">
      <DateRangeField label="Period" hideLabel className="max-sm:w-full" {...{ value, onChange }} />
      {Object.entries(quick).map(([name, period]) => (
        <Chip
          key={name}
          on={period.start === value.start && period.end === value.end}
          onClick={() => onChange(period)}
        >
          {name}
        </Chip>
      ))}
    </div>
  )
}
