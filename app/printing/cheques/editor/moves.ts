import {
  type ChequeFieldKey,
  type ChequeFieldPosition,
  type ChequeLayoutSettings,
  leafSizeOf,
} from '../../../../common/cheques/layout'

export const toTenth = (value: number) => Math.round(value * 10) / 10

export function withField(
  { fields }: ChequeLayoutSettings,
  key: ChequeFieldKey,
  changes: Partial<ChequeFieldPosition>,
) {
  return { fields: { ...fields, [key]: { ...fields[key], ...changes } } }
}

/** Nudges and drags keep a field on the leaf; typed figures are taken as they are. */
export function onLeaf(layout: ChequeLayoutSettings, x: number, y: number) {
  const { width, height } = leafSizeOf(layout)
  const within = (value: number, most: number) => Math.min(most, Math.max(0, toTenth(value)))
  return { x: within(x, width), y: within(y, height) }
}

/** `leaf` is the preview's box on the screen, at whatever size it is shown. */
export function pointerToChequeMm(layout: ChequeLayoutSettings, leaf: DOMRect, x: number, y: number) {
  const pixelsPerMm = leaf.width / leafSizeOf(layout).width
  return onLeaf(
    layout,
    (x - leaf.left) / pixelsPerMm - layout.print_offset_x_mm,
    (y - leaf.top) / pixelsPerMm - layout.print_offset_y_mm,
  )
}

export const steppedSize = (size: number, step: number) => Math.max(4, toTenth(size + step))
