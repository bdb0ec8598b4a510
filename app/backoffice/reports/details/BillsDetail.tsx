/*
 * Shows the bills behind a figure, either as single rows or grouped by a stretch of time.
 * `describeBills` settles the title and grouping from the list, the current step and the length of
 * the period; these go into a question that `useBillList` puts to the stored bills. Pressing a
 * group adds a step with its key as `within`, which changes the question and so the list.
 * Scrolling raises the number of rows asked for.
 */
import { useMemo, useState } from 'react'
import type { BillListId, BillListQuestion } from '../../../../common/reports/billLists'
import type { StoredSale } from '../../../../common/sale/records'
import { type Report, readReportBills } from '../../../data/reports/readReport'
import { saleIdentity } from '../../../data/sales/newestSales'
import { isLowEndDevice } from '../../../foundation/performance'
import { useLive } from '../../../storage/live/useLive'
import { ChipGroup } from '../../../ui/controls/Chip'
import { ListRow } from '../../../ui/lists/List'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { useGrowingWindow } from '../../../ui/lists/useGrowingWindow'
import { SaleBillDetailModal } from '../../sales/SaleBillDetailModal'
import { countOf, groupLabel, money } from '../formats'
import { useKept } from '../useReport'
import { BillRowView } from './BillRowView'
import { describeBills } from './billViews'
import { type DetailProps, Frame, Rows } from './Frame'

/**
 * The values are passed on as `isHighestFirst`, so they are booleans and not names.
 */
const ORDERS = [
  { value: false, label: 'Newest' },
  { value: true, label: 'Highest' },
]

/** As many rows as were scrolled to. They are asked anew when `quantitiesFrom` changes: lines are read after the bills. */
function useBillList(report: Report, question: Omit<BillListQuestion, 'limit'>, quantitiesFrom: unknown) {
  const step = isLowEndDevice() ? 30 : 100
  // The total from the latest answer. It is kept in state because the window below needs it before
  // the next question can be put.
  const [count, setCount] = useState(0)
  const [lines, setLines] = useState({ from: quantitiesFrom, readings: 0 })
  // Compared by identity: new quantities raise `readings`, which asks the same question again.
  // `from` is set in the same step, so the condition is false on the next pass and the rendering
  // settles.
  if (lines.from !== quantitiesFrom) setLines({ from: quantitiesFrom, readings: lines.readings + 1 })
  // Empty places stand in for bills not read yet, as the window only needs something of the full
  // length to grow through. The array stays the same one while the count does.
  const places = useMemo(() => Array(count), [count])
  const { shown, marker } = useGrowingWindow({
    items: places,
    initialCount: step,
    step,
    resetKey: JSON.stringify(question),
  })
  // No total is known at first, yet a first page must still be asked for. With a step of 100 the
  // limit starts at 100, and once the window has grown to 200 the question asks for 200 rows from
  // the top, not for the second hundred alone.
  const asked = { ...question, limit: Math.max(step, shown) }
  // No table is named here; the report's source, the question and the counter are what the reading
  // depends on.
  const { data, forms } = useLive([], () => readReportBills(report, asked), [
    report.source,
    asked,
    lines.readings,
  ])
  // Set only when the total differs, or the component would render without end.
  if (data && data.count !== count) setCount(data.count)
  // The marker that makes the window grow is handed out only for single bills, and only while
  // fewer are loaded than exist. With 100 of 250 rows it is there; with 250 of 250 it is gone.
  const hasMore = data && question.grouping === 'none' && data.rows.length < data.count
  return { bills: useKept(data), forms, marker: hasMore ? marker : undefined }
}

/** Every list of bills, by month and day where the period is long. */
export function BillsDetail(props: DetailProps & { list: BillListId }) {
  const { list, report, step, steps, may, onSteps } = props
  const [register, setRegister] = useState('')
  const [opened, setOpened] = useState<StoredSale>()
  const { title, empty, grouping, grouped, figure } = describeBills(
    list,
    step,
    report.days,
    props.isHighestFirst,
  )
  // Only the sales list lets the user choose the order. The others put the highest first when they
  // are about a figure, and the newest first when they are not.
  const isHighestFirst = list === 'sales' ? props.isHighestFirst : Boolean(figure)
  const question = { list, of: step.of, within: step.within, register, grouping, isHighestFirst }
  const { bills, forms, marker } = useBillList(report, question, props.items)
  // Discounts are given a minus sign here, so 5000 cents is shown as a deduction.
  const amount = (cents: number) => `${figure === 'discount' ? '-' : ''}${money(cents)}`
  // Without the right to see counts this gives false, which React draws as nothing. Called with no
  // number, it serves below as a mere test of that right.
  const counted = (count = 0) => may('view_receipts') && countOf(count, 'bill')

  // The choices come with the answer itself, so there are none until the first bills have been
  // read.
  const registers = bills?.registers.map(value => ({ value, label: value })) ?? []
  // The order can be chosen only where single sales are listed. Elsewhere the registers are
  // offered as a filter, provided the answer names some.
  const tools =
    list === 'sales' && grouping === 'none' ? (
      <ChipGroup label="Order" options={ORDERS} value={isHighestFirst} onChange={props.onSort} />
    ) : (
      registers.length > 0 && (
        <div className="max-h-28 overflow-y-auto p-1 wide:max-w-2/3">
          <ChipGroup
            label="Filter cashier bills by cash register"
            options={[{ value: '', label: 'All registers' }, ...registers]}
            value={register}
            onChange={setRegister}
          />
        </div>
      )
    )
  // The row for going back names its goal by the step before: from a day opened within a month
  // that is the days, from the month itself it is the grouped list. The notice appears when there
  // are no bills or the reading failed; bills read with a count of zero are passed as `ready`, so
  // that the list is called empty and not still loading.
  return (
    <Frame {...props} title={title} tools={tools}>
      {list === 'cashierBills' && (
        <p className="text-sm text-muted">{`Original bills before refunds · ${countOf(bills?.count ?? 0, 'bill')}`}</p>
      )}
      <Rows>
        <div className="ui-list">
          {step.within && (
            <ListRow
              title={`← Back to ${steps.at(-2)?.within ? 'days' : `grouped ${grouped?.name.toLowerCase()}`}`}
              end={bills && amount(bills.cents)}
              endNote={bills && counted(bills.count)}
              onClick={props.onBack}
            />
          )}
          {bills?.groups.map(({ key, count, cents }) => (
            <ListRow
              key={key}
              title={counted() ? `${groupLabel(key)} (${counted(count)})` : groupLabel(key)}
              end={amount(cents)}
              onClick={() => onSteps([...steps, { ...step, within: key }])}
            />
          ))}
          {bills?.rows.map(row => (
            <BillRowView
              key={saleIdentity(row.sale)}
              {...{ row, figure }}
              amount={amount(row.cents)}
              showsMethods={may('view_payment_modes')}
              showsDiscount={may('view_discount') && list !== 'refunds'}
              onOpen={() => setOpened(row.sale)}
            />
          ))}
          {marker && <div ref={marker} className="ui-marker" />}
        </div>
        {(!bills?.count || forms.fault) && (
          <ListNotice
            {...forms}
            status={bills && !forms.fault ? 'ready' : forms.status}
            empty={{ title: empty }}
          />
        )}
      </Rows>
      {opened && <SaleBillDetailModal bill={opened} onClose={() => setOpened(undefined)} />}
    </Frame>
  )
}
