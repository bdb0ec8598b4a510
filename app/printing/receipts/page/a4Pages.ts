/*
 * Turns the HTML of a receipt into one canvas per A4 sheet. The page is laid out once, measured,
 * cut into slices by `paginateA4Receipt` and drawn once as a whole; the sheets are then copied
 * from that one drawing. They are yielded one at a time, and the laid-out page is removed when the
 * caller has taken the last one, stops early or meets an error.
 */
import { drawPage, layOutHtml, whiteSheet } from '../../../documents/htmlToCanvas'
import { type PageBoxes, paginateA4Receipt } from './paginate'

export const A4_RECEIPT_MARGIN_MM = 10
const A4 = { widthMm: 210, heightMm: 297 }
const PIXELS_PER_MM = 96 / 25.4

export interface PrintableArea {
  widthMm: number
  heightMm: number
}

const insideMargins: PrintableArea = {
  widthMm: A4.widthMm - 2 * A4_RECEIPT_MARGIN_MM,
  heightMm: A4.heightMm - 2 * A4_RECEIPT_MARGIN_MM,
}

/** A receipt for sheets, page by page as pictures, so that every script looks as it does on screen. */
export async function* renderA4Pages(html: string, area?: PrintableArea): AsyncGenerator<HTMLCanvasElement> {
  const { widthMm, heightMm } = area ?? insideMargins
  // Up to 0.1 mm above the sheet's size still passes, such as 210.05 mm. Zero, negative and NaN
  // sizes fail.
  const isSound = widthMm > 0 && heightMm > 0 && widthMm <= A4.widthMm + 0.1 && heightMm <= A4.heightMm + 0.1
  if (!isSound) throw new Error('Windows returned an invalid A4 printable area.')
  // The default area of 190 by 277 mm gives 719 by 1046 pixels. The height is rounded down so that
  // a full slice stays within the area.
  const width = Math.ceil(widthMm * PIXELS_PER_MM)
  const pageHeight = Math.floor(heightMm * PIXELS_PER_MM)

  const { page, remove } = await layOutHtml(html, { width, height: pageHeight })
  try {
    const receipt = page.querySelector<HTMLElement>('.receipt-a4')
    if (!receipt) throw new Error('The A4 receipt template is missing.')
    // This has to come before measuring, because the padding moves the blocks and rows.
    if (area) receipt.style.padding = '0'

    const boxes = measure(receipt)
    const slices = paginateA4Receipt(boxes, pageHeight)
    if (slices.length === 0) throw new Error('Could not lay out the A4 receipt.')
    const drawing = await drawPage(page, { width, height: Math.ceil(receipt.getBoundingClientRect().height) })
    for (const { start, height, repeatsHead } of slices) {
      // `paginateA4Receipt` has already made the slice shorter by this height, so head and rows
      // together still fit the page.
      const headHeight = repeatsHead ? boxes.head.height : 0
      const context = whiteSheet({ width, height: headHeight + height })
      if (headHeight)
        context.drawImage(drawing, 0, boxes.head.top, width, headHeight, 0, 0, width, headHeight)
      context.drawImage(drawing, 0, start, width, height, 0, headHeight, width, height)
      yield context.canvas
    }
  } finally {
    remove()
  }
}

function measure(receipt: HTMLElement): PageBoxes {
  const top = receipt.getBoundingClientRect().top
  // Ends round up and tops round down, so a cut takes no part of a pixel from a box: 99.2 to 100.4
  // becomes 99 to 101.
  const endOf = (element: Element) => Math.ceil(element.getBoundingClientRect().bottom - top)
  const topOf = (element: Element) => Math.floor(element.getBoundingClientRect().top - top)
  const head = receipt.querySelector('.receipt-a4-items thead')
  const rows = [...receipt.querySelectorAll('.receipt-a4-items tbody tr')]
  const [first, last] = [rows[0], rows.at(-1)]
  return {
    ends: [...receipt.children, ...rows].map(endOf),
    head: head ? { top: topOf(head), height: endOf(head) - topOf(head) } : { top: 0, height: 0 },
    rows: first && last ? { top: topOf(first), end: endOf(last) } : { top: 0, end: 0 },
  }
}
