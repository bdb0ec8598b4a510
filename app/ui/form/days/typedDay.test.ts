/*
 * Holds readTypedDay to its forms and refusals: 29 February passes in 2028 but not in 2026, and
 * the year 0026 lies below 1900.
 */
import { expect, test } from 'vitest'
import { readTypedDay } from './typedDay'

test.each([
  [' 5.3.2026 ', '2026-03-05'],
  ['5/3/26', '2026-03-05'],
  ['05032026', '2026-03-05'],
  ['2026-3-5', '2026-03-05'],
  ['29.2.2028', '2028-02-29'],
  ['29.2.2026', null],
  ['5.3.202', null],
  ['5.3.0026', null],
  ['soon', null],
])('"%s" is the day %s', (typed, day) => expect(readTypedDay(typed)).toBe(day))
