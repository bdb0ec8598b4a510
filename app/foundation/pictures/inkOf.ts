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
/** Past the soft edge of a letter, and before that of the next. */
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
    const near = lights.subarray(pixel + 1, pixel + 1 + BESIDE)
    const lightest = Math.max(...near)
    const ground = pixel + 1 + near.indexOf(lightest)
    if (colourAt(data, ground * 4) > LEAST_FIELD_COLOUR || lightest < LIGHTEST_GREY) onField++
  }
  return onField > edges / 5
}

/**
 * Red letters on black, or black ones on red: what is less dark stays free where it lies between what is darker, and
 * with it the rest of its surface.
 */
function partDarkFromDark(ink: Uint8Array, lights: Uint8Array, width: number): void {
  const limit = brightnessBetween(lights.filter(light => light < MID_GREY))
  const isLessDark = (pixel: number) => (lights[pixel] ?? 0) >= limit && (lights[pixel] ?? 0) < MID_GREY
  const free: number[] = []
  let start = 0
  for (let pixel = 0; pixel <= lights.length; pixel++) {
    if (isLessDark(pixel)) continue
    if ((lights[pixel] ?? 0) < limit && (lights[start - 1] ?? 0) < limit)
      for (let between = start; between < pixel; between++) free.push(between)
    start = pixel + 1
  }
  for (const pixel of free) ink[pixel] = 0
  for (const pixel of free) {
    const around = [pixel - width, pixel, pixel + width].flatMap(middle => [middle - 1, middle, middle + 1])
    // The soft edges of letters are no surface.
    if (!around.every(isLessDark)) continue
    for (const next of around) {
      if (ink[next]) free.push(next)
      ink[next] = 0
    }
  }
}

/**
 * Which pixels a printer without colours prints: 1 for each that it does. That is what is dark, and what is coloured
 * or grey beside it; a picture in light colours alone prints too.
 */
export function inkOf({ data, width }: Pick<ImageData, 'data' | 'width'>): Uint8Array {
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
  partDarkFromDark(ink, lights, width)
  return ink
}
