/*
 * Shows the twelve months of one year for the calendar to jump to. Paging through the years
 * changes only local state; the calendar hears of it when a month is pressed.
 */
import { useState } from 'react'
import { Button } from '../../controls/Button'
import { IconButton } from '../../controls/IconButton'
import { back, forward, up } from '../../controls/icons'
import type { DayLimits } from './useTypedDay'

/**
 * Two digits each, so that months compare correctly as text: "2026-09" comes before "2026-10".
 */
const NUMBERS = Array.from({ length: 12 }, (_, index) => String(index + 1).padStart(2, '0'))

interface MonthsProps extends DayLimits {
  /** The one whose days were shown, as YYYY-MM. */
  month: string
  /**
   * Also called with the unchanged `month` by "Back to days", which drops any paging.
   */
  onChoose: (month: string) => void
}

/** The calendar's short way to a day that is far off. */
export function Months({ month, min, max, onChoose }: MonthsProps) {
  const [year, setYear] = useState(Number(month.slice(0, 4)))
  // The limits are cut to their month, so one that is partly allowed stays open: with a `min` of
  // 2026-03-15, 2026-03 can be chosen and 2026-02 cannot.
  const isBeyond = (one: string) => Boolean((min && one < min.slice(0, 7)) || (max && one > max.slice(0, 7)))
  return (
    <div className="grid grid-cols-3 grid-rows-[auto_repeat(4,1fr)] gap-1 tabular-nums">
      <div className="col-span-full flex items-center">
        <span aria-live="polite" className="pl-2.5 font-semibold">
          {year}
        </span>
        <IconButton
          autoFocus
          name="Back to days"
          icon={up}
          className="mr-auto"
          onClick={() => onChoose(month)}
        />
        <IconButton name="Previous year" icon={back} onClick={() => setYear(year - 1)} />
        <IconButton name="Next year" icon={forward} onClick={() => setYear(year + 1)} />
      </div>
      {NUMBERS.map(number => {
        const one = `${year}-${number}`
        return (
          <Button
            key={number}
            variant={one === month ? 'accent-soft' : 'ghost'}
            className="self-center"
            aria-current={one === month}
            disabled={isBeyond(one)}
            onClick={() => onChoose(one)}
          >
            {number}
          </Button>
        )
      })}
    </div>
  )
}
