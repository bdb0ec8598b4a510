import { wrapText } from '../../../../documents/pdfText'
import { getPriceCrossLines, isAutoFitElement, isFigure, type LabelElement } from '../layout/element'
import { buildLabelCanvasFont, getElementFontPx, LINE_HEIGHT, measureLabelText } from '../layout/fonts'
import { alignedOffset } from '../layout/symbols'
import { LABEL_DOTS_PER_MM } from '../layout/units'
import { clipTo, type Size, type Surface } from './surface'

export function paintText(context: Surface, element: LabelElement, text: string, box: Size): void {
  const size = getElementFontPx(element, LABEL_DOTS_PER_MM, text)
  if (!(size > 0)) return
  // A piece of a running line has been given its exact room.
  const isInline = element.inline_font_dots !== undefined
  const inset = isInline ? 0 : 1
  const room = box.width - 2 * inset
  if (!isInline) clipTo(context, box)
  context.font = buildLabelCanvasFont(element, text, size)
  // Black first: a colour that cannot be read is passed over.
  context.fillStyle = '#000'
  context.fillStyle = element.color || '#000'

  const crossLines = getPriceCrossLines(element)
  const spaced = element.preserve_spaces ? text : text.replace(/ +/g, ' ').trim()
  const isOneLine = element.preserve_spaces || isAutoFitElement(element) || crossLines.length > 0
  const lines = isOneLine ? [spaced] : wrapText(spaced, room, line => context.measureText(line).width)
  const lineHeight = size * LINE_HEIGHT
  const { ascent, descent } = measureLabelText(element, text)
  // Of a text that is too long the first lines show whole, not half of each.
  const shown = lines.slice(0, Math.max(1, Math.floor(box.height / lineHeight)))
  const isCut = shown.length < lines.length || (isOneLine && context.measureText(spaced).width > room)
  if (isCut && isFigure(element) && !isAutoFitElement(element)) {
    paintText(context, { ...element, auto_fit: true }, text, box)
    return
  }
  const firstTop = (box.height - shown.length * lineHeight) / 2

  for (const [index, line] of shown.entries()) {
    const measured = context.measureText(line)
    const left = inset + alignedOffset(element, Math.max(0, room - measured.width))
    const top = firstTop + index * lineHeight
    const baseline = top + (lineHeight + (ascent - descent) * size) / 2
    context.fillText(line, left, isInline ? baseline : keptInside(baseline, measured, box.height))
    for (const { position, weight } of crossLines) {
      const thickness = Math.max(2, Math.round(size * 0.1 * weight))
      context.fillRect(left, top + position * lineHeight, Math.min(room, measured.width), thickness)
    }
  }
}

/** Sinhala and Tamil signs reach far above and below their line: it moves a little rather than lose them. */
function keptInside(baseline: number, ink: TextMetrics, height: number): number {
  const [least, most] = [ink.actualBoundingBoxAscent, height - ink.actualBoundingBoxDescent]
  return least > most ? (least + most) / 2 : Math.min(most, Math.max(least, baseline))
}
