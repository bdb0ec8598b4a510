import { voucherBackgroundPalette } from '../../../../../common/vouchers/backgrounds'
import { PATTERNS } from './patterns'

export const drawingAddress = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`

export function voucherBackgroundDataUrl(backgroundId: string): string {
  const { id, from, to, accent } = voucherBackgroundPalette(backgroundId)
  return drawingAddress(
    `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="360" viewBox="0 0 800 360" color="${accent}">` +
      `<linearGradient id="ground" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>` +
      '<radialGradient id="light" cx=".12" cy=".1" r=".85"><stop stop-color="#fff" stop-opacity=".38"/>' +
      '<stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient>' +
      '<rect width="800" height="360" fill="url(#ground)"/><rect width="800" height="360" fill="url(#light)"/>' +
      `${PATTERNS[id]()}</svg>`,
  )
}
