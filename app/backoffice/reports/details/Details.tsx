/*
 * Picks the screen for the last step of the path that leads away from the report cards. Views made
 * of sums share one list, fed from the report or from the separately read items, and a press on a
 * row there may append one more step to the path. Expenses have a screen of their own, and a view
 * with no case here is handed on as a list of bills.
 */
import type { ReactNode } from 'react'
import { formatQuantity } from '../../../../common/money'
import { NO_CASHIER } from '../../../../common/reports/bills'
import type { Sum } from '../../../../common/reports/figures'
import { List, ListRow } from '../../../ui/lists/List'
import { countOf, money } from '../formats'
import type { ViewId } from '../steps'
import { MethodSymbol } from './BillRowView'
import { BillsDetail } from './BillsDetail'
import { ExpensesDetail } from './ExpensesDetail'
import { type DetailProps, Frame, Rows } from './Frame'

/** What lies behind one number of the report. */
export function Details(props: DetailProps) {
  const { report, items, step } = props
  const { view, of } = step
  // The whole step is the key, so a change in any part of it remounts the list and drops its local
  // state. The expenses screen gets no key and stays mounted while a category or note is chosen.
  const key = JSON.stringify(step)
  const sums = (list: SumList) => <SumsDetail key={key} {...props} {...list} />
  switch (view) {
    case 'expenses':
      return <ExpensesDetail {...props} />
    case 'paymentModes':
      return sums({
        title: 'Payment Modes',
        sums: report.paymentModes,
        start: sum => <MethodSymbol method={sum} size={20} />,
        note: sum => countOf(sum.count, 'bill'),
        opens: 'paymentMethodBills',
      })
    case 'soldBy':
      return sums({
        title: 'Cashiers',
        about: 'Original bills before refunds. Refund documents are listed separately.',
        sums: report.soldBy,
        // A function that returns null still counts as given, so cashiers show nothing at the
        // start of the row. Leaving it out would number them instead.
        start: () => null,
        note: sum => `ID: ${sum.key === NO_CASHIER ? 'N/A' : sum.key} · ${countOf(sum.count, 'sale')}`,
        opens: 'cashierBills',
      })
    case 'topProducts':
      return sums({ title: 'Top Stocks', sums: items?.items, end: sum => formatQuantity(sum.count) })
    case 'topCategories':
      return sums({ title: 'Top Categories', sums: items?.categories, opens: 'categoryItems' })
    case 'categoryItems':
      // While the items are undefined the sums are too, and the list shows as loading. A category
      // that is not among the items once they are read gives an empty list, not an endless wait.
      return sums({
        title: `${of} — Items`,
        sums: items && (items.categories.find(category => category.key === of)?.items ?? []),
        empty: `No items sold in ${of} for this period`,
      })
    default:
      return <BillsDetail key={key} {...props} list={view} />
  }
}

interface SumList {
  title: string
  about?: string
  /** Undefined while they are being read. */
  sums: readonly Sum[] | undefined
  /** In place of the rank. */
  start?: (sum: Sum) => ReactNode
  note?: (sum: Sum) => string
  /** In place of the amount. */
  end?: (sum: Sum) => string
  empty?: string
  opens?: ViewId
}

function SumsDetail(props: DetailProps & SumList) {
  // A view without opens gives rows with no press at all, as the top stocks do.
  const { sums, about, start, note, end, empty = 'No data', opens, steps, onSteps } = props
  return (
    <Frame {...props}>
      {about && <p className="text-sm text-muted">{about}</p>}
      <Rows>
        <List
          status={sums ? 'ready' : 'loading'}
          items={sums ?? []}
          resetKey={props.title}
          getKey={sum => sum.key}
          empty={{ title: empty }}
          renderItem={(sum, place) => (
            <ListRow
              start={start ? start(sum) : `${place + 1}.`}
              title={sum.label}
              note={note?.(sum)}
              end={end?.(sum) ?? money(sum.cents)}
              onClick={opens && (() => onSteps([...steps, { view: opens, of: sum.key, name: sum.label }]))}
            />
          )}
        />
      </Rows>
    </Frame>
  )
}
