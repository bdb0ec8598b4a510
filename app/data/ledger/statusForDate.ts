import { formatBusinessDateYmd } from '../../../common/time/time'

/** A payment for a later day is only planned. */
export function statusForDate(day: string, today = formatBusinessDateYmd()): 'Pending' | 'Completed' {
  return day > today ? 'Pending' : 'Completed'
}

/** Of a payment on another day. A status that its day did not give it was chosen: "Cancelled", say. */
export function statusOnOtherDay(status: string, from: string, to: string, today = formatBusinessDateYmd()) {
  return status === statusForDate(from, today) ? statusForDate(to, today) : status
}
