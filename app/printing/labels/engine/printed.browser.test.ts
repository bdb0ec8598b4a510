/*
 * Prints and paints the same template and product in a real browser and compares the black dots.
 * `onPaper` takes the route of a print job, through the queue and `renderLabels` to ZPL that
 * `scanLabels` turns back into a picture and the codes read from it. `onScreen` takes the route of
 * the designer, through `prepareCell` and `paintCell`. Both end in `inkOf`, with the same dots per
 * millimetre, so that dots and edges can be compared directly.
 */
import '../../../ui/ui.css'
import { expect, test } from 'vitest'
import { commands } from 'vitest/browser'
import {
  createDefaultTemplateV2,
  createTemplateElement as element,
} from '../../../../common/labels/factories'
import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../common/labels/template'
import { toLabelProduct } from '../../../data/stickers/pendingStickers'
import { valuesOf } from './elementValue'
import { type LabelProduct, mapProductToV2Label } from './label'
import { createSurface } from './paint/surface'
import { paintCell, prepareCell } from './paintCell'
import { buildV2LabelQueue } from './queue'
import { renderLabels } from './renderLabels'

declare module 'vitest/browser' {
  interface BrowserCommands {
    /** The label printer of `outside/`, see vitest.config.ts. */
    scanLabels(zpl: string): Promise<{ png: string; codes: string[] }[]>
  }
}

/**
 * The 40 mm cell of `oneCell` at the 8 pixels per millimetre of `onScreen`: 40 × 8 = 320 dots a
 * side.
 */
const SIDE = 320
/**
 * The queue drops products without an item code and makes one entry per sticker, so this gives
 * exactly one label.
 */
const soap = { product_name: 'Soap', item_code: 'ITM-001', selling_price: 1250, sticker_count: 1 }

/**
 * Page and cell have the same size, so positions on the page can be compared with those in the
 * painted cell. The cell marker is off to leave only the given elements to compare.
 */
const oneCell = (print_protocol: string, ...elements: BarcodeTemplateElement[]): BarcodeTemplateV2 => ({
  ...createDefaultTemplateV2(),
  ...{
    page_width: 40,
    page_height: 40,
    cell_width: 40,
    cell_height: 40,
    cells_per_page: 1,
    page_left_margin: 0,
  },
  last_cell_marker_enabled: false,
  print_protocol,
  elements,
})

const zplOf = async (template: BarcodeTemplateV2, product: LabelProduct = soap) =>
  (await renderLabels(buildV2LabelQueue([product], [template]), '')).zpl

/** The black dots, and the edges of all that is black. */
function inkOf(context: OffscreenCanvasRenderingContext2D) {
  const { data } = context.getImageData(0, 0, SIDE, SIDE)
  // Each pixel has four bytes, red first, and red below 128 counts as ink. An untouched,
  // transparent pixel reads 0 and would count too, so the whole square must be painted before
  // this.
  const dots = Array.from({ length: SIDE * SIDE }, (_, at) => at).filter(at => (data[at * 4] ?? 0) < 128)
  // Index 650, for example, is column 650 % 320 = 10 in row 2.
  const [xs, ys] = [dots.map(at => at % SIDE), dots.map(at => Math.floor(at / SIDE))]
  // Left, top, right, bottom. Without any ink these are Infinity and -Infinity.
  return { dots, edges: [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)] }
}

async function onPaper(template: BarcodeTemplateV2, product?: LabelProduct) {
  const [page] = await commands.scanLabels(await zplOf(template, product))
  const context = createSurface({ width: SIDE, height: SIDE })
  context.drawImage(
    await createImageBitmap(await (await fetch(`data:image/png;base64,${page?.png}`)).blob()),
    0,
    0,
  )
  return { codes: page?.codes, ...inkOf(context) }
}

async function onScreen(template: BarcodeTemplateV2, product: LabelProduct = soap) {
  const textOf = valuesOf(mapProductToV2Label(product), '')
  const context = createSurface({ width: SIDE, height: SIDE })
  // Waits for fonts and pictures, as `paintCell` itself paints at once with what is there.
  await prepareCell(template, textOf)
  paintCell(context, template, 8, textOf)
  return inkOf(context)
}

// First in this file: no font has been asked for yet.
test.each([
  ['Noto Sans Sinhala', 'සූදුරු කුඩු 50g'],
  ['Noto Sans Tamil', 'மிளகாய்த் தூள்'],
])(
  'the first print of a name in %s is whole, and dot for dot what the screen shows',
  async (family, product_name) => {
    const isLoaded = () =>
      [...document.fonts].some(face => face.family.includes(family) && face.status === 'loaded')
    const name = element('product_name', { x: 2, y: 10, width: 36, height: 3 })
    const product = { ...soap, product_name }
    // The print has to come before `onScreen`, whose own `prepareCell` would load the font and
    // hide a print that did not wait for it.
    const first = await onPaper(oneCell('zpl_image', name), product)
    expect(isLoaded()).toBe(true)
    expect(first.dots).toEqual((await onScreen(oneCell('zpl_image', name), product)).dots)

    // The same size in a box that cannot cut anything off.
    const roomy = await onScreen(
      oneCell('zpl_image', { ...name, height: 9, font_size: (24 * 0.82 * 72) / 203 }),
      product,
    )
    // One digit of precision lets the amount of ink differ by less than 5 percent. Letters cut off
    // at the box's edge would lose more.
    expect(first.dots.length / roomy.dots.length).toBeCloseTo(1, 1)
  },
)

