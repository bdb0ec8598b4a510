/*
 * Writes the queued stickers as ZPL pages, each with a header, its filled slots and a closing ^XZ.
 * One cursor into the entries runs on from page to page, so stickers keep the order of the queue.
 * The text is collected inside the generator and handed over only as its return value, so a caller
 * has to run it to the end.
 */
import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { buildZplTextHeader } from '../../../../../common/labels/zplText'
import {
  getCellBorderGeometry,
  getCellOrigin,
  getLastCellMarkerGeometry,
  getPageDots,
  getPrintableSlots,
} from '../layout/cellGrid'
import { mmToDots, numberOf, within } from '../layout/units'
import type { V2LabelQueueEntry } from '../queue'
import { field, type Point } from './zplFields'

function renderHeader(template: BarcodeTemplateV2, isImage: boolean): string {
  const { width, height } = getPageDots(template)
  // A missing darkness becomes 15, while 0 stays 0.
  const darkness = within(0, Math.round(numberOf(template.darkness, 15)), 30)
  // A speed that is missing or rounds to 0 becomes 4; a negative one is raised to 1.
  const speed = within(1, Math.round(numberOf(template.speed)) || 4, 14)
  const text = isImage ? '' : buildZplTextHeader(template)
  return `^XA\n^PON\n${text}~SD${darkness}\n^PR${speed}\n^PW${width}\n^LL${height}\n`
}

function renderCellBorder(template: BarcodeTemplateV2, { x, y }: Point): string {
  const border = getCellBorderGeometry(template)
  if (!border) return ''
  const { inset, width, height, thickness } = border
  return field({ x: x + inset, y: y + inset }, `^GB${width},${height},${thickness},B`)
}

function renderLastCellMarker(template: BarcodeTemplateV2, origin: Point): string {
  const mark = getLastCellMarkerGeometry(template)
  if (!mark) return ''
  const { x, y, size, line } = mark
  // Line width and colour follow the size in both commands, so one ending serves circle and box.
  const shape = mark.isCircle ? `^GC${size}` : `^GB${size},${size}`
  return field({ x: origin.x + x, y: origin.y + y }, `${shape},${line},B`)
}

/** A page takes its header and its marks from its first sticker's template. Pauses after every sticker. */
export function* writePages(
  entries: readonly V2LabelQueueEntry[],
  isImage: boolean,
  renderCell: (entry: V2LabelQueueEntry, origin: Point) => string,
): Generator<void, string> {
  let zpl = ''
  let next = 0
  for (let first = entries[0]; first; first = entries[next]) {
    const { template } = first
    let marks = ''
    zpl += renderHeader(template, isImage)
    for (const slot of getPrintableSlots(template)) {
      // The cursor also moves when no entry is left, which ends the outer loop too: with 5
      // stickers on pages of 3 slots, the second page stops at its third slot.
      const entry = entries[next++]
      if (!entry) break
      const { x, y } = getCellOrigin(entry.template, slot)
      const origin = { x: mmToDots(x), y: mmToDots(y) }
      zpl += renderCell(entry, origin) + renderCellBorder(entry.template, origin)
      const mark = entry.label.is_last_item_sticker ? renderLastCellMarker(template, origin) : ''
      // After all pictures, of which none may cover a mark.
      if (isImage) marks += mark
      else zpl += mark
      yield
    }
    zpl += `${marks}^XZ\n`
  }
  return zpl
}
