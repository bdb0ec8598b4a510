/*
 * Shows the open register's bills as cards, with a search, switches for payment method and kind,
 * and a button for more. readBills brings the list and the full count, the component filters that
 * list in memory and cuts it to the number of cards wanted, and BillCard draws each one. The
 * search and the switches also decide how much is read, so changing them can start a new read. A
 * tap opens the bill's details as a layer in the till's store.
 */
import { type ReactNode, useState } from 'react'
import { useStore } from 'zustand'
import { formatWholeRupees, toRupees } from '../../../common/money'
import { type BillKind, billTotalCents, getBillKind } from '../../../common/sale/billKind'
import {
  billHasPaymentMethod,
  collectBillPaymentMethods,
  getBillPaymentParts,
} from '../../../common/sale/paymentParts'
import type { SaleRegisterSession } from '../../../common/sale/records'
import { getApiDateTimeMs } from '../../../common/time/time'
import { keyOf } from '../../data/records/links'
import { getRecentLocalSales } from '../../data/sales/recentSales'
import type { SaleWithItems } from '../../data/sales/saleLines'
import { getRecentBillsLimit } from '../../foundation/performance'
import { Button } from '../../ui/controls/Button'
import { receipt } from '../../ui/controls/icons'
import { Kbd } from '../../ui/controls/Kbd'
import { State } from '../../ui/controls/State'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { openBillHistory } from '../bills/openBills'
import { billMatchesDashboardQuery, getSavedBillCustomerLabel } from '../bills/savedBills'
import { itemCount } from '../held/HeldBillViews'
import { PRECISE_POINTER } from '../keypad/functionKeys'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { PanelCard, PanelSection, PaymentIcon, Strip, useSectionSearch } from './PanelSection'
import { formatTodayTimeOrDate } from './panelTexts'
import { usePanelData } from './usePanelData'

/**
 * How many more cards one press of the button allows.
 */
const PAGE = 20
/**
 * Serves both the filter switches, in this order, and the marks on the cards. A kind that is not
 * listed, such as a plain sale, gets neither.
 */
const KINDS = [
  { key: 'refund', label: 'Refund', tone: 'bad' },
  { key: 'exchange', label: 'Exchange', tone: 'info' },
  { key: 'edited', label: 'Edited', tone: 'warn' },
] as const

/**
 * The count comes through a callback because the list may be cut by the limit: with 45 bills and a
 * limit of 20, bills holds 20 and total is 45. Without a register number nothing is read and both
 * are empty.
 */
async function readBills(session: SaleRegisterSession | null, limit: number | null) {
  let total = 0
  const cashRegisterId = session?.register_number
  const onCount = (count: number) => (total = count)
  const bills = cashRegisterId ? await getRecentLocalSales({ cashRegisterId, session, limit, onCount }) : []
  return { bills, total }
}

