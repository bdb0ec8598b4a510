import { withTimeLimit } from '../../../storage/database/requests'
import { type PageBoxes, paginateA4Receipt } from './paginate'

export const A4_RECEIPT_MARGIN_MM = 10
const A4 = { widthMm: 210, heightMm: 297 }
const PIXELS_PER_MM = 96 / 25.4
/** Twice the pixels of a screen: letters stay sharp on paper. */
const SCALE = 2
const IMAGE_PATIENCE_MS = 3_000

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
  const isSound = widthMm > 0 && heightMm > 0 && widthMm <= A4.widthMm + 0.1 && heightMm <= A4.heightMm + 0.1
  if (!isSound) throw new Error('Windows returned an invalid A4 printable area.')
  const width = Math.ceil(widthMm * PIXELS_PER_MM)
  const pageHeight = Math.floor(heightMm * PIXELS_PER_MM)

  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-same-origin')
  frame.tabIndex = -1
  frame.ariaHidden = 'true'
  frame.style.cssText = `position:fixed;left:-10000px;top:0;border:0;width:${width}px;height:${pageHeight}px`
  frame.srcdoc = `<!doctype html><title>Receipt</title><body style="margin:0;overflow:hidden">${html}`
  try {
    await new Promise(resolve => {
      frame.onload = resolve
      document.body.append(frame)
    })
    const page = frame.contentDocument
    const receipt = page?.querySelector<HTMLElement>('.receipt-a4')
    if (!page || !receipt) throw new Error('The A4 receipt template is missing.')
    if (area) receipt.style.padding = '0'
    const pictures = Promise.allSettled(Array.from(page.images, image => image.decode()))
    await withTimeLimit(pictures, IMAGE_PATIENCE_MS, '').catch(() => {})

    const boxes = measure(receipt)
    const slices = paginateA4Receipt(boxes, pageHeight)
    if (slices.length === 0) throw new Error('Could not lay out the A4 receipt.')
    const drawing = await toDrawing(page, width, Math.ceil(receipt.getBoundingClientRect().height))
    for (const { start, height, repeatsHead } of slices) {
      const headHeight = repeatsHead ? boxes.head.height : 0
      const canvas = document.createElement('canvas')
      canvas.width = width * SCALE
      canvas.height = (headHeight + height) * SCALE
      const context = canvas.getContext('2d')
      if (!context) throw new Error('Could not lay out the A4 receipt.')
      context.fillStyle = '#fff'
      context.fillRect(0, 0, canvas.width, canvas.height)
      context.scale(SCALE, SCALE)
      if (headHeight)
        context.drawImage(drawing, 0, boxes.head.top, width, headHeight, 0, 0, width, headHeight)
      context.drawImage(drawing, 0, start, width, height, 0, headHeight, width, height)
      yield canvas
    }
  } finally {
    frame.remove()
  }
}

function measure(receipt: HTMLElement): PageBoxes {
  const top = receipt.getBoundingClientRect().top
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

/** The browser draws a page only from within a picture. */
async function toDrawing(page: Document, width: number, height: number): Promise<HTMLImageElement> {
  const content = new XMLSerializer().serializeToString(page.body)
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${content}</foreignObject></svg>`
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  await image.decode()
  return image
}
