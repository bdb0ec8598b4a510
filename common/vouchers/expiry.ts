/*
 * Turns a length such as "3 Months" into a VoucherExpiry, and that with the day of sale into the
 * last valid day. Labels and separate unit and length values both pass through makeVoucherExpiry,
 * so the same limits hold for either.
 */
import { formatNumericDate } from '../time/dateDisplay'

export type ExpiryUnit = 'day' | 'week' | 'month' | 'year'

/** How long a voucher is valid from the day on which it is sold. */
export interface VoucherExpiry {
  id: string
  /** `printed`: it keeps the day that it was made with. */
  unit: ExpiryUnit | 'none' | 'printed'
  /**
   * Zero for `none` and `printed`, which have no length to add.
   */
  count: number
  label: string
}

export const VOUCHER_EXPIRY_LIMITS: Record<ExpiryUnit, number> = {
  day: 3650,
  week: 520,
  month: 120,
  year: 10,
}

export const DEFAULT_VOUCHER_EXPIRY: VoucherExpiry = {
  id: 'none',
  unit: 'none',
  count: 0,
  label: 'No expiry',
}

export const printedVoucherExpiry = (lastDay: string): VoucherExpiry => ({
  id: 'printed',
  unit: 'printed',
  count: 0,
  label: `until ${formatVoucherExpiryDate(lastDay)}`,
})

/**
 * Looks at own keys only, so inherited names such as "toString" are no units.
 */
const isUnit = (unit: string): unit is ExpiryUnit => Object.hasOwn(VOUCHER_EXPIRY_LIMITS, unit)

/** Null when there is no such length. */
export function makeVoucherExpiry(unit: string, length: unknown): VoucherExpiry | null {
  if (unit === 'none') return DEFAULT_VOUCHER_EXPIRY
  const count = Math.floor(Number(length))
  // Written as a negated range so that NaN, which fails both comparisons, is refused as well.
  if (!isUnit(unit) || !(count >= 1 && count <= VOUCHER_EXPIRY_LIMITS[unit])) return null
  const word = unit.charAt(0).toUpperCase() + unit.slice(1)
  return { id: `${count}${unit}`, unit, count, label: `${count} ${word}${count === 1 ? '' : 's'}` }
}

export function parseVoucherExpiryLabel(text: string): VoucherExpiry | null {
  const label = text.trim().toLowerCase()
  if (label === 'no expiry') return DEFAULT_VOUCHER_EXPIRY
  // Without a match the unit is empty, which makeVoucherExpiry answers with null.
  const [, count, unit = ''] = /^(\d+)\s+(day|week|month|year)s?$/.exec(label) ?? []
  return makeVoucherExpiry(unit, count)
}

export const VOUCHER_EXPIRY_PRESETS = [
  'No expiry',
  '1 Week',
  '1 Month',
  '2 Months',
  '3 Months',
  '6 Months',
  '1 Year',
].flatMap(label => parseVoucherExpiryLabel(label) ?? [])

/** The last valid day, as YYYY-MM-DD like `soldOn`. A month from 31 January ends with February. */
export function computeVoucherExpiryDate(choice: VoucherExpiry | null, soldOn: string): string | null {
  if (!choice || !isUnit(choice.unit) || !soldOn) return null
  const { unit, count } = choice
  const [year = 0, month = 1, day = 1] = soldOn.split('-').map(Number)
  const months = month - 1 + (unit === 'year' ? 12 * count : count)
  // Date.UTC carries surplus days into the next month. For 2024-01-31 plus one month the first
  // date is 2 March and the second, day 0 of March, is 29 February; the smaller one wins.
  const end =
    unit === 'day' || unit === 'week'
      ? Date.UTC(year, month - 1, day + (unit === 'week' ? 7 * count : count))
      : Math.min(Date.UTC(year, months, day), Date.UTC(year, months + 1, 0))
  return new Date(end).toISOString().slice(0, 10)
}

/**
 * A null day formats to empty text and therefore reads "Never".
 */
export const formatVoucherExpiryDate = (day: string | null) => formatNumericDate(day) || 'Never'
