/*
 * Checks the label engine from product to printer commands, mostly by comparing exact output.
 * Single values go through `resolveElementValue`; whole runs go through `print`, which builds a
 * queue from one product and one template and renders it. The expected commands are in dots, 8 to
 * the millimetre, so a change in rounding, defaults or the order of fields shows up here. Other
 * tests cover the queue order, page fit, nested boxes, pictures and text that contains printer
 * commands.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  createDefaultTemplateV2,
  createTemplateElement as element,
} from '../../../../common/labels/factories'
import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../common/labels/template'
import { resolveElementValue, valuesOf } from './elementValue'
import { buildSampleTestLabel, type LabelProduct, type V2Label } from './label'
import { getTemplateCellLayout, validateTemplatePageFit } from './layout/cellGrid'
import { flattenTemplateElements } from './layout/flatten'
import { getElementPositionBounds } from './layout/rotation'
import { getTextBoxChildren } from './layout/textBox'
import { imageToGfa } from './output/imageCells'
import { buildV2LabelQueue } from './queue'
import { renderLabels } from './renderLabels'

// One test sets the clock. Without this the tests after it would run with that date.
afterEach(() => vi.useRealTimers())

/**
 * The protocol is fixed so that the expected output does not hang on the default; a test can still
 * override it, since its fields come last.
 */
const templateOf = (fields: Partial<BarcodeTemplateV2> = {}): BarcodeTemplateV2 => ({
  ...createDefaultTemplateV2(),
  print_protocol: 'zpl_latin',
  ...fields,
})
const soap = { id: 1, product_name: 'Soap', item_code: 'ITM-001', selling_price: 1250, sticker_count: 1 }
const sample = buildSampleTestLabel({})
const print = (fields: Partial<BarcodeTemplateV2>, product: LabelProduct = {}) =>
  renderLabels(buildV2LabelQueue([{ ...soap, ...product }], [templateOf(fields)]), 'Perera Stores')

// Some rows guard narrow cases. The Sinhala name may have 6 characters, but the next letter with
// its vowel sign would make 7, so the cut falls before it and leaves 5. 1.15 * 100 is slightly
// below 115 in floating point and must still print 115, although 1250.99 loses its decimals. Token
// names ignore case, and an unknown token such as {size} stays as written.
test.each<[BarcodeTemplateElement, Partial<V2Label>, string | null]>([
  [element('product_name'), { name: 'Twenty^letters long.' }, 'Twenty letters ...'],
  [element('product_name', { max_length: 6 }), { name: 'හෙයාර් ක්ලිප්' }, 'හෙ...'],
  [element('product_name', { content: 'Gift' }), {}, 'Gift'],
  [element('price'), { price: 1234567.005 }, 'Rs.1,234,567.01/='],
  [element('price', { price_format: 'no_decimal', price_prefix: '' }), { price: 1250.99 }, '1,250/='],
  [element('price', { price_format: 'no_decimal' }), { price: 1.15 * 100 }, 'Rs.115/='],
  [element('display_price'), { display_price: 0 }, null],
  [element('display_profit_percent'), { display_profit_percent: 12.3456 }, '12.35%'],
  [element('expiry_date', { date_format: 'DD/MM/YYYY' }), {}, 'EXP: 31/12/2027'],
  [element('expiry_date', { content: '' }), { expiry_date: '6 months' }, '6 months'],
  [element('print_date', { date_format: 'MMDDYY' }), { printed_on: '2026-03-04' }, '030426'],
  [element('warranty'), { warranty: '' }, null],
  [element('text_box', { box_content: 'Rs {PRICE} ({item_code}) {size}' }), {}, 'Rs 1250 (ITM-001) {size}'],
  [element('text_box', { content: '{item_code}  {price}' }), { item_code: '$&{price}' }, '$&{price} 1250'],
  [element('item_code', { enabled: false }), {}, null],
])('what an element prints, case %#', (one, fields, printed) => {
  expect(resolveElementValue(one, { ...sample, ...fields })).toBe(printed)
})

