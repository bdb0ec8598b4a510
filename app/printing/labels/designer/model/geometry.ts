import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../../common/labels/template'
import {
  getElementPositionBounds,
  getQuarterTurnDegrees,
  getRotatedSize,
  getRotationDegrees,
  rotationToZplOrientation,
  toFullCircle,
} from '../../engine/layout/rotation'
import { within } from '../../engine/layout/units'

type Element = BarcodeTemplateElement
type Cell = Pick<BarcodeTemplateV2, 'cell_width' | 'cell_height'>
export type Point = { x: number; y: number }
export type Box = Point & { width: number; height: number }
export type ResizeMode = 'resize-n' | 'resize-s' | 'resize-e' | 'resize-w' | 'resize-se'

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
  return { ...element, x: tidy(within(minX, element.x, maxX)), y: tidy(within(minY, element.y, maxY)) }
}

/** As far towards the offset as the whole group can go. Where it has no common room, it stays. */
export function clampGroupOffset(elements: Element[], offset: Point, cell: Cell): Point {
  const along = (axis: 'x' | 'y', min: 'minX' | 'minY', max: 'maxX' | 'maxY') => {
    const low = tidy(Math.max(...elements.map(one => boundsOf(one, cell)[min] - one[axis])))
    const high = tidy(Math.min(...elements.map(one => boundsOf(one, cell)[max] - one[axis])))
    return elements.length === 0 || low > high ? 0 : within(low, offset[axis], high)
  }
  return { x: along('x', 'minX', 'maxX'), y: along('y', 'minY', 'maxY') }
}

export const rectFromPoints = (a: Point, b: Point): Box => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(b.x - a.x),
  height: Math.abs(b.y - a.y),
})

/** The upright box around an element that may be turned by any angle. */
function turnedBox(element: Element): Box {
  const { width, height } = getRotatedSize(element.width, element.height, getRotationDegrees(element))
  const [x, y] = [element.x + (element.width - width) / 2, element.y + (element.height - height) / 2]
  return { x, y, width, height }
}

/** What lies beyond the edge is cut off, or printed onto the next sticker. */
export function leavesLabel(element: Element, cell: Cell): boolean {
  const { x, y, width, height } = turnedBox(element)
  const most = 0.01
  return Math.min(x, y) < -most || x + width > cell.cell_width + most || y + height > cell.cell_height + most
}

/** The ids of the elements whose turned box the rectangle touches. */
export function elementsInRect(elements: Element[], rect: Box): string[] {
  const isTouched = (element: Element) => {
    const { x, y, width, height } = turnedBox(element)
    return (
      x <= rect.x + rect.width && x + width >= rect.x && y <= rect.y + rect.height && y + height >= rect.y
    )
  }
  return elements.filter(isTouched).map(element => element.id)
}

const DRAGGED_ENDS: Record<ResizeMode, readonly [across: number, down: number]> = {
  'resize-n': [0, -1],
  'resize-s': [0, 1],
  'resize-e': [1, 0],
  'resize-w': [-1, 0],
  'resize-se': [1, 1],
}

/** A box of the element as it is seen on the label: an upright one is as wide as it is high. The same leads back. */
function asSeen(element: Element, { x, y, width, height }: Box = element): Box {
  if (getQuarterTurnDegrees(element) % 180 === 0) return { x, y, width, height }
  const aside = (width - height) / 2
  return { x: tidy(x + aside), y: tidy(y - aside), width: height, height: width }
}

/** How wide and how high it can become where it stands. */
export function getRoom(element: Element, cell: Cell): Box {
  const { x, y } = asSeen(element)
  return asSeen(element, { x, y, width: tidy(cell.cell_width - x), height: tidy(cell.cell_height - y) })
}

/** The corner that is seen at the top left keeps its place. */
export function withSize(element: Element, size: Partial<Box>): Box {
  const { width, height } = asSeen(element, { ...element, ...size })
  return asSeen(element, { ...asSeen(element), width, height })
}

/** At least 1 mm stays, the opposite edge keeps its place, and the dragged one stops at the cell's border. */
export function resize(start: Element, mode: ResizeMode, by: Point, cell: Cell, isSnapping: boolean): Box {
  const snap = (mm: number) => snapTo(mm, isSnapping)
  /** `end` is 1 when the far end of the side is dragged, and -1 for the near one. */
  function drag(end: number, near: number, length: number, mm: number, room: number) {
    if (end > 0) return [near, snap(within(1, length + mm, room - near))] as const
    const moved = end < 0 ? snap(within(0, near + mm, near + length - 1)) : near
    return [moved, tidy(near + length - moved)] as const
  }

  // The handles turn with the element: at 90° the right one is at the bottom.
  const quarters = getQuarterTurnDegrees(start) / 90
  let [across, down] = DRAGGED_ENDS[mode]
  for (let turn = 0; turn < quarters; turn++) [across, down] = [-down, across]
  const seen = asSeen(start)
  const [x, width] = drag(across, seen.x, seen.width, by.x, cell.cell_width)
  const [y, height] = drag(down, seen.y, seen.height, by.y, cell.cell_height)
  return asSeen(start, { x, y, width, height })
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
  const turn = ((angleOf(to) - angleOf(from)) * 180) / Math.PI
  return turnedTo(toFullCircle(getRotationDegrees(start) + turn))
}
