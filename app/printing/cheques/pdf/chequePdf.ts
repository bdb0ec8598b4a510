import { type ChequePrintEntry, type ChequeText, chequeTexts } from '../../../../common/cheques/cheque'
import { type ChequeBankLayout, crossingOf, leafSizeOf } from '../../../../common/cheques/layout'
import { createPdf, type Pdf } from '../../../documents/createPdf'

const PAGE_WIDTH_MM = 210
const CLOCKWISE = -90
/** Of the size of the font. The writer's own table has 0.55, which moves the last digit of a date by a quarter millimetre. */
const HELVETICA_DIGIT = 0.556

interface ChequePage {
  cheque: ChequePrintEntry
  layout: ChequeBankLayout
}

type ToPage = (x: number, y: number) => [x: number, y: number]

export const fontOf = ({ font_family }: ChequeBankLayout) =>
  ['times', 'courier'].find(name => name === font_family.toLowerCase()) ?? 'helvetica'

/** One A4 page for each cheque. The leaf lies a quarter turn clockwise at its top, as it goes into the printer. */
export async function renderChequePdf(pages: readonly ChequePage[], isCentered: boolean): Promise<Blob> {
  const pdf = await createPdf()
  // A reader that fits the page to the printer's margins would move every line.
  pdf.viewerPreferences({ PrintScaling: 'None' })
  for (const [index, page] of pages.entries()) {
    if (index > 0) pdf.addPage()
    drawChequePage(pdf, page, isCentered)
  }
  return pdf.output('blob')
}

function drawChequePage(pdf: Pdf, { cheque, layout }: ChequePage, isCentered: boolean): void {
  const { width, height } = leafSizeOf(layout)
  const left = layout.print_offset_x_mm + (isCentered ? (PAGE_WIDTH_MM - height) / 2 : 0)
  const top = layout.print_offset_y_mm
  const toPage: ToPage = (x, y) => [height - y + left, x + top]

  if (layout.image && layout.image_in_pdf) {
    try {
      // A picture is turned around its lower left corner.
      pdf.addImage(layout.image, 'JPEG', left, top - height, width, height, layout.id, 'NONE', CLOCKWISE)
    } catch (error) {
      console.warn('[ChequeV2] addImage failed', error)
    }
  }
  for (const text of chequeTexts(cheque, layout)) drawField(pdf, layout, text, toPage)
  if (!cheque.cross_cheque) return
  pdf.setLineWidth(layout.cross.line_width_mm)
  for (const { x1, y1, x2, y2 } of crossingOf(layout.cross)) pdf.line(...toPage(x1, y1), ...toPage(x2, y2))
}

function drawField(pdf: Pdf, layout: ChequeBankLayout, { key, runs }: ChequeText, toPage: ToPage): void {
  const { y, size, ls, ...field } = layout.fields[key]
  const font = fontOf(layout)
  pdf.setFont(font, key === 'amount_figures' ? 'bold' : 'normal').setFontSize(size)
  const widthOf = (text: string) =>
    font === 'helvetica' && /^\d+$/.test(text)
      ? (text.length * HELVETICA_DIGIT * size) / pdf.internal.scaleFactor
      : pdf.getTextWidth(text)

  let { x } = field
  for (const [index, run] of runs.entries()) {
    const pieces = ls > 0 ? Array.from(new Intl.Segmenter().segment(run), ({ segment }) => segment) : [run]
    for (const piece of pieces.filter(Boolean)) {
      if (index !== 1) pdf.text(piece, ...toPage(x, y), { angle: CLOCKWISE })
      x += widthOf(piece) + Math.max(ls, 0)
    }
  }
}
