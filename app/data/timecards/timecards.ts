import { addDays, formatBusinessDateYmd, getApiDateTimeMs, toEpochMs } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { getAllByIndex } from '../../storage/reads/queries'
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

const ENOUGH_CARDS = 500

/** The last used first, also those of deleted cards. It looks further back only while it has seen few cards. */
export async function getRecentWorkingPlaces(limit = 20): Promise<string[]> {
  const branch = (await getCurrentUserContext()).branch_id ?? 0
  const today = formatBusinessDateYmd()
  let cards: Timecard[] = []
  for (const from of [...[7, 60, 400].map(days => addDays(today, -days)), '']) {
    const range = IDBKeyRange.bound(['timecards', branch, from], ['timecards', branch, []])
    cards = await getAllByIndex<Timecard>('tables', 'table_branch_work_date', range)
    if (cards.length >= ENOUGH_CARDS) break
  }
  const placed = cards
    .filter(card => card.working_place)
    .sort((a, b) => toEpochMs(b.updated_at) - toEpochMs(a.updated_at))
  return [...new Set(placed.flatMap(card => card.working_place ?? []))].slice(0, limit)
}
