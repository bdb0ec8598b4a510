/** Neighbours that are nearer to each other than this are shades of one surface. */
const LEAST_STEP = 12
/** Surfaces that are nearer to each other than this are the noise of one. */
const LEAST_CONTRAST = 24
/** A speck, or the soft edge of a letter, joins what is beside it: the smaller, the further it may differ. */
const SPECK = 200
/** Lighter than this may be the noise of a photo's white. */
const LIGHTEST_INK = 230
const MID_GREY = 128
/** For each of its pixels. With less, a surface is a blurred photo without any words. */
const LEAST_EDGES = 10
/** Marks with a lesser share of the edges are specks. */
const LEAST_SHARE = 0.05

/** How light a pixel is on white paper. */
function lightAt(data: Uint8ClampedArray, at: number): number {
  const light = 0.299 * (data[at] ?? 0) + 0.587 * (data[at + 1] ?? 0) + 0.114 * (data[at + 2] ?? 0)
  return 255 - ((255 - light) * (data[at + 3] ?? 0)) / 255
}

/** With `Math.min` each pixel becomes as dark as its darkest neighbour, with `Math.max` as light as the lightest. */
function spread(lights: Uint8Array, width: number, pick: typeof Math.min): Uint8Array {
  const inRows = lights.map((light, pixel) => {
    const before = pixel % width ? lights[pixel - 1] : light
    const after = (pixel + 1) % width ? lights[pixel + 1] : light
    return pick(light, before ?? light, after ?? light)
  })
  return inRows.map((light, pixel) =>
    pick(light, inRows[pixel - width] ?? light, inRows[pixel + width] ?? light),
  )
}

/** A pixel of a soft edge goes to the side that it is nearer to. */
function sharpen(lights: Uint8Array, width: number): Uint8Array {
  const [darkest, lightest] = [spread(lights, width, Math.min), spread(lights, width, Math.max)]
  return lights.map((light, pixel) => {
    const [dark, bright] = [darkest[pixel] ?? light, lightest[pixel] ?? light]
    if (bright - dark <= LEAST_STEP) return light
    return light - dark < bright - light ? dark : bright
  })
}

/** Parts of one colour or gradient: for each pixel the one that stands for its part. */
function findSurfaces(lights: Uint8Array, width: number): Int32Array {
  const joined = new Int32Array(lights.length).map((_, pixel) => pixel)
  const sizes = new Int32Array(lights.length).fill(1)
  function find(pixel: number): number {
    let at = pixel
    for (let up = joined[at] ?? at; up !== at; up = joined[at] ?? at) {
      joined[at] = joined[up] ?? up
      at = up
    }
    return at
  }
  function join(pixel: number, next: number, step: number): void {
    const [one, other] = [find(pixel), find(next)]
    const isSmaller = (sizes[one] ?? 0) < (sizes[other] ?? 0)
    const [small, large] = isSmaller ? [one, other] : [other, one]
    if (one === other || step > LEAST_STEP + speck / (sizes[small] ?? 1)) return
    joined[small] = large
    sizes[large] = (sizes[large] ?? 0) + (sizes[small] ?? 0)
  }
  const speck = Math.min(SPECK, lights.length / 250)
  const edges: { pixel: number; next: number; step: number }[] = []
  for (let pixel = 0; pixel < lights.length; pixel++) {
    for (const next of neighboursAfter(pixel, width, lights.length)) {
      const step = Math.abs((lights[pixel] ?? 0) - (lights[next] ?? 0))
      if (step > LEAST_STEP) edges.push({ pixel, next, step })
      else join(pixel, next, step)
    }
  }
  // A soft edge belongs to the side that it is nearer to.
  for (const { pixel, next, step } of edges.sort((a, b) => a.step - b.step)) join(pixel, next, step)
  return joined.map((_, pixel) => find(pixel))
}

