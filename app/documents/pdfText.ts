/*
 * Draws and measures lines that the PDF's standard fonts cannot show, and breaks text into lines.
 * A canvas pen takes its font, size and colour from the PDF's current state, so these must be set
 * before a call. Measuring and drawing share that pen, which keeps wrapped widths true to what is
 * drawn.
 */
import type { jsPDF, TextOptionsLight } from 'jspdf'
import { OUR_SCRIPTS } from './scriptFonts'

// Text of a PDF by way of a canvas, which shapes the letters of any script.

/** About 360 dots to the inch. */
const PIXELS_PER_POINT = 5
const FAMILIES: Record<string, string> = {
  times: '"Times New Roman", serif',
  courier: '"Courier New", monospace',
}
/** How far the line lies below the given point, in sizes of the font. */
const BELOW: Record<string, number> = { top: 0.85, hanging: 0.7, middle: 0.35, bottom: -0.15 }

/**
 * In millimetres the scale factor is 72 / 25.4, so one unit is about 14.2 pixels.
 */
const pixelsPerUnit = (pdf: jsPDF) => PIXELS_PER_POINT * pdf.internal.scaleFactor

function penOf(pdf: jsPDF, width = 1, height = 1): CanvasRenderingContext2D {
  const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d', {
    willReadFrequently: true,
  })
  if (!pen) throw new Error('This text is too large to be drawn.')
  const { fontName, fontStyle } = pdf.getFont()
  const style = ['italic', 'bold'].filter(word => fontStyle.includes(word)).join(' ')
  const family = FAMILIES[fontName.toLowerCase()] ?? 'Helvetica, Arial, sans-serif'
  // Our scripts stand last, so they serve only letters that the fonts before them lack.
  pen.font = `${style} ${pdf.getFontSize() * PIXELS_PER_POINT}px ${family}, ${OUR_SCRIPTS}`
  pen.fillStyle = pdf.getTextColor()
  return pen
}

export const measureText = (pdf: jsPDF, text: string) =>
  penOf(pdf).measureText(text).width / pixelsPerUnit(pdf)

/** One line, turned against the clock around its point. */
export function drawText(
  pdf: jsPDF,
  line: string,
  {
    x,
    y,
    turn,
    align,
    baseline = '',
  }: { x: number; y: number; turn: number; baseline?: string } & Pick<TextOptionsLight, 'align'>,
): void {
  const size = pdf.getFontSize() * PIXELS_PER_POINT
  const ink = penOf(pdf).measureText(line)
  const left = align === 'right' ? -ink.width : align === 'center' ? -ink.width / 2 : 0
  const below = (BELOW[baseline] ?? 0) * size
  // The ink's box, 2 pixels wider on each side for soft edges, with its corners turned. At 90
  // degrees a point 100 along goes to (0, -100), which is up.
  const corners = [left - ink.actualBoundingBoxLeft - 2, left + ink.actualBoundingBoxRight + 2].flatMap(
    along =>
      [below - ink.actualBoundingBoxAscent - 2, below + ink.actualBoundingBoxDescent + 2].map(down => ({
        x: along * Math.cos(turn) + down * Math.sin(turn),
        y: down * Math.cos(turn) - along * Math.sin(turn),
      })),
  )
  const [xs, ys] = [corners.map(corner => corner.x), corners.map(corner => corner.y)]
  const [fromX, fromY] = [Math.min(...xs), Math.min(...ys)]
  const pen = penOf(pdf, Math.ceil(Math.max(...xs) - fromX), Math.ceil(Math.max(...ys) - fromY))
  // Shift before turning: the offsets are measured along the canvas, not along the turned line.
  pen.translate(-fromX, -fromY)
  pen.rotate(-turn)
  pen.fillText(line, left, below)
  const units = (pixels: number) => pixels / pixelsPerUnit(pdf)
  const { canvas } = pen
  // The canvas was rounded up to whole pixels, so its own size is used, or the letters would be
  // squeezed.
  pdf.addImage(
    canvas,
    'PNG',
    x + units(fromX),
    y + units(fromY),
    units(canvas.width),
    units(canvas.height),
    undefined,
    'FAST',
  )
}

/** Breaks between words, and a word that is too long between its letters, never between a letter and its signs. */
export function wrapText(text: string, width: number, widthOf: (text: string) => number): string[] {
  const lettersOf = (word: string) => Array.from(new Intl.Segmenter().segment(word), ({ segment }) => segment)
  return text.split(/\r?\n/).flatMap(paragraph => {
    const lines: string[] = []
    let line = ''
    // Each word keeps its trailing space, which is not counted when it ends a line.
    for (const piece of paragraph
      .split(/(?<= )/)
      .flatMap(word => (widthOf(word.trimEnd()) > width ? lettersOf(word) : word))) {
      // At width 7, with letters 1 wide, "aaa bbb ccc" gives "aaa bbb" and "ccc". A single piece
      // that is too wide still gets a line, with no empty one before it.
      if (line && widthOf((line + piece).trimEnd()) > width) {
        lines.push(line.trimEnd())
        line = ''
      }
      line += piece
    }
    return [...lines, line.trimEnd()]
  })
}
