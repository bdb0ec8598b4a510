/*
 * Lists the suppliers with a search field and a choice of order, split by whether something is
 * owed to them. The typed text reaches the list after a short delay, then `arrange` filters and
 * sorts, and `isOwed` divides the result without changing its order. When nothing is found, a
 * single notice takes the place of both columns; it also covers loading, as `data` is empty until
 * the reading arrives.
 */
import { type ReactNode, useState } from 'react'
import { keyOf } from '../../../data/records/links'
import type { Reading } from '../../../foundation/reading/useReading'
import { Card } from '../../../ui/controls/Card'
import { ChipGroup } from '../../../ui/controls/Chip'
import { truck } from '../../../ui/controls/icons'
import { SearchField } from '../../../ui/form/SearchField'
import { useDebounced } from '../../../ui/form/useDebounced'
import { List } from '../../../ui/lists/List'
import { ListCard } from '../../../ui/lists/ListCard'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { arrange, isOwed, type ListedSupplier, type Order } from './directory'

/**
 * `as const` keeps the values as literal types, so that they fit `Order` and not merely string.
 */
const ORDERS = [
  { value: 'name', label: 'Name' },
  { value: 'needToPay', label: 'Need to Pay' },
] as const

interface SupplierDirectoryProps {
  /**
   * `data` holds the suppliers and `forms` what the notice needs to tell the state of the reading.
   * As soon as any supplier is found, the notice is no longer rendered.
   */
  reading: Reading<ListedSupplier[]>
  renderRow: (supplier: ListedSupplier) => ReactNode
}

/** Searching and sorting, and the suppliers in two columns: those who wait for money, and the others. */
export function SupplierDirectory({ reading: { data = [], forms }, renderRow }: SupplierDirectoryProps) {
  const [typed, setTyped] = useState('')
  const [order, setOrder] = useState<Order>('name')
  // The field shows `typed` at once, while the list follows 200 ms after the typing pauses.
  // Trimming comes first, so a space at the end starts no new search.
  const search = useDebounced(typed.trim(), 200)
  // Sorting by name means keeping the order of `data`, which therefore has to come sorted by name,
  // as `readDirectory` delivers it.
  const found = arrange(data, search, order)

  // A plain function that returns elements, not a component: as a component defined in here it
  // would be a new type at each render, and its list would be mounted anew. The `resetKey` changes
  // with order or search, but not when fresh data arrives. Its empty text appears when the other
  // column alone has matches, for example when all those found have a balance of 0 or less.
  const column = (title: string, suppliers: ListedSupplier[]) => (
    <ListCard title={title} count={suppliers.length}>
      <List
        items={suppliers}
        getKey={keyOf}
        renderItem={renderRow}
        resetKey={`${order} ${search}`}
        empty={{ title: 'No matching suppliers' }}
      />
    </ListCard>
  )

  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search suppliers"
          placeholder="Search by name, contact, phone, email..."
          className="w-full sm:w-96"
          value={typed}
          onChange={setTyped}
          // One letter is a slip of the finger, and would hide suppliers without a visible reason.
          onBlur={() => typed.trim().length === 1 && setTyped('')}
        />
        <ChipGroup label="Sort suppliers" options={ORDERS} value={order} onChange={setOrder} />
        <h2 className="sr-only">Supplier directory</h2>
        <p role="status" className="ml-auto text-sm text-muted tabular-nums">
          {data.length > 0 && `${found.length.toLocaleString()} of ${data.length.toLocaleString()} suppliers`}
        </p>
      </div>
      {found.length > 0 ? (
        <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-2">
          {column('Need to Pay', found.filter(isOwed))}
          {column(
            'Zero / Credit Balance',
            found.filter(supplier => !isOwed(supplier)),
          )}
        </div>
      ) : (
        <Card>
          <ListNotice
            {...forms}
            loadingText="Loading suppliers..."
            empty={{
              icon: truck,
              title: 'No Suppliers Found',
              text: search ? 'Try adjusting search' : 'Start by adding your first supplier',
            }}
          />
        </Card>
      )}
    </>
  )
}
