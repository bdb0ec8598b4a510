const MID_GREY = 128
/** Lighter than this may be the noise of a photo's white. */
const LIGHTEST_INK = 230
/** A picture of which less is dark says nothing in its dark parts alone. */
const LEAST_DARK_SHARE = 0.003

/** How light a pixel is on white paper. */
function lightAt(data: Uint8ClampedArray, at: number): number {
  const light = 0.299 * (data[at] ?? 0) + 0.587 * (data[at + 1] ?? 0) + 0.114 * (data[at + 2] ?? 0)
  return 255 - ((255 - light) * (data[at + 3] ?? 0)) / 255
}

/** The brightness that parts a picture's two heaps of pixels best: where they differ most from each other. */
function brightnessBetween(counts: readonly number[]): number {
  const all = counts.reduce((sum, count) => sum + count, 0)
  const whole = counts.reduce((sum, count, light) => sum + count * light, 0)
  let [dark, darkSum, greatest, first, last] = [0, 0, 0, 0, 0]
  for (const [light, count] of counts.entries()) {
    dark += count
    darkSum += count * light
    const between = dark && dark < all ? (whole * dark - darkSum * all) ** 2 / (dark * (all - dark)) : 0
    if (between > greatest) [greatest, first] = [between, light]
    if (between === greatest) last = light
  }
  return (first + last) / 2
}

/**
 * Which pixels a printer without colours prints: 1 for each that it does. That is what is dark; but a picture in light
 * colours alone prints too.
 */
export function inkOf({ data }: Pick<ImageData, 'data'>): Uint8Array {
  const lights = Uint8Array.from({ length: data.length / 4 }, (_, index) => lightAt(data, index * 4))
  const counts = Array<number>(256).fill(0)
  for (const light of lights) counts[light] = (counts[light] ?? 0) + 1
  const darkShare = lights.filter(light => light < MID_GREY).length / lights.length
  const limit = darkShare < LEAST_DARK_SHARE ? Math.min(LIGHTEST_INK, brightnessBetween(counts)) : MID_GREY
  return lights.map(light => (light < limit ? 1 : 0))
}