test('the queue runs by item code, sticker and template, and refuses counts that cannot be meant', () => {
  const templates = [templateOf({ template_name: 'x' }), templateOf({ template_name: 'y' })]
  const queue = buildV2LabelQueue(
    [
      { id: 7, item_code: 'A10', sticker_count: 1 },
      { id: 5, item_code: 'a2', sticker_count: '2' },
      { id: 3, item_code: 'A2', sticker_count: 1 },
      { id: 9, sticker_count: -1 },
    ],
    templates,
  )
  // Each entry reads as product id, template name, and a dot for the last sticker of its product.
  const told = queue.map(
    ({ productId, template, label }) =>
      productId + template.template_name + (label.is_last_item_sticker ? '.' : ''),
  )
  // Codes sort by number and without regard to case, so A2 and a2 come before A10. A sticker goes
  // through both templates before the next one starts, and both copies of the last carry the mark.
  // The count "2" is read as a number, and -1 yields no label.
  expect(told.join(' ')).toBe('3x. 3y. 5x 5y 5x. 5y. 7x. 7y.')
  expect(() => buildV2LabelQueue([{ ...soap, sticker_count: 2.5 }], templates)).toThrow('whole number')
  // A count this large looks like a barcode typed into the wrong field. The message has to name
  // the product so that it can be found.
  expect(() => buildV2LabelQueue([{ ...soap, sticker_count: 4792024001234 }], templates)).toThrow('"Soap"')
})

test('a sample code that an older design holds does not print for every product', async () => {
  // `resolveElementValue` prefers an element's own content to the item code, so the stored sample
  // must be gone before the values are read.
  const codes = (['barcode', 'qrcode'] as const).map(type => element(type, { content: 'ITM-001' }))
  const { zpl } = await print({ elements: codes }, { item_code: 'A9' })
  expect(zpl.match(/\^FD.*?A9\^FS/g)).toHaveLength(2)
})

test('a run that passes midnight keeps its day', async () => {
  vi.setSystemTime('2026-03-04T23:59:00+05:30')
  const labels = print({ elements: [element('print_date')] })
  // The queue was built in the call above, before the clock moves; the rendering is still pending.
  // The label must print the day on which it was queued.
  vi.setSystemTime('2026-03-05T00:01:00+05:30')
  expect((await labels).zpl).toContain('^A0N,16,13^FD04.03.2026^FS')
})

test('cells must fit their page, and one run takes one kind of paper', async () => {
  // Cells count from 0, so 5 lies outside a page of 3, and the repeated 1 is kept once.
  expect(getTemplateCellLayout({ cells_per_page: 3, print_cells: [5, 1, 1] }).slots).toEqual([1])
  validateTemplatePageFit(templateOf())
  expect(() => validateTemplatePageFit(templateOf({ page_width: 97.8 }))).toThrow('no row layout')
  expect(() => validateTemplatePageFit(templateOf({ columns_per_page: 3 }))).toThrow('beyond the page')
  await expect(print({ print_cells: [] })).rejects.toThrow('Select at least one cell')
  // The templates differ in their selected cells alone, which is enough to make them different
  // layouts.
  const mixed = buildV2LabelQueue([soap], [templateOf(), templateOf({ print_cells: [2] })])
  await expect(renderLabels(mixed, '')).rejects.toThrow('different page layouts')
  // Turned by a quarter about its centre, the 14 × 4 element covers 4 × 14, so x may go down to
  // -(14 - 4) / 2 = -5 and up to 31 - 14 + 5 = 22. For y the bounds are 5 and 17 - 4 - 5 = 8.
  expect(getElementPositionBounds({ width: 14, height: 4, rotation: 'R' }, 31, 17)).toEqual({
    ...{ minX: -5, maxX: 22 },
    ...{ minY: 5, maxY: 8 },
  })
})

