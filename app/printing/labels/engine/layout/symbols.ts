import { sumOf } from '../../../../../common/money'
import { qrRows } from '../../../receipts/billQr'
import type { LabelElement } from './element'
import { keepRecent } from './recent'
import { mmToDots, numberOf, within } from './units'

/** The printer adds a missing check digit, and would put the right one in place of a wrong one. */
function isEan(value: string, digits: number): boolean {
  if (!/^\d+$/.test(value) || value.length < digits - 1 || value.length > digits) return false
  const weighed = [...value].reverse().map((digit, at) => Number(digit) * (at % 2 ? 3 : 1))
  return value.length < digits || sumOf(weighed, Number) % 10 === 0
}

/**
 * Code 128 stands in for a symbology that cannot hold the value: an EAN of item code 1001 would be filled up with
 * zeros, and no till would find the product by it.
 */
function getBarcodeSymbology(element: LabelElement, value: string): string {
  const wanted = String(element.barcode_symbology || 'CODE128').toUpperCase()
  const holds = new Map([
    ['EAN13', isEan(value, 13)],
    ['EAN8', isEan(value, 8)],
    ['CODE39', /^[\dA-Z $%+./-]*$/.test(value)],
  ])
  return holds.get(wanted) === false ? 'CODE128' : wanted
}

export function estimateBarcodeModules(value: string, symbology: string): number {
  if (symbology === 'EAN13') return 95
  if (symbology === 'EAN8') return 67
  return symbology === 'CODE39' ? 25 + 13 * value.length : 35 + 11 * value.length
}

/** The narrow bar's width in dots, where the element names one. */
export function getFixedModuleWidth(element: LabelElement): number | null {
  const dots = Number(element.barcode_module_width)
  return Number.isInteger(dots) && dots >= 1 && dots <= 10 ? dots : null
}

/** Where something starts that leaves `free` room beside it. */
export function alignedOffset({ text_align }: LabelElement, free: number): number {
  if (text_align === 'right') return free
  return (text_align ?? 'center') === 'center' ? free / 2 : 0
}

/** Where a cell has a line for the item code, its bar codes do not say it again. */
export function withoutRepeatedCode(parts: LabelElement[]): LabelElement[] {
  if (!parts.some(({ type, enabled }) => type === 'item_code' && enabled !== false)) return parts
  return parts.map(part => (part.type === 'barcode' ? { ...part, hides_digits: true } : part))
}

/** In dots. A code that is wider than its box still prints. */
export function computeBarcodeMetrics(element: LabelElement, value: string) {
  const sym = getBarcodeSymbology(element, value)
  const wDots = Math.max(16, mmToDots(element.width))
  const totalHDots = Math.max(16, mmToDots(element.height))
  const showText = element.barcode_show_text === true
  const textBand = showText ? Math.min(18, Math.floor(totalHDots * 0.28)) : 0
  const modules = estimateBarcodeModules(value, sym)
  const quiet = Math.max(10, Math.floor(wDots * 0.04))
  const moduleW =
    getFixedModuleWidth(element) ??
    within(1, Math.floor((wDots - quiet) / modules), element.widest_bar_dots ?? 10)
  const barWidthDots = modules * moduleW
  return {
    sym,
    moduleW,
    barHDots: Math.max(10, totalHDots - textBand),
    barWidthDots,
    xOffsetDots: Math.floor(alignedOffset(element, Math.max(0, wDots - barWidthDots))),
    showText,
    modules,
    wDots,
    totalHDots,
    fitsWidth: barWidthDots <= wDots,
  }
}

/** Null for a text that no QR code can hold. */
export const qrSquaresOf = keepRecent(256, text => {
  try {
    return qrRows(text, 'Q')
  } catch {
    return null
  }
})

/** In dots; the code is centred in its box. */
export function computeQrMetrics(element: LabelElement, value: string | null) {
  const modules = value ? qrSquaresOf(value)?.length : 0
  if (!modules) return null
  const dotsOf = (mm: number) => Math.max(8, mmToDots(numberOf(mm) || 8))
  const [width, height] = [dotsOf(element.width), dotsOf(element.height)]
  const side = Math.min(width, height)
  const mag = within(1, Math.floor((side - 2) / modules), 10)
  const printedDots = modules * mag
  return {
    modules,
    mag,
    printedDots,
    xOffsetDots: Math.max(0, Math.floor((width - printedDots) / 2)),
    yOffsetDots: Math.max(0, Math.floor((height - printedDots) / 2)),
    fitsBox: printedDots + 2 <= side,
  }
}
