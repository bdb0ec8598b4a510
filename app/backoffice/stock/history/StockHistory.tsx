/*
 * Shows the movements of a product in three tabs and lets the chosen one grow. It keeps no state
 * of its own: the tab, the pages and the names come from `history`, and the wheel and the button
 * both go through its `showMore`. Each row gets its person's name from `whoMoved` here, so
 * `HistoryRow` needs no lookup.
 */
import { EarlierRecordsNotice } from '../../../sync/status/EarlierRecordsNotice'
import { Button } from '../../../ui/controls/Button'
import { Tabs } from '../../../ui/controls/Tabs'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { HistoryRow } from './HistoryRow'
import { whoMoved } from './readHistory'
import type { History } from './useStockHistory'

const TABS = [
  { id: 'all', name: 'All' },
  { id: 'in', name: 'Stock In' },
  { id: 'out', name: 'Stock Out' },
] as const

interface StockHistoryProps {
  history: History
  isBusy: boolean
  onViewBill: (saleNumber: string) => void
}

export function StockHistory({ history, isBusy, onViewBill }: StockHistoryProps) {
  const { pages, tab, forms, userNames } = history
  const { shown, hasMore } = pages[tab]
  // The number counts the rows shown, not all there are: three shown with more to come reads
  // `Stock In (3+)`.
  const tabs = TABS.map(({ id, name }) => ({
    id,
    label: `${name} (${pages[id].shown.length}${pages[id].hasMore ? '+' : ''})`,
  }))
  return (
    <Tabs label="Stock history" tabs={tabs} value={tab} onChange={history.setTab}>
      <EarlierRecordsNotice of="bills">Until they are here, this list lacks them.</EarlierRecordsNotice>
      {shown.length === 0 ? (
        <ListNotice {...forms} empty={{ title: `No stock ${tab === 'all' ? '' : `${tab} `}movements` }} />
      ) : (
        // A list that is too short to scroll grows by the wheel all the same.
        <ul
          className="divide-y divide-line/55"
          onWheel={({ deltaY, currentTarget }) =>
            deltaY > 0 && !isScrolling(currentTarget) && history.showMore()
          }
        >
          {shown.map(row => (
            <HistoryRow key={row.pk} row={row} by={whoMoved(row, userNames)} {...{ isBusy, onViewBill }} />
          ))}
        </ul>
      )}
      {hasMore && (
        <Button variant="ghost" block onClick={history.showMore}>
          Scroll for more
        </Button>
      )}
    </Tabs>
  )
}

/**
 * Either the marked column or its parent may be the box that scrolls. Where no column is marked
 * the answer is false, so the wheel goes on adding rows.
 */
function isScrolling(list: Element): boolean {
  const column = list.closest('[data-scrolls-history]')
  return [column, column?.parentElement].some(box => box && box.scrollHeight > box.clientHeight)
}
