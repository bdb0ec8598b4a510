/**
 * Shrinks one photo and encodes it again as a JPEG on a white ground. The bitmap is decoded first,
 * its size is checked before the canvas grows, and both are released whether or not the encoding
 * succeeds.
 */
const LONGEST_SIDE = 960
const MOST_PIXELS = 40_000_000

export async function compressEmbeddedPhoto(photo: Uint8Array, type: string): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(1, 1)
  const bitmap = await createImageBitmap(new Blob([new Uint8Array(photo)], { type }))
  try {
    const { width, height } = bitmap
    if (!(width * height > 0 && width * height <= MOST_PIXELS))
      throw new Error('An embedded photo is too large to compress on this device.')
    // A photo of 4000 by 3000 gets the scale 0.24 and becomes 960 by 720. A smaller one keeps its
    // size, and a very thin one keeps at least one pixel on its short side.
    const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
    canvas.width = Math.max(1, Math.round(width * scale))
    canvas.height = Math.max(1, Math.round(height * scale))
    const context = canvas.getContext('2d')
    if (!context) throw new Error('Image compression is unavailable on this device.')
    // What is transparent would turn black in a JPEG.
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.6 })
    if (jpeg.size === 0 || jpeg.type !== 'image/jpeg')
      throw new Error('Could not compress an embedded photo.')
    return new Uint8Array(await jpeg.arrayBuffer())
  } finally {
    // Phones give the memory of a canvas back late, and hundreds follow.
    canvas.width = canvas.height = 1
    bitmap.close()
  }
}
