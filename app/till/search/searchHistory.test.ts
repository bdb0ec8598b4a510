/*
 * Checks which texts the history keeps, and how entries are grouped and ordered for display.
 * Entries are passed in directly, so neither a till nor storage is needed.
 */
import { expect, test } from 'vitest'
import { isSearchHistoryWorthy, searchHistoryView } from './searchHistory'

test.each([
  ['milk', true],
  ['4791234567890', true],
  ['12.5%', false],
  ['3+', false],
  ['-500', false],
  ['…', false],
  ['x'.repeat(81), false],
  // As good as cash, or as the signature of a supervisor.
  ['GV-1234-ABCD-5678', false],
  ['&1234567890123456789', false],
  ['EXCH-77', false],
])('"%s" is remembered: %s', (text, isRemembered) => {
  expect(isSearchHistoryWorthy(text)).toBe(isRemembered)
})

test('offers what was used most, then what was used last, as far as it goes on with the typed text', () => {
  const entries = [
    { q: 'Milk', useCount: 2, lastUsed: 1 },
    { q: 'Milo', useCount: 5, lastUsed: 2 },
    { q: 'Tea', useCount: 1, lastUsed: 3 },
    { q: 'Almond milk', useCount: 1, lastUsed: 4 },
  ]
  const offered = (typed: string) => {
    const { mostUsed, recent } = searchHistoryView(entries, typed)
    return [mostUsed.map(({ q }) => q), recent.map(({ q }) => q)]
  }
  // Milo with 5 uses comes before Milk with 2, though both are older than the entries used once.
  expect(offered('')).toEqual([
    ['Milo', 'Milk'],
    ['Almond milk', 'Tea'],
  ])
  // Milk equals the typed text apart from case, so offering it would add nothing.
  expect(offered('milk')).toEqual([[], ['Almond milk']])
  expect(offered('*')).toEqual([[], []])
})
