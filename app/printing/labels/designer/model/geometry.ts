import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../../common/labels/template'
import {
  getElementPositionBounds,
  getRotatedSize,
  getRotationDegrees,
  rotationToZplOrientation,
} from '../../engine/layout/rotation'

type Element = BarcodeTemplateElement
type Cell = Pick<BarcodeTemplateV2, 'cell_width' | 'cell_height'>
export type Point = { x: number; y: number }
export type Box = Point & { width: number; height: number }
export type ResizeMode = 'resize-n' | 'resize-s' | 'resize-e' | 'resize-w' | 'resize-se'

export const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(high, value))

/** Sums of tenths would otherwise be stored, and shown, as 1.2000000000000002. */
export const tidy = (mm: number) => Math.round(mm * 1e6) / 1e6 + 0

export function snapTo(mm: number, isSnapping: boolean): number {
  const steps = isSnapping ? 10 : 100
  return Math.round(mm * steps) / steps
}

const boundsOf = (element: Element, cell: Cell) =>
  getElementPositionBounds(element, cell.cell_width, cell.cell_height)

export function keepInside(element: Element, cell: Cell): Element {
  const { minX, maxX, minY, maxY } = boundsOf(element, cell)
  return { ...element, x: tidy(clamp(element.x, minX, maxX)), y: tidy(clamp(element.y, minY, maxY)) }
}

/** As far towards the offset as the whole group can go. Where it has no common room, it stays. */
export function clampGroupOffset(elements: Element[], offset: Point, cell: Cell): Point {
  const along = (axis: 'x' | 'y', min: 'minX' | 'minY', max: 'maxX' | 'maxY') => {
    const low = tidy(Math.max(...elements.map(one => boundsOf(one, cell)[min] - one[axis])))
    const high = tidy(Math.min(...elements.map(one => boundsOf(one, cell)[max] - one[axis])))
    return elements.length === 0 || low > high ? 0 : clamp(offset[axis], low, high)
  }
  return { x: along('x', 'minX', 'maxX'), y: along('y', 'minY', 'maxY') }
}

export const rectFromPoints = (a: Point, b: Point): Box => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(b.x - a.x),
  height: Math.abs(b.y - a.y),
})

/** The ids of the elements whose turned box the rectangle touches. */
export function elementsInRect(elements: Element[], rect: Box): string[] {
  const isTouched = (element: Element) => {
    const { width, height } = getRotatedSize(element.width, element.height, getRotationDegrees(element))
    const [x, y] = [element.x + (element.width - width) / 2, element.y + (element.height - height) / 2]
    return (
      x <= rect.x + rect.width && x + width >= rect.x && y <= rect.y + rect.height && y + height >= rect.y
    )
  }
  return elements.filter(isTouched).map(element => element.id)
}

/** At least 1 mm stays, the opposite edge keeps its place, and the dragged one stops at the cell's border. */
export function resize(
  start: Box,
  mode: ResizeMode,
  by: Point,
  cell: Cell,
  isSnapping: boolean,
): Partial<Box> {
  const snap = (mm: number) => snapTo(mm, isSnapping)
  const width = snap(clamp(start.width + by.x, 1, cell.cell_width - start.x))
  const height = snap(clamp(start.height + by.y, 1, cell.cell_height - start.y))
  const x = snap(clamp(start.x + by.x, 0, start.x + start.width - 1))
  const y = snap(clamp(start.y + by.y, 0, start.y + start.height - 1))
  return {
    'resize-se': { width, height },
    'resize-e': { width },
    'resize-s': { height },
    'resize-w': { x, width: tidy(start.x + start.width - x) },
    'resize-n': { y, height: tidy(start.y + start.height - y) },
  }[mode]
}

/** Printer fonts turn by quarters only, so the nearest one is kept beside the angle. */
export const turnedTo = (degrees: number) => ({
  rotation_deg: degrees,
  rotation: rotationToZplOrientation(degrees),
})

/** The element turns as far as the pointer has gone around its centre. */
export function rotate(start: Element, from: Point, to: Point) {
  const angleOf = ({ x, y }: Point) =>
    Math.atan2(y - start.y - start.height / 2, x - start.x - start.width / 2)
  const degrees = Math.round(getRotationDegrees(start) + ((angleOf(to) - angleOf(from)) * 180) / Math.PI)
  return turnedTo(((degrees % 360) + 360) % 360)
}
