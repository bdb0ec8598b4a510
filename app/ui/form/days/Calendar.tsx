import './calendar.css'
import { useState } from 'react'
import { DayPicker } from 'react-day-picker'
import { formatBusinessDateYmd, isCalendarDay } from '../../../../common/time/time'
import { Icon } from '../../controls/Icon'
import { down } from '../../controls/icons'
import { Months } from './Months'
import type { DayLimits } from './useTypedDay'

export interface CalendarProps extends DayLimits {
  /** The chosen days, as YYYY-MM-DD or empty. */
  start: string
  end: string
  /** Two presses, in either order, choose the first and the last day. */
  isRange?: boolean
  onPick: (start: string, end: string) => void
}

// The picker counts in the zone of the device. These dates are only its way of naming days, and never leave this file.
const toDate = (day?: string) => (day ? new Date(`${day}T12:00:00`) : undefined)
const toDay = (date: Date) =>
  new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())).toISOString().slice(0, 10)

const LABELS = { labelPrevious: () => 'Previous month', labelNext: () => 'Next month' }

/** Older goods have texts such as "Dec 2026" for a day. */
const soundDay = (day: string) => (isCalendarDay(day) ? day : '')

export default function Calendar({ min, max, isRange, onPick, ...chosen }: CalendarProps) {
  const [start, end] = [soundDay(chosen.start), soundDay(chosen.end)]
  const [first, setFirst] = useState('')
  const today = toDate(formatBusinessDateYmd())
  const [earliest, latest] = [toDate(min), toDate(max)]
  const [month, setMonth] = useState((start || end || formatBusinessDateYmd()).slice(0, 7))
  const [isChoosingMonth, setChoosingMonth] = useState(false)

  function press(_: unknown, date: Date) {
    const day = toDay(date)
    if (isRange && !first) setFirst(day)
    else if (first && first < day) onPick(first, day)
    else onPick(day, first || day)
  }

  function showDays(chosen: string) {
    setMonth(chosen)
    setChoosingMonth(false)
  }
  if (isChoosingMonth) return <Months {...{ month, min, max }} onChoose={showDays} />

  return (
    <div className="relative">
      <DayPicker
        autoFocus
        fixedWeeks
        showOutsideDays
        mode="range"
        weekStartsOn={1}
        today={today}
        month={toDate(`${month}-01`)}
        onMonthChange={date => setMonth(toDay(date).slice(0, 7))}
        labels={LABELS}
        startMonth={earliest}
        endMonth={latest}
        disabled={[earliest ? { before: earliest } : false, latest ? { after: latest } : false]}
        selected={{ from: toDate(first || start || end), to: toDate(first || end || start) }}
        onSelect={press}
      />
      <button
        type="button"
        className="calendar-title"
        aria-label="Choose month"
        onClick={() => setChoosingMonth(true)}
      >
        <Icon of={down} size={16} />
      </button>
    </div>
  )
}
