import { getApiDateTimeMs } from '../../../common/time/time'
import { listOpenTimecards, listRowsOfEmployee, listTimecardsOfDays } from '../employees/payrollRows'
import type { Identified } from '../records/links'
import type { RecordOf } from '../records/listRecords'

export type Timecard = RecordOf<'timecards'>

const startOf = (card: Timecard) => getApiDateTimeMs(card.clock_in)
const newestFirst = (a: Timecard, b: Timecard) =>
  b.work_date.localeCompare(a.work_date) || startOf(b) - startOf(a)

/** Of one employee, of everybody on some days (both count), or both; the newest first. A day may have several. */
export async function getLocalTimecards(asked: {
  employee?: Identified
  start?: string
  end?: string
}): Promise<Timecard[]> {
  const { employee, start = '', end = '9999-12-31' } = asked
  const cards = await (employee ? listRowsOfEmployee('timecards', employee) : listTimecardsOfDays(start, end))
  return cards.filter(({ work_date }) => work_date >= start && work_date <= end).sort(newestFirst)
}

/** The latest clock-in first: of two open cards of one employee, that one counts. */
export async function getClockedInTimecards(): Promise<Timecard[]> {
  return (await listOpenTimecards()).sort((a, b) => startOf(b) - startOf(a))
}
