/*
 * Checks how `whoMoved` looks up names: ids are numbers in the rows but texts as keys of the map.
 */
import { expect, test } from 'vitest'
import { whoMoved } from './readHistory'

test('beside the one in whose name goods were moved stands whose account sent it', () => {
  const names = new Map([
    ['1', 'Asha'],
    ['2', 'Kamal'],
  ])
  expect(whoMoved({ pk: 'move', created_by: 1 }, names)).toBe('Asha')
  expect(whoMoved({ pk: 'move', created_by: 1, sent_by: 2 }, names)).toBe('Asha, sent by Kamal')
})