const TURNS = [0, 90, 180, 270]

// Two modes by four turns make eight cases.
test.each(['zpl_latin', 'zpl_image'].flatMap(mode => TURNS.map(degrees => [mode, degrees] as const)))(
  'in %s a bar code at %i degrees scans as it is, and lies where the screen shows it',
  async (mode, rotation_deg) => {
    // The box turns about its centre at 19.5, 19.5 mm. At 90 degrees it covers 16 to 23 mm across
    // and 3 to 36 mm down, so it stays inside the cell at every turn.
    const box = { x: 3, y: 16, width: 33, height: 7, text_align: 'left', barcode_fake_bars: false } as const
    const template = oneCell(mode, element('barcode', { ...box, rotation_deg }))
    // In the Code 128 data of ZPL a `>` starts a special code, so this value scans unchanged only
    // if each `>` is passed on as plain text.
    const product = { ...soap, item_code: 'A>5B>' }
    const { codes, edges } = await onPaper(template, product)
    expect([codes, edges]).toEqual([['A>5B>'], (await onScreen(template, product)).edges])
  },
)

// `1001` is too short for an EAN13 and still has to scan as just these four digits, without
// padding.
test.each([
  [element('barcode', { barcode_symbology: 'EAN13', barcode_show_text: true }), '4006381333931'],
  [element('barcode', { barcode_symbology: 'CODE39' }), 'AB-12'],
  [element('barcode', { barcode_symbology: 'EAN13' }), '1001'],
  [element('barcode', { barcode_symbology: 'EAN8' }), '96385075'],
  [element('qrcode', { width: 14, height: 14 }), 'https://a.lk/?b>1'],
])('other codes scan at every turn, case %#', async (code, item_code) => {
  for (const rotation_deg of TURNS) {
    const template = oneCell('zpl_image', {
      ...code,
      x: 6,
      y: 14,
      height: Math.max(9, code.height),
      rotation_deg,
    })
    // Comparing the whole list also fails when a code is read twice or an extra one turns up.
    expect((await onPaper(template, { ...soap, item_code })).codes).toEqual([item_code])
  }
})

test.each([
  [[element('qrcode', { x: 5, y: 9 })]],
  [[element('item_code'), element('barcode', { y: 9, barcode_show_text: true, barcode_fake_bars: false })]],
])('a code ends on paper where it ends on the screen, case %#', async elements => {
  const template = oneCell('zpl_image', ...elements)
  const { edges } = await onScreen(template)
  // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58 dots: one dot off passes,
  // two fail.
  expect((await onPaper(template)).edges).toEqual(edges.map(edge => expect.closeTo(edge, -0.5)))
})

test.each(TURNS)('printer text at %i degrees starts where the screen starts it', async rotation_deg => {
  const box = { x: 3, y: 16, width: 34, height: 4, text_align: 'left' } as const
  const template = oneCell('zpl_latin', element('item_code', { ...box, rotation_deg }))
  // All four edges are compared, as the side where the text starts changes with the turn. The
  // limit of 25 dots is about 3 mm.
  const [paper, screen] = [await onPaper(template), await onScreen(template)]
  // The printer's own letters are narrower.
  for (const [side, edge] of paper.edges.entries())
    expect(Math.abs(edge - (screen.edges[side] ?? 0))).toBeLessThan(25)
})

test.each(['black', 'orange'])(
  'a %s picture prints, and one that cannot be loaded is left out',
  async colour => {
    const frame = createSurface({ width: 20, height: 10 })
    frame.fillStyle = colour
    frame.fillRect(0, 0, 20, 10)
    // The hole lies inside the frame, so the outer edges stay those of the full 20 by 10 picture.
    frame.clearRect(5, 3, 10, 4)
    const image_data = URL.createObjectURL(await frame.canvas.convertToBlob())
    const pictures = [
      element('image', { image_data, x: 0, y: 0 }),
      element('image', { image_url: '/none.png', x: 20 }),
    ]
    const { edges } = await onPaper(oneCell('zpl_image', ...pictures))
    // The ink is 78 dots wide and about 39 high, so the picture keeps its shape of two to one. The
    // broken one would start at 20 mm, which is dot 160, and adds nothing there.
    expect(edges).toEqual([1, expect.closeTo(20.5, -0.5), 78, expect.closeTo(58.5, -0.5)])
  },
)

test('a price that is too long for its box gets smaller and keeps all its digits', async () => {
  const template = oneCell('zpl_image', element('price', { width: 14, price_format: 'no_decimal' }))
  const priced = (selling_price: number) => zplOf(template, { ...soap, selling_price })
  // The two prices differ in the last digit alone. If the end were cut off, both would give the
  // same ZPL.
  expect(await priced(1_250_001)).not.toBe(await priced(1_250_008))
})

test('a stored product’s profit is worked out from its two prices', () => {
  // The difference of 25 is taken against the 100, which gives 25 percent; against the 125 it
  // would be 20. One price is text and the other a number, and both have to work.
  const stored = { local_id: 'a', selling_price: '100', display_price: 125 }
  expect(mapProductToV2Label(toLabelProduct(stored)).display_profit_percent).toBe(25)
})
