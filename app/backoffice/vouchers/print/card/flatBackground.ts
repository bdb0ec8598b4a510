/**
 * A flood fill that works in place on RGBA pixels. The average of the four corners is taken as the
 * flat colour; corners that are nearly transparent or too far from that average end the work
 * before a pixel is changed. Distances are sums over red, green and blue, and this is the largest
 * one that still counts as background.
 */
const TOLERANCE = 54

/**
 * Clears the flat colour that reaches in from the edges of a picture, and says whether there was one. The same colour
 * inside a shape stays.
 */
export function clearFlatBackground({
  data,
  width,
  height,
}: Pick<ImageData, 'data' | 'width' | 'height'>): boolean {
  const channel = (pixel: number, index: number) => data[pixel * 4 + index] ?? 0
  const corners = [0, width - 1, (height - 1) * width, height * width - 1]
  if (corners.some(corner => channel(corner, 3) < 12)) return false
  const flat = [0, 1, 2].map(index =>
    Math.round(corners.reduce((sum, corner) => sum + channel(corner, index), 0) / 4),
  )
  const distanceOf = (pixel: number) =>
    flat.reduce((sum, value, index) => sum + Math.abs(channel(pixel, index) - value), 0)
  if (corners.some(corner => distanceOf(corner) > TOLERANCE)) return false

  const seen = new Uint8Array(width * height)
  const region: [number, number][] = []
  function examine(x: number, y: number): void {
    const pixel = y * width + x
    // The bounds must be checked before `seen`: an x of -1 would otherwise point at the last pixel
    // of the row above.
    if (x < 0 || y < 0 || x >= width || y >= height || seen[pixel]) return
    seen[pixel] = 1
    const distance = distanceOf(pixel)
    if (distance > TOLERANCE) return
    // Up to 32.4 a pixel becomes fully clear. Beyond that it keeps some alpha to soften the edge:
    // a distance of 45 gives 100.
    data[pixel * 4 + 3] = distance <= 0.6 * TOLERANCE ? 0 : Math.round((distance / TOLERANCE) * 120)
    region.push([x, y])
  }
  for (let x = 0; x < width; x++) for (const y of [0, height - 1]) examine(x, y)
  for (let y = 0; y < height; y++) for (const x of [0, width - 1]) examine(x, y)
  // A stack of its own instead of recursion, which a large area could drive past the call depth.
  for (let next = region.pop(); next; next = region.pop()) {
    const [x, y] = next
    examine(x - 1, y)
    examine(x + 1, y)
    examine(x, y - 1)
    examine(x, y + 1)
  }
  return true
}
