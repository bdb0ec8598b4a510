/*
 * Checks the order of the bank picker and the kept paying holders against real localStorage.
 */
import { expect, test } from 'vitest'
import { readJsonSetting } from '../../foundation/settingsStore'
import { getBankNameChoices, rememberPayingHolder } from './bankChoices'

test('known banks that were used lately come first', () => {
  // Bank of Nowhere is no known bank, so it drops out and Amana Bank leads, without being listed
  // twice.
  localStorage.setItem('accountsView.slBanksMru', '["Bank of Nowhere","Amana Bank"]')
  expect(getBankNameChoices().slice(0, 2)).toEqual(['Amana Bank', 'Bank of Ceylon (BOC)'])
  expect(getBankNameChoices()).toHaveLength(20)
})

test('each bank remembers its newest fifteen paying holders', () => {
  rememberPayingHolder('Amana Bank', 'Fathima')
  // Sixteen names overflow the fifteen kept: Holder 1 falls out.
  for (let n = 1; n <= 16; n++) rememberPayingHolder('DFCC Bank', `Holder ${n}`)
  expect(readJsonSetting('accountsView.payingHoldersByBank')).toEqual({
    'Amana Bank': ['Fathima'],
    'DFCC Bank': Array.from({ length: 15 }, (_, n) => `Holder ${16 - n}`),
  })
})
