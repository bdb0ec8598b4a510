/*
 * Turns the figures, counts and dates of the reports into the texts shown on cards, tables and
 * details, so that they read alike everywhere.
 */
import { formatAmount, toRupees } from '../../../common/money'
import type { Days } from '../../../common/reports/period'
import { formatApiDateShort } from '../../../common/time/dateDisplay'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { classes } from '../../ui/classes'

/**
 * The fallback turns NaN into 0, and also the negative zero that rounding -0.4 gives.
 */
export const money = (cents: number) => `Rs. ${formatAmount(toRupees(Math.round(cents) || 0))}`

export const countOf = (count: number, noun: string) =>
  `${count.toLocaleString()} ${noun}${count === 1 ? '' : 's'}`

/** "10.05.2024" of a day, "05/2024" of a month. */
export const groupLabel = (key: string) =>
  key
    .split('-')
    .reverse()
    .join(key.length > 7 ? '.' : '/')

export function periodText({ start, end }: Days): string {
  const [first, last] = [formatApiDateShort(start), formatApiDateShort(end)]
  if (!first || !last) return 'N/A'
  if (start !== end) return `${first} - ${last}`
  return start === formatBusinessDateYmd() ? `Today : ${first}` : first
}

export function TrendBadge({ percent }: { percent: number }) {
  // A change below 0.01 either way counts as none: 0.004 shows a muted '→ 0.00%'. The sign plus
  // one is the index of colour and arrow, so -3.5 takes the first of each.
  const sign = Math.abs(percent) < 0.01 ? 0 : Math.sign(percent)
  return (
    <span
      className={classes(
        'whitespace-nowrap font-semibold tabular-nums',
        ['text-bad', 'text-muted', 'text-good'][sign + 1],
      )}
    >
      <span aria-hidden="true">{['↓', '→', '↑'][sign + 1]} </span>
      {sign > 0 && '+'}
      {(sign && percent).toFixed(2)}%
    </span>
  )
}
