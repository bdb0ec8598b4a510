/*
 * Turns whatever was stored as a person's report settings into a complete ReportPreferences, and
 * splits a profit by them. normalizeReportPreferences is the way in for stored data, and its
 * result can go straight to computeProfitShares. Both judge the percents by profitPercentsSumOk
 * and fall back to equal shares when these miss 100.
 */
import { sumOf } from '../money'
import { partOf } from '../sale/returnValue'
import { firstText } from '../text/cleanText'
import { readNumber } from '../text/numbers'

const STARTUP_PAGES = [
  'dashboard',
  'pos',
  'employees',
  'reports',
  'productsView',
  'bills',
  'accounts',
  'settings',
] as const

/** One person's own, on all of his devices. */
export interface ReportPreferences {
  startupPage: (typeof STARTUP_PAGES)[number]
  tableView: boolean
  profitDivideEnabled: boolean
  profitDivideParts: 2 | 3
  /** One for each share; they make 100. */
  profitDividePercents: number[]
  /** Always three, so that the third name outlasts a time with two shares. */
  profitDivideLabels: string[]
  showStockValues: boolean
}

const entryOf = (list: unknown, place: number): unknown => (Array.isArray(list) ? list[place] : undefined)
const toHundredths = (percent: number) => Math.round(percent * 100) / 100
const total = (percents: number[]) => sumOf(percents, percent => percent)

/**
 * A missing or unreadable entry counts as 0 and surplus entries are dropped, so the list has
 * exactly two or three numbers.
 */
const readPercents = (parts: number, list: unknown) =>
  Array.from({ length: parts === 3 ? 3 : 2 }, (_, place) => readNumber(entryOf(list, place)) ?? 0)

/**
 * Percents may miss 100 by up to 0.05: 60 and 40.03 pass, 60 and 40.1 do not. The 1e-9 absorbs
 * floating-point error at that limit.
 */
export const profitPercentsSumOk = (parts: number, percents: unknown) =>
  Math.abs(total(readPercents(parts, percents)) - 100) <= 0.05 + 1e-9

/** The last share takes what the others leave. */
export function balanceProfitPercents(parts: number, percents: unknown): number[] {
  const others = readPercents(parts, percents)
    .slice(0, -1)
    .map(percent => Math.min(100, Math.max(0, percent)))
  // Others of 70 and 40 leave 0 for the third share, not -10.
  return [...others, Math.max(0, toHundredths(100 - total(others)))]
}

/**
 * For three, 33.33 twice leaves 33.34 for the last.
 */
export const equalProfitPercents = (parts: number) =>
  balanceProfitPercents(parts, Array(parts).fill(toHundredths(100 / parts)))

export function normalizeReportPreferences(value: unknown): ReportPreferences {
  // Null is an object to typeof, but spreading it gives an empty one, so it too ends in the
  // defaults.
  const given: Record<string, unknown> = typeof value === 'object' ? { ...value } : {}
  const parts = readNumber(given.profitDivideParts) === 3 ? 3 : 2
  return {
    startupPage: STARTUP_PAGES.find(page => page === firstText(given.startupPage)) ?? 'dashboard',
    tableView: Boolean(given.tableView),
    profitDivideEnabled: Boolean(given.profitDivideEnabled),
    profitDivideParts: parts,
    profitDividePercents: profitPercentsSumOk(parts, given.profitDividePercents)
      ? readPercents(parts, given.profitDividePercents)
      : equalProfitPercents(parts),
    profitDivideLabels: [0, 1, 2].map(place =>
      firstText(entryOf(given.profitDivideLabels, place), `Share ${place + 1}`).slice(0, 40),
    ),
    showStockValues: Boolean(given.showStockValues),
  }
}

/** Whole cents, which add up to the profit. */
export function computeProfitShares(profitCents: number, preferences: ReportPreferences) {
  if (!preferences.profitDivideEnabled) return []
  const { profitDivideParts: parts, profitDividePercents: percents, profitDivideLabels: labels } = preferences
  const shares = profitPercentsSumOk(parts, percents)
    ? readPercents(parts, percents)
    : Array<number>(parts).fill(100 / parts)
  // Each share is measured against the sum of the shares, not against 100, so 60 and 40.03 still
  // divide the whole profit.
  return shares.map((percent, place) => ({
    label: labels[place] || `Share ${place + 1}`,
    percent,
    cents: partOf(profitCents, total(shares), total(shares.slice(0, place)), percent),
  }))
}
