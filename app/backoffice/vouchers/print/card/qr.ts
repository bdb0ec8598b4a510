import type { VoucherPrintStyle } from '../../../../../common/vouchers/printSettings'
import { qrRows } from '../../../../printing/receipts/billQr'

type At = (x: number, y: number) => string

const roundedSquare = (x: number, y: number, side: number, radius: number) => {
  const straight = (side - 2 * radius).toFixed(1)
  const corner = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx * radius} ${dy * radius}`
  return `M${x + radius} ${y}h${straight}${corner(1, 1)}v${straight}${corner(-1, 1)}h-${straight}${corner(-1, -1)}v-${straight}${corner(1, -1)}z`
}

/** Round modules are short strokes with round ends: a third of the text, which counts in a job of thousands. */
const STYLES: Record<VoucherPrintStyle['qrStyle'], { module: At; paint: string; finder?: At }> = {
  square: { module: (x, y) => `M${x} ${y}h1.02v1.02h-1.02z`, paint: '' },
  rounded: {
    module: (x, y) => `M${x}.36 ${y}.36h.28v.28h-.28z`,
    paint: 'stroke="currentColor" stroke-width=".64" stroke-linejoin="round"',
    finder: (x, y) =>
      `<path fill-rule="evenodd" d="${roundedSquare(x, y, 7, 2.1)}${roundedSquare(x + 1, y + 1, 5, 1.2)}${roundedSquare(x + 2, y + 2, 3, 0.9)}"/>`,
  },
  dots: {
    module: (x, y) => `M${x}.5 ${y}.5h0`,
    paint: 'stroke="currentColor" stroke-width=".88" stroke-linecap="round"',
    finder: (x, y) =>
      `<circle cx="${x + 3.5}" cy="${y + 3.5}" r="3" fill="none" stroke="currentColor"/><circle cx="${x + 3.5}" cy="${y + 3.5}" r="1.5"/>`,
  },
}

export function buildVoucherQrSvg(
  code: string,
  { qrStyle, qrColor }: Pick<VoucherPrintStyle, 'qrStyle' | 'qrColor'>,
): string {
  const { module, paint, finder } = STYLES[qrStyle]
  const rows = qrRows(code || ' ')
  const far = rows.length - 7
  const isInFinder = (x: number, y: number) => (y < 7 && (x < 7 || x >= far)) || (y >= far && x < 7)
  const modules = rows.flatMap((row, y) =>
    row.map((isDark, x) => (isDark && !(finder && isInFinder(x, y)) ? module(x, y) : '')),
  )
  const finders = finder ? finder(0, 0) + finder(far, 0) + finder(0, far) : ''
  const side = rows.length + 2
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-1 -1 ${side} ${side}" color="${qrColor}" fill="currentColor" ` +
    `shape-rendering="geometricPrecision"><path d="${modules.join('')}" ${paint}/>${finders}</svg>`
  )
}
