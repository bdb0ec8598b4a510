/*
 * Builds label sheets, draws each in an iframe and checks what came out: the order and wording of
 * the cells, the number of pages, and that long texts are not cut off. sheetOf makes sheets from
 * addressCells, simpleSheet makes those of the standalone page, and draw turns either into a
 * document with two ways to query it. The overflow checks measure the laid out document, so draw
 * has to wait for load and fonts before it returns.
 */
import { expect, onTestFinished, test } from 'vitest'
import { cleanOptions, cleanSettings } from '../screen/setup/printSettings'
import { simpleSheet } from '../standalone/simpleSheet'
import { type AddressLabelItem, addressCells, type LabelOptions } from './cells'
import { getAddressLabelLayout } from './layouts'
import { generateLabelSheetHTML } from './printSheet'
import { labelStylesIn, type Sheet } from './sheet'

const shop = { shopName: '<b>a</b>', street: '', city: 'kandy', phone: '', copies: 1, startBox: 1 }
const long = {
  ...shop,
  shopName: 'ශ්‍රී ලංකා සමුපකාර තොග වෙළඳ සංස්ථාව සහ පුත්‍රයෝ පෞද්ගලික සමාගම '.repeat(2) + 'W'.repeat(30),
  street: 'අංක 245/12, ශ්‍රී ධර්මපාල මාවත, පන්සල අසල, දෙවන පටුමග, '.repeat(3),
  city: 'ශ්‍රී ජයවර්ධනපුර කෝට්ටේ, බස්නාහිර පළාත',
  phone: '0771234567 / 0112345678',
  balance: 123_456_789.5,
  copies: 2,
}

function sheetOf(items: AddressLabelItem[], options: Partial<LabelOptions> = {}, layoutId = '2'): Sheet {
  const cells = addressCells(items, { ...cleanSettings(null), ...cleanOptions(null), ...options })
  return { title: '', cells, layout: getAddressLabelLayout(layoutId), styles: labelStylesIn('color') }
}

async function draw(sheet: Sheet) {
  const frame = Object.assign(document.createElement('iframe'), {
    srcdoc: await generateLabelSheetHTML(sheet),
  })
  onTestFinished(() => frame.remove())
  await new Promise(resolve => document.body.appendChild(frame).addEventListener('load', resolve))
  const paper = frame.contentDocument ?? document
  // Measuring forces a layout, and fonts are requested only once layout needs them. Without this
  // step fonts.ready could resolve before any font was asked for, and widths would be taken in a
  // fallback font.
  paper.body.getBoundingClientRect()
  await paper.fonts.ready
  const all = (selector: string) => [...paper.querySelectorAll(selector)]
  return { all, texts: (selector: string) => all(selector).map(({ textContent }) => textContent) }
}

test('boxes go on from their start, a note follows the last, and markup is text', async () => {
  const { all, texts } = await draw(
    sheetOf(
      [
        { ...shop, copies: 3, startBox: 5, balance: -1200 },
        { ...shop, city: 'galle' },
      ],
      {},
      '4',
    ),
  )
  // The note counts up to the last box, 5 + 3 - 1 = 7, not the 3 boxes printed here.
  expect(texts('.box, .half:first-child .dispatch')).toEqual([
    'BOX 5',
    'BOX 6',
    'BOX 7',
    'DISPATCH: 7 BOXES (BOX 1 – 7)',
    'BOX 1',
    'DISPATCH: 1 BOX (BOX 1 – 1)',
  ])
  expect([texts('.shop')[0], texts('.balance')[0], texts('.tel b')[0]]).toEqual([
    '<B>A</B>',
    'CREDIT BALRs. 1,200.00',
    'NO PHONE',
  ])
  // Three labels, a note, one label and a note make 6 cells; at four to a page that takes 2 pages,
  // and the last is filled up to make 8.
  expect([all('.page').length, all('.cell').length]).toEqual([2, 8])
})

test('on the standalone sheet equal addresses share one summary', async () => {
  const parcels = [2, 1].map((copies, position) => ({ ...shop, copies, position }))
  const { texts } = await draw(simpleSheet(parcels, { boxNumbers: true, footerPhones: true, summary: true }))
  expect(texts('.tag, .half:first-child .head span')).toEqual([
    'BOX 1 OF 2',
    'BOX 2 OF 2',
    'TOTAL BOX: 3',
    'BOX 1',
  ])
})

test.each([
  ['two to a page', () => sheetOf([long])],
  [
    'eight, with sticker, note and bill',
    () =>
      sheetOf([long], { printFragile: true, note: 'call before delivery '.repeat(5), billId: 'INV-1' }, '8'),
  ],
  [
    'standalone',
    () => simpleSheet([{ ...long, position: 0 }], { boxNumbers: true, footerPhones: true, summary: true }),
  ],
])('a long Sinhala address stays on every label: %s', async (_, sheet) => {
  const { all } = await draw(sheet())
  // These sizes are rounded to whole pixels, so a difference of 1 does not count as overflow.
  const cut = [
    ...all('.card, .fragile').filter(box => box.scrollHeight > box.clientHeight + 1),
    ...all('.shop, .to-city, .tel, .amount, .one-line').filter(
      line => line.scrollWidth > line.clientWidth + 1,
    ),
  ]
  expect(cut.map(({ className }) => className)).toEqual([])
})
