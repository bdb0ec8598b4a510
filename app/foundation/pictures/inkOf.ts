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

/** How strong a colour prints. Greys are none: shadows, and paper in bad light. */
const LEAST_COLOUR = 64
/** Cream paper, too, is a field on which words stand. */
const LEAST_FIELD_COLOUR = 32
/** Past the soft edge of a letter. */
const BESIDE = 3

/** How far its brightest part lies above its darkest. */
function colourAt(data: Uint8ClampedArray, at: number): number {
  const [red, green, blue] = [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0]
  return ((Math.max(red, green, blue) - Math.min(red, green, blue)) * (data[at + 3] ?? 0)) / 255
}

/** If it printed, they would drown in it. */
function hasWordsOnColour(data: Uint8ClampedArray, lights: Uint8Array): boolean {
  let [edges, onColour] = [0, 0]
  for (const [pixel, light] of lights.entries()) {
    if (light >= MID_GREY || (lights[pixel + 1] ?? 0) < MID_GREY) continue
    edges++
    if (colourAt(data, (pixel + BESIDE) * 4) > LEAST_FIELD_COLOUR) onColour++
  }
  return onColour > edges / 5
}

/**
 * Which pixels a printer without colours prints: 1 for each that it does. That is what is dark, and what is coloured
 * beside it; a picture in light colours alone prints too.
 */
export function inkOf({ data }: Pick<ImageData, 'data'>): Uint8Array {
  const lights = Uint8Array.from({ length: data.length / 4 }, (_, index) => lightAt(data, index * 4))
  const darkShare = lights.filter(light => light < MID_GREY).length / lights.length
  if (darkShare >= LEAST_DARK_SHARE) {
    const printsColours = !hasWordsOnColour(data, lights)
    return lights.map((light, pixel) =>
      light < MID_GREY || (printsColours && colourAt(data, pixel * 4) > LEAST_COLOUR) ? 1 : 0,
    )
  }
  const counts = Array<number>(256).fill(0)
  for (const light of lights) counts[light] = (counts[light] ?? 0) + 1
  const limit = Math.min(LIGHTEST_INK, brightnessBetween(counts))
  return lights.map(light => (light < limit ? 1 : 0))
}
