import { expect, test } from 'vitest'
import { processLogoAtWidth } from './logo'

test('a white logo, of which nothing would print, is refused', async () => {
  const process = (colour: string) => {
    const square = `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100"><rect width="90" height="90" fill="${colour}"/></svg>`
    return processLogoAtWidth(`data:image/svg+xml,${encodeURIComponent(square)}`, 100)
  }
  await expect(process('white')).rejects.toThrow('would not print')
  expect((await process('orange')).logo_data.data).toContain(255)
})
