/*
 * Holds the geometry of turned elements: reading their angle, snapping it to quarter turns, and
 * finding the space and the places a turned box takes. An element's x and y describe it before it
 * is turned about its centre, and y grows downwards, so positive angles run clockwise. Angles are
 * first brought to whole degrees from 0 to 359.
 */
import type { BarcodeTemplateElement, Orientation } from '../../../../../common/labels/template'
import { numberOf } from './units'

type Turned = Pick<BarcodeTemplateElement, 'rotation' | 'rotation_deg'>
type Sized = Turned & Pick<BarcodeTemplateElement, 'width' | 'height'>

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

/**
 * The order matters: a letter's index times 90 is its angle.
 */
const ORIENTATIONS: readonly Orientation[] = ['N', 'R', 'I', 'B']

/**
 * The second remainder lifts negative angles: -90 becomes 270. Rounding comes first, so 359.6
 * becomes 0.
 */
export const toFullCircle = (degrees: number) => ((Math.round(degrees) % 360) + 360) % 360

export const toRadians = (degrees: number) => (degrees * Math.PI) / 180

/**
 * An unknown letter has index -1 and counts as no turn.
 */
const degreesOf = (letter: Orientation = 'N') => Math.max(0, ORIENTATIONS.indexOf(letter)) * 90

/** 0 to 359. */
export const getRotationDegrees = (element: Turned) =>
  toFullCircle(numberOf(element.rotation_deg, degreesOf(element.rotation)))

/** The nearest quarter turn: printers know no others. */
export const rotationToZplOrientation = (degrees: number): Orientation =>
  ORIENTATIONS[Math.round(toFullCircle(degrees) / 90)] ?? 'N'

export const getElementOrientation = (element: Turned) =>
  rotationToZplOrientation(getRotationDegrees(element))

/**
 * The angle that a printer can really give: 50 becomes 90, and 315 goes round to 0.
 */
export const getQuarterTurnDegrees = (element: Turned) => degreesOf(getElementOrientation(element))

/**
 * The upright frame around the turned box: 40 by 10 turned by 90 degrees needs 10 by 40.
 */
export function getRotatedSize(width: number, height: number, degrees: number) {
  const angle = toRadians(toFullCircle(degrees))
  // Rounded, so that a quarter turn only swaps the sides.
  const share = (value: number) => Math.round(Math.abs(value) * 1e12) / 1e12
  const [cos, sin] = [share(Math.cos(angle)), share(Math.sin(angle))]
  const [across, down] = [Math.max(0, numberOf(width)), Math.max(0, numberOf(height))]
  return { width: across * cos + down * sin, height: across * sin + down * cos }
}

/** Where the centre of a part, given from the box's own corner, comes to lie when the box is turned. */
export function turnedCentre(box: Box, part: Box, degrees: number) {
  const [cos, sin] = [Math.cos(toRadians(degrees)), Math.sin(toRadians(degrees))]
  // The way from the box's centre to the part's centre, which is what gets turned. A 4 by 2 part
  // in the corner of a 20 by 10 box has -8 and -4; at 90 degrees its centre lands at 14 and -3
  // from the box's corner.
  const dx = part.x + (part.width - box.width) / 2
  const dy = part.y + (part.height - box.height) / 2
  return { x: box.x + box.width / 2 + dx * cos - dy * sin, y: box.y + box.height / 2 + dx * sin + dy * cos }
}

/** The places at which the turned box stays inside its cell. */
export function getElementPositionBounds(element: Sized, cellWidth: number, cellHeight: number) {
  const turned = getRotatedSize(element.width, element.height, getRotationDegrees(element))
  const range = (side: number, turnedSide: number, room: number) => {
    // These are places for the unturned corner, so they may be negative: 40 by 10 turned by 90
    // degrees in a cell 50 wide can have x from -15 to 25.
    const ends = [(turnedSide - side) / 2, room - (turnedSide + side) / 2]
    // For a box larger than its cell the two ends change places, and sorting keeps the minimum
    // below the maximum.
    return [Math.min(...ends), Math.max(...ends)] as const
  }
  const [minX, maxX] = range(numberOf(element.width), turned.width, cellWidth)
  const [minY, maxY] = range(numberOf(element.height), turned.height, cellHeight)
  return { minX, maxX, minY, maxY }
}
