/*
 * Shows the bills and payments of one supplier, with chips for filter and order. `arrangeItems`
 * applies search, filter and order once to the whole account, and the result is then either split
 * into two columns or shown as one list. The search text and the look of a row come from the
 * parent, while filter and order are kept here.
 */
import { type ReactNode, useState } from 'react'
import { Card } from '../../../ui/controls/Card'
import { ChipGroup } from '../../../ui/controls/Chip'
import { receipt } from '../../../ui/controls/icons'
import { List } from '../../../ui/lists/List'
import { ListCard } from '../../../ui/lists/ListCard'
import { Notice } from '../../../ui/lists/ListNotice'
import { useMediaQuery } from '../../../ui/page/useMediaQuery'
import { type AccountItem, arrangeItems, type ItemFilter, type ItemOrder } from './accountItems'

const FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'bills', label: 'Bills' },
  { value: 'payments', label: 'Payments' },
  { value: 'pending', label: 'Pending' },
  { value: 'completed', label: 'Completed' },
] as const
const ORDERS = [
  { value: 'newest', label: 'Newest' },
  { value: 'oldest', label: 'Oldest' },
  { value: 'amount_desc', label: 'Amount high' },
  { value: 'amount_asc', label: 'Amount low' },
] as const

interface AccountListsProps {
  items: readonly AccountItem[]
  search: string
  renderRow: (item: AccountItem) => ReactNode
}

/** Bills and payments side by side where there is room, and in one list where there is not. */
export function AccountLists({ items, search, renderRow }: AccountListsProps) {
  const [filter, setFilter] = useState<ItemFilter>('all')
  const [order, setOrder] = useState<ItemOrder>('newest')
  const isWide = useMediaQuery('(min-width: 900px)')
  // Both columns are cut from this one result, so they share its order and need no sorting of
  // their own.
  const found = arrangeItems(items, { search, filter, order })

  // Asks about the whole account and not about `found`: an account without entries gets a hint to
  // add one, and without the chips, as there is nothing to filter.
  if (items.length === 0) {
    return (
      <Card>
        <Notice
          icon={receipt}
          title="No bills or transactions"
          text="Add a bill or transaction with the buttons above."
        />
      </Card>
    )
  }

  // `resetKey` changes with the filter, the order or the search, but not when an item is added or
  // edited. The advice under the empty title is given only if nothing at all was found. If just
  // one column is empty, its title stands alone.
  const list = (rows: AccountItem[], title: string) => (
    <List
      items={rows}
      getKey={item => item.key}
      renderItem={renderRow}
      resetKey={`${filter} ${order} ${search}`}
      empty={{
        title,
        text: found.length === 0 && (search ? 'Try a different search.' : 'Nothing in this filter.'),
      }}
    />
  )
  // The title also makes the empty text: "Bills" gives "No matching bills".
  const column = (title: string, rows: AccountItem[]) => (
    <ListCard title={title} count={rows.length}>
      {list(rows, `No matching ${title.toLowerCase()}`)}
    </ListCard>
  )
  // With nothing found, even a wide screen gets the single list, so the empty message appears once
  // and not in both columns.
  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2 max-sm:*:flex-nowrap max-sm:*:overflow-x-auto [&_button]:shrink-0">
        <ChipGroup label="Filter cards" options={FILTERS} value={filter} onChange={setFilter} />
        <ChipGroup label="Sort" options={ORDERS} value={order} onChange={setOrder} />
      </div>
      {isWide && found.length > 0 ? (
        <div className="grid grid-cols-2 items-start gap-space">
          {column(
            'Bills',
            found.filter(item => item.bill),
          )}
          {column(
            'Transactions',
            found.filter(item => item.payment),
          )}
        </div>
      ) : (
        <div className="overflow-clip rounded-card bg-surface">{list(found, 'No matches')}</div>
      )}
    </>
  )
}
