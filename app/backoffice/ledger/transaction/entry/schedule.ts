import { sumOf, toCents, toRupees } from '../../../../../common/money'
import { addDays, isCalendarDay, mondayOf } from '../../../../../common/time/time'
import { formatDateRange } from '../../days'

export const FEWEST_PARTS = 2
export const MOST_PARTS = 120
export const LONGEST_GAP_IN_DAYS = 365

export const DAYS_GAP_PRESETS = [
  { value: 'weekly', label: 'Weekly', sub: '7 days' },
  { value: 'monthly', label: 'Monthly', sub: '30 days' },
  { value: 'custom', label: 'Custom', sub: 'Set days' },
] as const

export type GapPreset = (typeof DAYS_GAP_PRESETS)[number]['value']

/** By the number of a part, counted from 1. */
export type ByPart<Value> = Readonly<Record<number, Value | undefined>>

/** 0 while no schedule can be made of it. */
export function daysForGapPreset(preset: GapPreset, customDays: number | null): number {
  if (preset !== 'custom') return preset === 'monthly' ? 30 : 7
  return Math.min(Math.max(Math.floor(customDays ?? 0), 0), LONGEST_GAP_IN_DAYS)
}

const partsUpTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

/**
 * The total in parts, in rupees. Locked parts keep their amounts, and of the other typed ones the last, as far as the
 * total reaches. The rest is shared evenly, the first parts taking a cent more.
 */
export function buildDividedAmounts(
  total: number,
  count: number,
  typed: ByPart<number> = {},
  locks: ByPart<boolean> = {},
): number[] {
  if (!(total > 0 && count >= 1)) return []
  const parts = partsUpTo(count)
  const typedParts = parts.filter(part => (typed[part] ?? -1) >= 0)
  const centsOf = (part: number) => toCents(typed[part] ?? 0)
  const fixed = new Map(typedParts.filter(part => locks[part]).map(part => [part, centsOf(part)]))
  const centsLeft = () => Math.max(0, toCents(total) - sumOf([...fixed.values()], cents => cents))

  const last = typedParts.findLast(part => !locks[part])
  if (last) fixed.set(last, Math.min(centsOf(last), centsLeft()))
  const sharing = parts.filter(part => !fixed.has(part))
  const left = centsLeft()
  const shareOf = (part: number) =>
    Math.floor(left / sharing.length) + (sharing.indexOf(part) < left % sharing.length ? 1 : 0)
  return parts.map(part => toRupees(fixed.get(part) ?? shareOf(part)))
}

/** The days of the parts. With `anchorEnd` the given day is the last one. A moved part takes the later ones along. */
export function buildDividedDates(
  day: string,
  count: number,
  gapInDays: number,
  moved: ByPart<string> = {},
  { anchorEnd = false } = {},
): string[] {
  if (!isCalendarDay(day) || !(gapInDays >= 1)) return []
  let anchor = { day, part: anchorEnd ? count : 1 }
  return partsUpTo(count).map(part => {
    const own = moved[part]
    if (own && isCalendarDay(own)) anchor = { day: own, part }
    return addDays(anchor.day, (part - anchor.part) * gapInDays)
  })
}

/** "Week 04.03.2024 - 10.03.2024" */
export function describeWeekOf(day: string): string {
  const monday = mondayOf(day)
  return `Week ${formatDateRange(monday, addDays(monday, 6))}`
}
