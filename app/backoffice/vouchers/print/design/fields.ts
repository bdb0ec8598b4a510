/*
 * Turns the sparse list of stored entries into the eight fields that are drawn, and holds the
 * edits made on them. resolveVoucherLayout first asks detectSampleLayout whether the list matches
 * a known layout. It then takes the places from that layout or, failing that, from the entries one
 * by one, and last gives automatic colours the one that suits the background. The edits return new
 * lists or objects and leave their input as it was.
 */
import { VOUCHER_BACKGROUNDS, voucherBackgroundPalette } from '../../../../../common/vouchers/backgrounds'
import { clamped, cleanColor, type StoredElement } from '../../../../../common/vouchers/printSettings'
import {
  type Align,
  BASE_PLACES,
  DEFAULT_LAYOUT,
  EARLIER_PLACES,
  FIELD_IDS,
  type FieldId,
  type Place,
  SAMPLE_LAYOUTS,
  type SampleLayout,
} from './sampleLayouts'

/** A field of the card, ready to be drawn. */
export type VoucherPrintElement = {
  id: FieldId
  label: string
  enabled: boolean
  x: number
  y: number
  w: number
  h: number
  font: number
  align: Align
  color: string
}

type Fields = readonly VoucherPrintElement[]
type Stored = readonly StoredElement[]

const WHITE = '#ffffff'
const LABELS: Record<FieldId, string> = {
  logo: 'Logo',
  store: 'Shop name',
  title: 'Title',
  amount: 'Amount',
  code: 'Code',
  expiry: 'Expiry',
  qr: 'QR code',
  note: 'Footer',
}
/** Pictures that were a little resized at an earlier base place still count as standing there. */
const SIZE_SLACK: Partial<Record<FieldId, number>> = { logo: 8, qr: 6 }

export const isTextField = (id: FieldId) => id !== 'logo' && id !== 'qr'

/** An empty id stands for a picture of the shop's own. */
export const automaticTextColor = (backgroundId: string) =>
  backgroundId ? voucherBackgroundPalette(backgroundId).ink : WHITE

/**
 * The ink of any background counts, not just the current one, so a colour stored under one
 * background gives way when another is chosen.
 */
const isAutomatic = (color: string) => color === WHITE || VOUCHER_BACKGROUNDS.some(({ ink }) => ink === color)

/**
 * Where an id occurs twice, the last entry counts.
 */
const entryOf = (list: Stored, id: FieldId) => list.findLast(entry => entry.id === id)

/**
 * An undefined value becomes NaN, for which no comparison holds, so an entry that lacks a measure
 * is never near. The odd 0.001 leaves room for floating-point error at a distance of 0.05.
 */
const isNear = (value: unknown, wanted: number) => Math.abs(Number(value) - wanted) <= 0.051

const startsAt = (entry: StoredElement, [x, y, , , , align]: Place) =>
  isNear(entry.x, x) && isNear(entry.y, y) && (entry.align ?? 'left') === align

function sitsAt(entry: StoredElement | undefined, place: Place): boolean {
  const [, , w, h, font] = place
  return (
    !!entry && startsAt(entry, place) && isNear(entry.w, w) && isNear(entry.h, h) && isNear(entry.font, font)
  )
}

function sitsAtEarlierPlace(entry: StoredElement, id: FieldId): boolean {
  // Without a slack the limit is 0 and nothing is below it, so text fields must match in full. A
  // logo of 33 by 44 is 6 off the former 27 by 38, which is within its 8; the font is not compared
  // on this way.
  const isClose = (value: unknown, wanted: number) => Math.abs(Number(value) - wanted) < (SIZE_SLACK[id] ?? 0)
  return EARLIER_PLACES[id].some(
    place =>
      sitsAt(entry, place) ||
      (startsAt(entry, place) && isClose(entry.w, place[2]) && isClose(entry.h, place[3])),
  )
}

