import type { jsPDF, jsPDFOptions, TextOptionsLight } from 'jspdf'
import { drawText, measureText, wrapText } from './pdfText'
import { loadScripts } from './scriptFonts'

/** All that the fonts which every PDF reader has can show. */
const IN_STANDARD_FONTS = /^[\t\n\r -~\u00a0-\u00ff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]*$/

export type Pdf = jsPDF

/**
 * A document of jsPDF, A4 in millimetres unless the options say otherwise; `pdf.output('blob')` is the file. It embeds
 * no font. `text`, `getTextWidth` and `splitTextToSize` also take what the standard fonts lack (Sinhala, Tamil,
 * arrows): such a line is drawn as a picture, in its place and colour.
 */
export async function createPdf(options: jsPDFOptions = {}): Promise<Pdf> {
  const [{ jsPDF: Document }] = await Promise.all([import('jspdf'), loadScripts()])
  const pdf = new Document({ unit: 'mm', format: 'a4', compress: true, ...options })
  const own = {
    text: pdf.text.bind(pdf),
    widthOf: pdf.getTextWidth.bind(pdf),
    split: pdf.splitTextToSize.bind(pdf),
  }
  const isStandard = (text: unknown) => IN_STANDARD_FONTS.test(String(text))

  pdf.getTextWidth = text => (isStandard(text) ? own.widthOf(text) : measureText(pdf, text))
  pdf.splitTextToSize = (text, width, more) =>
    isStandard(text)
      ? own.split(text, width, more)
      : wrapText([text].flat().join('\n'), width, pdf.getTextWidth)

  pdf.text = (text, x, y, how: TextOptionsLight = {}) => {
    if (isStandard(text)) return own.text(text, x, y, how)
    const whole = [text].flat().join('\n')
    const lines: string[] = how.maxWidth ? pdf.splitTextToSize(whole, how.maxWidth) : whole.split(/\r?\n/)
    const step =
      (pdf.getFontSize() * (how.lineHeightFactor ?? pdf.getLineHeightFactor())) / pdf.internal.scaleFactor
    const turn = ((typeof how.angle === 'number' ? how.angle : 0) * Math.PI) / 180
    for (const [index, line] of lines.entries()) {
      const [left, top] = [x + index * step * Math.sin(turn), y + index * step * Math.cos(turn)]
      if (isStandard(line)) own.text(line, left, top, how)
      else drawText(pdf, line, { ...how, x: left, y: top, turn })
    }
    return pdf
  }
  return pdf
}
