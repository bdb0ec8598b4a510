/*
 * Runs timecard writes, the clock toggle and the employee search against a real browser database.
 * Most tests create an employee, write cards through the public functions and compare the returned
 * or stored rows. Some rows are put straight into the store, because the normal writes would not
 * produce them. Times without a zone are read as business time, which is five and a half hours
 * ahead of UTC here.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { searchEmployees } from '../employees/employees'
import { createEmployee } from '../employees/employeeWrites'
import { getLocalTimecards, getRecentWorkingPlaces } from './timecards'
import {
  clockInEmployee,
  clockOutTimecard,
  createManualTimecard,
  deleteTimecard,
  updateTimecard,
} from './timecardWrites'
import { clockByEmployeeQr, searchEmployeesByQrPrefix, toggleEmployeeClock } from './toggleClock'

// Every test starts without an earlier database and with a signed-in user, whose context the
// writes need.
beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

test('two windows clock in once and out once, also somebody whom the server does not know yet', async () => {
  const asha = await createEmployee({ name: 'Asha' })
  // Started together, both calls get the same open card, so the first result stands for both.
  const [card] = await Promise.all([clockInEmployee(asha), clockInEmployee(asha)])
  const ends = await Promise.allSettled([clockOutTimecard(card), clockOutTimecard(card)])
  expect(ends).toMatchObject([{ status: 'fulfilled' }, { reason: { message: 'Timecard is not clocked in' } }])
  // The first outbox entry is the employee. Clock-in and clock-out share one create entry, which
  // already holds the final status and links the employee by local id.
  expect((await contents()).outbox.slice(1)).toMatchObject([
    {
      entity: 'timecards',
      action: 'create',
      data: { status: 'clocked_out', employee_local_id: asha.local_id },
    },
  ])
})

test("a card closes its holder's forgotten day and nobody else's, and counts once when shown twice", async () => {
  const asha = await createEmployee({ name: 'Asha', employee_code: '12', employee_id: '12' })
  const open = { status: 'clocked_in', work_date: '2026-01-01', clock_in: '2026-01-01T03:00:00.000Z' }
  // The first card belongs to the employee with server id 12. Asha has 12 only as a code, so her
  // scan must close the second card and leave the first open.
  await fill({
    tables: [
      row('timecards', 1, { ...open, employee_id: 12 }),
      row('timecards', 2, { ...open, employee_local_id: asha.local_id }),
    ],
  })
  const show = () => clockByEmployeeQr(asha.qr_code ?? '')
  // Both scans fall within the 1500 ms window, so the second gives null instead of clocking her in
  // again.
  expect(await Promise.all([show(), show()])).toMatchObject([{ message: 'Asha clocked out' }, null])
  // Asking 1500 ms ahead puts the tap outside the window: the gap is no longer less than 1500.
  expect(await toggleEmployeeClock(asha, Date.now() + 1500)).toMatchObject({ action: 'clock_in' })
  expect(await getLocalTimecards({ employee: { id: 12 } })).toMatchObject([open])
  expect(await toggleEmployeeClock({ ...asha, status: 'inactive' })).toMatchObject({
    message: 'Asha is not active',
  })
})

test('an edit works the pay out anew, and keeps the pieces unless it names others', async () => {
  const asha = await createEmployee({ name: 'Asha', rate: 100, allowances: [{ name: 'Food', amount: 3000 }] })
  const day = {
    work_date: '2026-03-05',
    clock_in: '2026-03-05 08:00',
    clock_out: '2026-03-05 12:00',
    working_place: 'Yard',
  }
  const card = await createManualTimecard(asha, day, [
    { id: 1, item_id: 1, product_name: 'Candle', quantity: 3, rate: 25.5 },
  ])
  // Four hours at 100 make 400, and three pieces at 25.50 make 76.50, together 476.50. The
  // allowance of 3000 comes to 100 for the day and is stored beside this balance, not in it.
  expect(card).toMatchObject({
    clock_in: '2026-03-05T02:30:00.000Z',
    balance: 476.5,
    allowances: [{ amount: 100 }],
  })
  // A fifth hour adds 100, and the pieces stay because none were named.
  expect(await updateTimecard(card, { clock_out: '2026-03-05 13:00' })).toMatchObject({ balance: 576.5 })
  // An empty list removes the pieces, which leaves five hours at 100.
  expect(await updateTimecard(card, {}, [])).toMatchObject({ balance: 500, product_items: null })
  expect(await getRecentWorkingPlaces()).toEqual(['Yard'])
  await deleteTimecard(card)
  await expect(updateTimecard(card, {})).rejects.toThrow('Timecard not found')
})

test('a stay whose clock-in is corrected to another day is paid with that day', async () => {
  const asha = await createEmployee({ name: 'Asha', rate: 100 })
  const times = { clock_in: '2026-04-01 20:00', clock_out: '2026-04-02 01:00' }
  const card = await createManualTimecard(asha, { work_date: '2026-04-01', ...times })
  // The clock-in stays on 1 April, so the work date does too, although the shift ends after
  // midnight.
  expect(await updateTimecard(card, { clock_in: '2026-04-01 21:00' })).toMatchObject({
    work_date: '2026-04-01',
  })
  await updateTimecard(card, { clock_in: '2026-03-31 20:00', clock_out: '2026-04-01 01:00' })
  // With 31 March as the last day, the card is found only if its work date moved along with the
  // clock-in.
  expect(await getLocalTimecards({ employee: asha, end: '2026-03-31' })).toHaveLength(1)
})

test('the same hours are not paid twice, and what was doubled before can be corrected', async () => {
  const asha = await createEmployee({ name: 'Asha', rate: 100 })
  const enter = (from: string, to: string, work_date = '2026-03-05') =>
    createManualTimecard(asha, {
      work_date,
      clock_in: `${work_date} ${from}`,
      clock_out: `${work_date} ${to}`,
    })
  const day = await enter('08:00', '17:00')
  await expect(enter('08:00', '17:00')).rejects.toThrow('Asha has attendance from 05.03.2026 · 08:00 am to')
  // Shifts that meet at 17:00 share no time, so this one is accepted.
  const evening = await enter('17:00', '20:00')
  // Starting at 16:00 would share an hour with the day shift, where the stored card shared none.
  await expect(updateTimecard(evening, { clock_in: '2026-03-05 16:00' })).rejects.toThrow('already')
  // Placed directly in the store, because createManualTimecard would refuse this copy of the day.
  await fill({
    tables: [row('timecards', 9, { ...day, id: 9, server_id: 9, local_id: 'double', pk: 'double' })],
  })
  // The shared time falls from nine hours to four, so the correction passes although some doubling
  // remains.
  await updateTimecard({ id: 9 }, { clock_out: '2026-03-05 12:00' })
  await expect(enter('08:00', '17:00', '2099-01-01')).rejects.toThrow('still to come')
  await expect(updateTimecard(evening, { clock_out: '2099-01-01' })).rejects.toThrow('still to come')
  await clockInEmployee(asha)
  // The open card also covers hours to come, so the refusal names it and not the future clock-out.
  await expect(enter('08:00', '17:00', '2099-01-01')).rejects.toThrow('without a clock-out')
})

test("no search tells more of a card's code than its first letters", async () => {
  const asha = await createEmployee({ name: 'Asha', qr_code: '&Kq7mXw2RbT9zLp4VnCd' })
  // Three letters behind the "&" find the card in either case; a longer part finds nothing until
  // the code is complete.
  for (const [typed, count] of Object.entries({
    '&kq7': 1,
    '&Kq7m': 0,
    '&Kq7mXw2RbT9zLp4VnC': 0,
    '&Kq7mXw2RbT9zLp4VnCd': 1,
  })) {
    // Both searches must give the same count, or one would reveal what the other holds back.
    expect(await searchEmployeesByQrPrefix(typed), typed).toHaveLength(count)
    expect(searchEmployees([asha], typed), typed).toHaveLength(count)
  }
})