function placeOf(entry: StoredElement | undefined, id: FieldId): Place {
  if (!entry || sitsAtEarlierPlace(entry, id)) return BASE_PLACES[id]
  const [x, y, w, h, font, baseAlign] = BASE_PLACES[id]
  // An entry that only hides or colours its field leaves it where it is.
  const align = entry.align ?? (entry.x === undefined ? baseAlign : 'left')
  // Each value is mended on its own: a number out of range goes to the nearest limit, and one that
  // cannot be read takes the base value. A font of 40 becomes 28, and "big" for the shop name
  // becomes 5.2.
  return [
    clamped(entry.x, 0, 96, x),
    clamped(entry.y, 0, 96, y),
    clamped(entry.w, 6, 100, w),
    clamped(entry.h, 5, 100, h),
    clamped(entry.font, 2, 28, font),
    align === 'center' || align === 'right' ? align : 'left',
  ]
}

function toField(
  id: FieldId,
  [x, y, w, h, font, align]: Place,
  entry: StoredElement = {},
): VoucherPrintElement {
  // Only an explicit false hides a field, so an entry without the flag is shown.
  const look = { enabled: entry.enabled !== false, color: cleanColor(entry.color, WHITE) }
  return { id, label: LABELS[id], x, y, w, h, font, align, ...look }
}

const normalizeVoucherElements = (list: Stored) =>
  FIELD_IDS.map(id => toField(id, placeOf(entryOf(list, id), id), entryOf(list, id)))

/** Nothing for a layout of the shop's own. */
export function detectSampleLayout(list: Stored): SampleLayout | undefined {
  // The raw entries are compared, so every field needs a complete entry here. Whether it is hidden
  // or coloured makes no difference.
  const sample = SAMPLE_LAYOUTS.find(({ places }) =>
    FIELD_IDS.every(id => sitsAt(entryOf(list, id), places[id])),
  )
  if (sample) return sample
  // An empty list, or one whose fields stand at base or earlier places, shows no choice of layout
  // and gets the default one.
  const isUntouched = normalizeVoucherElements(list).every(field => sitsAt(field, BASE_PLACES[field.id]))
  return isUntouched ? DEFAULT_LAYOUT : undefined
}

/** Hidden fields stay hidden, and colours stay. */
export const applySampleLayout = (list: Stored, { places }: SampleLayout) =>
  FIELD_IDS.map(id => toField(id, places[id], entryOf(list, id)))

export function resolveVoucherLayout(list: Stored, backgroundId: string): VoucherPrintElement[] {
  const sample = detectSampleLayout(list)
  const fields = sample ? applySampleLayout(list, sample) : normalizeVoucherElements(list)
  return fields.map(field =>
    isAutomatic(field.color) ? { ...field, color: automaticTextColor(backgroundId) } : field,
  )
}

export const patchVoucherField = (fields: Fields, id: FieldId, changes: Partial<VoucherPrintElement>) =>
  fields.map(field => (field.id === id ? { ...field, ...changes } : field))

export const colorAllText = (fields: Fields, color: string) =>
  fields.map(field => (isTextField(field.id) ? { ...field, color } : field))

/** Where the two limits cross, the edge of the cell wins. */
const between = (value: number, least: number, most: number) =>
  Math.round(Math.min(most, Math.max(least, value)) * 100) / 100

/**
 * A field 28 wide at x 70 that is moved by 50 stops at 72, where its right side meets the edge.
 */
export const movedBy = ({ x, y, w, h }: VoucherPrintElement, dx: number, dy: number) => ({
  x: between(x + dx, 0, 100 - w),
  y: between(y + dy, 0, 100 - h),
})

/**
 * The corner at x and y stays put. At x 95 only 5 is left, so the width becomes 5 although the
 * least is 8.
 */
export const resizedBy = ({ x, y, w, h }: VoucherPrintElement, dx: number, dy: number) => ({
  w: between(w + dx, 8, 100 - x),
  h: between(h + dy, 6, 100 - y),
})
