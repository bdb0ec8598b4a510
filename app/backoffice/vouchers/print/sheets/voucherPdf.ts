/*
 * Draws vouchers into an A4 landscape PDF, six to a page, in millimetres. For each card it takes
 * the shared look from the voucher sheets, renders it without its code to a JPEG, and places that
 * picture. The code and the QR then go on top as text and shapes, at the places the layout gives
 * in percent of the card. Pictures are kept in a map for the length of one call, keyed by their
 * markup, so equal cards are drawn once.
 */
import { voucherCellSize } from '../../../../../common/vouchers/printSettings'
import { createPdf, type Pdf } from '../../../../documents/createPdf'
import { htmlToCanvas } from '../../../../documents/htmlToCanvas'
import { yieldToMain } from '../../../../storage/database/pacing'
import { type Card, PLATE_MARGIN_MM, type PrintedVoucher, renderVoucherCell } from '../card/card'
import { qrShapes } from '../card/qr'
import type { VoucherPrintElement } from '../design/fields'
import { toJpeg } from './paper'
import { buildVoucherCards, PER_SHEET, type VoucherPrintOptions } from './voucherSheets'

/**
 * CSS counts 96 pixels to the inch and a PDF 72 points, and an inch is 25.4 mm.
 */
const PIXELS_PER_MM = 96 / 25.4
const POINTS_PER_MM = 72 / 25.4
/**
 * Every Courier letter is 0.6 of the font size wide, so the width of a code follows from its
 * length.
 */
const COURIER_LETTER_WIDTH = 0.6
/** How much of the room that is left lies before the content. */
const LEAD = { left: 0, center: 0.5, right: 1 }

type Box = Record<'x' | 'y' | 'width' | 'height', number>

/**
 * The cards of a batch differ only in their code. So the rest is one picture that every card shows, and the code and
 * its QR are drawn over it in lines: a picture for each page would make 60 MB of 600 vouchers, and blur the QR.
 */
export async function renderVoucherPdf(
  vouchers: readonly PrintedVoucher[],
  options: VoucherPrintOptions,
  onPage?: (done: number) => void,
): Promise<Blob> {
  // Packing happens in one go at the end, and would hold the screen for seconds.
  const pdf = await createPdf({ orientation: 'landscape', floatPrecision: 2, compress: false })
  const { css, cards } = buildVoucherCards(vouchers, options)
  const { style } = options.design
  const size = voucherCellSize(style)
  const blanks = new Map<string, { name: string; picture: Uint8Array }>()

  for (const [index, card] of cards.entries()) {
    // Cards fill a row of two, then the next. Index 7 has place 1: second page, right column, top
    // row.
    const place = index % PER_SHEET
    if (place === 0 && index > 0) {
      // Told as the next page begins, so the last page is not reported: 13 vouchers give 1, then
      // 2, and the end is the returned promise.
      onPage?.(index / PER_SHEET)
      pdf.addPage()
    }
    const x = style.margin + (place % 2) * (size.width + style.gap)
    const y = style.margin + Math.floor(place / 2) * (size.height + style.gap)
    // With the code emptied, the markup is the same for cards that share the rest, which makes it
    // the key. A card with another amount or customer name in its markup gets its own picture.
    const html = renderVoucherCell({ ...card, voucher: { ...card.voucher, code: '' } }, '')
    const blank = blanks.get(html) ?? {
      name: `card-${blanks.size}`,
      picture: await drawBlank(css, html, size),
    }
    blanks.set(html, blank)
    pdf.addImage(blank.picture, 'JPEG', x, y, size.width, size.height, blank.name)

    for (const field of card.fields.filter(({ enabled }) => enabled)) {
      // Positions, sizes and the font are percentages of the card. Here they become millimetres,
      // the font by the card's height.
      const [across, down] = [size.width / 100, size.height / 100]
      const box = {
        x: x + field.x * across,
        y: y + field.y * down,
        width: field.w * across,
        height: field.h * down,
      }
      if (field.id === 'code') drawCode(pdf, card.voucher.code, field, box, field.font * down)
      if (field.id === 'qr') drawQr(pdf, card, field, box)
    }
    await yieldToMain()
  }
  return pdf.output('blob')
}

async function drawBlank(
  css: string,
  html: string,
  cell: Pick<Box, 'width' | 'height'>,
): Promise<Uint8Array> {
  const [width, height] = [Math.round(cell.width * PIXELS_PER_MM), Math.round(cell.height * PIXELS_PER_MM)]
  // Three canvas pixels to each CSS pixel, about 288 to the inch in print.
  const page = `<style>${css}.gv-card{--mm:1mm;width:${width}px;height:${height}px}</style>${html}`
  return toJpeg(await htmlToCanvas(page, { width, height, scale: 3 }), 0.92)
}

function drawCode(
  pdf: Pdf,
  code: string,
  { align, color }: VoucherPrintElement,
  box: Box,
  wanted: number,
): void {
  // A long code shrinks to fit its box: 17 letters take 10.2 times the font size, so a box 51 mm
  // wide allows at most 5 mm.
  const size = Math.min(wanted, box.width / (code.length * COURIER_LETTER_WIDTH))
  pdf
    .setFont('courier', 'bold')
    .setFontSize(size * POINTS_PER_MM)
    .setTextColor(color)
  pdf.text(code, box.x + box.width * LEAD[align], box.y + box.height / 2, { align, baseline: 'middle' })
}

function drawQr(pdf: Pdf, { voucher, style }: Card, { align }: VoucherPrintElement, box: Box): void {
  const { side, cores, core, stroke, marks, ring, eye } = qrShapes(voucher.code, style.qrStyle)
  const frame = Math.min(box.width, box.height)
  // The plate's margin is taken off both sides of the square, so the QR stays inside the plate.
  const margin = style.qrPlate ? PLATE_MARGIN_MM : 0
  const unit = (frame - 2 * margin) / side
  const left = box.x + (box.width - frame) * LEAD[align] + margin
  const top = box.y + (box.height - frame) / 2 + margin
  const square = (x: number, y: number, length: number) =>
    [left + x * unit, top + y * unit, length * unit, length * unit] as const

  pdf
    .setFillColor(style.qrColor)
    .setDrawColor(style.qrColor)
    .setLineJoin('round')
    .setLineWidth(stroke * unit)
  // With null the rectangles are only added to the path, and the one fill after the loop paints
  // them together.
  for (const [x, y] of cores) pdf.rect(...square(x, y, core), null)
  // A PDF line of width 0 is still drawn, as thin as the device can, so without a stroke the
  // shapes are just filled.
  if (stroke) pdf.fillStroke()
  else pdf.fill()
  // A corner mark is 7 units wide. Its ring is a line one unit thick along the middle of the outer
  // units, from 0.5 to 6.5, and its eye fills units 2 to 5.
  pdf.setLineWidth(unit)
  for (const [x, y] of marks) {
    pdf.roundedRect(...square(x + 0.5, y + 0.5, 6), ring * unit, ring * unit, 'S')
    pdf.roundedRect(...square(x + 2, y + 2, 3), eye * unit, eye * unit, 'F')
  }
}
