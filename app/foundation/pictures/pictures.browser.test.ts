/*
 * Runs the shrinking, embedding and addressing of pictures in a real browser, whose worker, canvas
 * and decoder they need. Pictures are made on a canvas, sent through `shrinkPicture`, and then
 * decoded or weighed. `embedPicture` gets a few handwritten bytes instead, and `pictureAddress` a
 * table of references.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { pictureAddress } from './pictureAddress'
import { embedPicture, shrinkPicture } from './shrinkPicture'

afterEach(() => vi.restoreAllMocks())

/** Transparent, or full of noise, which no encoder can make small. */
function picture(width: number, height: number, type: string, isNoisy = false): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const pixels = new ImageData(width, height)
  if (isNoisy) pixels.data.set(pixels.data.map(() => Math.random() * 256))
  canvas.getContext('2d', { willReadFrequently: true })?.putImageData(pixels, 0, 0)
  return canvas.convertToBlob({ type })
}

// The longest side may be 1280, so 2000 by 1500 is scaled by 0.64 to 1280 by 960. A PNG stays one
// only if it is not scaled and fits.
test.each([
  [2000, 1500, 'image/jpeg', [1280, 960, 'image/jpeg']],
  [600, 400, 'image/png', [600, 400, 'image/png']],
  [2000, 1000, 'image/png', [1280, 640, 'image/jpeg']],
])('a picture of %i by %i as %s is shrunk away from the page', async (width, height, type, expected) => {
  const blob = await picture(width, height, type)
  const decode = vi.spyOn(window, 'createImageBitmap')
  const small = await shrinkPicture(blob)
  // This must come before the next line, which calls the watched function itself. The worker has
  // its own global, so its decoding is not counted.
  expect(decode).not.toHaveBeenCalled()
  const shown = await createImageBitmap(small)
  expect([shown.width, shown.height, small.type]).toEqual(expected)
})

test('what is transparent turns white, and what is heavy is made to fit', async () => {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  context?.drawImage(await createImageBitmap(await shrinkPicture(await picture(2000, 10, 'image/png'))), 0, 0)
  expect([...(context?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([255, 255, 255, 255])
  // When the PNG is too heavy, the JPEG quality goes from 0.78 down to about 0.48 before the sides
  // shrink, by a fifth each time.
  const small = await shrinkPicture(await picture(800, 600, 'image/png', true), { mostBytes: 30_000 })
  expect(small.size).toBeLessThanOrEqual(30_000)
})

test('a photo that cannot be decoded here is kept as it is; an SVG is refused under any name', async () => {
  // The blob names no type: the one in the result was found in its first bytes.
  expect(await embedPicture(new Blob(['\0\0\0\x18ftypheic']))).toBe('data:image/heic;base64,AAAAGGZ0eXBoZWlj')
  await expect(embedPicture(new Blob(['<svg/>'], { type: 'image/png' }))).rejects.toThrow('not a photo')
})

// A foreign host is kept for a product outside the upload folder and for a label, while an
// employee's picture keeps only the path. The label gets its `http:` from the page that runs the
// test.
test.each([
  ['product', ' ./a.jpg ', '/pos/upload/products/a.jpg'],
  ['product', '/test/upload/products/a.jpg', '/pos/upload/products/a.jpg'],
  ['product', 'https://old.example/shop/pos/upload/products/a.jpg', '/pos/upload/products/a.jpg'],
  ['product', 'https://other.example/a.jpg', 'https://other.example/a.jpg'],
  ['product', '/elsewhere/a.jpg', '/elsewhere/a.jpg'],
  ['product', 7, ''],
  ['expense', '//old.example/upload/expenses/a.jpg', '/pos/upload/expenses/a.jpg'],
  ['employee', 'https://other.example/a.jpg', '/a.jpg'],
  ['bank', 'blob:here', 'blob:here'],
  ['label', '//other.example/a.png', 'http://other.example/a.png'],
] as const)('the %s picture %j is shown from %j', (kind, reference, address) => {
  expect(pictureAddress(kind, reference)).toBe(address)
})
