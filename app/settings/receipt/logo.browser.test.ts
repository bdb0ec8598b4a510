/*
 * Draws small SVG squares with the browser's own image and canvas code, to hold the rule that a
 * logo must leave some dots on paper, both when it is first processed and when a stored one is
 * resized.
 */
import { expect, test } from 'vitest'
import { processLogoAtWidth, resizeLogo } from './logo'

test('a white logo, of which nothing would print, is refused', async () => {
  const process = (colour: string) => {
    const square = `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100"><rect width="90" height="90" fill="${colour}"/></svg>`
    return processLogoAtWidth(`data:image/svg+xml,${encodeURIComponent(square)}`, 100)
  }
  await expect(process('white')).rejects.toThrow('would not print')
  const { logo_preview, logo_data } = await process('orange')
  // Eight inked dots side by side fill a byte, which is 255.
  expect(logo_data.data).toContain(255)

  // As it was stored when light colours printed nothing.
  const empty = { ...logo_data, data: logo_data.data.map(() => 0) }
  // The width already fits, so only the missing dots can cause a redraw, and it has to start from
  // the preview.
  const stored = { logo_preview, logo_data: empty, logo_original_dataurl: null }
  expect(await resizeLogo(stored, 100)).toMatchObject({ logo_data })
})
