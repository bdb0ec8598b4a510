/*
 * Pins down how a total and its days are spread over parts, including typed, locked and moved
 * ones, and how gaps are limited.
 */
import { expect, test } from 'vitest'
import { sumOf, toCents } from '../../../../../common/money'
import { buildDividedAmounts, buildDividedDates, daysForGapPreset, describeWeekOf } from './schedule'

// Without locks only the last typed part holds: 50 stays and the other 50 is halved into 25 and
// 25. A locked 150 is kept above the total and leaves 0, an unlocked one is cut to 100, and part 4
// of three is ignored.
test.each([
  [100, {}, {}, [33.34, 33.33, 33.33]],
  [0.05, {}, {}, [0.02, 0.02, 0.01]],
  [0, {}, {}, []],
  [100, { 1: 10, 2: 50 }, {}, [25, 50, 25]],
  [100, { 1: 10, 2: 50 }, { 1: true }, [10, 50, 40]],
  [100, {}, { 2: true }, [33.34, 33.33, 33.33]],
  [100, { 1: 150 }, { 1: true }, [150, 0, 0]],
  [100, { 2: 150, 4: 1 }, {}, [0, 100, 0]],
])('%d in three parts, typed %o and locked %o', (total, typed, locks, parts) => {
  expect(buildDividedAmounts(total, 3, typed, locks)).toEqual(parts)
})

test('any number of parts adds up to the cent', () => {
  for (let count = 2; count <= 120; count++)
    expect(sumOf(buildDividedAmounts(100_000.03, count, { 2: 0.07 }), toCents)).toBe(10_000_003)
})

// Moving part 2 shifts the parts after it but not the first. Text that is no calendar day moves
// nothing.
test.each([
  [false, {}, ['03-31', '04-07', '04-14', '04-21']],
  [true, { 2: '20.03.' }, ['03-10', '03-17', '03-24', '03-31']],
  [true, { 2: '2024-03-20' }, ['03-10', '03-20', '03-27', '04-03']],
])('weekly from 31 March, as the end: %s, moved %o', (anchorEnd, moved, days) => {
  expect(buildDividedDates('2024-03-31', 4, 7, moved, { anchorEnd })).toEqual(days.map(day => `2024-${day}`))
})

test('a custom gap is whole days up to a year, and a Sunday ends its week', () => {
  // Fractions are rounded down before the limit, so half a day gives 0, which means no schedule.
  expect([400, 0.5, 2.9, null].map(days => daysForGapPreset('custom', days))).toEqual([365, 0, 2, 0])
  expect(describeWeekOf('2024-03-10')).toBe('Week 04.03.2024 - 10.03.2024')
})
