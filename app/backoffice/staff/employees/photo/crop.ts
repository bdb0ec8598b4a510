export interface Point {
  x: number
  y: number
}

/** The part of a photo that is kept, in fractions of its width and height. */
export interface CropBox extends Point {
  width: number
  height: number
}

/** Width by height. */
export interface Ratios {
  image: number
  frame: number
}

export const MAX_PHOTO_ZOOM = 3.5
export const CROP_CENTER_ANCHOR: Point = { x: 0.5, y: 0.5 }
export const WHOLE_PHOTO: CropBox = { x: 0, y: 0, width: 1, height: 1 }

export const within = (value: number, lowest: number, highest: number) =>
  Math.min(highest, Math.max(lowest, value))

/** At zoom 1 the largest box of the frame's form. Its `anchor` lies on `point`, as far as the photo reaches. */
export function placeCropBox(
  { image, frame }: Ratios,
  zoom: number,
  point: Point,
  anchor = CROP_CENTER_ANCHOR,
): CropBox {
  const [width, height] = [Math.min(1, frame / image) / zoom, Math.min(1, image / frame) / zoom]
  return {
    x: within(point.x - width * anchor.x, 0, 1 - width),
    y: within(point.y - height * anchor.y, 0, 1 - height),
    width,
    height,
  }
}

export function cropBoxAnchorPoint({ x, y, width, height }: CropBox, anchor = CROP_CENTER_ANCHOR): Point {
  return { x: x + width * anchor.x, y: y + height * anchor.y }
}

/** The middle of the fingers, and how far they are spread. */
export function pointerCentroid(pointers: readonly Point[]): Point & { radius: number } {
  const mean = (of: (pointer: Point) => number) =>
    pointers.reduce((sum, one) => sum + of(one), 0) / pointers.length
  const [x, y] = [mean(one => one.x), mean(one => one.y)]
  return { x, y, radius: Math.sqrt(mean(one => (one.x - x) ** 2 + (one.y - y) ** 2)) }
}

/** The size of the stored photo, which is never enlarged. */
export function croppedSize(natural: { width: number; height: number }, box: CropBox, longestSide: number) {
  const [width, height] = [natural.width * box.width, natural.height * box.height]
  const scale = Math.min(1, longestSide / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}
