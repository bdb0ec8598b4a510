/*
 * Checks the sticker ZPL from the text of its commands up to bar codes read back from drawn
 * labels. The helpers turn a few fields into whole products and run them through generateZplLocal.
 * Some cases compare commands or count them, others hand the ZPL to the scanLabels browser
 * command, together with output of the newer engine for the same products, so that both must give
 * the same codes.
 */
import '../../../ui/ui.css'
import { expect, test } from 'vitest'
import { commands } from 'vitest/browser'
import { completeStickerTemplate, type StickerTemplate } from '../../../../common/labels/stickerTemplate'
import { labelFieldsOf } from '../../../data/stickers/pendingStickers'
import { buildV2LabelQueue } from '../engine/queue'
import { renderLabels } from '../engine/renderLabels'
import { toDesign } from './several/toDesign'
import { generateZplLocal } from './stickerZpl'

const product = (fields: object = {}) => ({
  ...labelFieldsOf({ product_name: 'Soap', item_code: 'A1', selling_price: 1234.5 }),
  id: '1',
  sticker_count: 1,
  ...fields,
})
/**
 * The business name holds a caret and a line break on purpose: it has to come out as "A B Shop",
 * on one line.
 */
const zplOf = (template: Partial<StickerTemplate>, ...products: object[]) =>
  generateZplLocal(products.map(product), template, 'A^B\nShop').zpl_data

test('a sticker with every line, to the letter', () => {
  const template = {
    ...{ company_name_enabled: true, company_name_show_background: true, show_first_sticker_dot: true },
    ...{ item_code_enabled: false, product_name_show_item_code: true, product_name_center_align: false },
    ...{ variant_name_enabled: true, variant_name_y_position: 0, expiry_date_enabled: true },
    ...{ manufacture_date_enabled: true, display_price_enabled: true, display_price_cross_out: true },
    price_format: 'without_decimal',
  }
  // The second date is no date and holds a tilde. It is printed as text, with the tilde turned
  // into a space.
  const dates = { expiry_date: '2027-03-09', manufacture_date: 'last~May' }
  const lines = zplOf(template, {
    product_name: 'Sandalwood soap 100g',
    variant_name: 'Red',
    display_price: 1500,
    ...dates,
  }).split('\n')
  // The boxes of the cross-out line are the ones that are 2 dots high. They are taken out here, so
  // that the list below shows one line per command, and checked by count and by both ends.
  const strokes = lines.filter(line => line.endsWith(',2,2,B^FS'))
  expect(lines.filter(line => line && !strokes.includes(line))).toEqual([
    ...['^XA', '^PON', '^CI28', '~SD30', '^PR2', '^PW792', '^LL136', '^LRY'],
    '^FO12,13^FR^GB248,32,32,B^FS',
    '^FO12,18^FB248,1,0,C,0^A0N,30,30^FR^FDA B Shop^FS',
    '^LRN',
    '^FO12,45^A0N,20,20^FDSandalwood soap... - A1^FS',
    '^FO12,52^FB248,1,0,C,0^A0N,18,18^FDRed^FS',
    '^FO12,92^FB248,1,0,C,0^A0N,16,16^FD09/03/2027^FS',
    '^FO12,100^FB248,1,0,C,0^A0N,16,16^FDlast May^FS',
    '^FO79,69^BY2,1.8^BCN,40,N^FDA1^FS',
    '^FO12,117^FB248,1,0,C,0^A0N,22,22^FDRs.1,234/=^FS',
    '^FO12,108^FB248,1,0,C,0^A0N,18,18^FDRs.1,500/=^FS',
    '^FO240,116^GC10,10,B^FS',
    '^XZ',
  ])
  // The price has 10 characters at size 18, thought to be 75 dots wide and 20 high. The diagonal
  // of about 77.6 dots, at 4 dots a step, makes 20 boxes.
  expect([strokes.length, strokes[0], strokes.at(-1)]).toEqual([
    20,
    '^FO98,107^GB5,2,2,B^FS',
    '^FO163,126^GB8,2,2,B^FS',
  ])
})

test('stickers fill their pages in order, and a count that no roll holds is refused', () => {
  const zpl = zplOf(
    { cells_per_page: 4, show_first_sticker_dot: true },
    ...[3, 0, 6].map(sticker_count => ({ sticker_count })),
  )
  // The limit of 3 drops the empty piece after the last ^XZ. Nine stickers at four a page give 4,
  // 4 and 1. The dots for the first and third product both fall on page one, at places 1 and 4.
  const counts = (command: string) => zpl.split('^XZ\n', 3).map(page => page.split(command).length - 1)
  expect([counts('^BC'), counts('^GC')]).toEqual([
    [4, 4, 1],
    [2, 0, 0],
  ])
  expect(() => zplOf({}, { sticker_count: 0 })).toThrow('No stickers to print')
  // The count is refused before its stickers are made, else this line would run out of memory.
  expect(() => zplOf({}, { sticker_count: 4792001234567 })).toThrow('Check the quantity of "Soap"')
})

test('nothing in a product or a template commands the printer', () => {
  const evil = '^XZ~JR\x1b\x02'
  // Switches all become true, so that no line is left out, and any other value becomes the hostile
  // text, numbers included.
  const fill = (fields: object) =>
    Object.fromEntries(
      Object.entries(fields).map(([name, value]) => [name, typeof value === 'boolean' || evil]),
    )
  const texts = {
    product_name: evil,
    item_code: evil,
    variant_name: evil,
    expiry_date: evil,
    display_price: 5,
  }
  const zpl = zplOf(fill(completeStickerTemplate()), texts)
  // Just the page's own ~SD and its closing ^XZ may remain. The last part of the pattern finds
  // characters outside printable ASCII, line breaks excepted.
  expect(zpl.match(/\^XZ|~\w\w|[^\n -~]/g)).toEqual(['~SD', '^XZ'])
})

test('short and long codes stay on their own stickers', async () => {
  const codes = ['12', '4006381333931', 'ITM-001']
  const products = codes.map(item_code => product({ item_code }))
  const { zpl } = await renderLabels(
    buildV2LabelQueue(products, [toDesign({ ...completeStickerTemplate(), key: '1' })]),
    '',
  )
  // The two outputs are joined and scanned in one go: the first page comes from generateZplLocal,
  // the second from the engine.
  const pages = await commands.scanLabels(zplOf({}, ...products) + zpl)
  expect(pages.map(page => page.codes)).toEqual([codes, codes])
})

test.each([...'NRIB'])(
  'a bar code turned %s scans as it is, by itself and through the engine',
  async barcode_rotation => {
    const template = {
      ...{ page_width: 50, page_height: 50, cell_width: 46, cell_height: 50, cells_per_page: 1 },
      ...{ barcode_rotation, barcode_y_position: 11, barcode_height: 8, price_enabled: false },
      ...{ item_code_enabled: false, product_name_show_item_code: true },
    }
    // In Code 128 data for ZPL, ">5" would switch the character set. The code has to scan with
    // both signs intact.
    const soap = { item_code: 'A>5B>' }
    const design = toDesign({ ...completeStickerTemplate(template), key: '1' })
    const { zpl } = await renderLabels(buildV2LabelQueue([product(soap)], [design]), '')
    const pages = await commands.scanLabels(zplOf(template, soap) + zpl)
    expect(pages.map(page => page.codes)).toEqual([['A>5B>'], ['A>5B>']])
  },
)
