/*
 * Draws the stock check as a PDF, from the heading through the rows to the totals. One Sheet
 * carries the document and its measures through all the drawing functions, and `y` is handed on as
 * the baseline of the next row. Font, colour and line width are state of the shared document, so
 * each step sets what it needs before it measures or draws. The rows are drawn by a generator, so
 * that a long list can be worked off in slices.
 */
import { formatQuantity, sumOf } from '../../../../../common/money'
import { formatApiDateTime } from '../../../../../common/time/dateDisplay'
import { createPdf, type Pdf } from '../../../../documents/createPdf'
import { runInSlices } from '../../../../storage/database/pacing'
import { type Column, placeColumns } from './columns'
import type { StockCheckRow } from './rows'
import type { StockCheckPdfSettings } from './settings'

// A count sheet on A4. Lengths are millimetres, sizes of text points; greys run from 0 (black) to 255.

export interface StockCheck {
  rows: readonly StockCheckRow[]
  settings: StockCheckPdfSettings
  filterLabel: string
  includeCostSale: boolean
  shop: { name?: string; address?: string; phone?: string; branch?: string }
}

interface Sheet extends StockCheck {
  pdf: Pdf
  columns: Column[]
  /** Also the upper margin. */
  left: number
  right: number
  width: number
  height: number
}

/**
 * FOOT is kept free at the bottom of each page, where the page number stands 4 above the edge.
 */
const LINE = 2.8
const FOOT = 7.5
const DOT = '   ·   '

/**
 * Whole quantities get no thousands separator: 1200 stays "1200", while amounts of money read
 * "1,235".
 */
const quantityText = (quantity: number) =>
  Number.isInteger(quantity) ? String(quantity) : formatQuantity(quantity)
const moneyText = (rupees: number) => formatQuantity(Math.round(rupees))

export async function renderStockCheckPdf(check: StockCheck): Promise<Blob> {
  const { settings, includeCostSale } = check
  const pdf = await createPdf({ orientation: settings.orientation })
  const { pageSize } = pdf.internal
  // The crop marks reach 2.4 + 4.2 = 6.6 in from the edge, so a margin of 6 would let them touch
  // the content.
  const left = settings.showPrinterMarks ? 8 : 6
  const width = pageSize.getWidth() - 2 * left
  const columns = placeColumns(settings, includeCostSale, { left, width })
  const height = pageSize.getHeight()
  // The file may be taken out only after this has ended, since the generator draws a row at a time
  // and the totals last.
  await runInSlices(drawSheet({ ...check, pdf, columns, left, right: left + width, width, height }))
  return pdf.output('blob')
}

function* drawSheet(sheet: Sheet): Generator<void, void> {
  const { pdf, rows, columns, height } = sheet
  let y = drawFirstPage(sheet)
  for (const [index, row] of rows.entries()) {
    // cellOf measures with the font that is set at the moment. The row before, or the band of a
    // new page, may have left another size or weight, so it is set again for each row.
    write(pdf, 'normal', 7, 10)
    const cells = columns.map(column => cellOf(pdf, column, row, index))
    const rowHeight = 2.5 + LINE * Math.max(1, ...cells.map(({ lines }) => lines.length))
    // Decided before anything of the row is drawn, so a row is not split between pages.
    if (y + rowHeight > height - FOOT) y = drawLaterPage(sheet)
    drawRow(sheet, cells, { y, rowHeight, isShaded: index % 2 === 1 })
    y += rowHeight
    yield
  }
  // The totals need 8 below the last row; where these are lacking they go on a page of their own,
  // again under the column names.
  drawTotals(sheet, y + 8 > height - FOOT ? drawLaterPage(sheet) : y)
}

function write(pdf: Pdf, weight: 'normal' | 'bold', size: number, grey: number): Pdf {
  return pdf.setFont('helvetica', weight).setFontSize(size).setTextColor(grey, grey, grey)
}

