import { voucherBackgroundPalette } from '../../../../../common/vouchers/backgrounds'
import { PATTERNS } from './patterns'

export const drawingAddress = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`

/** Faint ovals, one inside the other: some printers and PDF readers paint a gradient that fades out as solid white. */
const HIGHLIGHT = Array.from(
  { length: 20 },
  (_, index) =>
    `<ellipse cx="96" cy="36" rx="${34 * (index + 1)}" ry="${(15.3 * (index + 1)).toFixed(1)}" fill="#fff" fill-opacity=".024"/>`,
).join('')

export function voucherBackgroundDataUrl(backgroundId: string): string {
  const { id, from, to, accent } = voucherBackgroundPalette(backgroundId)
  return drawingAddress(
    `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="360" viewBox="0 0 800 360" color="${accent}">` +
      `<linearGradient id="ground" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>` +
      `<rect width="800" height="360" fill="url(#ground)"/>${HIGHLIGHT}${PATTERNS[id]()}</svg>`,
  )
}
