import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { getCellDots } from '../layout/cellGrid'
import type { TextOf } from '../layout/element'
import { LABEL_DOTS_PER_MM } from '../layout/units'
import { createSurface } from '../paint/surface'
import { paintCell } from '../paintCell'
import type { V2LabelQueueEntry } from '../queue'

const HEX = Array.from({ length: 256 }, (_, byte) => byte.toString(16).toUpperCase().padStart(2, '0'))

/** A picture as a graphic field: a bit a dot, the leftmost highest, black where it is darker than mid-grey. */
export function imageToGfa({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): string {
  const bytesPerRow = Math.ceil(width / 8)
  const bytes: (string | undefined)[] = []
  for (let y = 0; y < height; y++) {
    for (let first = 0; first < width; first += 8) {
      let byte = 0
      for (let bit = 0; bit < 8 && first + bit < width; bit++) {
        const at = (y * width + first + bit) * 4
        if ((data[at] ?? 0) + (data[at + 1] ?? 0) + (data[at + 2] ?? 0) < 3 * 128) byte |= 0x80 >> bit
      }
      bytes.push(HEX[byte])
    }
  }
  return `^GFA,${bytes.length},${bytes.length},${bytesPerRow},${bytes.join('')}`
}

/**
 * Gives each sticker of one run its graphic field. A product's stickers follow each other, so each template keeps
 * one surface and the picture that it painted last.
 */
export function imageCells(
  textsOf: (entry: V2LabelQueueEntry) => TextOf,
): (entry: V2LabelQueueEntry) => string {
  const last = new Map<
    BarcodeTemplateV2,
    { context: OffscreenCanvasRenderingContext2D; says: string; gfa: string }
  >()
  return entry => {
    const { template, label } = entry
    const says = JSON.stringify({ ...label, is_last_item_sticker: undefined })
    const kept = last.get(template)
    if (kept?.says === says) return kept.gfa

    const size = getCellDots(template)
    const context = kept?.context ?? createSurface(size)
    paintCell(context, template, LABEL_DOTS_PER_MM, textsOf(entry), 'printer')
    const gfa = imageToGfa(context.getImageData(0, 0, size.width, size.height))
    last.set(template, { context, says, gfa })
    return gfa
  }
}
