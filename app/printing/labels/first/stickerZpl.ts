/*
 * Writes the ZPL for a run of stickers laid out by a first-generation template. Products are
 * spread into single stickers, these are cut into pages, and a page is a header followed by its
 * cells from left to right. Within a cell, each line gives either its commands or an empty string,
 * so that lines which are off vanish when the parts are joined. Text from products and templates
 * passes through sanitizeZplText before it lands in a field. The date and price formats are
 * exported as well, for use outside this generator.
 */
import {
  completeStickerTemplate,
  type StickerLine,
  type StickerTemplate,
  type StickerTextLine,
} from '../../../../common/labels/stickerTemplate'
import { Refusal } from '../../../../common/refusal'
import type { LabelProduct } from '../../../data/stickers/pendingStickers'
import { splitIntoStickerBatches } from '../../dispatch/labels/labelJob'
import {
  formatLabelDateValue,
  formatLabelPrice,
  sanitizeZplText,
  truncateWithEllipsis,
} from '../engine/formats'
import { estimateBarcodeModules } from '../engine/layout/symbols'
import { mmToDots, within } from '../engine/layout/units'
import { field, type Point } from '../engine/output/zplFields'
import { MOST_STICKERS } from '../engine/queue'

type Product = Omit<LabelProduct, 'key' | 'server_id'>

interface Sticker {
  product: Product
  /**
   * True for the first copy of each product, which can carry the dot that shows where a new
   * product begins.
   */
  isFirst: boolean
}

/** The stickers that wait for these products as one job, and how many of each product it holds. */
export function generateZplLocal(
  products: readonly Product[],
  given: Partial<StickerTemplate>,
  businessName: string,
) {
  if (products.length === 0) throw new Refusal('No valid items to print')
  const template = completeStickerTemplate(given, { forPrint: true })
  const stickers: Sticker[] = []
  for (const product of products) {
    // Checked before the copies are made, so that a mistyped count cannot fill the memory. The sum
    // covers the products so far, and the message names the one that went over. It spells out the
    // limit as well, so a new MOST_STICKERS needs a new text.
    if (stickers.length + product.sticker_count > MOST_STICKERS) {
      throw new Refusal(
        `One run prints at most 50,000 stickers. Check the quantity of "${product.product_name}".`,
      )
    }
    for (let index = 0; index < product.sticker_count; index++)
      stickers.push({ product, isFirst: index === 0 })
  }
  // Reached when there are products but their counts are all 0, unlike the empty list refused
  // above.
  if (stickers.length === 0) throw new Refusal('No stickers to print')
  // A page takes at least one sticker, even where the template says 0 cells.
  const pages = splitIntoStickerBatches(stickers, Math.max(1, template.cells_per_page))
  return {
    zpl_data: pages.map(page => buildV1ZplPage(page, template, businessName)).join(''),
    total_stickers: stickers.length,
    product_counts: new Map(products.map(({ id, sticker_count }) => [id, sticker_count])),
  }
}

function buildV1ZplPage(
  stickers: readonly Sticker[],
  template: StickerTemplate,
  businessName: string,
): string {
  // The middle argument of within is the value, held between the other two. Darkness and speed
  // thus stay in range whatever the template holds.
  const header = [
    `^XA\n^PON\n^CI28\n~SD${within(0, template.darkness, 30)}`,
    `^PR${within(1, template.speed, 14)}`,
    `^PW${mmToDots(template.page_width)}`,
    `^LL${mmToDots(template.page_height)}`,
  ]
  // Cells start one width plus one gap apart. With a margin of 12 dots, a width of 248 and a gap
  // of 8, they start at 12, 268 and 524.
  const pitch = mmToDots(template.cell_width) + mmToDots(template.cell_gap)
  const cells = stickers.map((sticker, index) =>
    buildCell(sticker, template, businessName, mmToDots(template.page_left_margin) + index * pitch),
  )
  return `${header.join('\n\n')}\n\n${cells.join('')}^XZ\n`
}

