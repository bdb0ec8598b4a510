export interface Shrinking {
  /** In pixels. A smaller picture is never enlarged. */
  longestSide: number
  /** First the quality is lowered, then the size, until the file fits. */
  mostBytes: number
  quality: number
}

const LOWEST_QUALITY = 0.5

async function shrink(blob: Blob, { longestSide, mostBytes, quality }: Shrinking): Promise<Blob> {
  // It comes upright, however the phone was held.
  const picture = await createImageBitmap(blob)
  let scale = Math.min(1, longestSide / Math.max(picture.width, picture.height))
  let canvas = draw(picture, scale)
  if (blob.type === 'image/png' && scale === 1) {
    const sharp = await canvas.convertToBlob({ type: 'image/png' })
    if (sharp.size <= mostBytes) return sharp
  }
  for (let now = quality; ; ) {
    const small = await canvas.convertToBlob({ type: 'image/jpeg', quality: now })
    if (small.size <= mostBytes || canvas.width * canvas.height === 1) return small
    if (now > LOWEST_QUALITY) now -= 0.1
    else {
      scale *= 0.8
      canvas = draw(picture, scale)
    }
  }
}

function draw(picture: ImageBitmap, scale: number): OffscreenCanvas {
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  const canvas = new OffscreenCanvas(scaled(picture.width), scaled(picture.height))
  // It is read back at once, which a detour through the graphics card only slows.
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('There is nothing to draw on.')
  // What is transparent would turn black in a JPEG.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}

self.onmessage = async ({ data }: MessageEvent<{ blob: Blob; shrinking: Shrinking }>) => {
  self.postMessage(await shrink(data.blob, data.shrinking).catch(() => null))
}
