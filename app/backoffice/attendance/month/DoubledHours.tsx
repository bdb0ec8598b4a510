import { formatDisplayDate } from '../../../../common/payroll/display'
import { findDoubledDays } from '../../../../common/payroll/doubledShifts'
import type { TimecardFields } from '../../../../common/records/fields/payroll'
import { Message } from '../../../ui/form/Message'

/** Two devices that did not know of each other may both have stored them. */
export function DoubledHours({ cards }: { cards: readonly TimecardFields[] }) {
  const days = findDoubledDays(cards)
  if (days.length === 0) return null
  return (
    <Message isFault>
      Attendance overlaps on {days.map(formatDisplayDate).join(', ')}, and the same hours are paid twice.
      Correct or delete one of the records.
    </Message>
  )
}
