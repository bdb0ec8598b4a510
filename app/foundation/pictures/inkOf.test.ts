/*
 * Checks which pixels `inkOf` marks as ink, on pictures tiny enough to write down. The first table
 * gives one row of pixels and the 0 or 1 expected for each. The second draws pictures 16 pixels
 * wide in letters, where surfaces can lie inside each other: a letter picks the colour, and its
 * case says whether it must print.
 */
import { expect, test } from 'vitest'
import { inkOf } from './inkOf'

const [WHITE, CLEAR, BLACK] = [
  [255, 255, 255, 255],
  [0, 0, 0, 0],
  [0, 0, 0, 255],
]
/**
 * Yellow has a lightness of about 214, below `LIGHTEST_INK`, and the noise about 251, above it.
 */
const [RED, GREY, ORANGE, YELLOW, NOISE, SHADOW] = [
  [211, 47, 47, 255],
  [138, 138, 138, 255],
  [255, 160, 64, 255],
  [255, 235, 0, 255],
  [250, 252, 251, 255],
  [170, 170, 175, 255],
]

// In a single row nothing lies strictly inside anything else, so no edge counts as one to a mark.
// The shadow is gone before that: at 170 it is nearer to white than to black, and `sharpen` makes
// it 255.
test.each([
  ['orange on white', [ORANGE, WHITE, WHITE], [1, 0, 0]],
  ['yellow on nothing', [CLEAR, YELLOW, CLEAR], [0, 1, 0]],
  ['an orange name beside black words', [BLACK, BLACK, WHITE, WHITE, WHITE, ORANGE], [1, 1, 0, 0, 0, 1]],
  [
    'an orange name beside small black words',
    [ORANGE, WHITE, BLACK, WHITE, WHITE, BLACK, WHITE, WHITE, BLACK, WHITE],
    [1, 0, 1, 0, 0, 1, 0, 0, 1, 0],
  ],
  [
    'a grey and a red line below black words',
    [BLACK, WHITE, WHITE, WHITE, GREY, WHITE, RED, WHITE],
    [1, 0, 0, 0, 1, 0, 1, 0],
  ],
  ['red words on black', [BLACK, RED, RED, BLACK, WHITE], [1, 0, 0, 1, 0]],
  ['the shadow of black words', [BLACK, BLACK, SHADOW, WHITE, WHITE], [1, 1, 0, 0, 0]],
  ['a white photo', [NOISE, WHITE, NOISE], [0, 0, 0]],
  ['dark words on an orange field', [BLACK, ...Array(90).fill(ORANGE), WHITE], [1, ...Array(91).fill(0)]],
  ['black alone', [BLACK, BLACK], [1, 1]],
])('%s', (_, pixels, printed) => {
  expect([...inkOf({ data: Uint8ClampedArray.from(pixels.flat()), width: pixels.length })]).toEqual(printed)
})

test.each([
  {
    name: 'black words on a red box with a white margin',
    rows: [
      '',
      ' rrrrrrrrrrr',
      ' rrrrrrrrrrr',
      ' rrrBrrrBrrr',
      ' rrrBrrrBrrr',
      ' rrrrrrrrrrr',
      ' rrrrrrrrrrr',
      '',
    ],
  },
  {
    name: 'a black sign on a badge, and beside it a name in the colour of the badge',
    rows: [
      '',
      ' oooooooo',
      ' oooooooo  OO OO',
      ' oooBBooo  OO OO',
      ' oooBBooo  OO OO',
      ' oooooooo',
      ' oooooooo',
      '',
    ],
  },
  {
    name: 'a light name over a dark bar with coloured words',
    rows: [
      '',
      '  OO  OO',
      '  OO  OO',
      '',
      '',
      'B'.repeat(16),
      'BBccBBccBBccBBBB',
      'BBccBBccBBccBBBB',
      'B'.repeat(16),
    ],
  },
  {
    name: 'white words on a ground that gets lighter',
    rows: [
      'G'.repeat(16),
      'G'.repeat(16),
      'GG  GG  GG  GGGG',
      'GG  GG  GG  GGGG',
      'G'.repeat(16),
      'G'.repeat(16),
    ],
  },
])('$name: the capital letters print', ({ rows }) => {
  const letters = rows.flatMap(row => [...row.padEnd(16)])
  // `o` and `O` are the same orange, so only the surroundings can tell the badge from the name.
  const colours: Record<string, number[]> = {
    ' ': WHITE,
    B: BLACK,
    r: RED,
    c: [255, 82, 82, 255],
    o: ORANGE,
    O: ORANGE,
  }
  // A letter without a colour, here `G`, is a grey that rises by 3 per column, from 104 to 149.
  // Steps within `LEAST_STEP` keep it one surface.
  const pixels = letters.flatMap(
    (letter, index) => colours[letter] ?? [...Array(3).fill(104 + 3 * (index % 16)), 255],
  )
  const ink = inkOf({ data: Uint8ClampedArray.from(pixels), width: 16 })
  expect([...ink]).toEqual(letters.map(letter => (/[A-Z]/.test(letter) ? 1 : 0)))
})
