/*
 * Prepares pictures for the voucher design. A chosen file is shrunk and becomes a data URL, while
 * a logo is drawn on a canvas and has its flat surroundings cleared. Logos are cached by source as
 * promises, so that calls made at the same time share one piece of work.
 */
import { Refusal } from '../../../../../common/refusal'
import { type ShrinkOptions, shrinkPicture } from '../../../../foundation/pictures/shrinkPicture'
import { readDataUrl } from '../../../../foundation/readDataUrl'
import { clearFlatBackground } from './flatBackground'

const UNREADABLE = 'Could not read that image'
const LONGEST_LOGO_SIDE = 520

function drawingSurface(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error(UNREADABLE)
  return context
}

/** Small enough to lie inside the design. */
export async function importImageFile(file: File, size: ShrinkOptions): Promise<string> {
  if (!file.type.startsWith('image/')) throw new Refusal('Choose an image file')
  const small = await shrinkPicture(file, size)
  // Getting the very same file back is treated as a failed read.
  if (small === file) throw new Refusal(UNREADABLE)
  return readDataUrl(small, UNREADABLE)
}

const cleared = new Map<string, Promise<string>>()

/** A logo that cannot be read, or has no flat background, comes back as it is. */
export function makeLogoTransparent(source: string): Promise<string> {
  // At 13 entries a new source empties the whole cache; callers already waiting keep their
  // promise. A failure is cached too, as the unchanged source.
  if (!cleared.has(source) && cleared.size > 12) cleared.clear()
  const logo = cleared.get(source) ?? withoutBackground(source).catch(() => source)
  cleared.set(source, logo)
  return logo
}

async function withoutBackground(source: string): Promise<string> {
  // `crossOrigin` has to be set before `src` starts the load, or a logo from another origin would
  // make `getImageData` throw.
  const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src: source })
  await image.decode()
  // Shrinks but never enlarges: 1040 × 260 becomes 520 × 130. A very thin side stays at least 1
  // pixel, since a canvas without area has no pixels to read.
  const scale = Math.min(1, LONGEST_LOGO_SIDE / Math.max(image.width, image.height))
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  const [width, height] = [scaled(image.width), scaled(image.height)]
  const context = drawingSurface(width, height)
  context.drawImage(image, 0, 0, width, height)
  const pixels = context.getImageData(0, 0, width, height)
  if (!clearFlatBackground(pixels)) return source
  context.putImageData(pixels, 0, 0)
  return context.canvas.toDataURL()
}