const stroke = (pdf: Pdf, grey: number, width: number) =>
  pdf.setDrawColor(grey, grey, grey).setLineWidth(width)

const wrap = (pdf: Pdf, text: string, width: number): string[] => pdf.splitTextToSize(text, width)

function writeIn(pdf: Pdf, { left, width, align }: Column, text: string, y: number): void {
  const x = { left: left + 0.5, center: left + width / 2, right: left + width - 0.6 }[align]
  pdf.text(text, x, y, { align })
}

const countText = ({ rows }: Sheet) => `${rows.length} items`
const sortText = ({ settings: { sortBy, sortDir } }: Sheet) =>
  `Sort: ${sortBy.replaceAll('_', ' ')} ${sortDir === 'desc' ? '↓' : '↑'}`

/** Each of the pages gives the baseline of its first row. */
function drawFirstPage(sheet: Sheet): number {
  const { pdf, settings, shop, left, width, height } = sheet
  write(pdf, 'bold', 11, 0).text(settings.title, left, left)
  let y = left + 4
  // An empty line is skipped without moving `y`, so missing details of the shop leave no gap.
  function writeLines(lines: readonly (string | undefined)[], step: number) {
    for (const line of lines) {
      if (!line) continue
      pdf.text(line, left, y)
      y += step
    }
  }
  write(pdf, 'normal', 7, 50)
  const contact = [shop.phone && `Tel: ${shop.phone}`, shop.branch && `Branch: ${shop.branch}`]
  const extra = settings.extraLines.split('\n').flatMap(line => line.trim() || [])
  writeLines([shop.name], 3)
  // The address is cut to two lines after wrapping. The extra lines below are cut to four before
  // it, so a long one may take up more than one line.
  writeLines(wrap(pdf, shop.address ?? '', width).slice(0, 2), LINE)
  writeLines([contact.filter(Boolean).join('   ')], 3)
  writeLines(
    extra.slice(0, 4).flatMap(line => wrap(pdf, line, width)),
    LINE,
  )
  write(pdf, 'normal', 7, 70)
  const filter = `Filter: ${sheet.filterLabel || 'all products'}`
  const about = [filter, countText(sheet), sortText(sheet), formatApiDateTime(new Date())]
  writeLines(wrap(pdf, about.join(DOT), width), 2.9)
  write(pdf, 'normal', 7, 90).text('Stock checking', left, height - 4)
  return drawFrame(sheet, y + 1.4)
}

function drawLaterPage(sheet: Sheet): number {
  const { pdf, settings, left, right } = sheet
  // The new page becomes the current one, and all drawing from here on lands there.
  write(pdf.addPage(), 'bold', 8, 0).text(settings.title, left, left)
  write(pdf, 'normal', 7, 80).text(countText(sheet) + DOT + sortText(sheet), right, left, { align: 'right' })
  // The band begins 3.2 above its baseline, and would cut off the tails of the title's letters.
  return drawFrame(sheet, left + 4.4)
}

/** What every page has: the names of the columns on a band at `y`, its number, and the crop marks. */
function drawFrame({ pdf, settings, columns, left, right, width, height }: Sheet, y: number): number {
  // Both side margins are equal, so left + right is the width of the whole page.
  if (settings.showPrinterMarks) drawCropMarks(pdf, left + right, height)
  // The number of pages so far is also the number of this page, because the frame is drawn as soon
  // as the page exists.
  write(pdf, 'normal', 7, 90).text(`Page ${pdf.getNumberOfPages()}`, right, height - 4, { align: 'right' })
  // The band has to come before the white names, or it would cover them. It ends 1.8 below `y`,
  // and the first row follows with its baseline at `y` + 4.
  pdf.setFillColor(28, 28, 28).rect(left, y - 3.2, width, 5, 'F')
  write(pdf, 'bold', 6.5, 255)
  for (const column of columns) writeIn(pdf, column, column.label, y)
  stroke(pdf, 15, 0.35).line(left, y + 1.7, right, y + 1.7)
  return y + 4
}

