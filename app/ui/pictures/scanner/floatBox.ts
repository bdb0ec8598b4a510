import { readRecordSetting } from '../../../foundation/settingsStore'

/** Left edge, top edge and width, in pixels. */
export interface ScanFloatBox {
  x: number
  y: number
  w: number
}

/** One place for all slots of a device: it is where the cashier's hand is not. */
const KEY = 'tavro_pv_scan_float_box'
const EDGE = 8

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

export function loadScanFloatBox(): ScanFloatBox {
  const { x, y, w } = readRecordSetting(KEY)
  const isSound = typeof x === 'number' && typeof y === 'number' && typeof w === 'number'
  return insideWindow(isSound ? { x, y, w } : { x: innerWidth - 168 - 12, y: 68, w: 168 })
}

export function saveScanFloatBox(box: ScanFloatBox): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(box))
  } catch {
    // It opens at its usual place next time.
  }
}
