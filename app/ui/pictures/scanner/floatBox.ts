import { deviceSetting } from '../../../foundation/deviceSetting'

/** Left edge, top edge and width, in pixels. */
interface ScanFloatBox {
  x: number
  y: number
  w: number
}

const EDGE = 8

/** Where the cashier has put it; one place for all slots of a device. */
export const scanFloatBox = deviceSetting('tavro_pv_scan_float_box', (stored): ScanFloatBox => {
  const { x, y, w } = Object(stored)
  return [x, y, w].every(Number.isFinite) ? { x, y, w } : { x: innerWidth - 168 - 12, y: 68, w: 168 }
})

export const heightOf = (width: number) => Math.round((width * 9) / 16)
const between = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most))

export function insideWindow({ x, y, w }: ScanFloatBox): ScanFloatBox {
  const width = between(160, w, 320)
  return {
    x: between(EDGE, x, innerWidth - width - EDGE),
    y: between(EDGE, y, innerHeight - heightOf(width) - EDGE),
    w: width,
  }
}

/** Larger or smaller around its middle. */
export function pinched({ x, y, w }: ScanFloatBox, scale: number): ScanFloatBox {
  const width = insideWindow({ x, y, w: w * scale }).w
  return { x: x + (w - width) / 2, y: y + (heightOf(w) - heightOf(width)) / 2, w: width }
}