/** The one to its right and the one below it. */
function neighboursAfter(pixel: number, width: number, size: number): number[] {
  const below = pixel + width < size ? [pixel + width] : []
  return (pixel + 1) % width ? [pixel + 1, ...below] : below
}

interface Surface {
  light: number
  size: number
  left: number
  right: number
  top: number
  bottom: number
  /** How long and strong its edges are: to the marks on it, and to what it lies on or beside. */
  marks: { darker: number; lighter: number }
  ground: { darker: number; lighter: number }
}

function measure(surfaceOf: Int32Array, lights: Uint8Array, width: number): Map<number, Surface> {
  const surfaces = new Map<number, Surface>()
  surfaceOf.forEach((name, pixel) => {
    const [x, y] = [pixel % width, Math.floor(pixel / width)]
    const surface = surfaces.get(name) ?? {
      ...{ light: 0, size: 0, left: x, right: x, top: y, bottom: y },
      marks: { darker: 0, lighter: 0 },
      ground: { darker: 0, lighter: 0 },
    }
    if (surface.size === 0) surfaces.set(name, surface)
    surface.size++
    surface.light += ((lights[pixel] ?? 0) - surface.light) / surface.size
    surface.left = Math.min(surface.left, x)
    surface.right = Math.max(surface.right, x)
    surface.bottom = y
  })
  return surfaces
}

const liesOn = (mark: Surface, ground: Surface) =>
  mark.left > ground.left && mark.right < ground.right && mark.top > ground.top && mark.bottom < ground.bottom

function addEdge(surface: Surface, other: Surface): void {
  const contrast = surface.light - other.light
  if (Math.abs(contrast) < LEAST_CONTRAST) return
  const edges = liesOn(other, surface) ? surface.marks : surface.ground
  // Squared, so that a shadow belongs to the paper around it and not to its letter.
  edges[contrast > 0 ? 'darker' : 'lighter'] += contrast ** 2
}

/** It differs from the marks on it, and where it has none, from what it lies on. */
function doesPrint({ light, size, marks, ground }: Surface, lightHere: number): boolean {
  if (light >= LIGHTEST_INK) return false
  const [ofMarks, ofGround] = [marks.darker + marks.lighter, ground.darker + ground.lighter]
  if (ofMarks + ofGround < size * LEAST_EDGES) return lightHere < MID_GREY
  if (ofMarks > ofGround * LEAST_SHARE) return marks.lighter > ofMarks * LEAST_SHARE
  return ground.lighter > ground.darker
}

/**
 * Which pixels a printer without colours prints: 1 for each that it does. Words and signs can be read on whatever they
 * stand: either they print or their ground does, or a free line parts them.
 */
export function inkOf({ data, width }: Pick<ImageData, 'data' | 'width'>): Uint8Array {
  let lights: Uint8Array = new Uint8Array(data.length / 4).map((_, pixel) => lightAt(data, pixel * 4))
  // A small picture that was enlarged has edges of several pixels.
  for (let time = 0; time < 3; time++) lights = sharpen(lights, width)
  const surfaceOf = findSurfaces(lights, width)
  const surfaces = measure(surfaceOf, lights, width)
  surfaceOf.forEach((name, pixel) => {
    for (const next of neighboursAfter(pixel, width, lights.length)) {
      const other = surfaceOf[next] ?? name
      if (other === name) continue
      const [here, there] = [surfaces.get(name), surfaces.get(other)]
      if (!here || !there) continue
      addEdge(here, there)
      addEdge(there, here)
    }
  })
  const printed = lights.map((light, pixel) => {
    const surface = surfaces.get(surfaceOf[pixel] ?? pixel)
    return surface && doesPrint(surface, light) ? surface.light : 255
  })
  const darkestBeside = spread(printed, width, Math.min)
  return printed.map((light, pixel) =>
    light < 255 && light - (darkestBeside[pixel] ?? 0) < LEAST_CONTRAST ? 1 : 0,
  )
}
