/*
 * Draws the sales of the period as bars, one for each month or each day. Days are read from byDay,
 * gathered under a day or month key, and scaled against the largest sum. In a monthly chart a
 * press reports the month, and the caller passes it back to show its days; a press on a day
 * reports that day.
 */
import { useLayoutEffect, useRef } from 'react'
import { toRupees } from '../../../../common/money'
import { addTo, type ReportFigures, type Sum } from '../../../../common/reports/figures'
import { chartDays, getDrillGroupingMode, listDays, monthOf } from '../../../../common/reports/period'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { groupLabel, money } from '../formats'

const BAR_PX = { least: 8, most: 72 }

/**
 * 1,500,000 gives 'Rs1.5M', 12,340 gives 'Rs12.3K' and 950 gives 'Rs950'. Negative amounts fall
 * below both limits and stay whole numbers.
 */
function formatShortAmount(rupees: number): string {
  if (rupees >= 1_000_000) return `Rs${(rupees / 1_000_000).toFixed(1)}M`
  return rupees >= 1000 ? `Rs${(rupees / 1000).toFixed(1)}K` : `Rs${Math.round(rupees)}`
}

interface SalesChartProps {
  report: ReportFigures
  /** The month whose days are shown, in a period of several. */
  month?: string
  showsCounts: boolean
  onMonth: (month?: string) => void
  onDay: (day: string) => void
}

export function SalesChart({ report: { days, byDay }, month, showsCounts, onMonth, onDay }: SalesChartProps) {
  const isMonthly = !month && getDrillGroupingMode(days) === 'month'
  const sums = new Map<string, Sum>()
  // Without a month the prefix is empty and matches each day.
  for (const day of listDays(chartDays(days)).filter(day => day.startsWith(month ?? ''))) {
    // A day without sales still adds a zero, so it keeps its place in the row with a bar of the
    // least height.
    const { cents = 0, count = 0 } = byDay.get(day) ?? {}
    const key = isMonthly ? monthOf(day) : day
    // The last five characters are the year and its separator: '10.05.2024' becomes '10.05', and
    // '05/2024' becomes '05'.
    addTo(sums, key, groupLabel(key).slice(0, -5), cents, count)
  }
  const points = [...sums.values()]
  // The floor of 100 prevents a division by zero when nothing was sold. With a largest sum of
  // 20,000 cents, 5,000 gives a bar of 18 pixels, while 1,000 would give 3.6 and is raised to 8.
  const largest = Math.max(100, ...points.map(point => point.cents))
  // Only a period of a single day has a chosen bar.
  const chosen = days.start === days.end ? sums.get(days.start) : undefined

  // Where there is no room for all, the newest are the ones in sight.
  const bars = useRef<HTMLDivElement>(null)
  // The keys compare as text in order of time. A month such as '2024-05' sorts before
  // '2024-05-10', so the current month counts as reached.
  const past = points.filter(point => point.key <= formatBusinessDateYmd()).length
  useLayoutEffect(() => {
    const box = bars.current
    if (!box) return
    // It has no width while a detail view stands in its place.
    const sizes = new ResizeObserver(() => {
      // Brings the last bar up to today to the right edge. With 30 bars over 1,800 pixels, 20 of
      // them past, and a box of 600, it scrolls to 1,200 - 600 = 600.
      box.scrollLeft = (box.scrollWidth * past) / points.length - box.clientWidth
    })
    sizes.observe(box)
    return () => sizes.disconnect()
  }, [past, points.length, days.start])

  return (
    <section aria-label="Sales trend" className="ui-card">
      <div className="mb-2 flex flex-wrap items-center justify-between gap-x-3 text-xs text-muted">
        <h2 className="font-semibold">
          {isMonthly
            ? 'SALES TREND (MONTHLY)'
            : month
              ? 'SALES TREND (DAILY IN MONTH)'
              : 'SALES TREND (CURRENT RANGE)'}
        </h2>
        {chosen && <span className="tabular-nums">{`${chosen.label}: ${money(chosen.cents)}`}</span>}
        {month && (
          <Button variant="ghost" size="sm" onClick={() => onMonth()}>
            ← Back to months
          </Button>
        )}
      </div>
      {points.length === 0 && <p className="py-8 text-center text-muted">No sales in selected period</p>}
      <div ref={bars} className="flex overflow-x-auto">
        {points.map(({ key, label, cents, count }) => {
          const said = `${groupLabel(key)}: ${money(cents)}`
          const isChosen = key === chosen?.key
          return (
            <div
              key={key}
              className="relative flex h-34 min-w-15 flex-1 flex-col items-center justify-end gap-0.5 rounded-control p-1 text-xs tabular-nums hover:bg-raised"
            >
              <button
                type="button"
                title={said}
                aria-label={showsCounts ? `${said}, ${count} sales` : said}
                aria-pressed={isChosen}
                className="absolute inset-0 rounded-control -outline-offset-2"
                onClick={() => (isMonthly ? onMonth(key) : onDay(key))}
              />
              {showsCounts && <span className="text-muted">{count > 0 && count.toLocaleString()}</span>}
              {cents !== 0 && <span className="font-semibold">{formatShortAmount(toRupees(cents))}</span>}
              <span
                className={classes(
                  'w-full max-w-14 shrink-0 rounded-small',
                  cents <= 0 ? 'bg-line' : chosen && !isChosen ? 'bg-accent-strong' : 'bg-accent',
                )}
                style={{ height: Math.max(BAR_PX.least, (cents / largest) * BAR_PX.most) }}
              />
              <span className={isChosen ? 'font-semibold' : 'text-muted'}>{label}</span>
            </div>
          )
        })}
      </div>
    </section>
  )
}
