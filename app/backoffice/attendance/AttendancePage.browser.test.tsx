/*
 * Drives the attendance page in a browser with employees and timecards created beforehand, and
 * checks that a finished shift from an earlier month can be reached and opened as far as its edit
 * button. A small wrapper holds the page parameters in state, so tapping a person in the list
 * swaps to that person's month. Both tests count their work date back from the start of the
 * current business month, so the presses on the month controls lead to the same place whatever day
 * they run.
 */
import '../../ui/ui.css'
import { useState } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { addDays, businessMonthRangeYmd } from '../../../common/time/time'
import { signIn } from '../../auth/testing'
import { createEmployee } from '../../data/employees/employeeWrites'
import { keyOf } from '../../data/records/links'
import { createManualTimecard } from '../../data/timecards/timecardWrites'
import type { PageParams } from '../../foundation/pageHistory'
import { withoutOfflineDB } from '../../storage/testing'
import { PageContext } from '../../ui/page/usePage'
import { show } from '../../ui/testing'
import { AttendancePage } from './AttendancePage'

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

const nothing = () => {}
const frame = { goBack: nothing, goHome: nothing, actionsTarget: null, setHeading: nothing }

function Attendance({ employeeId }: { employeeId?: string }) {
  // Opening a page replaces all the parameters and ignores the page's name, so an employee stays
  // chosen only if the call passes the id again.
  const [params, setParams] = useState<PageParams>({ section: 'attendance', employeeId })
  return (
    <PageContext value={{ ...frame, params, openPage: (_, opened = {}) => setParams(opened) }}>
      <AttendancePage />
    </PageContext>
  )
}

test('a shift of the month that has ended can be opened and corrected', async () => {
  const asha = await createEmployee({ name: 'Asha', rate: 100, status: 'IN' })
  const work_date = addDays(businessMonthRangeYmd().start, -1)
  await createManualTimecard(asha, {
    work_date,
    clock_in: `${work_date} 08:00`,
    clock_out: `${work_date} 17:00`,
  })
  show(<Attendance employeeId={keyOf(asha)} />)
  await page.getByText('Last month').click()
  await page.getByRole('button', { name: /^View attendance/ }).click()
  await expect.element(page.getByRole('button', { name: 'Edit attendance' })).toBeVisible()
})

test('so can one that a mistyped day has put into an older month, of somebody who has left', async () => {
  const asha = await createEmployee({ name: 'Asha', rate: 100, status: 'OUT' })
  // Forty days is longer than any one month and shorter than any two together, so the shift lies
  // two months back: from 1 March it falls on 20 January. Hence the two presses below.
  const work_date = addDays(businessMonthRangeYmd().start, -40)
  const times = { clock_in: `${work_date} 08:00`, clock_out: `${work_date} 17:00` }
  await createManualTimecard(asha, { work_date, ...times })
  show(<Attendance />)
  const before = page.getByRole('button', { name: 'Month before' })
  await before.click()
  await before.click()
  // The row's name joins its title and its note. Somebody inactive is listed only because a card
  // of his lies in the month shown.
  await page.getByRole('button', { name: 'Asha Inactive' }).click()
  await page.getByRole('button', { name: /^View attendance/ }).click()
  await expect.element(page.getByRole('button', { name: 'Edit attendance' })).toBeVisible()
})
