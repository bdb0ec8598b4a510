/*
 * Lays stored rows over the built-in methods and checks the resulting order, shortcuts and active
 * state. Each table case pairs rows with the expected code and key.
 */
import { expect, test } from 'vitest'
import type { TableRow } from '../../storage/database/schema'
import { listMethods } from './methodRules'

const method = (method_code: string, fields: object = {}): TableRow => ({
  pk: method_code,
  method_code,
  ...fields,
})
const listed = (...rows: TableRow[]) =>
  listMethods(rows, 2).map(({ method_code, shortcut }) => `${method_code} ${shortcut ?? '-'}`)

// Orders count from 0 for the built-in methods. Card stored with 2 ties with credit_sale's own 2
// and still comes first: the sort is stable, and an overwritten map entry keeps its place.
test.each<[string, TableRow[], string[]]>([
  ['a new branch has three', [], ['cash .', 'card /', 'credit_sale *']],
  [
    'an own method may take the key of credit sales',
    [method('wallet', { shortcut: ' * ', display_order: 9 })],
    ['cash .', 'card /', 'credit_sale -', 'wallet *'],
  ],
  [
    'keys that the owner chose stay, and his order counts',
    [
      method('cash', { shortcut: 'c', display_order: 5 }),
      method('credit_sale', { shortcut: 'k', display_order: 2 }),
    ],
    ['card /', 'credit_sale k', 'cash c'],
  ],
  [
    'a key that pays nothing gives way to the usual one',
    [method('card', { shortcut: '2', display_order: 2 })],
    ['cash .', 'card /', 'credit_sale *'],
  ],
  [
    'the record of the server stands before the copy of this device',
    [
      method('Wallet', { shortcut: 'a', id: 7, display_order: 9 }),
      method('wallet', { shortcut: 'b', display_order: 9 }),
    ],
    ['cash .', 'card /', 'credit_sale *', 'wallet a'],
  ],
])('%s', (_, rows, expected) => {
  expect(listed(...rows)).toEqual(expected)
})

test('a built-in method cannot be switched off', () => {
  // Both 0 and '0' read as off, so wallet drops out; cash stays because its code is built in.
  const rows = [method('cash', { is_active: 0 }), method('wallet', { is_active: '0' })]
  const active = listMethods(rows, 2).filter(({ is_active }) => is_active)
  expect(active.map(({ method_code }) => method_code)).toEqual(['cash', 'card', 'credit_sale'])
})