/** The bills of the open register. A search or a filter looks through all of them, and draws a page at a time. */
export function LastBillsSection({ till }: { till: Till }) {
  const session = useStore(till, state => state.register.session)
  const hasKeyboard = useMediaQuery(PRECISE_POINTER)
  const search = useSectionSearch()
  // For the method and the kind alike, an empty string means no filter.
  const [method, setMethod] = useState('')
  const [kind, setKind] = useState<BillKind | ''>('')
  // The function itself is passed, so the limit is asked once, when the section first appears.
  // Later only the button raises the number.
  const [most, setMost] = useState<number>(getRecentBillsLimit)
  const { query } = search
  const isFiltering = Boolean(query || method || kind)
  // Null asks for all bills. Opening the search field is enough for that, so the read can start
  // before the first letter is typed.
  const limit = search.isOpen || isFiltering ? null : most
  // The register number is part of the name, so bills remembered for one register are not shown
  // for another. The limit stays out of it, so the bills already read can remain on screen while a
  // longer list is fetched.
  const { data, isReading, error } = usePanelData(
    till,
    `bills ${session?.register_number}`,
    ['sales', 'sale_items'],
    () => readBills(session, limit),
    limit,
  )
  const { bills = [], total = 0 } = data ?? {}
  const found = bills.filter(
    bill =>
      billHasPaymentMethod(bill, method) &&
      (!kind || getBillKind(bill) === kind) &&
      billMatchesDashboardQuery(bill, query),
  )
  // Cuts the matches too: 50 found with most at 20 gives 20 cards, and the button offers the rest.
  const shown = found.slice(0, most)
  // Taken from the bills that were read, so under a limit a method used only on an older bill has
  // no switch yet.
  const methods = collectBillPaymentMethods(bills)
  // The chosen kind keeps its switch even when no bill has it any longer, or the filter could not
  // be turned off there.
  const kinds = KINDS.filter(({ key }) => key === kind || bills.some(bill => getBillKind(bill) === key))
  const unmatched = query ? `No bills match “${query}”.` : 'No bills match that filter.'
  // A register without bills says so even under a filter, since there was nothing to match.
  const none = total > 0 && isFiltering ? unmatched : 'No bills yet on this register.'
  // Only a read for more than the starting number counts, so the first one does not show as
  // loading more. Under a filter the next page usually needs no read, just a longer cut.
  const isLoadingMore = isReading && most > getRecentBillsLimit()
  // The strip's key changes with the filters or with the first bill, which resets its scrolling. A
  // press for more cards leaves the key alone, so the cashier keeps his place. Without a filter
  // the button compares with total, since bills may hold only the part that was read.
  return (
    <PanelSection
      icon={receipt}
      title="Last Bills"
      count={data && (isFiltering ? `${found.length}/${total}` : total)}
      search={{
        ...search,
        name: 'Search last bills',
        hint: 'Search bills by item, price, code, or barcode',
        placeholder: 'Item, price, code, barcode, bill no…',
      }}
      actions={
        total > 0 && (
          <button type="button" onClick={() => openBillHistory(till)}>
            {hasKeyboard && <Kbd>F4</Kbd>} View all →
          </button>
        )
      }
    >
      {methods.length + kinds.length > 0 && (
        <fieldset className="panel-strip" aria-label="Filter last bills">
          {methods.map(({ key, label }) => (
            <Filter key={key} label={label} isOn={key === method} onSet={on => setMethod(on ? key : '')}>
              <PaymentIcon method={key} />
            </Filter>
          ))}
          {kinds.map(({ key, label }) => (
            <Filter key={key} label={label} isOn={key === kind} onSet={on => setKind(on ? key : '')} />
          ))}
        </fieldset>
      )}
      {/* Made anew, it stands at its start again. */}
      <Strip
        key={[query, method, kind, bills[0]?.sale_number].join()}
        instead={shown.length === 0 && (error ?? (data ? none : ''))}
      >
        {shown.map(bill => (
          <BillCard key={keyOf(bill)} till={till} bill={bill} />
        ))}
        {(isFiltering ? found.length : total) > shown.length && (
          <Button variant="quiet" busy={isLoadingMore} onClick={() => setMost(most + PAGE)}>
            {isLoadingMore ? 'Loading' : `Next ${PAGE}`}
          </Button>
        )}
      </Strip>
    </PanelSection>
  )
}

interface FilterProps {
  label: string
  isOn: boolean
  /**
   * Receives the state wanted next. The caller stores the key for true and an empty string for
   * false, so a switch turned on replaces the one before it in its group.
   */
  onSet: (isOn: boolean) => void
  children?: ReactNode
}

/** A switch, since a button "Cash" would be mistaken for the payment key by whoever only hears it. */
function Filter({ label, isOn, onSet, children }: FilterProps) {
  return (
    <button
      type="button"
      role="switch"
      className="ui-chip"
      aria-checked={isOn}
      title={`${isOn ? 'Showing' : 'Show'} ${label} bills`}
      onClick={() => onSet(!isOn)}
    >
      {children}
      {label}
    </button>
  )
}

function BillCard({ till, bill }: { till: Till; bill: SaleWithItems }) {
  // Read from the open layers instead of kept here, so the mark goes when the details close. Keys
  // are compared because a new read may bring a new object for the same bill.
  const isOpen = useStore(till, ({ layers }) =>
    layers.some(layer => layer.name === 'billDetails' && keyOf(layer.data.bill) === keyOf(bill)),
  )
  const billKind = getBillKind(bill)
  const kind = KINDS.find(({ key }) => key === billKind)
  const when = formatTodayTimeOrDate(getApiDateTimeMs(bill.created_at))
  const totalCents = billTotalCents(bill)
  // A bill of which something came back is still a sale. What was paid out has a card of its own.
  const isSale = totalCents >= 0
  // A refund bill with a total of 500 is marked REFUNDED, one with −200 is marked REFUND and its
  // amount turns red. Zero counts as a sale.
  const label = billKind === 'refund' && isSale ? 'Refunded' : kind?.label
  // The customer is named only on bills with a credit payment. Otherwise this is false and is
  // filtered out of the line below.
  const customer = billHasPaymentMethod(bill, 'credit') && getSavedBillCustomerLabel(bill)
  return (
    <PanelCard
      when={when}
      mark={kind && <State tone={kind.tone}>{label?.toUpperCase()}</State>}
      amount={
        <>
          <span className={isSale ? undefined : 'text-bad'}>{formatWholeRupees(toRupees(totalCents))}</span>
          <span className="flex gap-1 text-muted">
            {getBillPaymentParts(bill).map(({ key, label }) => (
              <span key={key} role="img" title={label} aria-label={`Paid by ${label}`}>
                <PaymentIcon method={key} />
              </span>
            ))}
          </span>
        </>
      }
      isOpen={isOpen}
      onOpen={() => openLayer(till, 'billDetails', { bill })}
    >
      <span>{[itemCount(bill.items.length), customer].filter(Boolean).join(' · ')}</span>
    </PanelCard>
  )
}
