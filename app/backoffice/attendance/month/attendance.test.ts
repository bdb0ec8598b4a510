/*
 * Pins down the attendance helpers with fixed cards and dates: the completion text, the clock out
 * text, the filling in of days off and the period totals. The expected texts are written out in
 * full, so a change of wording or rounding fails here too.
 */
import { expect, test } from 'vitest'
import {
  clockOutText,
  getAttendanceCompletion,
  mergeAttendanceWithDayOffs,
  summarizeAttendance,
} from './attendance'

/**
 * Gives a target of 9 hours wherever a card does not bring its own settings.
 */
const employee = { regular_work_hours: 8, break_hours: 1 }

// 8.9964 of 9 hours would round to 100%, but is held at 99.9. The shift of 4.5 hours is exactly
// 50% and still counts as half, while 0 hours counts as partial. Switching the break off lowers
// the target to 8.
test.each([
  [{ total_hours: 9 }, 'Completed · 100%'],
  [{ total_hours: 8.9964 }, 'Partial day · 99.9%'],
  [{ total_hours: 4.6 }, 'Partial day · 51.1%'],
  [{ total_hours: 0 }, 'Partial day · 0%'],
  [{ clock_in: '2026-03-02 08:00', clock_out: '2026-03-02 12:30' }, 'Half day · 50%'],
  [{ total_hours: 8, payroll_settings: '{"break_enabled":false}' }, 'Completed · 100%'],
  [{ total_hours: 8, payroll_settings: '{"regular_work_hours":0}' }, 'Unavailable'],
  [{}, 'Unavailable'],
  [{ status: 'clocked_in' as const }, 'Clocked In'],
])('the completion of %j is "%s"', (card, text) => {
  expect(getAttendanceCompletion(card, employee).text).toBe(text)
})

// The expected times run five and a half hours ahead of UTC: 15:33 becomes 09:03 PM on the same
// day, while 02:35 on 1 January falls on a later day and so shows its date.
test.each([
  ['2026-12-27T15:33:00.000Z', '09:03 PM'],
  ['2027-01-01T02:35:00.000Z', '01.01.2027 08:05 AM'],
  [null, '--'],
])('a shift of 27 December that ended at %s says "%s"', (clock_out, text) => {
  expect(clockOutText({ clock_in: '2026-12-27T10:00:00.000Z', clock_out })).toBe(text)
})

test('days without a card are off up to today, and two shifts of a day stand in their order', () => {
  const shift = (time: string) => ({ work_date: '2026-03-02', clock_in: `2026-03-02 ${time}` })
  // The period runs to the 31st but today is the 3rd, so the rows begin at the 3rd. The afternoon
  // shift is passed first to show that the order is not taken from the input.
  const rows = mergeAttendanceWithDayOffs(
    [shift('14:00'), shift('08:00')],
    '2026-03-01',
    '2026-03-31',
    '2026-03-03',
  )
  expect(rows.map(({ work_date, record }) => record?.clock_in ?? `${work_date} off`)).toEqual([
    '2026-03-03 off',
    '2026-03-02 08:00',
    '2026-03-02 14:00',
    '2026-03-01 off',
  ])
})

test('overtime that no card tells is unknown, not 0', () => {
  expect(summarizeAttendance([], 0)).toMatchObject({ otHours: 0, otAmount: 0 })
  expect(summarizeAttendance([{ status: 'clocked_out', balance: 800.1 }], 300)).toMatchObject({
    otHours: null,
    lacksOvertime: true,
    netAfterAdvance: 500.1,
  })
})
