import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { buildZplFontCommand } from '../../../../../common/labels/zplText'
import { Refusal } from '../../../../../common/refusal'
import {
  getPriceCrossLines,
  isAutoFitElement,
  isFigure,
  type LabelElement,
  type TextOf,
} from '../layout/element'
import { flattenTemplateElements } from '../layout/flatten'
import { measureLabelText, TEXT_SHARE } from '../layout/fonts'
import {
  type Box,
  getElementOrientation,
  getQuarterTurnDegrees,
  getRotatedSize,
  turnedCentre,
} from '../layout/rotation'
import {
  alignedOffset,
  computeBarcodeMetrics,
  computeQrMetrics,
  withoutRepeatedCode,
} from '../layout/symbols'
import { mmToDots, numberOf, pointsToDots } from '../layout/units'

/** Dots from the page's top-left corner. */
export interface Point {
  x: number
  y: number
}

/** A printer knows no place before the edge of its page. */
export const field = ({ x, y }: Point, commands: string) =>
  `^FO${Math.max(0, x)},${Math.max(0, y)}${commands}^FS\n`

/** With a picture, which holds all that is no code, only the codes are written as fields over it. */
export function renderCellZpl(
  template: BarcodeTemplateV2,
  textOf: TextOf,
  origin: Point,
  picture?: string,
): string {
  const elements = withoutRepeatedCode(flattenTemplateElements(template.elements, textOf))
  const fields = elements.map(element => {
    const value = textOf(element)
    if (!value) return ''
    const at = { x: origin.x + mmToDots(element.x), y: origin.y + mmToDots(element.y) }
    if (element.type === 'barcode') return renderBarcode(element, value, at)
    if (element.type === 'qrcode') return renderQr(element, value, at)
    return picture || element.type === 'image' ? '' : renderText(element, value, at, template)
  })
  return (picture ? field(origin, picture) : '') + fields.join('')
}

/** An element turns about its centre, while a printer wants the top-left corner of what is already turned. */
function placePart(element: LabelElement, box: Box, part: Box): Box {
  const degrees = getQuarterTurnDegrees(element)
  const centre = turnedCentre(box, part, degrees)
  const { width, height } = getRotatedSize(part.width, part.height, degrees)
  return { x: Math.round(centre.x - width / 2), y: Math.round(centre.y - height / 2), width, height }
}

const solid = (box: Box, isBlack: boolean) =>
  field(box, `^GB${box.width},${box.height},${Math.min(box.width, box.height)},${isBlack ? 'B' : 'W'}`)

/** Darker than mid-grey, as in the picture of the image mode. */
function isDark(colour: string): boolean {
  const rgb = Number.parseInt(colour.slice(1), 16)
  return !((rgb >> 16) + ((rgb >> 8) & 0xff) + (rgb & 0xff) >= 3 * 128)
}

/** A piece of a text box is only as wide as its own letters, and those of " (" are narrow at any size. */
const isNarrowByNature = (element: LabelElement, text: string, boxW: number) =>
  (element.box_literal || element.preserve_spaces) && measureLabelText(element, text).width * 16 <= boxW

/** How much of its font's width a printer's digit takes. */
const DIGIT_SHARE = 0.55

function computeZplTextMetrics(element: LabelElement, text: string) {
  const boxH = Math.max(8, mmToDots(element.height))
  const boxW = Math.max(8, mmToDots(element.width))
  const ratio = element.font_weight === 'bold' ? 0.95 : 0.85
  const widest = isAutoFitElement(element) ? Math.floor(boxW / [...text].length) : Infinity
  if (widest < 8 && !isNarrowByNature(element, text, boxW)) {
    throw new Refusal(
      'Text exceeds the native printer font limit. Widen its box or select ZPL Image in Setup.',
    )
  }
  const fitted = Math.min(
    pointsToDots(element.font_size),
    Math.floor(boxH * TEXT_SHARE),
    Math.floor(widest / ratio),
  )
  const h = Math.max(8, numberOf(element.inline_font_dots, fitted))
  const whole = isFigure(element) ? boxW / (text.length * DIGIT_SHARE) : Infinity
  return { h, w: Math.max(8, Math.floor(Math.min(widest, whole, h * ratio))), boxH, boxW }
}

function renderText(element: LabelElement, text: string, at: Point, template: BarcodeTemplateV2): string {
  const { h, w, boxH, boxW } = computeZplTextMetrics(element, text)
  const place = (x: number, y: number, width: number, height: number) =>
    placePart(element, { ...at, width: boxW, height: boxH }, { x, y, width, height })
  const orientation = getElementOrientation(element)
  const top = Math.max(0, Math.floor((boxH - h) / 2))

  // Text that runs backwards starts at the far end of its box, which only a block tells the printer.
  const left = orientation === 'I' || orientation === 'B' ? 'L' : ''
  const justify =
    element.text_align === 'right' ? 'R' : (element.text_align ?? 'center') === 'center' ? 'C' : left
  const block = justify && `^FB${boxW},1,0,${justify},0`
  const font = buildZplFontCommand(template, orientation, h, w)

  const isOnBlack = element.show_background === true && isDark(element.background_color || '#ffffff')
  // A printer has no white letters: it takes them out of the black behind them.
  const isReversed = isOnBlack || !isDark(element.color || '#000000')

  const length = Math.min(boxW, Math.max(8, Math.ceil(text.length * w * 0.95)))
  const crossLines = getPriceCrossLines(element).map(({ position, weight }) => {
    const thickness = Math.max(3, Math.ceil(h * 0.12 * weight))
    const start = Math.floor(alignedOffset(element, boxW - length))
    return solid(place(start, top + Math.round(h * position), length, thickness), !isOnBlack)
  })
  return [
    element.show_background ? solid(place(0, 0, boxW, boxH), isOnBlack) : '',
    field(place(0, top, boxW, h), `${block}${font}${isReversed ? '^FR' : ''}^FD${text}`),
    ...crossLines,
  ].join('')
}

function renderBarcode(element: LabelElement, value: string, at: Point): string {
  const { sym, moduleW, barHDots, barWidthDots, xOffsetDots, showText, wDots, totalHDots } =
    computeBarcodeMetrics(element, value)
  const bars = placePart(
    element,
    { ...at, width: wDots, height: totalHDots },
    { x: xOffsetDots, y: 0, width: barWidthDots, height: barHDots },
  )
  const turn = getElementOrientation(element)
  const size = `${barHDots},${showText && !element.hides_digits ? 'Y' : 'N'},N`
  const others = new Map([
    ['EAN13', `^BE${turn},${size}^FD${value}`],
    ['EAN8', `^B8${turn},${size}^FD${value}`],
    ['CODE39', `^B3${turn},N,${size}^FD${value}`],
  ])
  // In Code 128 ">" begins an order to the printer; ">0" is the sign itself.
  const symbol = others.get(sym) ?? `^BC${turn},${size},N^FD${value.replaceAll('>', '>0')}`
  return field(bars, `^BY${moduleW},2.0${symbol}`)
}

function renderQr(element: LabelElement, value: string, { x, y }: Point): string {
  const metrics = computeQrMetrics(element, value)
  if (!metrics) return ''
  // A printer moves a QR code down by the usual height of bars, 10 dots unless it is told otherwise.
  return field(
    { x: x + metrics.xOffsetDots, y: y + metrics.yOffsetDots },
    `^BY2,2.0,1^BQN,2,${metrics.mag}^FDQA,${value}`,
  )
}
