import { Refusal } from '../../../common/refusal'
import { inkOf } from '../../foundation/pictures/inkOf'
import { shrinkPicture } from '../../foundation/pictures/shrinkPicture'
import { readDataUrl } from '../../foundation/readDataUrl'
import { readLogoBitmap } from '../../printing/receipts/escpos/logo'

export interface Logo {
  /** As it is printed; `readLogoBitmap` checks it. */
  logo_data: unknown
  /** At its printed size, still in colour. */
  logo_preview: string | null
  logo_original_dataurl: string | null
}

export const NO_LOGO: Logo = { logo_data: null, logo_preview: null, logo_original_dataurl: null }

const MOST_ROWS = 400
/** The template travels to every device of the business. */
const MOST_FILE_BYTES = 1024 * 1024
const UNREADABLE = 'Failed to load image'

export async function readLogoFile(file: Blob): Promise<string> {
  return readDataUrl(file.size > MOST_FILE_BYTES ? await shrinkPicture(file) : file, UNREADABLE)
}

/** The picture in dots, `width` to a row. One that would be too tall is squeezed, not narrowed. */
export async function processLogoAtWidth(source: string, width: number) {
  const image = Object.assign(new Image(), { src: source })
  await image.decode().catch(() => Promise.reject(new Refusal(UNREADABLE)))
  const height = Math.max(1, Math.min(MOST_ROWS, Math.floor((image.height * width) / image.width)))
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
  if (!context) throw new Refusal(UNREADABLE)
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  context.drawImage(image, 0, 0, width, height)

  const ink = inkOf(context.getImageData(0, 0, width, height))
  // Logos for dark pages are often white on nothing.
  if (!ink.includes(1))
    throw new Refusal('All of this picture is white or very light, and would not print. Choose a darker one.')
  const bytesPerRow = Math.ceil(width / 8)
  const data = Array<number>(bytesPerRow * height).fill(0)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const index = y * bytesPerRow + (x >> 3)
      if (ink[y * width + x]) data[index] = (data[index] ?? 0) | (0x80 >> (x & 7))
    }
  }
  return { logo_preview: context.canvas.toDataURL(), logo_data: { width, height, bytesPerRow, data } }
}

/**
 * The logo at this width; null where it has it already, or there is no picture to draw it from. Of a light logo earlier
 * versions kept no dots at all.
 */
export async function resizeLogo(logo: Logo, width: number) {
  const source = logo.logo_original_dataurl ?? logo.logo_preview
  const drawn = readLogoBitmap(logo.logo_data)
  if (!source || !logo.logo_data || (drawn?.width === width && drawn.data.some(Boolean))) return null
  return processLogoAtWidth(source, width).catch(error => {
    console.warn('Logo resize failed:', error)
    return null
  })
}
