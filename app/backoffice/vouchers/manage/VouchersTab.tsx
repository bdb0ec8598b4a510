/*
 * Lists vouchers one page at a time, with search, status chips, an optional batch filter and
 * totals on top. The search lives in the parent: controls call `onSearch` with a whole new search,
 * which comes back as a prop and becomes the filter of the live read. The answer feeds the cards,
 * the page count and the offline notice. Its totals are also copied into local state, so that they
 * outlast the answer they came with.
 */
import { useState } from 'react'
import {
  formatVoucherMoney,
  type VoucherStatus,
  type VoucherSummary,
} from '../../../../common/vouchers/voucher'
import { listGiftVouchers, lookupGiftVoucher } from '../../../data/vouchers/vouchers'
import { useLive } from '../../../storage/live/useLive'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { ChipGroup } from '../../../ui/controls/Chip'
import { gift } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { useDebounced } from '../../../ui/form/useDebounced'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { Figures } from '../../../ui/page/Figures'
import type { Print } from './actions'
import { OfflineNotice, useOnline } from './OfflineNotice'
import { VOUCHER_STATUS_LABELS, VoucherCard } from './VoucherCard'

const VOUCHER_PAGE_SIZE = 50

/**
 * `as const` keeps the values as literal types, so they can index the status labels and fit the
 * `status` of a search. The one value that is not a status stands for no filter and is labelled
 * All.
 */
const FILTERS = (['', 'unsold', 'active', 'redeemed', 'expired', 'cancelled'] as const).map(value => ({
  value,
  label: value ? VOUCHER_STATUS_LABELS[value] : 'All',
}))

interface Search {
  status: VoucherStatus | ''
  text: string
  batchId: number | null
  /** From 0. */
  page: number
}

/**
 * The unfiltered first page. `batchId` uses null for no batch, and the line with the clear button
 * is shown by comparing with null, not by truthiness.
 */
export const ALL_VOUCHERS: Search = { status: '', text: '', batchId: null, page: 0 }

interface VouchersTabProps {
  search: Search
  onSearch: (search: Search) => void
  print: Print
}

export function VouchersTab({ search, onSearch, print }: VouchersTabProps) {
  const { status, text, batchId, page } = search
  // Pages count from 0, so page 2 starts at offset 100 and a full page reads "Showing 101–150".
  const offset = page * VOUCHER_PAGE_SIZE
  // The search field shows `text` at once, while the query waits until typing has paused for 250
  // ms. Without the delay each keystroke would change the filter. Trimming means that a space at
  // the end is not a new search.
  const filter = {
    status,
    q: useDebounced(text.trim(), 250),
    batch_id: batchId,
    limit: VOUCHER_PAGE_SIZE,
    offset,
  }
  // The read does not use the network state itself. It is among the dependencies so that losing or
  // regaining the connection counts as a change, just like another filter.
  const { data, error, forms } = useLive(['gift_vouchers'], () => listGiftVouchers(filter), [
    filter,
    useOnline(),
  ])
  // The same for every filter, so it stays in sight while another one loads.
  const [summary, setSummary] = useState<VoucherSummary>()
  // Setting state while rendering makes React render again at once, before the children. The
  // comparison is what ends this: on the next pass both are the same object. While `data` is
  // undefined the previous totals stay.
  if (data && data.summary !== summary) setSummary(data.summary)
  const { vouchers = [], total = 0 } = data ?? {}
  // At least 1, so that an empty list does not read "1 / 0". A total of 101 gives 3 pages.
  const pageCount = Math.max(1, Math.ceil(total / VOUCHER_PAGE_SIZE))
  // Goes back to the first page, because the current page number may lie beyond the end of the
  // newly filtered list. Paging itself calls `onSearch` directly, as it must keep the filter and
  // change the page.
  const narrow = (changes: Partial<Search>) => onSearch({ ...search, ...changes, page: 0 })

  return (
    <>
      {data?.offline && <OfflineNotice showsCopy />}
      <Figures
        label="All vouchers"
        figures={[
          {
            label: 'Outstanding balance',
            value: summary && formatVoucherMoney(summary.outstanding_balance),
            isMain: true,
          },
          { label: 'Total issued', value: summary && formatVoucherMoney(summary.total_issued) },
          {
            label: 'Not sold yet',
            value: summary && `${summary.unsold_count} (${formatVoucherMoney(summary.unsold_value)})`,
          },
        ]}
      />
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search vouchers"
          placeholder="Search code, #serial or customer"
          className="w-full sm:w-80"
          value={text}
          onChange={typed => narrow({ text: typed })}
        />
        <ChipGroup
          label="Status"
          options={FILTERS}
          value={status}
          onChange={next => narrow({ status: next })}
        />
        <p role="status" className="ml-auto text-sm text-muted tabular-nums">
          {vouchers.length > 0 && `Showing ${offset + 1}–${offset + vouchers.length} of ${total}`}
        </p>
      </div>
      {batchId !== null && (
        <p className="text-sm text-muted">
          Showing batch #{batchId} ·{' '}
          <Button variant="ghost" size="sm" onClick={() => narrow({ batchId: null })}>
            clear
          </Button>
        </p>
      )}
      {vouchers.length > 0 ? (
        <>
          <Message isFault>{error}</Message>
          <div className="grid grid-cols-[repeat(auto-fill,minmax(min(300px,100%),1fr))] items-start gap-space">
            {vouchers.map(voucher => (
              <VoucherCard
                key={voucher.id}
                voucher={voucher}
                onPrint={() => print(async () => [await lookupGiftVoucher(voucher.code)]).then(forms.onRetry)}
              />
            ))}
          </div>
        </>
      ) : (
        <Card>
          <ListNotice
            {...forms}
            loadingText="Loading…"
            faultTitle="Failed to load vouchers"
            empty={{ icon: gift, title: 'No vouchers found.' }}
          />
        </Card>
      )}
      {data && (pageCount > 1 || page > 0) && (
        <nav aria-label="Pages" className="flex items-center justify-center gap-3 tabular-nums">
          <Button
            variant="quiet"
            disabled={page === 0}
            onClick={() => onSearch({ ...search, page: page - 1 })}
          >
            ‹ Prev
          </Button>
          {`${page + 1} / ${pageCount}`}
          <Button
            variant="quiet"
            disabled={page + 1 >= pageCount}
            onClick={() => onSearch({ ...search, page: page + 1 })}
          >
            Next ›
          </Button>
        </nav>
      )}
    </>
  )
}
