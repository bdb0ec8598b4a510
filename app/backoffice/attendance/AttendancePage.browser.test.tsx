import '../../ui/ui.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { addDays, businessMonthRangeYmd } from '../../../common/time/time'
import { signIn } from '../../auth/testing'
import { createEmployee } from '../../data/employees/employeeWrites'
import { keyOf } from '../../data/records/links'
import { createManualTimecard } from '../../data/timecards/timecardWrites'
import { withoutOfflineDB } from '../../storage/testing'
import { PageContext } from '../../ui/page/usePage'
import { show } from '../../ui/testing'
import { AttendancePage } from './AttendancePage'

test('a shift of the month that has ended can be opened and corrected', async () => {
  await withoutOfflineDB()
  signIn()
  const asha = await createEmployee({ name: 'Asha', rate: 100, status: 'IN' })
  const work_date = addDays(businessMonthRangeYmd().start, -1)
  await createManualTimecard(asha, {
    work_date,
    clock_in: `${work_date} 08:00`,
    clock_out: `${work_date} 17:00`,
  })
  const nothing = () => {}
  const frame = {
    openPage: nothing,
    goBack: nothing,
    goHome: nothing,
    actionsTarget: null,
    setHeading: nothing,
  }
  show(
    <PageContext value={{ ...frame, params: { section: 'attendance', employeeId: keyOf(asha) } }}>
      <AttendancePage />
    </PageContext>,
  )
  await page.getByText('Last month').click()
  await page.getByRole('button', { name: /^View attendance/ }).click()
  await expect.element(page.getByRole('button', { name: 'Edit attendance' })).toBeVisible()
})