test('text boxes lay out their children, turn them about their own centre and nest 8 deep', () => {
  const flat = (box: BarcodeTemplateElement) => flattenTemplateElements([box], valuesOf(sample, ''))
  const prices = [element('price'), element('price'), element('price', { box_token: 'price_2' })]
  const children = getTextBoxChildren(element('text_box', { elements: prices }))
  // The third child already owns price_2, so the second one, whose name collides with the first,
  // has to skip to price_3.
  expect(children.map(child => child.box_token)).toEqual(['price', 'price_3', 'price_2'])

  const line = flat(element('text_box', { x: 0, width: 10, text_align: 'right' }))
  // All pieces of a line share one font size, or the text would look uneven.
  expect(new Set(line.map(piece => piece.inline_font_dots)).size).toBe(1)
  // One dot, 0.125 mm, stays free on either side, which leaves 10 - 0.25 = 9.75 mm for the pieces.
  expect(line[0]?.x).toBeCloseTo(0.125)
  expect(line.reduce((width, piece) => width + piece.width, 0)).toBeCloseTo(9.75)

  const column = { x: 0, y: 0, width: 20, height: 8, box_layout: 'column', box_content: undefined } as const
  const turned = flat({ ...element('text_box', { rotation_deg: 90 }), ...column })
  // The box centre is (10, 4). Unturned, the two rows have their centres at (10, 2) and (10, 6); a
  // quarter turn moves these to (12, 4) and (8, 4). As each row is 20 wide and 4 high, its corner
  // lies at x 2 or -2 and y 2.
  expect(turned.map(({ x, y, height, rotation_deg }) => [x, y, height, rotation_deg])).toEqual([
    [expect.closeTo(2), expect.closeTo(2), 4, 90],
    [expect.closeTo(-2), expect.closeTo(2), 4, 90],
  ])

  // Wraps a price in the given number of boxes; 8 is the deepest that is accepted and 9 must be
  // refused.
  const nested = (levels: number): BarcodeTemplateElement =>
    levels
      ? element('text_box', { elements: [nested(levels - 1)], box_content: '{text_box}{price}' })
      : element('price')
  expect(flat(nested(8)).some(({ type }) => type === 'price')).toBe(true)
  expect(() => flat(nested(9))).toThrow('up to 8 nested levels')
})

test('text mode writes each element as a field, page by page', async () => {
  const { zpl } = await print({ darkness: 0, speed: 0, cell_border_enabled: true }, { sticker_count: 4 })
  // The split leaves page one at index 0, so `slice(1)` drops it. Three of the 4 stickers fill
  // that page, and what remains is the fourth, alone on page two with the last-sticker mark. A
  // darkness of 0 is kept, whereas a speed of 0 becomes 4. The cell of 31 × 17 mm appears as a
  // border of 248 × 136 dots.
  expect(zpl.split(/(?=\^XA)/).slice(1)).toEqual([
    `^XA
^PON
^CI0
~SD0
^PR4
^PW792
^LL136
^FO20,10^FB232,1,0,C,0^A0N,19,16^FDSoap^FS
^FO80,40^BY1,2.0^BCN,48,N,N,N^FDITM-001^FS
^FO20,99^FB232,1,0,C,0^A0N,26,24^FDRs.1,250.00/=^FS
^FO12,0^GB248,136,2,B^FS
^FO249,125^GB7,7,7,B^FS
^XZ
`,
  ])
  const crossed = await print(
    { elements: [element('display_price', { price_cross_style: 'double' })] },
    { display_price: 1500 },
  )
  expect(crossed.zpl).toContain('^FO20,20^GB223,3,3,B^FS\n^FO20,25^GB223,3,3,B^FS')
  const long = element('print_date', { width: 28, content: 'Packed in our shop: ' })
  // Text that cannot fit at the printer's smallest size has to stop the run rather than print cut
  // off.
  await expect(print({ elements: [long] })).rejects.toThrow('native printer font limit')
})

test.each([
  ['zpl_latin', '^FD (^FS'],
  ['escpos', '1250 (ITM-001)\n'],
])('in %s the narrow signs of a text box print', async (print_protocol, printed) => {
  const box = element('text_box', { box_content: '{price} ({item_code})' })
  const { zpl, escpos } = await print({ print_protocol, elements: [box] })
  expect(zpl + escpos).toContain(printed)
})

