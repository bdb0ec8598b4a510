import type { LogoBitmap } from '../../../../common/receipt/receiptSettings'

/** A logo of which only the dots are known, as a picture: black on white. Null where the browser draws nothing. */
export function bitmapToPngDataUrl({ width, height, bytesPerRow, data }: LogoBitmap): string | null {
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
  if (!context) return null
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  context.fillStyle = 'black'
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      if ((data[y * bytesPerRow + (x >> 3)] ?? 0) & (0x80 >> (x & 7))) context.fillRect(x, y, 1, 1)
  return context.canvas.toDataURL()
}
