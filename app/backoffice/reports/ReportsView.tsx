/*
 * Shows the report of a period as an overview of chart and figures, with the lists behind them
 * opened on top. What is open is a stack of steps: the last one is shown in `Details`, and an
 * empty stack means the overview. Rights are applied at every render, so the stack shrinks by
 * itself when a right is withdrawn. `useReport` reads the figures for the chosen period, and the
 * same report feeds both overview and details.
 */
import { useEffect, useRef, useState } from 'react'
import { dayPeriod, type Period } from '../../../common/reports/period'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { usePermissions } from '../../auth/permissions'
import { getReportPreferences, reportPreferences } from '../../data/reports/preferences'
import { EarlierRecordsNotice } from '../../sync/status/EarlierRecordsNotice'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { lock, warning } from '../../ui/controls/icons'
import { LoadingArea, Spinner } from '../../ui/controls/Spinner'
import { usePageModalHistory } from '../../ui/layers/usePageModalHistory'
import { Notice } from '../../ui/lists/ListNotice'
import { DateBar } from './DateBar'
import { Details } from './details/Details'
import { InventorySummary } from './overview/InventorySummary'
import { MetricCards } from './overview/MetricCards'
import { MetricsTable } from './overview/MetricsTable'
import { SalesChart } from './overview/SalesChart'
import { type May, type Open, RIGHT_TO, type Step } from './steps'
import { useReport } from './useReport'

/** How a period went, and the bills behind each number. */
export function ReportsView() {
  const { loading, hasPermission } = usePermissions()
  if (loading) return <LoadingArea label="Loading report…" />
  // Refused before `Reports` is mounted, so its hooks and the reading of the report don't run for
  // somebody without the right.
  if (!hasPermission('reports', 'view'))
    return <Notice icon={lock} title="You do not have permission to view reports." />
  return <Reports may={right => hasPermission('reports', right)} />
}

function Reports({ may }: { may: May }) {
  const preferences = reportPreferences.use()
  const [period, setPeriod] = useState(() => dayPeriod(formatBusinessDateYmd()))
  const [chartMonth, setChartMonth] = useState<string>()
  const [taken, setSteps] = useState<Step[]>([])
  const [isHighestFirst, setHighestFirst] = useState(false)
  const { report, items, isStale, fault, reload } = useReport(period)
  // `void` makes the effect return nothing; React would take a returned value for a cleanup
  // function.
  useEffect(() => void getReportPreferences(), [])

  // A right may be withdrawn, and an expense be gone, while it is being looked at.
  const isThere = ({ view, of, note }: Step) =>
    view !== 'expenses' ||
    !of ||
    report?.expenses.some(one => one.category === of && (!note || one.note === note))
  // Steps are filtered while rendering, so a list that is no longer allowed isn't drawn even once.
  // Losing the right to sales removes both the list and the month opened within it, which leads
  // back to the overview.
  const steps = taken.filter(step => may(RIGHT_TO[step.view]) && isThere(step))
  // Setting state during a render makes React render again at once. The comparison of lengths ends
  // this, as the second pass has nothing left to drop.
  if (steps.length < taken.length) setSteps(steps)
  const step = steps.at(-1)

  function back() {
    setSteps(former => former.slice(0, -1))
    return true
  }
  // Each step counts as one layer of the page's history, and dismissing one takes the last step
  // off.
  usePageModalHistory({
    page: 'reports',
    modalPrefix: 'reports-ovl-',
    overlayDepth: steps.length,
    tryDismiss: back,
  })

  const openedFrom = useRef<Element | null>(null)
  const isOverview = !step
  // Returning to the overview gives the focus back to the control that opened the details. On the
  // first render the ref is still null and nothing is focused.
  useEffect(() => {
    if (isOverview && openedFrom.current instanceof HTMLElement) openedFrom.current.focus()
  }, [isOverview])
  // The focused element is noted before the steps change, because the overview is hidden
  // afterwards. The steps given replace the whole stack rather than being added to it.
  const open: Open = (...next) => {
    openedFrom.current = document.activeElement
    setSteps(next)
  }

  // A month or day opened within the old period may not lie in the new one, so those steps go and
  // the plain lists stay. From sales and then `2024-03`, a new period leads back to the sales
  // list.
  function changePeriod(next: Period) {
    setPeriod(next)
    setChartMonth(undefined)
    setSteps(steps.filter(({ within }) => !within))
  }

  // Two steps are opened, so that going back from the month leads to the whole list of sales first
  // and then to the overview. Without a month only the choice in the chart is cleared.
  function chooseMonth(month?: string) {
    setChartMonth(month)
    if (month) open({ view: 'sales' }, { view: 'sales', within: month })
  }

  const dateBar = <DateBar period={period} onChange={changePeriod} />
  const Metrics = preferences.tableView ? MetricsTable : MetricCards
  const retry = (
    <Button variant="quiet" onClick={reload}>
      Try again
    </Button>
  )
  return (
    <>
      {fault && (
        <Notice icon={warning} title="The report could not be loaded" text={fault} action={retry} isAlert />
      )}
      {step && report && (
        <Details
          {...{ report, items, steps, step, may, dateBar, isHighestFirst }}
          onSort={setHighestFirst}
          onSteps={setSteps}
          onBack={back}
        />
      )}
      {/* Only hidden, so that the way back ends at the card that was opened. */}
      <div hidden={!isOverview} className="grid grid-cols-1 gap-space">
        <div className="grid items-center gap-2 wide:flex wide:justify-between">
          <p className="text-sm text-muted">
            Choose the dates, then open a card to see the bills behind the number.
          </p>
          {dateBar}
        </div>
        <EarlierRecordsNotice of="bills" />
        {!report && !fault && (
          <p role="status" className="flex min-h-40 items-center justify-center gap-3 text-muted">
            <Spinner /> Loading report…
          </p>
        )}
        {report && (
          <div
            aria-busy={isStale}
            className={classes('grid grid-cols-1 gap-space transition-opacity', isStale && 'opacity-60')}
          >
            {preferences.showStockValues && <InventorySummary />}
            {may('view_sales') && (
              <SalesChart
                report={report}
                month={chartMonth}
                showsCounts={may('view_receipts')}
                onMonth={chooseMonth}
                onDay={day => changePeriod(dayPeriod(day))}
              />
            )}
            <Metrics {...{ report, items, may, open, reload, preferences }} />
          </div>
        )}
      </div>
    </>
  )
}