// The background must come before the text, or it would cover it. On black the text needs ^FR to
// be printed in reverse. At 14 mm, which is 112 dots, the letters narrow from 24 to 15 and keep
// their height of 26.
test.each([
  [{ show_background: true }, '^GB224,32,32,W^FS\n^FO20,11^FB224,1,0,C,0^A0N,26,24^FD'],
  [{ show_background: true, background_color: '#000000' }, '32,B^FS\n^FO20,11^FB224,1,0,C,0^A0N,26,24^FR^FD'],
  [{ width: 14 }, '^FB112,1,0,C,0^A0N,26,15^FD'],
])('in text mode a price with %j can be read', async (fields, printed) => {
  expect((await print({ elements: [element('price', fields)] })).zpl).toContain(printed)
})

test('an EAN-8, which the renderer of the other tests cannot draw, has its own command', async () => {
  const elements = [element('barcode', { barcode_symbology: 'EAN8' })]
  expect((await print({ elements }, { item_code: '96385074' })).zpl).toContain(
    '^FO31,8^BY3,2.0^B8N,40,N,N^FD96385074^FS',
  )
})

test('a picture becomes a bit a dot, black below mid-grey', () => {
  const data = new Uint8ClampedArray(10 * 4).fill(255)
  // Pixel 0 is just below mid-grey and prints although its alpha is 0, so transparency plays no
  // part; pixel 1, at exactly 128, stays white. With pixel 9 black the bits are 10000000 01000000,
  // or 80 40 in hex, the second byte being padded to its full 8 bits.
  data.set([128, 128, 127, 0, 128, 128, 128, 255])
  data.set([0, 0, 0], 9 * 4)
  expect(imageToGfa({ width: 10, height: 1, data })).toBe('^GFA,2,2,2,8040')
})

test('a receipt printer gets a ticket for each sticker, with the code in its own command', async () => {
  // The byte \x09 after the barcode command is its data length: 2 for the "{B" prefix and 7 for
  // ITM-001.
  expect((await print({ print_protocol: 'escpos' })).escpos).toBe(
    '\x1b@\x1c&\n\x1ba\x01\x1b!\x20Soap\n\x1b!\x00\x1ba\x00' +
      '\n\x1ba\x01\x1dh\x30\x1dw\x02\x1dkI\x09{BITM-001\x00\n\x1ba\x00' +
      '\n\x1ba\x01\x1b!\x38Rs.1,250.00/=\n\x1b!\x00\x1ba\x00\n\n\x1dVA\x03',
  )
})

test.each(['zpl_latin', 'zpl_unicode', 'escpos'])(
  'in %s no name, code or setting commands the printer',
  async print_protocol => {
    const types = [
      'product_name',
      'item_code',
      'barcode',
      'qrcode',
      'variant_name',
      'expiry_date',
      'warranty',
    ] as const
    const sent = async (text: string) => {
      // The same text also goes into settings that are meant to be numbers or font names; `Object`
      // below gets it past the type check.
      const settings = { darkness: text, speed: text, zpl_font_file_preset: text, zpl_font_letter: text }
      // The high limit keeps the product name from being shortened before the whole text has been
      // tried.
      const elements = types.map(type => element(type, { max_length: 99 }))
      const product = {
        product_name: text,
        item_code: text,
        variant_name: text,
        expiry_date: text,
        warranty: text,
      }
      const { zpl, escpos } = await print({ print_protocol, elements, ...Object(settings) }, product)
      // Collects, in order, the characters that can start or form a command, including all control
      // characters.
      return (zpl + escpos).match(/[\^~\\\p{Cc}]/gu)
    }
    const hostile = 'A^XZ~JR\\&\x02\x03\x0f\x10\x1e\x1bp\x1dV\nZ'
    // Plain letters set the standard: the text with commands in it may add none and remove none.
    // Both have the same length because the output can depend on it, as with the length byte of a
    // receipt barcode.
    expect(await sent(hostile)).toEqual(await sent('a'.repeat(hostile.length)))
  },
)
