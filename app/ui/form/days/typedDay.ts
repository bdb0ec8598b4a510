import { isCalendarDay } from '../../../../common/time/time'

const YEAR_FIRST = /^(\d{4})\D(\d{1,2})\D(\d{1,2})$/
const DAY_FIRST = /^(\d{1,2})\D+(\d{1,2})\D+(\d{4}|\d{2})$/
/** The number pad of a phone has no marks to put between them. */
const DIGITS_ONLY = /^(\d{2})(\d{2})(\d{4}|\d{2})$/

/** The day that somebody typed (5.3.2026, 5/3/26, 05032026, 2026-03-05) as YYYY-MM-DD, or null. */
export function readTypedDay(typed: string): string | null {
  const text = typed.trim()
  const parts =
    YEAR_FIRST.exec(text)?.slice(1) ?? (DAY_FIRST.exec(text) ?? DIGITS_ONLY.exec(text))?.slice(1).reverse()
  const [year = '', month = '', day = ''] = parts ?? []
  const ymd = `${year.padStart(4, '20')}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  return isCalendarDay(ymd) && ymd >= '1900' ? ymd : null
}
