/*
 * Pins the order in which counted figures are ranked and then matched to typed digits.
 */
import { expect, test } from 'vitest'
import { FigureCount, matchNumericSuggestions } from './numericSuggestions'

/**
 * Zero, -4, null and 'x' are left out; 10 and '10.001' both make 1000 cents, so 10 counts twice
 * and leads the rest, which stand by falling value.
 */
const ranked = new FigureCount(figure => figure).rank([10, '10.001', 12.5, 1250, 125, 3125, 0, -4, null, 'x'])

test.each([
  ['', [10, 3125, 1250, 125, 12.5]],
  ['125', [125, 1250, 3125]],
  ['1,250', [1250]],
  ['12.50', [12.5]],
])('"%s" is offered %j', (typed, figures) => {
  expect(matchNumericSuggestions(ranked, typed, { isMoney: true }).map(({ value }) => value)).toEqual(figures)
})

test('the count follows products that come, change and go', () => {
  const count = new FigureCount<number>(figure => figure)
  const rank = (rows: number[], own?: number) => count.rank(rows, own).map(one => `${one.count}×${one.value}`)
  expect(rank([5, 7, 5], 9)).toEqual(['2×5', '1×9', '1×7'])
  expect(rank([7, 5, 7, 5])).toEqual(['2×7', '2×5'])
  expect(rank([7, 8, 7, 5, 8, 8])).toEqual(['3×8', '2×7', '1×5'])
  expect(rank([7, 8])).toEqual(['1×8', '1×7'])
})
