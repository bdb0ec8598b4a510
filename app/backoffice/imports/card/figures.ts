/*
 * Turns the figures of a landed cost breakdown into card text, with a dash where there is none.
 */
import type { LandedCostBreakdown } from '../../../../common/imports/landedCosts'

type Figure = number | null | undefined

/**
 * Zero is a figure and gets formatted; null and undefined alone give the dash.
 */
const shownBy =
  (format: Intl.NumberFormat, before = '') =>
  (value: Figure) =>
    value == null ? '—' : before + format.format(value)

const MONEY = new Intl.NumberFormat(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 })

export const asNumber = shownBy(new Intl.NumberFormat(undefined, { maximumFractionDigits: 6 }))
export const asMoney = shownBy(MONEY)
export const asRupees = shownBy(MONEY, 'Rs. ')

/**
 * No rates join to the empty text, which falls through to the dash.
 */
export const ratesOf = (costs: LandedCostBreakdown) => costs.clearanceRates.join(' / ') || '—'

/** Where the clearance charge comes from. */
export function clearanceSourceOf(costs: LandedCostBreakdown): string {
  if (!costs.estimatedClearance)
    return costs.clearanceColumn ? `Excel column ${costs.clearanceColumn}` : 'Excel column not selected'
  return `${costs.clearanceBasis === 'kg' ? 'T.GW' : 'T.CBM'} × ${asMoney(costs.fallbackRate)}`
}
