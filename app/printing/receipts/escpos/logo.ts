import type { PaperWidth } from '../../../../common/receipt/paper'
import type { LogoBitmap, ReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { rasterCommand } from './commands'
import { DOTS } from './drawing'

const isByte = (value: unknown) => Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 255

/** The stored bitmap, checked: a wrong length would make the printer read text as dots. */
export function readLogoBitmap(stored: unknown): LogoBitmap | null {
  if (typeof stored !== 'object' || stored === null) return null
  const logo = stored as Partial<Record<keyof LogoBitmap, unknown>> // every field is checked below
  const width = Number(logo.width ?? Number(logo.bytesPerRow) * 8)
  const height = Number(logo.height)
  const bytesPerRow = Number(logo.bytesPerRow ?? Math.ceil(width / 8))
  const isSound = Number.isInteger(width) && width > 0 && Number.isInteger(height) && height > 0
  if (!isSound || height > 0xffff || bytesPerRow !== Math.ceil(width / 8)) return null
  // JSON has turned the bytes into a list, or into a record by position.
  const bytes = Object.values(logo.data ?? {}).slice(0, bytesPerRow * height)
  if (bytes.length < bytesPerRow * height || !bytes.every(isByte)) return null
  return { width, height, bytesPerRow, data: Uint8Array.from(bytes) }
}

/** Keeps the proportions; a dot is black when one that it stands for was. */
function downscaleLogoData(logo: LogoBitmap, maxWidth: number): LogoBitmap {
  if (logo.width <= maxWidth) return logo
  const scale = maxWidth / logo.width
  const height = Math.max(1, Math.round(logo.height * scale))
  const bytesPerRow = Math.ceil(maxWidth / 8)
  const data = new Uint8Array(bytesPerRow * height)
  for (let y = 0; y < logo.height; y++) {
    for (let x = 0; x < logo.width; x++) {
      if (!((logo.data[y * logo.bytesPerRow + (x >> 3)] ?? 0) & (0x80 >> (x & 7)))) continue
      const [column, row] = [Math.floor(x * scale), Math.min(height - 1, Math.floor(y * scale))]
      const index = row * bytesPerRow + (column >> 3)
      data[index] = (data[index] ?? 0) | (0x80 >> (column & 7))
    }
  }
  return { width: maxWidth, height, bytesPerRow, data }
}

/** The shop's logo as a print command; null without one. */
export function logoCommand(settings: ReceiptSettings, paper: PaperWidth): Uint8Array | null {
  const logo = settings.show_logo ? readLogoBitmap(settings.logo_data) : null
  if (!logo) return null
  const fitting = downscaleLogoData(logo, Math.min(DOTS[paper], settings.logo_print_width))
  return rasterCommand(fitting.bytesPerRow, fitting.data)
}
