/*
 * Checks in a browser that signs reaching above or below their letters are not cut off at the
 * edges of the drawing.
 */
import '../../../ui/ui.css'
import { expect, test } from 'vitest'
import { loadScripts } from '../../../documents/scriptFonts'
import type { ReceiptElement } from '../layout/elements'
import { drawReceipt } from './drawing'

/**
 * What `rasterCommand` puts before the dots: four bytes of command and two for each side. A
 * drawing this low is a single picture, so there is one header to skip.
 */
const HEADER_BYTES = 8
const blackDots = (...elements: ReceiptElement[]) =>
  drawReceipt(elements, 80)
    .subarray(HEADER_BYTES)
    .reduce((sum, byte) => sum + byte.toString(2).replaceAll('0', '').length, 0)

test.each(['කීර්ති සිල්ලර', 'ஸ்ரீ முருகன்'])('%s is whole, also with nothing above it', async text => {
  await loadScripts()
  const name = { kind: 'text', text, size: 'title', isBold: true } as const
  const free = Array<ReceiptElement>(3).fill({ kind: 'gap' })
  // Gaps draw nothing, so both counts agree unless the name alone has lost dots.
  expect(blackDots(name)).toBe(blackDots(...free, name, ...free))
})
