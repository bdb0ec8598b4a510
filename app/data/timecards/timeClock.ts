/*
 * Builds the time clock's view by joining employees with their open timecards and adding the
 * earnings items. The three reads run side by side; the order of the people then follows from the
 * clock-in times.
 */
import { isActiveEmployee } from '../../../common/staff/employees'
import { getApiDateTimeMs } from '../../../common/time/time'
import { type EarningItem, getLocalEarningsItems } from '../employees/earningItems'
import { type Employee, getLocalEmployees } from '../employees/employees'
import { groupByLink } from '../records/links'
import { getClockedInTimecards, type Timecard } from './timecards'

export interface OnClock {
  employee: Employee
  /** His open card. */
  card: Timecard | undefined
}

export interface TimeClock {
  /** Who came first stands first; then those who are not in, by name. */
  people: OnClock[]
  items: EarningItem[]
}

export const TIME_CLOCK_KINDS = ['employees', 'timecards', 'employee_earnings_items'] as const

export async function readTimeClock(): Promise<TimeClock> {
  const [employees, open, items] = await Promise.all([
    getLocalEmployees(),
    getClockedInTimecards(),
    getLocalEarningsItems(),
  ])
  const cardsOf = groupByLink(open, 'employee_id')
  // Each clock-in is parsed once here, not again at every comparison of the sort.
  const starts = new Map(open.map(card => [card, getApiDateTimeMs(card.clock_in)]))
  // Those without a card share the largest value, so they come last and the stable sort keeps them
  // in the order they were read.
  const since = ({ card }: OnClock) => (card && starts.get(card)) ?? Number.MAX_SAFE_INTEGER
  const people = employees
    .filter(employee => employee.status && isActiveEmployee(employee))
    .map(employee => ({ employee, card: cardsOf(employee)[0] }))
  return { people: people.sort((a, b) => since(a) - since(b)), items }
}
