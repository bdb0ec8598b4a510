import { expect, test } from 'vitest'
import { matchNumericSuggestions, rankNumericSuggestions } from './numericSuggestions'

const ranked = rankNumericSuggestions([10, '10.001', 12.5, 1250, 125, 3125, 0, -4, null, 'x'])

test.each([
  ['', [10, 3125, 1250, 125, 12.5]],
  ['125', [125, 1250, 3125]],
  ['1,250', [1250]],
  ['12.50', [12.5]],
])('"%s" is offered %j', (typed, figures) => {
  expect(matchNumericSuggestions(ranked, typed, { isMoney: true }).map(({ value }) => value)).toEqual(figures)
})
