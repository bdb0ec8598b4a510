/*
 * Translates a first-generation sticker template, with its fixed set of lines, into the list of
 * free elements that the label engine lays out. Each line's place, size and rotation go through
 * `boxOf`, and text lines also through `lettersOf`, which converts font sizes from dots. The
 * elements are then built in a fixed order, the disabled ones are dropped, and the page settings
 * are laid over the defaults of a new template. The listed template itself is not changed.
 */
import { createDefaultTemplateV2, createTemplateElement } from '../../../../../common/labels/factories'
import {
  completeStickerTemplate,
  type StickerLine,
  type StickerTemplate,
  type StickerTextLine,
} from '../../../../../common/labels/stickerTemplate'
import type { BarcodeTemplateElement, SavedTemplate } from '../../../../../common/labels/template'
import type { ListedStickerTemplate } from '../../../../data/labels/stickerTemplates'
import type { LabelElement } from '../../engine/layout/element'
import { TEXT_SHARE } from '../../engine/layout/fonts'
import { DOTS_PER_POINT, LABEL_DOTS_PER_MM, within } from '../../engine/layout/units'
import { priceFieldsOf, STICKER_DATE_FORMAT } from '../stickerZpl'

type Fields = Partial<BarcodeTemplateElement>

/** A line has the corner of what is already turned at its place, while an element turns about its centre. */
function boxOf(template: StickerTemplate, line: StickerLine, height: number): Fields {
  // The place of the letter in NRIB, the ZPL codes for orientation, counts the quarter turns: N
  // gives 0, R 90, I 180 and B 270.
  const rotation_deg = 'NRIB'.indexOf(template[`${line}_rotation`]) * 90
  const [x, y] = [template[`${line}_x_position`], template[`${line}_y_position`]]
  const isUpright = rotation_deg % 180 === 0
  // A line on its side runs down the cell, so its length is what is left below y. It is never
  // shorter than the line is high, which keeps the shift below from going negative.
  const width = isUpright ? template.cell_width : Math.max(height, template.cell_height - y)
  // Moves the unturned box so that its turned shape starts at the line's corner. With x 20, y 10,
  // height 10 and cell height 50, the width is 40 and the shift 15. The box lies at 5, 25 with its
  // centre at 25, 30, and a quarter turn puts its corner back at 20, 10.
  const shift = isUpright ? 0 : (width - height) / 2
  const text_align = template[`${line}_center_align`] ? 'center' : 'left'
  return {
    enabled: template[`${line}_enabled`],
    x: x - shift,
    y: y + shift,
    width,
    height,
    rotation_deg,
    text_align,
  }
}

/** A first-generation template as the label engine takes it, which would print nothing of one without elements. */
export function toDesign(listed: ListedStickerTemplate): SavedTemplate {
  const template = completeStickerTemplate(listed, { forPrint: true })
  function lettersOf(line: StickerTextLine): Fields {
    const dots = template[`${line}_font_size`]
    // Letters fill only TEXT_SHARE of their box, so the box is made higher than they are.
    // Supposing 8 dots per mm and a share of 0.8, 32 dots are 4 mm of letters in a 5 mm box, which
    // is then raised by 0.5 mm, though not above the top edge.
    const height = dots / LABEL_DOTS_PER_MM / TEXT_SHARE
    const box = boxOf(template, line, height)
    // The letters stand in the middle of their box, and are to begin where the line does.
    const y = Math.max(0, Number(box.y) - (height * (1 - TEXT_SHARE)) / 2)
    return { ...box, y, font_size: dots / DOTS_PER_POINT, font_weight: 'normal' }
  }
  // `fields` comes last and so wins over the line's own box and font.
  const text = (line: StickerTextLine, fields?: Fields) =>
    createTemplateElement(line, { ...lettersOf(line), ...fields })

  const name = text('product_name', { max_length: template.product_name_max_length })
  // Name and code share one box at the name's place. The box already carries the rotation, so its
  // children are set to 0, or they would be turned twice. It replaces the plain name only when the
  // code is wanted there and has no enabled line of its own.
  const nameWithCode = createTemplateElement('text_box', {
    ...lettersOf('product_name'),
    box_content: '{product_name} - {item_code}',
    elements: [name, createTemplateElement('item_code', lettersOf('product_name'))].map(child => ({
      ...child,
      rotation_deg: 0,
    })),
  })
  // White letters on a black bar. The company name then takes the bar's own height and place in
  // place of those worked out from its letters, but keeps its font size.
  const onBar = { show_background: true, background_color: '#000000', color: '#ffffff' }
  const date = { content: '', date_format: STICKER_DATE_FORMAT }
  const price = priceFieldsOf(template)
  const isCrossed = template.display_price_cross_out
  // The bar width is rounded to whole dots and held between 1 and 10, so 2.4 becomes 2 and 0
  // becomes 1.
  const bars: LabelElement = {
    ...createTemplateElement('barcode', boxOf(template, 'barcode', template.barcode_height)),
    widest_bar_dots: within(1, Math.round(template.barcode_width), 10),
  }
  const elements = [
    text(
      'company_name',
      template.company_name_show_background
        ? { ...onBar, ...boxOf(template, 'company_name', template.company_name_height) }
        : {},
    ),
    template.product_name_show_item_code && !template.item_code_enabled ? nameWithCode : name,
    text('item_code'),
    text('variant_name'),
    text('expiry_date', date),
    text('manufacture_date', date),
    bars,
    text('custom_text', { content: template.custom_text_content }),
    text('price', price),
    text('display_price', {
      ...price,
      price_cross_out: isCrossed,
      price_cross_style: isCrossed ? 'single' : 'none',
    }),
  ]
  const { template_name, page_width, page_height, cells_per_page, cell_width, cell_height, cell_gap } =
    template
  const { page_left_margin, darkness, speed } = template
  // Later spreads win, so the defaults remain only for what the old template does not set here.
  return {
    ...createDefaultTemplateV2(),
    ...{
      id: listed.key,
      template_name,
      page_width,
      page_height,
      cells_per_page,
      cell_width,
      cell_height,
      cell_gap,
    },
    ...{ page_left_margin, darkness, speed },
    // The engine parts products by a mark on the last sticker, and knows none for the first.
    last_cell_marker_enabled: template.show_first_sticker_dot,
    last_cell_marker_shape: 'circle',
    elements: elements.filter(element => element.enabled),
  }
}
