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

/** Nearer to each other than this, two heaps of pixels are the noise of one. */
const LEAST_CONTRAST = 24

/** The brightness that parts the two heaps of these pixels best: where they differ most from each other. */
function brightnessBetween(lights: Uint8Array): number {
  const counts = Array<number>(256).fill(0)
  for (const light of lights) counts[light] = (counts[light] ?? 0) + 1
  const whole = counts.reduce((sum, count, light) => sum + count * light, 0)
  let [dark, darkSum, greatest, first, last, contrast] = [0, 0, 0, 0, 0, 0]
  for (const [light, count] of counts.entries()) {
    dark += count
    darkSum += count * light
    const others = lights.length - dark
    if (!dark || !others) continue
    const apart = (whole - darkSum) / others - darkSum / dark
    const between = apart ** 2 * dark * others
    if (between > greatest) [greatest, first, contrast] = [between, light, apart]
    if (between === greatest) last = light
  }
  return contrast < LEAST_CONTRAST ? MID_GREY : (first + last) / 2
}

/** A lighter grey is a shadow, or paper in bad light. */
const LIGHTEST_GREY = 160
/** How strong a colour prints. */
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
function hasWordsOnField(data: Uint8ClampedArray, lights: Uint8Array): boolean {
  let [edges, onField] = [0, 0]
  for (const [pixel, light] of lights.entries()) {
    if (light >= MID_GREY || (lights[pixel + 1] ?? 0) < MID_GREY) continue
    edges++
    const beside = pixel + BESIDE
    if (colourAt(data, beside * 4) > LEAST_FIELD_COLOUR || (lights[beside] ?? 255) < LIGHTEST_GREY) onField++
  }
  return onField > edges / 5
}

/** Red letters on black, or black ones on red: what is less dark stays free where it lies between what is darker. */
function partDarkFromDark(ink: Uint8Array, lights: Uint8Array): void {
  const limit = brightnessBetween(lights.filter(light => light < MID_GREY))
  let start = 0
  for (let pixel = 0; pixel <= lights.length; pixel++) {
    const light = lights[pixel] ?? 0
    if (light >= limit && light < MID_GREY) continue
    if (light < limit && (lights[start - 1] ?? 0) < limit) ink.fill(0, start, pixel)
    start = pixel + 1
  }
}

/**
 * Which pixels a printer without colours prints: 1 for each that it does. That is what is dark, and what is coloured
 * or grey beside it; a picture in light colours alone prints too.
 */
export function inkOf({ data }: Pick<ImageData, 'data'>): Uint8Array {
  const lights = Uint8Array.from({ length: data.length / 4 }, (_, index) => lightAt(data, index * 4))
  const darkShare = lights.filter(light => light < MID_GREY).length / lights.length
  if (darkShare < LEAST_DARK_SHARE) {
    const limit = Math.min(LIGHTEST_INK, brightnessBetween(lights))
    return lights.map(light => (light < limit ? 1 : 0))
  }
  const isOnField = hasWordsOnField(data, lights)
  const isInk = (light: number, pixel: number) =>
    isOnField ? light < MID_GREY : light < LIGHTEST_GREY || colourAt(data, pixel * 4) > LEAST_COLOUR
  const ink = lights.map((light, pixel) => (isInk(light, pixel) ? 1 : 0))
  partDarkFromDark(ink, lights)
  return ink
}
