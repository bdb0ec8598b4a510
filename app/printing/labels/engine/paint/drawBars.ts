import { code39, code128, ean8, ean13 } from 'bwip-js/browser'

const DRAWERS = new Map([
  ['EAN13', ean13],
  ['EAN8', ean8],
  ['CODE39', code39],
])

/** The bare bars, to be stretched to their printed size; null for a value that the symbology cannot hold. */
export function drawBars(symbology: string, text: string): HTMLCanvasElement | null {
  const canvas = document.createElement('canvas')
  try {
    const draw = DRAWERS.get(symbology) ?? code128
    draw(canvas, { bcid: '', text, scale: 2, height: 2 })
    return canvas
  } catch {
    return null
  }
}
