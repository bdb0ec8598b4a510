/*
 * Times the time clock and the list of recent working places in a shop of 200 employees with 365
 * days of timecards, 73,000 in all. Both are set against the same bare read, that of the employees
 * alone. The cards are dated back from the day of the run, so there are always some of today for
 * the clock to show.
 */
import '../app/ui/ui.css'
import { createElement } from 'react'
import { onTestFinished, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { HubTimeClock } from '../app/backoffice/attendance/HubTimeClock'
import { getRecentWorkingPlaces } from '../app/data/timecards/timecards'
import { fill, row, shop } from '../app/storage/commits/testing'
import { withoutOfflineDB } from '../app/storage/testing'
import { addDays, formatBusinessDateYmd } from '../common/time/time'
import { compare } from './compare'
import { open, readBare, shown } from './screens'

const EMPLOYEES = Array.from({ length: 200 }, (_, index) => index + 1)
const DAYS = 365

/** Today three of four are in. */
function timecard(employee_id: number, daysAgo: number) {
  const work_date = addDays(formatBusinessDateYmd(), -daysAgo)
  // Ids 1, 2 and 3 are in and 4 is out, which makes 150 of the 200. On earlier days all are out.
  const isOpen = daysAgo === 0 && employee_id % 4 > 0
  // Numbers the cards without gap or repetition: employee 200 has card 200 today, and employee 1
  // has card 201 for yesterday.
  return row('timecards', daysAgo * EMPLOYEES.length + employee_id, {
    employee_id,
    work_date,
    working_place: `Site ${employee_id % 7}`,
    status: isOpen ? 'clocked_in' : 'clocked_out',
    clock_in: `${work_date}T02:30:00.000Z`,
    clock_out: isOpen ? null : `${work_date}T11:30:00.000Z`,
  })
}

test('the time clock of 200 employees with a year of timecards', async () => {
  await withoutOfflineDB()
  onTestFinished(withoutOfflineDB)
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, role: 'owner' }))
  await fill({
    tables: EMPLOYEES.map(id => row('employees', id, { name: `Employee ${id}`, status: 'active' })),
  })
  for (let daysAgo = 0; daysAgo < DAYS; daysAgo++)
    await fill({ tables: EMPLOYEES.map(id => timecard(id, daysAgo)) })
  const bare = () => readBare('tables', 'table', 'employees')

  async function openClock() {
    const close = open(createElement(HubTimeClock))
    // Needs somebody who is clocked in, so this wait rests on the open cards of today.
    await shown('[aria-label^="Clock out"]')
    close()
  }
  await compare('The time clock stands, against reading the bare employees', { ours: openClock, bare }, 7)
  await compare(
    'The recent working places, against the same',
    { ours: () => getRecentWorkingPlaces(), bare },
    7,
  )
}, 900_000)