function drawCropMarks(pdf: Pdf, width: number, height: number): void {
  stroke(pdf, 30, 0.25)
  for (const isLeft of [true, false]) {
    for (const isTop of [true, false]) {
      // Each corner gets a point 2.4 from both edges, and from there two strokes of 4.2 towards
      // the middle.
      const [x, y] = [isLeft ? 2.4 : width - 2.4, isTop ? 2.4 : height - 2.4]
      pdf.line(x, y, x + (isLeft ? 4.2 : -4.2), y).line(x, y, x, y + (isTop ? 4.2 : -4.2))
    }
  }
}

interface Cell {
  column: Column
  lines: string[]
  size: number
}

/** Words go on to a second line. A figure broken in two would be misread, so it is set smaller instead. */
function cellOf(pdf: Pdf, column: Column, row: StockCheckRow, index: number): Cell {
  const { id } = column
  // The lower bound keeps the room positive in a very narrow column.
  const room = Math.max(column.width - 1.2, 5.3)
  // No text, but the place is kept: drawRow puts an empty box there, to be filled in by hand.
  if (id === 'counted') return { column, lines: [], size: 7 }
  const value = id === 'number' ? index + 1 : row[id]
  // An empty text becomes a dash. What would need a third line is cut off.
  if (typeof value === 'string') return { column, lines: wrap(pdf, value || '—', room).slice(0, 2), size: 7 }
  const text = id === 'number' || id === 'stock' ? quantityText(value) : moneyText(value)
  // The width was measured at size 7, so it shrinks in proportion: a figure 27.6 wide in a room of
  // 13.8 is set at 3.5. One that fits keeps 7.
  return { column, lines: [text], size: 7 * Math.min(1, room / pdf.getTextWidth(text)) }
}

function drawRow(
  { pdf, left, right, width }: Sheet,
  cells: readonly Cell[],
  { y, rowHeight, isShaded }: { y: number; rowHeight: number; isShaded: boolean },
): void {
  const [top, bottom] = [y - 2.5, y - 2.5 + rowHeight]
  // Shading first, then lines, then text, since what is drawn later covers what is below it.
  if (isShaded) pdf.setFillColor(242, 242, 242).rect(left, top, width, rowHeight, 'F')
  stroke(pdf, 165, 0.16)
  // One line at the left of each column, and one more to close the row at the right.
  for (const x of [...cells.map(({ column }) => column.left), right]) pdf.line(x, top, x, bottom)
  stroke(pdf, 70, 0.22).line(left, bottom, right, bottom)
  for (const { column, lines, size } of cells) {
    write(pdf, 'normal', size, 10)
    for (const [at, line] of lines.entries()) writeIn(pdf, column, line, y + at * LINE)
    if (column.id === 'counted')
      stroke(pdf, 25, 0.32).rect(column.left + 1.2, y - 2.2, column.width - 2.4, 3.2)
  }
}

/**
 * Sums over all the rows, not those of the last page. A sum appears only if its column is on the
 * sheet; otherwise `total` gives an empty array, which flat() removes.
 */
function drawTotals({ pdf, rows, columns, left, right, width }: Sheet, y: number): void {
  const total = (id: 'stock' | 'stockValue' | 'saleValue' | 'profit', label: string, toText = moneyText) =>
    columns.some(column => column.id === id) ? `${label} ${toText(sumOf(rows, row => row[id]))}` : []
  const parts = [
    `Items ${rows.length}`,
    total('stock', 'Stock', quantityText),
    total('stockValue', 'Stock value'),
    total('saleValue', 'Sale value'),
    total('profit', 'Profit'),
  ]
  stroke(pdf, 15, 0.45).line(left, y + 1, right, y + 1)
  write(pdf, 'bold', 7.5, 10)
  for (const [at, line] of wrap(pdf, parts.flat().join('    '), width).entries())
    pdf.text(line, left, y + 5 + at * 4)
}
