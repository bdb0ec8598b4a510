import type { PaperWidth } from '../../../../common/receipt/paper'
import { OUR_SCRIPTS } from '../../../documents/scriptFonts'
import { qrRows } from '../billQr'
import {
  type CodeElement,
  type PairElement,
  type ReceiptElement,
  type TextElement,
  type TextSize,
  wrapText,
} from '../layout/elements'
import { joinBytes, rasterCommand } from './commands'

/** What the print heads of both rolls reach: dots beyond it would be cut off, and with them the cents. */
export const DOTS: Record<PaperWidth, number> = { 58: 384, 80: 576 }

/** Heights of letters, in dots. */
const SIZES: Record<PaperWidth, Record<TextSize, number>> = {
  58: { small: 17, body: 18, account: 22, total: 26, title: 34 },
  80: { small: 20, body: 22, account: 30, total: 36, title: 46 },
}
/** Phones cannot read smaller squares from thermal paper. */
const LEAST_DOTS_PER_SQUARE = 3
/** Small printers hold no longer pictures at once. */
const ROWS_AT_ONCE = 1_000
/** Below this brightness a dot is black: thin strokes must not fade away. */
const DARK = 160
/** Signs above and below the letters of Sinhala and Tamil reach out of the first line and of the last. */
const MARGIN = 32

type Context = OffscreenCanvasRenderingContext2D
/** Draws itself at a height of its own, and says how high it is. */
interface Drawn {
  height: number
  draw: (top: number) => void
}

/** The receipt as pictures: any printer prints it, in any script that `loadScripts` has made ready. */
export function drawReceipt(elements: readonly ReceiptElement[], paper: PaperWidth): Uint8Array {
  const width = DOTS[paper]
  const canvas = new OffscreenCanvas(width, 1)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('This browser cannot draw receipts.')
  const pen = createPen(context, width, SIZES[paper])
  const drawn = elements.map(pen)

  canvas.height = drawn.reduce((height, one) => height + one.height, 2 * MARGIN)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, canvas.height)
  context.fillStyle = '#000'
  context.textBaseline = 'top'
  let top = MARGIN
  for (const one of drawn) {
    one.draw(top)
    top += one.height
  }
  const above = context.getImageData(0, 0, width, MARGIN).data.findIndex(isDark)
  const below = context.getImageData(0, top, width, MARGIN).data.findLastIndex(isDark)
  const rowOf = (index: number) => Math.floor(index / 4 / width)
  return toRasters(context, width, above < 0 ? MARGIN : rowOf(above), top + rowOf(below) + 1)
}

function createPen(context: Context, width: number, sizes: Record<TextSize, number>) {
  const setFont = (size: TextSize = 'body', isBold = false) => {
    context.font = `${isBold ? 'bold ' : ''}${sizes[size]}px "Courier New", Consolas, ${OUR_SCRIPTS}, monospace`
  }
  const measure = (text: string) => context.measureText(text).width
  const lineHeight = (size: TextSize = 'body') => Math.round(sizes[size] * 1.25)
  const letter = sizes.body * 0.6

  function text({ text, size, isBold, isCentred, indent = 0 }: TextElement, room = width): Drawn {
    setFont(size, isBold)
    const left = indent * letter
    const lines = wrapText(text, line => left + measure(line) <= room)
    return {
      height: lines.length * lineHeight(size),
      draw: top => {
        setFont(size, isBold)
        lines.forEach((line, index) => {
          const x = isCentred ? Math.max(0, (room - measure(line)) / 2) : left
          context.fillText(line, x, top + index * lineHeight(size))
        })
      },
    }
  }

  function pair({ left, right, size, isBold, indent = 0 }: PairElement): Drawn {
    setFont(size, isBold)
    const start = indent * letter
    const isOneLine = start + measure(`${left} ${right}`) <= width
    const first = isOneLine ? null : text({ kind: 'text', text: left, size, isBold, indent })
    return {
      height: (first?.height ?? 0) + lineHeight(size),
      draw: top => {
        first?.draw(top)
        setFont(size, isBold)
        if (!first) context.fillText(left, start, top)
        context.fillText(right, width - measure(right), top + (first?.height ?? 0))
      },
    }
  }

  function code({ link, size, lines }: CodeElement): Drawn {
    const rows = qrRows(link)
    const wanted = width === DOTS[58] ? 56 + 6 * (size - 2) : 72 + 9 * (size - 2)
    // Squares of whole dots: uneven ones cannot be read.
    const square = Math.max(LEAST_DOTS_PER_SQUARE, Math.round(wanted / rows.length))
    const side = rows.length * square
    const quiet = 2 * square
    const texts = lines.map(line =>
      text({ kind: 'text', text: line, size: 'small', isBold: true }, width - side - 2 * quiet),
    )
    const textHeight = texts.reduce((height, one) => height + one.height, 0)
    return {
      height: Math.max(side + 2 * quiet, textHeight + quiet),
      draw: top => {
        let at = top
        for (const one of texts) {
          one.draw(at)
          at += one.height
        }
        rows.forEach((row, y) => {
          row.forEach((isBlack, x) => {
            const from = width - side - quiet
            if (isBlack) context.fillRect(from + x * square, top + quiet + y * square, square, square)
          })
        })
      },
    }
  }

  function rule(isSolid = false): Drawn {
    return {
      height: isSolid ? 14 : 12,
      draw: top => {
        if (isSolid) return context.fillRect(0, top + 4, width, 2)
        for (let x = 0; x < width; x += 10) context.fillRect(x, top + 4, 6, 1)
      },
    }
  }

  return (element: ReceiptElement): Drawn => {
    if (element.kind === 'text') return text(element)
    if (element.kind === 'pair') return pair(element)
    if (element.kind === 'code') return code(element)
    if (element.kind === 'rule') return rule(element.isSolid)
    return { height: 8, draw: () => {} }
  }
}

/** Everything is drawn in black on white, so any one colour of a dot tells its brightness. */
const isDark = (brightness = 255) => brightness < DARK

function toRasters(context: Context, width: number, from: number, end: number): Uint8Array {
  const bytesPerRow = width / 8
  const rasters: Uint8Array[] = []
  for (let top = from; top < end; top += ROWS_AT_ONCE) {
    const rows = Math.min(ROWS_AT_ONCE, end - top)
    const { data } = context.getImageData(0, top, width, rows)
    const dots = new Uint8Array(bytesPerRow * rows)
    for (let dot = 0; dot < width * rows; dot++) {
      if (isDark(data[dot * 4])) dots[dot >> 3] = (dots[dot >> 3] ?? 0) | (0x80 >> (dot & 7))
    }
    rasters.push(rasterCommand(bytesPerRow, dots))
  }
  return joinBytes(rasters)
}
