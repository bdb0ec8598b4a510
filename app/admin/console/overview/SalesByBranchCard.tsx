/*
 * Draws the card that ranks the branches which have sold something today. The reading comes in as
 * a prop, `sumSales` turns it into a sorted list with its totals, and the search then narrows that
 * list to the few rows the table draws. The total, the shares and the bar lengths are worked out
 * from the unsearched list, so typing in the search field changes which branches are shown but not
 * their figures. The search text is the only state kept here; loading, failure and refreshing
 * belong to the reading.
 */
import { useState } from 'react'
import { counted } from '../../../../common/text/counted'
import { formatApiDateTime, formatApiTimeShort } from '../../../../common/time/dateDisplay'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { type Column, Table } from '../../../ui/lists/Table'
import { dotted, formatPercent, formatWholeNumber } from '../format'
import { Bar, Head, Note, RefreshButton } from '../parts'
import type { ConsoleReading } from '../requests'
import { type BranchSales, matches, type SalesToday, sumSales } from './figures'

/**
 * The cut comes after the search, so a branch that ranks below tenth can still be found by its
 * name.
 */
const MOST_ROWS = 10

export function SalesByBranchCard({
  reading: { data, error, isLoading, reload },
}: {
  reading: ConsoleReading<SalesToday>
}) {
  const [search, setSearch] = useState('')
  // Until the first answer arrives the empty object lets the defaults apply, so the code below can
  // work with zeros and an empty list.
  const { total = 0, bills = 0, selling = [] } = data ? sumSales(data) : {}
  const shown = selling.filter(one => matches(search, one.business_name, one.branch_name)).slice(0, MOST_ROWS)
  // A whole of 0 gives 0 instead of a division by zero, for instance when there are bills but no
  // sales value. Otherwise 250 of 1000 gives 25.
  const percentOf = (branch: BranchSales, whole = 0) => (whole ? (branch.total_sales / whole) * 100 : 0)
  const share = (branch: BranchSales) => formatPercent(percentOf(branch, total), 1)

  const columns: Column<BranchSales>[] = [
    {
      title: '#',
      // The number is the place among the rows shown, so the best match of a search is 1 even if
      // it ranks fourth overall. Comparing by identity works because the table is given the
      // objects of `shown` themselves.
      cell: one => (
        <span className={one === shown[0] ? 'font-semibold text-accent-ink' : ''}>
          {shown.indexOf(one) + 1}
        </span>
      ),
    },
    {
      title: 'Branch',
      className: 'w-full max-w-0 text-sm',
      // The bar is measured against the best seller and its title against the day's total. With a
      // total of 1000, a first branch at 500 and a second at 250, the bars are 100 and 50 percent
      // long while the shares are 50 and 25. The floor of 2 leaves a sliver to see for a branch
      // with very small sales.
      cell: one => (
        <>
          <span className="block truncate">{one.branch_name || `Branch ${one.branch_id}`}</span>
          <span className="block truncate text-xs text-muted">
            {dotted(one.business_name || `Business ${one.business_id}`, one.branch_code)}
          </span>
          <Bar
            tone="accent"
            percent={Math.max(2, percentOf(one, selling[0]?.total_sales))}
            title={`${share(one)} of today's total`}
          />
        </>
      ),
    },
    {
      title: 'Sales',
      number: true,
      className: 'text-sm',
      cell: one => (
        <>
          Rs. {formatWholeNumber(one.total_sales)}
          <span className="block text-xs text-muted">{share(one)}</span>
        </>
      ),
    },
    { title: 'Bills', number: true, className: 'text-sm', cell: one => one.bill_count },
    { title: 'Last', number: true, wide: true, className: 'text-sm', cell: one => <LastBill branch={one} /> },
  ]

  return (
    <>
      <Head
        title="Sales by Branch"
        lead={<State>Rs.</State>}
        end={
          <>
            {data && (
              <span className="text-right font-semibold tabular-nums">
                Rs. {formatWholeNumber(total)}
                <span className="block text-xs font-normal text-muted">{counted(bills, 'bill')}</span>
              </span>
            )}
            <RefreshButton onClick={reload} />
          </>
        }
      />
      <SearchField
        label="Search branch sales"
        placeholder="Search businesses or branches…"
        value={search}
        onChange={setSearch}
      />
      <Message isFault>{error}</Message>
      <Note>{selling.length > 0 && shown.length === 0 && 'No branches match your search.'}</Note>
      <Note>
        {isLoading ? 'Loading…' : !error && selling.length === 0 && 'No branch has rung up a sale today.'}
      </Note>
      {shown.length > 0 && (
        <div className="-mx-4">
          <Table
            label="Today's sales by branch"
            columns={columns}
            rows={shown}
            getKey={one => one.branch_id}
            empty={{ title: '' }}
          />
        </div>
      )}
    </>
  )
}

/**
 * A dash stands in when the branch has no bills or its time formats to nothing, and the tooltip
 * then falls back to a general sentence.
 */
function LastBill({ branch: { bill_count, last_bill_at } }: { branch: BranchSales }) {
  const time = formatApiTimeShort(last_bill_at)
  const title = time
    ? `Latest bill (server time): ${formatApiDateTime(last_bill_at, { hour12: true, second: '2-digit' })}`
    : 'Most recent completed bill today'
  return <span title={title}>{(bill_count > 0 && time) || '—'}</span>
}
