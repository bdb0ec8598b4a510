/*
 * Checks how an amount becomes the texts on a cheque: its wording, its figures, the split into
 * lines and the layout that decides which fields are drawn. The first tests take the wording and
 * the split alone; the later ones build a layout with `normalizeChequeBankLayout` and hand it to
 * `chequeTexts` with a cheque. Every test makes its own input, so none depends on the order they
 * run in.
 */
import { expect, test } from 'vitest'
import {
  amountToWords,
  formatChequeAmount,
  LARGEST_CHEQUE_AMOUNT,
  splitWordsIntoLines,
} from './amountInWords'
import { chequeTexts, createChequePrintEntry } from './cheque'
import { chequeLayoutSettingsPayload, normalizeChequeBankLayout } from './layout'

// Amounts are rounded to whole cents before they are worded, so 1.999 reads as two rupees. Blank,
// null, negative, non-numeric and too large amounts all give an empty text and do not throw.
test.each<readonly [string | number | null, string]>([
  [0, 'Zero Rupees Only'],
  [0.01, 'Zero Rupees and One Cents Only'],
  [105, 'One Hundred Five Rupees Only'],
  ['45678.09', 'Forty-Five Thousand Six Hundred Seventy-Eight Rupees and Nine Cents Only'],
  [1000001, 'One Million One Rupees Only'],
  [1.999, 'Two Rupees Only'],
  [2e12 + 40e9, 'Two Trillion Forty Billion Rupees Only'],
  ...[' ', null, -5, 'much', 1e13].map(amount => [amount, ''] as const),
])('%s in words', (amount, words) => expect(amountToWords(amount)).toBe(words))

test('words and figures say the same, from one cent to the largest amount', () => {
  // A word's index is its value here, so the order matters and "Zero" has to stay in front. In
  // `tens` the index is two short: "Forty" is at 2 and counts (2 + 2) * 10.
  const small =
    'Zero One Two Three Four Five Six Seven Eight Nine Ten Eleven Twelve Thirteen Fourteen Fifteen Sixteen Seventeen Eighteen Nineteen'.split(
      ' ',
    )
  const tens = 'Twenty Thirty Forty Fifty Sixty Seventy Eighty Ninety'.split(' ')
  const scales: Record<string, number> = {
    Cents: 1,
    Rupees: 1e2,
    Thousand: 1e5,
    Million: 1e8,
    Billion: 1e11,
    Trillion: 1e14,
  }
  // Reads the words back into cents, independently of the code under test. `group` collects the
  // value up to the next scale word, which multiplies it and moves it to the sum: "One Thousand
  // Two Hundred Rupees and Fifty Cents" gives 1 * 100000 + 200 * 100 + 50 = 120050.
  function centsIn(words: string) {
    let [cents, group] = [0, 0]
    for (const word of words.split(/[ -]/).filter(word => word !== 'and' && word !== 'Only')) {
      if (word in scales) [cents, group] = [cents + group * Number(scales[word]), 0]
      else if (word === 'Hundred') group *= 100
      else group += tens.includes(word) ? (tens.indexOf(word) + 2) * 10 : small.indexOf(word)
    }
    return cents
  }
  const all = [999_999_999_999_999]
  // Steps of a thousandth reach the top in some tens of thousands of rounds. Rounding up moves
  // small amounts on by at least one cent, so about the first ten rupees are tried cent by cent.
  // The largest amount is put in beforehand, as the steps need not land on it.
  for (let cents = 1; cents < 1e15; cents = Math.ceil(cents * 1.001)) all.push(cents)
  const wrong = all.filter(cents => {
    // With the punctuation gone the figures are a count of cents, provided that they show two
    // decimals: "0.05" becomes "005", which is 5.
    const inFigures = Number(formatChequeAmount(cents / 100).replace(/\D/g, ''))
    return centsIn(amountToWords(cents / 100)) !== cents || inFigures !== cents
  })
  expect(wrong).toEqual([])
  expect(Math.max(...all) / 100).toBe(LARGEST_CHEQUE_AMOUNT)
})

// Words are never cut, and the last line takes whatever is left, even beyond the width. At width
// 10 "Seventy-Seven" fits on neither of the first two lines, so both stay empty and the whole text
// lands on the third.
test.each([
  [1234.5, 45, ['One Thousand Two Hundred Thirty-Four Rupees', 'and Fifty Cents Only', '']],
  [
    987654321.99,
    38,
    [
      'Nine Hundred Eighty-Seven Million Six',
      'Hundred Fifty-Four Thousand Three',
      'Hundred Twenty-One Rupees and Ninety-Nine Cents Only',
    ],
  ],
  [77, 10, ['', '', 'Seventy-Seven Rupees Only']],
  ['', 38, ['', '', '']],
])('the words of %s in lines of %i', (amount, width, lines) => {
  expect(splitWordsIntoLines(amountToWords(amount), width)).toEqual(lines)
})

// The kept layer passes through `JSON.parse` so that values of the wrong type get past the type
// check. Its height counts, while its null width, numeric font and textual `fields` give way to
// the layers below. The offset of 0 must beat the bank's 3, which a test for truthiness would get
// wrong.
test('later layers win, zero is a value, and what is broken counts as missing', () => {
  const date = { x: 1, y: 2, size: 9, ls: 0, visible: true }
  const layout = normalizeChequeBankLayout(
    {
      id: 7,
      cheque_settings: { width_mm: 200, print_offset_x_mm: 3, cross: { gap_mm: 2 } },
      cheque_user_settings: { print_offset_x_mm: 0, cross: { x_mm: 1 }, fields: { date } },
    },
    JSON.parse('{"height_mm": 80, "width_mm": null, "font_family": 4, "fields": "x", "other": 1}'),
  )
  expect(layout).toMatchObject({
    ...{ id: '7', width_mm: 200, height_mm: 80, print_offset_x_mm: 0, font_family: 'Helvetica' },
    has_user_override: true,
    cross: { x_mm: 1, gap_mm: 2, length_mm: 38 },
    fields: { date, amount_words_3: { y: 52.1 } },
  })
  // Only the ten saved settings may go out; the bank's id, name and pictures are left behind.
  expect(Object.keys(chequeLayoutSettingsPayload(layout))).toHaveLength(10)
})

test('a cheque without an amount leaves words and figures free', () => {
  const layout = normalizeChequeBankLayout({ id: 1 }, { year_20_preprinted: true })
  const cheque = {
    ...createChequePrintEntry(),
    date: '2026-03-05',
    date_style: 'slashes',
    print_payee: false,
  }
  expect(chequeTexts(cheque, layout)).toEqual([{ key: 'date', runs: ['05/03/', '20', '26'] }])
})

// Fields are replaced whole and not value by value, so hiding one takes a complete position.
// Joining the two lines with a space must give back the full wording, which shows that nothing was
// meant for the hidden third line.
test('a leaf with two lines for the words gets all of them there', () => {
  const hidden = { x: 0, y: 0, size: 12, ls: 0, visible: false }
  const layout = normalizeChequeBankLayout({ id: 1 }, { fields: { amount_words_3: hidden } })
  const words = chequeTexts({ ...createChequePrintEntry(), amount: '987654321.99' }, layout)
    .filter(({ key }) => key.startsWith('amount_words'))
    .map(({ runs }) => runs[0])
  expect(words).toHaveLength(2)
  expect(words.join(' ')).toBe(amountToWords('987654321.99'))
})
