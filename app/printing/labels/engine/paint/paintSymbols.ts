/*
 * Paints barcodes and QR codes into a box on a canvas, placed by computed metrics in dots. A
 * barcode shows either generated bars or a fixed pattern of stripes that does not encode its
 * value. The generator is loaded on demand, so loadBarGenerator has to finish before real bars are
 * painted; until then their place stays empty.
 */
import type { LabelElement } from '../layout/element'
import { keepRecent } from '../layout/recent'
import { computeBarcodeMetrics, computeQrMetrics, getFixedModuleWidth, qrSquaresOf } from '../layout/symbols'
import { clipTo, paintNotice, type Size, type Surface } from './surface'

/** Widths of bars and spaces by turns. */
const STRIPES = [1, 1, 1, 2, 1, 2, 2, 1, 1, 2, 3, 1, 1, 3]

/**
 * Undefined until the generator is loaded. Afterwards a null result means that the value cannot be
 * encoded, which paintBarcode tells apart from not loaded yet.
 */
let barsOf: ((symbologyAndText: string) => HTMLCanvasElement | null) | undefined

export const showsRealBars = (element: LabelElement) =>
  element.type === 'barcode' && element.barcode_fake_bars === false

/** The generator is large, and most templates never need it. */
export async function loadBarGenerator(): Promise<void> {
  const { drawBars } = await import('./drawBars')
  // A second load keeps the first cache and the bars in it.
  barsOf ??= keepRecent(64, key => {
    // Only the first line break splits the key, so a value may hold line breaks of its own.
    const end = key.indexOf('\n')
    return drawBars(key.slice(0, end), key.slice(end + 1))
  })
}

export function paintBarcode(context: Surface, element: LabelElement, value: string, box: Size): void {
  const text = value || '1234567890'
  const { sym, modules, barWidthDots, barHDots, xOffsetDots, showText } = computeBarcodeMetrics(element, text)
  const isReal = showsRealBars(element)
  // Stripes without a fixed module width have no true size to show, so they stretch over the whole
  // box.
  const isToScale = isReal || getFixedModuleWidth(element) !== null
  const [left, width] = isToScale ? [xOffsetDots, barWidthDots] : [0, box.width]
  clipTo(context, box)
  context.fillStyle = '#000'

  if (isReal) {
    const bars = barsOf?.(`${sym}\n${text}`)
    if (bars === null) {
      paintNotice(context, box, 'Invalid barcode value')
      return
    }
    // A single row of the drawn bars is stretched to the full height; smoothing would blur their
    // edges into grey.
    context.imageSmoothingEnabled = false
    if (bars) context.drawImage(bars, 0, 0, bars.width, 1, left, 0, width, barHDots)
  } else {
    const unit = width / modules
    // Even steps are bars, odd ones spaces, and the last is cut to fit: 4 modules give bar 1,
    // space 1, bar 1 and a space of 2 cut to 1.
    for (let at = 0, index = 0; at < modules; index++) {
      const units = Math.min(STRIPES[index % STRIPES.length] ?? 1, modules - at)
      if (index % 2 === 0) context.fillRect(left + at * unit, 0, units * unit, barHDots)
      at += units
    }
  }
  if (!showText || element.hides_digits) return
  context.font = `${Math.max(8, box.height * 0.18)}px monospace`
  context.textAlign = 'center'
  context.textBaseline = 'top'
  context.fillText(text, left + width / 2, barHDots + 1)
}

export function paintQr(context: Surface, element: LabelElement, value: string, box: Size): void {
  // Metrics are missing for an empty value as well as for one that is too long, so the notice
  // looks at the value to tell which.
  const metrics = computeQrMetrics(element, value)
  if (!metrics) {
    paintNotice(context, box, value ? 'QR value too long' : 'Add QR value')
    return
  }
  const { mag, xOffsetDots, yOffsetDots } = metrics
  // One shape, so that no seams show between the squares.
  context.beginPath()
  for (const [y, row] of (qrSquaresOf(value) ?? []).entries()) {
    for (const [x, isBlack] of row.entries()) {
      if (isBlack) context.rect(xOffsetDots + x * mag, yOffsetDots + y * mag, mag, mag)
    }
  }
  context.fillStyle = '#000'
  context.fill()
}
