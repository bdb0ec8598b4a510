import type { VoucherPrintStyle } from '../../../../../common/vouchers/printSettings'
import { qrRows } from '../../../../printing/receipts/billQr'

/**
 * A module is a square `core` with a round-cornered `stroke` around it: a third of the text that curves take, which
 * counts in a job of thousands. `ring` and `eye` are the corner radii of the three large marks.
 */
const STYLES = {
  square: { core: 1.02, stroke: 0, ring: 0, eye: 0 },
  rounded: { core: 0.28, stroke: 0.64, ring: 1.6, eye: 0.9 },
  dots: { core: 0.04, stroke: 0.84, ring: 3, eye: 1.5 },
}

type Point = [x: number, y: number]

/** What a page and a PDF both draw, measured in modules, with a quiet one on every side. */
export function qrShapes(code: string, qrStyle: VoucherPrintStyle['qrStyle']) {
  const style = STYLES[qrStyle]
  const rows = qrRows(code || ' ')
  const far = rows.length - 6
  const marks: Point[] = style.ring
    ? [
        [1, 1],
        [far, 1],
        [1, far],
      ]
    : []
  const isInMark = ([x, y]: Point) =>
    marks.some(([left, top]) => x >= left && x < left + 7 && y >= top && y < top + 7)
  const dark = rows.flatMap((row, y) => row.flatMap((isDark, x): Point[] => (isDark ? [[x + 1, y + 1]] : [])))
  const inset = Math.max(0, (1 - style.core) / 2)
  const cores = dark.filter(module => !isInMark(module)).map(([x, y]): Point => [x + inset, y + inset])
  return { ...style, side: rows.length + 2, cores, marks }
}

export function buildVoucherQrSvg(
  code: string,
  { qrStyle, qrColor }: Pick<VoucherPrintStyle, 'qrStyle' | 'qrColor'>,
): string {
  const { side, cores, core, stroke, marks, ring, eye } = qrShapes(code, qrStyle)
  const modules = cores.map(([x, y]) => `M${x.toFixed(2)} ${y.toFixed(2)}h${core}v${core}h-${core}z`)
  const drawnMarks = marks.map(
    ([x, y]) =>
      `<rect x="${x + 0.5}" y="${y + 0.5}" width="6" height="6" rx="${ring}" fill="none"/>` +
      `<rect x="${x + 2}" y="${y + 2}" width="3" height="3" rx="${eye}" stroke="none"/>`,
  )
  return (
    `<svg viewBox="0 0 ${side} ${side}" fill="${qrColor}" stroke="${qrColor}" shape-rendering="geometricPrecision">` +
    `<path d="${modules.join('')}" stroke-width="${stroke}" stroke-linejoin="round"/>${drawnMarks.join('')}</svg>`
  )
}
