/*
 * Feeds sequences of looks and hand-set counts to a watch and checks which product keys are due at
 * the end. Every case begins with a new watch, so its first look only sets the baseline.
 */
import { expect, test } from 'vitest'
import { compareCounts, newWatch } from './dueStickers'

/** A look at the list, or a count that somebody set by hand for product "a". */
type Step = Record<string, number> | number

// In the last case the mark is 4 and the baseline still 5; 14 is above both, so "a" is due.
test.each<[string, Step[], string[]]>([
  ['what waited before is left alone', [{ a: 2 }, { a: 2 }], []],
  [
    'a rise prints',
    [
      { a: 2, b: 1 },
      { a: 5, b: 1 },
    ],
    ['a'],
  ],
  ['a new product prints, also when marked', [{}, 3, { a: 3 }], ['a']],
  ['a count that falls to nothing is due no more', [{ a: 2 }, { a: 5 }, { a: 0 }], []],
  ['a mark outlives a look that came too early', [{ a: 2 }, 3, { a: 2 }, { a: 3 }], []],
  ['quick presses of plus print nothing', [{ a: 2 }, 3, 4, { a: 3 }, { a: 4 }], []],
  ['a mark stops one rise only', [{ a: 2 }, 9, { a: 9 }, { a: 1 }, { a: 4 }], ['a']],
  ['a lowered count swallows no delivery', [{ a: 5 }, 4, { a: 14 }], ['a']],
])('%s', (_, steps, due) => {
  const watch = newWatch()
  for (const step of steps) {
    if (typeof step === 'number') watch.typed.set('a', step)
    else
      compareCounts(
        watch,
        Object.entries(step).map(([key, sticker_count]) => ({ key, sticker_count, item_code: key })),
      )
  }
  expect([...watch.due]).toEqual(due)
})