function buildCell(
  { product, isFirst }: Sticker,
  template: StickerTemplate,
  businessName: string,
  left: number,
): string {
  const width = mmToDots(template.cell_width)
  // A block as wide as the cell, one line high, with its text centred. It starts at the x of its
  // line, so an X offset moves the centre too.
  const block = `^FB${width},1,0,C,0`
  // The item code comes first and the barcode stands in when it is empty. The bars, the separate
  // code line and the code after the name all use this one value.
  const code = sanitizeZplText(product.item_code || product.barcode)
  // x counts from the left edge of the cell, y from the top of the page, as a page has a single
  // row of cells.
  const placeOf = (line: StickerLine): Point => ({
    x: left + mmToDots(template[`${line}_x_position`]),
    y: mmToDots(template[`${line}_y_position`]),
  })
  function fontOf(line: StickerTextLine): string {
    const size = template[`${line}_font_size`]
    return `^A0${template[`${line}_rotation`]},${size},${size}`
  }
  function text(line: StickerTextLine, value: string): string {
    if (!template[`${line}_enabled`] || !value) return ''
    const centring = template[`${line}_center_align`] ? block : ''
    return field(placeOf(line), `${centring}${fontOf(line)}^FD${sanitizeZplText(value)}`)
  }

  function companyName(): string {
    // Without a background the name is a plain text line. With one it is centred in any case,
    // whatever the centring switch says.
    if (!template.company_name_enabled || !template.company_name_show_background)
      return text('company_name', businessName)
    const { x, y } = placeOf('company_name')
    const height = mmToDots(template.company_name_height)
    // A border as thick as the box is high fills the box.
    const bar = field({ x, y }, `^FR^GB${width},${height},${height},B`)
    const name = field(
      { x, y: y + 5 },
      `${block}${fontOf('company_name')}^FR^FD${sanitizeZplText(businessName)}`,
    )
    // ^LRY makes fields reverse what lies beneath them, so the name shows white on the black bar.
    // ^LRN must follow, or the later lines of the label would be reversed too.
    return `^LRY\n${bar}${name}^LRN\n`
  }

  function barcode(): string {
    if (!template.barcode_enabled || !code) return ''
    const { x, y } = placeOf('barcode')
    const height = mmToDots(template.barcode_height)
    // "A1" takes 57 modules. In a cell of 248 dots up to 4 dots a module would fit, so a set width
    // of 2 stays. The bars are 114 dots wide, 134 are free, and centring moves them 67 to the
    // right: from 12 to 79.
    const modules = estimateBarcodeModules(code, 'CODE128')
    const isUpright = 'NI'.includes(template.barcode_rotation)
    // Whole dots, and no wider than the sticker: bars that run on to the next one don't scan.
    const bar = within(1, Math.round(template.barcode_width), isUpright ? Math.floor(width / modules) : 10)
    const bars = `^BY${bar},1.8^BC${template.barcode_rotation},${height},N`
    // A code on its side is as wide as its bars are high. Where nothing is free, the code starts
    // at its set place and is not pushed to the left.
    const free = Math.max(0, width - (isUpright ? modules * bar : height))
    const at = { x: template.barcode_center_align ? x + Math.floor(free / 2) : x, y }
    // In Code 128 ">" begins an order to the printer; ">0" is the sign itself.
    return field(at, `${bars}^FD${code.replaceAll('>', '>0')}`)
  }

  function displayPrice(): string {
    // The check is repeated here because crossOut looks at no switch: without it, strokes would be
    // drawn where text() prints nothing.
    if (!template.display_price_enabled || product.display_price <= 0) return ''
    const price = priceText(product.display_price, template)
    const strokes = template.display_price_cross_out
      ? crossOut(price, template, placeOf('display_price'), left)
      : ''
    return text('display_price', price) + strokes
  }

  const name = truncateWithEllipsis(product.product_name, template.product_name_max_length)
  // The code joins the name only while it has no line of its own, so it isn't printed twice. It is
  // added after the name is cut, which keeps it whole: "Sandalwood soap... - A1".
  const hasCodeInName = template.product_name_show_item_code && !template.item_code_enabled && code
  const dot = { x: left + width - 20, y: mmToDots(template.page_height) - 20 }
  return [
    companyName(),
    text('product_name', hasCodeInName ? `${name} - ${code}` : name),
    text('item_code', code),
    text('variant_name', product.variant_name),
    text('expiry_date', formatStickerDate(product.expiry_date)),
    text('manufacture_date', formatStickerDate(product.manufacture_date)),
    barcode(),
    text('custom_text', template.custom_text_content),
    text('price', priceText(product.selling_price, template)),
    displayPrice(),
    isFirst && template.show_first_sticker_dot ? field(dot, '^GC10,10,B') : '',
  ].join('')
}

export const STICKER_DATE_FORMAT = 'DD/MM/YYYY'
export const formatStickerDate = (value: string) => formatLabelDateValue(value, STICKER_DATE_FORMAT)

/**
 * Translates the template's word for the format into the engine's. Any value but 'without_decimal'
 * prints decimals.
 */
export const priceFieldsOf = ({ price_format, price_prefix, price_suffix }: StickerTemplate) =>
  ({
    price_format: price_format === 'without_decimal' ? 'no_decimal' : 'with_decimal',
    price_prefix,
    price_suffix,
  }) as const

const priceText = (amount: number, template: StickerTemplate) =>
  formatLabelPrice(amount, { type: 'price', ...priceFieldsOf(template) })

/** A slanted line is a stair of small boxes, over as much of the cell as the text is thought to take. */
function crossOut(price: string, template: StickerTemplate, at: Point, cellLeft: number): string {
  const size = template.display_price_font_size
  const cellWidth = mmToDots(template.cell_width)
  // The width is a guess, with 0.42 of the font size for a character: 10 characters at size 18
  // give 75 dots.
  const width = Math.trunc(price.length * size * 0.42)
  const height = Math.ceil((size * 11) / 10)
  const thickness = Math.max(2, Math.ceil(size * 0.03))
  const top = at.y - Math.max(1, Math.trunc(size * 0.05))
  const start = template.display_price_center_align ? at.x + cellWidth / 2 - width / 2 : at.x
  // Both ends are held inside the cell, so that a long price does not strike through the
  // neighbouring sticker.
  const left = Math.max(cellLeft, Math.trunc(start))
  const right = Math.min(cellLeft + cellWidth, Math.trunc(start + width))
  const diagonal = Math.hypot(right - left, height)
  // No page is as long as a thousand steps; a mistyped font size would ask for millions.
  const steps = within(12, Math.ceil(diagonal / 4), 1_000)
  // One dot longer than the share of the diagonal, so that neighbouring boxes overlap or touch.
  // For 75 by 20 dots in 20 steps that is 5.
  const length = Math.ceil(diagonal / steps) + 1
  // The steps before the last end here, and the last box alone runs on to 2 dots before the right
  // end. With left 98 and right 173 the stop is 167, and the last box goes from 163 to 171.
  const stop = right - Math.max(length, Math.ceil(width * 0.08))
  return Array.from({ length: steps }, (_, step) => {
    const x = Math.trunc(left + (step * (stop - left)) / steps)
    const y = Math.trunc(top + (step * height) / steps)
    const [from, to] =
      step === steps - 1 ? [Math.min(x, right - 2), right - 2] : [x, Math.min(x + length, stop)]
    return field({ x: from, y }, `^GB${Math.max(1, to - from)},${thickness},${thickness},B`)
  }).join('')
}
