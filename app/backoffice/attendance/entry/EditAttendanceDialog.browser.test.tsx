/*
 * Opens the dialog on a finished card, corrects the same card elsewhere while the dialog stays
 * open, and then saves a note from it. The stored card must end up with both the note and the
 * other correction. On the way a clock out in a far year has to be refused with its message.
 */
import '../../../ui/ui.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { signIn } from '../../../auth/testing'
import { createEmployee } from '../../../data/employees/employeeWrites'
import { getLocalTimecards } from '../../../data/timecards/timecards'
import { createManualTimecard, updateTimecard } from '../../../data/timecards/timecardWrites'
import { withoutOfflineDB } from '../../../storage/testing'
import { show } from '../../../ui/testing'
import { EditAttendanceDialog } from './EditAttendanceDialog'

test('a note does not undo the hours that were corrected elsewhere while it was written', async () => {
  await withoutOfflineDB()
  signIn()
  const asha = await createEmployee({ name: 'Asha', rate: 100, break_hours: 1 })
  const day = { work_date: '2026-03-05', clock_in: '2026-03-05 08:00', clock_out: '2026-03-05 12:30' }
  const card = await createManualTimecard(asha, day)
  show(<EditAttendanceDialog card={card} employee={asha} onClose={() => {}} />)
  await page.getByLabelText('Notes').fill('Doctor')
  // A slip of the year would pay some thousand hours.
  await page.getByLabelText('Clock out').fill('2990-03-05T12:30')
  await page.getByRole('button', { name: 'Save changes' }).click()
  await expect.element(page.getByText('Clock out cannot be on a day to come')).toBeVisible()
  // Back to the minute that the field had at the start, so the dialog has no clock out of its own
  // to save.
  await page.getByLabelText('Clock out').fill('2026-03-05T12:30')

  const noBreak = { regular_work_hours: 8, break_enabled: false, break_hours: 0, ot_enabled: true }
  // The correction made elsewhere: 08:00 to 14:00 without a break is six hours, at a rate of 100
  // the balance of 600 that is expected below.
  await updateTimecard(card, {
    clock_out: '2026-03-05 14:00',
    payroll_settings: { ...noBreak, ot_mode: 'automatic', calculate_ot_after: 8 },
  })
  await page.getByRole('button', { name: 'Save changes' }).click()
  // Stored times are in UTC: 08:30 there is 14:00 in the business time zone. Polled because the
  // write ends some time after the click.
  await expect
    .poll(() => getLocalTimecards({ employee: asha }))
    .toMatchObject([{ notes: 'Doctor', clock_out: '2026-03-05T08:30:00.000Z', balance: 600 }])
})
