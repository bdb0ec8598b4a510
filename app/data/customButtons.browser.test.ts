/*
 * Takes custom keys through storage: seeds records in older shapes, adds one through the module,
 * then lists, deletes and lists again.
 */
import { expect, test } from 'vitest'
import { signIn } from '../auth/testing'
import { fill, row } from '../storage/commits/testing'
import { withoutOfflineDB } from '../storage/testing'
import {
  deleteCustomButton,
  getAllLocalCustomButtons,
  getLocalCustomButtons,
  saveCustomButton,
  valuesOfButton,
} from './customButtons'

test('a person has his own keys in every branch, with the flags of older records', async () => {
  await withoutOfflineDB()
  signIn()
  const stored = (id: number, fields: object) =>
    row('pos_v3_custom_buttons', id, { label: `Key ${id}`, ...fields })
  // Key 1 counts despite its textual user id and other branch. Key 3 is another user's and Key 4
  // nobody's.
  await fill({
    tables: [
      stored(1, { user_id: '7', display_order: 5, branch_id: 99, is_shortcut: 1 }),
      stored(2, { user_id: 7, display_order: 9, is_active: 0 }),
      stored(3, { user_id: 8 }),
      stored(4, {}),
    ],
  })
  await saveCustomButton({ ...valuesOfButton(), label: 'sf', icon: 'SF' })
  // The new key has order 0 and so precedes 5 and 9.
  const [made = {}, old, off] = await getAllLocalCustomButtons()
  expect([made, old, off].map(valuesOfButton)).toMatchObject([
    { value: 'sf' },
    { label: 'Key 1', is_shortcut: true },
    { label: 'Key 2', is_active: false },
  ])
  await deleteCustomButton(made)
  expect(await getLocalCustomButtons()).toMatchObject([{ label: 'Key 1' }])
  // The record is gone by now, so a second removal is refused.
  await expect(deleteCustomButton(made)).rejects.toThrow('Button not found')
})
