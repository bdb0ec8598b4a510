/*
 * Renders real PDFs and reads them back with pdf.js, to check where text and picture land on the
 * page in millimetres. The first test compares the drawing operators, the second the painted
 * pixels, and the last one the refusal when no PDF can be shown.
 */
import { GlobalWorkerOptions, getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import readerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import { afterEach, expect, test, vi } from 'vitest'
import { createChequePrintEntry } from '../../../../common/cheques/cheque'
import { normalizeChequeBankLayout } from '../../../../common/cheques/layout'
import { renderChequePdf } from './chequePdf'
import { handOverPdf } from './handOver'

GlobalWorkerOptions.workerSrc = readerAddress
// The spies on navigator and window would otherwise reach into the next test.
afterEach(() => void vi.restoreAllMocks())

/**
 * Millimetres in one PDF point.
 */
const MM = 25.4 / 72
const layout = normalizeChequeBankLayout({ id: 1 }, { print_offset_x_mm: 2, print_offset_y_mm: -1.5 })
const cheque = { ...createChequePrintEntry(), payee: 'Blue Hills & Co', amount: '1234.5', date: '2026-03-05' }

const pageOf = async (pdf: Blob, number: number) =>
  (await getDocument({ data: await pdf.arrayBuffer() }).promise).getPage(number)

/** Each text as the reader would paint it, with its start in millimetres from the page's upper left corner. */
async function textsOn(pdf: Blob, number: number) {
  const page = await pageOf(pdf, number)
  const { fnArray, argsArray } = await page.getOperatorList()
  const all = (operation: number) =>
    argsArray.filter((_, index) => fnArray[index] === operation).map(([first]) => first)
  // The nth text is paired with the nth matrix, which holds as long as each piece of text sets its
  // own.
  const places = all(OPS.setTextMatrix)
  return all(OPS.showText).map((letters: { unicode: string }[], index) => {
    // The second number of the matrix is the sine of the angle: -1 for a quarter turn clockwise.
    const [, turn, , , x, y] = places[index]
    return { text: letters.map(({ unicode }) => unicode).join(''), turn, x: x * MM, y: 297 - y * MM }
  })
}

test.each([
  { name: 'a single cheque', pages: 1, isCentered: false, year_20_preprinted: false },
  {
    name: 'a centred batch on leaves that show the "20"',
    pages: 3,
    isCentered: true,
    year_20_preprinted: true,
  },
])('$name lands on the lines of the leaf', async ({ pages, isCentered, year_20_preprinted }) => {
  const page = {
    cheque: { ...cheque, add_account_payee_line: true },
    layout: { ...layout, year_20_preprinted },
  }
  // A leaf point (x, y) must land at 91.5 - y + 2 across and x - 1.5 down. The first digit of the
  // date, at 122, 12.5, stands at 81, 120.5; centring adds (210 - 91.5) / 2 = 59.25.
  const pdf = await renderChequePdf(Array(pages).fill(page), isCentered)
  // Within 0.05 mm.
  const at = (text: string, x: number, y: number) => ({
    text,
    turn: -1,
    x: expect.closeTo(91.5 - y + 2 + (isCentered ? 59.25 : 0), 1),
    y: expect.closeTo(x - 1.5, 1),
  })
  const digits = [...'05032026'].map((digit, place) =>
    at(digit, 122 + place * (0.556 * 16.5 * MM + 3.3), 12.5),
  )
  // Drops the "20" of 2026 after the places are worked out, so the last two digits must keep
  // theirs.
  if (year_20_preprinted) digits.splice(4, 2)
  for (let number = 1; number <= pages; number++)
    expect(await textsOn(pdf, number)).toEqual([
      ...digits,
      at('A/C Payee — Blue Hills & Co', 11.7, 25.5),
      at('One Thousand Two Hundred Thirty-Four Rupees', 16.4, 36.4),
      at('and Fifty Cents Only', 6, 44),
      at('1,234.50', 120, 41.5),
    ])
})

test('the picture of the leaf is turned like the text, and a Sinhala payee stands in its place', async () => {
  const paper = Object.assign(document.createElement('canvas'), { width: 360, height: 183 })
  const pen = paper.getContext('2d')
  if (!pen) throw new Error('No canvas')
  for (const [colour, width] of [
    ['#00f', 360],
    ['#f00', 40],
  ] as const) {
    // Blue fills the leaf, then a red square marks its upper left corner, which shows the
    // direction of the turn.
    pen.fillStyle = colour
    pen.fillRect(0, 0, width, width)
  }
  const pictured = { ...layout, image: paper.toDataURL('image/jpeg'), image_in_pdf: true }
  const payeeOnly = { ...cheque, payee: 'පෙරේරා වෙළඳසැල', amount: '', date: '', cross_cheque: false }
  const pdf = await renderChequePdf([{ cheque: payeeOnly, layout: pictured }], false)

  // Four pixels to the millimetre of an A4 page. Resizing also clears the canvas.
  Object.assign(paper, { width: 840, height: 1188 })
  const page = await pageOf(pdf, 1)
  await page.render({ canvas: paper, viewport: page.getViewport({ scale: 4 * MM }) }).promise
  const colourAt = (x: number, y: number) =>
    [...pen.getImageData(x * 4, y * 4, 1, 1).data.slice(0, 3)].map(part => Math.round(part / 255)).join('')
  // Red and blue are looked for just inside two opposite corners of the turned leaf, and white
  // just outside three of its edges.
  expect([colourAt(92, 1), colourAt(3, 177), colourAt(1, 100), colourAt(95, 100), colourAt(50, 180)]).toEqual(
    ['100', '001', '111', '111', '111'],
  )
  const hasInk = (x: number, from: number, to: number) =>
    Array.from({ length: (to - from) * 4 }, (_, step) => colourAt(x, from + step / 4)).includes('000')
  // The payee's baseline is at 68 across and its start at 10.2 down: ink just above the line from
  // there on, none before it, none well below the line.
  expect([hasInk(69, 0, 10), hasInk(69, 10, 14), hasInk(64, 10, 40)]).toEqual([false, true, false])
})

// The refusal needs both ways to fail: sharing, and the window that is tried after it.
test('a phone that can neither share nor open the PDF has not printed it', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android Mobile')
  vi.spyOn(window, 'open').mockReturnValue(null)
  await expect(handOverPdf(new Blob(), 'cheque.pdf', 'Cheque PDF', true)).rejects.toThrow('Allow pop-ups')
})
