import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { getCellBorderGeometry, getCellSize } from './layout/cellGrid'
import { hasLetters, isSymbol, type LabelElement, type TextOf } from './layout/element'
import { flattenTemplateElements } from './layout/flatten'
import { loadLabelFonts } from './layout/fonts'
import { getQuarterTurnDegrees, getRotationDegrees, toRadians } from './layout/rotation'
import { withoutRepeatedCode } from './layout/symbols'
import { LABEL_DOTS_PER_MM, numberOf } from './layout/units'
import { loadBarGenerator, paintBarcode, paintQr, showsRealBars } from './paint/paintSymbols'
import { paintText } from './paint/paintText'
import { loadPicture, paintPicture } from './paint/pictures'
import { clipTo, type Surface } from './paint/surface'

/**
 * A `preview` is the sticker as it comes out. The `designer` also sees what is switched off, dimmed. The picture for
 * a `printer` lacks the codes and the border, which it draws itself.
 */
export type PaintFor = 'preview' | 'designer' | 'printer'

const dots = (mm: unknown) => numberOf(mm) * LABEL_DOTS_PER_MM

function partsOf({ elements }: BarcodeTemplateV2, textOf: TextOf, purpose: PaintFor): LabelElement[] {
  if (purpose !== 'designer') return flattenTemplateElements(elements, textOf)
  return (elements ?? []).flatMap(element => {
    if (element.enabled !== false) return flattenTemplateElements([element], textOf)
    const parts = flattenTemplateElements([{ ...element, enabled: true }], textOf)
    return parts.map(part => ({ ...part, enabled: false }))
  })
}

/**
 * Loads the fonts and pictures that `paintCell` needs, for one cell or for many with different texts. A screen paints
 * at once and again after this; a print waits for it. Fails only for text boxes that are nested too deep.
 */
export async function prepareCell(
  template: BarcodeTemplateV2,
  texts: TextOf | readonly TextOf[],
  purpose: PaintFor = 'preview',
): Promise<void> {
  const parts = partsOf(template, () => '', purpose)
  const written = [texts]
    .flat()
    .flatMap(textOf => parts.filter(hasLetters).map(part => [part, textOf(part) ?? ''] as const))
  await Promise.allSettled([
    loadLabelFonts(written),
    ...parts.filter(part => part.type === 'image').map(loadPicture),
    purpose !== 'printer' && parts.some(showsRealBars) && loadBarGenerator(),
  ])
}

/**
 * The one painter of labels, for the designer, thumbnails and the printer. It paints a cell on white with its corner
 * at the context's origin. Throws a `Refusal` for text boxes that are nested too deep.
 */
export function paintCell(
  context: Surface,
  template: BarcodeTemplateV2,
  pxPerMm: number,
  textOf: TextOf,
  purpose: PaintFor = 'preview',
): void {
  const parts = withoutRepeatedCode(partsOf(template, textOf, purpose))
  const { width, height } = getCellSize(template)
  context.save()
  // All is laid out in printer dots, so that lines break at the same word at every zoom.
  context.scale(pxPerMm / LABEL_DOTS_PER_MM, pxPerMm / LABEL_DOTS_PER_MM)
  clipTo(context, { width: dots(width), height: dots(height) })
  context.fillStyle = '#fff'
  context.fillRect(0, 0, dots(width), dots(height))
  for (const part of parts) {
    if (purpose === 'printer' && isSymbol(part)) continue
    context.save()
    paintElement(context, part, textOf(part) ?? '', purpose)
    context.restore()
  }
  const border = purpose !== 'printer' && getCellBorderGeometry(template)
  if (border) {
    const { inset, thickness } = border
    const edge = inset + thickness / 2
    context.strokeStyle = '#000'
    context.lineWidth = thickness
    context.strokeRect(edge, edge, border.width - thickness, border.height - thickness)
  }
  context.restore()
}

/** A printer turns bars only by quarters, and QR codes not at all. */
function printedDegrees(element: LabelElement): number {
  if (element.type === 'qrcode') return 0
  return element.type === 'barcode' ? getQuarterTurnDegrees(element) : getRotationDegrees(element)
}

function paintElement(context: Surface, element: LabelElement, text: string, purpose: PaintFor): void {
  if (hasLetters(element) && !text) return
  const box = { width: dots(element.width), height: dots(element.height) }
  context.translate(dots(element.x) + box.width / 2, dots(element.y) + box.height / 2)
  context.rotate(toRadians(printedDegrees(element)))
  context.translate(-box.width / 2, -box.height / 2)
  if (element.enabled === false) context.globalAlpha *= 0.35
  if (element.show_background && !isSymbol(element)) {
    context.fillStyle = element.background_color || '#fff'
    context.fillRect(0, 0, box.width, box.height)
  }
  if (element.type === 'barcode') paintBarcode(context, element, text, box)
  else if (element.type === 'qrcode') paintQr(context, element, text, box)
  else if (element.type === 'image') paintPicture(context, element, box, purpose !== 'printer')
  else paintText(context, element, text, box)
}
