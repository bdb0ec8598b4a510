/*
 * Pushes timecards as tills send them and compares the cards stored in the end. The table starts
 * each case with one card open since eight and pushes its changes one by one, as the order of
 * arrival can decide the outcome. The second test sends under a wrong clock and checks that day
 * and pay follow the corrected times.
 */
import { expect, test } from 'vitest'
import { formatBusinessDateYmd, toEpochMs } from '../../../common/time/time'
import { pushingShop, type Sent } from '../../sync/push/testing'
import { unique } from '../../testing'

const at = (hour: number) => `2026-03-05T${String(hour).padStart(2, '0')}:00:00.000Z`
/**
 * Figures as a till works them out at the employee's rate of 100: 8 to 12 gives 4 hours and 400.
 */
const out = (from: number, to: number) => ({
  status: 'clocked_out',
  clock_out: at(to),
  total_hours: to - from,
  balance: (to - from) * 100,
})
const stay = (from: number, to: number) => ({ clock_in: at(from), ...out(from, to) })
const OPEN = { clock_in: at(8), status: 'clocked_in' }

// The keys payroll_settings and advance mark an edit and an entry by hand just by being there,
// even as null or 0. The corrected clock-in makes it 7 to 12, 5 hours at 100, plus 2 pieces at 25:
// 550.
test.each<[string, ['create' | 'update', object][], object[]]>([
  [
    'of two clock-outs the earlier stands',
    [
      ['update', out(8, 12)],
      ['update', out(8, 14)],
    ],
    [stay(8, 12)],
  ],
  [
    'an edit may make the day longer',
    [
      ['update', out(8, 12)],
      ['update', { ...out(8, 14), payroll_settings: null }],
    ],
    [stay(8, 14)],
  ],
  [
    'a corrected clock-in that comes late does not open the day again',
    [
      ['update', { ...out(8, 12), product_items: [{ quantity: 2, rate: 25 }] }],
      [
        'update',
        { ...OPEN, clock_in: at(7), clock_out: null, total_hours: 0, product_items: null, advance: 0 },
      ],
    ],
    [{ ...stay(7, 12), balance: 550 }],
  ],
  ['a till that knew a later clock-in costs him no hours', [['update', out(11, 12)]], [stay(8, 12)]],
  ['a whole stay from another till ends the open one', [['create', stay(11, 12)]], [stay(8, 12)]],
  [
    'but not if he had left before it began, though that is heard later',
    [
      ['create', stay(13, 17)],
      ['update', out(8, 12)],
    ],
    [stay(8, 12), stay(13, 17)],
  ],
  ['an earlier stay is one of its own', [['create', stay(5, 7)]], [OPEN, stay(5, 7)]],
  ['and so is a day entered by hand', [['create', { ...stay(11, 12), advance: 0 }]], [OPEN, stay(11, 12)]],
])('clocked in at eight: %s', async (_, changes, cards) => {
  const { push, stored } = await pushingShop()
  const [asha, card] = [unique('asha'), unique('card')]
  const { new_ids } = await push([
    { entity: 'employee', action: 'create', local_id: asha, data: { name: 'Asha', rate: 100 } },
  ])
  const day = { employee_id: new_ids[asha], work_date: '2026-03-05' }
  await push([{ entity: 'timecards', action: 'create', local_id: card, data: { ...day, ...OPEN } }])
  for (const [action, data] of changes) {
    // A create needs a local id of its own, or it would name the first card.
    const local_id = action === 'create' ? unique('card') : card
    expect(
      (await push([{ entity: 'timecards', action, local_id, data: { ...day, ...data } }])).errors,
    ).toEqual([])
  }
  // The number of cards must match too, so a stay stored twice fails.
  expect(await stored('timecards')).toMatchObject(cards)
})

test('who taps is paid by the true time, whatever the clock of the till shows, and what was typed stands', async () => {
  const { push, stored } = await pushingShop()
  const HOUR_MS = 3_600_000
  const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString()
  const { new_ids } = await push([
    { entity: 'employee', action: 'create', local_id: 'asha', data: { name: 'Asha', rate: 100 } },
  ])
  // `clock` is how many hours the till is ahead of the true time, negative when behind.
  const send = async (clock: number, action: 'create' | 'update', local_id: string, data: object) => {
    const sent: Sent = { entity: 'timecards', action, local_id, data: { ...data } }
    expect((await push([sent], { sent_at: inHours(clock) })).errors).toEqual([])
  }
  const cameAt = (hours: number) => ({
    ...{ employee_id: new_ids.asha, work_date: formatBusinessDateYmd(inHours(hours)) },
    ...{ clock_in: inHours(hours), created_at: inHours(hours), status: 'clocked_in' },
  })
  const leftAt = (hours: number, total_hours: number) => ({
    ...{ clock_out: inHours(hours), status: 'clocked_out' },
    ...{ total_hours, balance: total_hours * 100 },
  })
  // By the till 35 hours lie between these two, but each is sent as it is tapped, so the true stay
  // is 0 hours and pays 0.
  await send(-30, 'create', 'tapped', cameAt(-30))
  await send(5, 'update', 'tapped', leftAt(5, 35))
  // Both sent hours later, with a clock that was ahead all the time.
  await send(5, 'create', 'offline', { ...cameAt(-4), ...leftAt(4, 8) })
  await send(5, 'create', 'typed', { ...cameAt(-9), ...leftAt(-1, 8), advance: 0 })

  // Math.abs also turns a rounded -0 into 0, which toEqual tells apart.
  const hoursAgo = (time: unknown) => Math.abs(Math.round((toEpochMs(time) - Date.now()) / HOUR_MS))
  const cards = (await stored('timecards')).map(({ clock_in, clock_out, balance, work_date }) => {
    expect(work_date).toBe(formatBusinessDateYmd(String(clock_in)))
    return [hoursAgo(clock_in), hoursAgo(clock_out), Math.round(Number(balance))]
  })
  // The offline stay, -4 to 4 on a clock 5 hours ahead, becomes -9 to -1, equal to the typed one,
  // whose times are kept as sent.
  expect(cards).toEqual([
    [0, 0, 0],
    [9, 1, 800],
    [9, 1, 800],
  ])
})
