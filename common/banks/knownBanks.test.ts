/*
 * Pins down which bank a text names, with either apostrophe or words around it, and null for two
 * banks or none.
 */
import { expect, test } from 'vitest'
import { matchKnownBank } from './knownBanks'

test.each([
  ['HNB', 'Hatton National Bank (HNB)'],
  ['HATTON NATIONAL BANK', 'Hatton National Bank (HNB)'],
  ['Peoples bank', "People's Bank"],
  ['People’s Bank, Kandy', "People's Bank"],
  ['Commercial Bank of Ceylon PLC', 'Commercial Bank of Ceylon'],
  ['Bank of Ceylon / HNB', null],
  ['Bank', null],
])('"%s" names %s', (text, bank) => expect(matchKnownBank(text)).toBe(bank))
