/*
 * Checks the pure layout functions: which keys count as unused, where a placed key and the one it
 * displaces end up, and how a key finds its button again. Rows are compared as strings of ids
 * without gaps.
 */
import { expect, test } from 'vitest'
import { buttonOfKey } from '../../till/keypad/keypadLayout'
import {
  type Arrangement,
  getDefaultKeyboardLayout,
  keysOnly,
  place,
  unusedKeys,
  withFewerColumns,
} from './arrangement'

/**
 * Its last row is longer than 4 columns, so it has keys out of sight from the start.
 */
const usual: Arrangement = { rows: getDefaultKeyboardLayout([]), columns: 4 }
const ids = ({ rows }: Arrangement) => keysOnly(rows).map(row => row.map(({ id }) => id).join(' '))
const five = { key: { id: '5', type: 'number' }, from: { row: 1, column: 1 } }

test('keys out of sight count as used, and those that are cut off return to the pool', () => {
  expect(unusedKeys(usual, [])).toEqual([])
  // Rows are cut to 3 keys. 'bill-history' and its like go too, but are not listed, since the pool
  // does not offer them.
  expect(unusedKeys(withFewerColumns(usual), []).map(({ id }) => id)).toEqual([
    ...['+', '-', '%', 'backspace', 'hold-bill', 'add-expense', 'fullscreen'],
  ])
})

test.each([
  ['changes places with another', five, { row: 2, column: 2 }, ['4 9 6 -', '7 8 5 %']],
  ['moves beyond the end of a row', five, { row: 2, column: 6 }, ['4 6 -', '7 8 9 % 5']],
  ['stays on its own slot', five, five.from, ['4 5 6 -', '7 8 9 %']],
  ['from the pool displaces one', { key: { id: 'x', type: 'custom' } }, five.from, ['4 x 6 -', '7 8 9 %']],
])('a key %s', (_, pick, to, rows) => {
  // Just the two digit rows that the cases touch. In the second case slots 4 and 5 of the row
  // become null, and `ids` leaves them out.
  expect(ids(place(usual, pick, to)).slice(1, 3)).toEqual(rows)
})

test('a placed key follows its button; only that of another person works from its copy', () => {
  const made = { local_id: 'abc', label: 'Off', value: '10%', user_id: 1 }
  const [key] = unusedKeys(usual, [made])
  if (!key) throw new Error('The pool lacks the button')
  // The button has since gained a server id and a new label and value, yet must still match the
  // key made before.
  const changed = { ...made, id: 7, server_id: 7, label: 'Sale', value: '15%' }
  const placed = place({ rows: [], columns: 4 }, { key }, { row: 0, column: 2 })
  expect(unusedKeys(placed, [changed]).filter(({ type }) => type === 'custom')).toEqual([])
  expect(buttonOfKey(key, [changed], 1)).toBe(changed)
  expect(buttonOfKey(key, [], 1)).toBeUndefined()
  expect(buttonOfKey(key, [{ local_id: 'his', label: 'Off', value: '50%' }], 2)).toEqual(made)
})
