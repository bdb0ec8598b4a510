/*
 * Shows the sheet with the open register's bills and the exchange tokens, one view at a time. The
 * bills come from a hook and are narrowed here by a payment method and a search text. A row opens
 * the bill's details as another layer over the sheet, while its PDF dialog is kept in the state of
 * the list. Printing and sharing on WhatsApp start from the row itself.
 */
import { useState } from 'react'
import { formatRupeesCompact } from '../../../common/money'
import { getBillKind } from '../../../common/sale/billKind'
import {
  billHasPaymentMethod,
  collectBillPaymentMethods,
  getBillPaymentParts,
} from '../../../common/sale/paymentParts'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { BillPdfDialog } from '../../backoffice/sales/BillPdfDialog'
import { shareBillOnWhatsApp } from '../../channels/messages/billMessaging'
import { keyOf } from '../../data/records/links'
import type { SaleWithItems } from '../../data/sales/saleLines'
import { Chip } from '../../ui/controls/Chip'
import { CopyBillNumber } from '../../ui/controls/CopyBillNumber'
import { IconButton } from '../../ui/controls/IconButton'
import { chat, print, receipt, share } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { Tabs } from '../../ui/controls/Tabs'
import { SearchField } from '../../ui/form/SearchField'
import { useTask } from '../../ui/form/useTask'
import { Sheet } from '../../ui/layers/Sheet'
import { List, ListRow } from '../../ui/lists/List'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { itemCount } from '../held/HeldBillViews'
import { hasFunctionKeys } from '../keypad/functionKeys'
import { printReceipt } from '../payment/printing'
import { showTillFault, showTillToast } from '../screen/feedback'
import type { LayerData } from '../screen/layerNames'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { TokenList } from '../tokens/TokenList'
import { billMatchesDashboardQuery, getSavedBillCustomerLabel } from './savedBills'
import { useRegisterBills } from './useRegisterBills'

/**
 * The ids are the values that the view state can take, and the type of that state has to agree
 * with them.
 */
const VIEWS = [
  { id: 'bills', label: <span title="View Bills">Bills</span> },
  { id: 'tokens', label: <span title="View Tokens">Tokens</span> },
] as const

const OLDER_BILLS =
  'These are the bills of the open register. Type # and its number into the search bar to open an older one.'

/** The bills of the open register, and the exchange tokens. */
export function BillHistory({ till, data }: { till: Till; data: LayerData['billHistory'] }) {
  // The layer's data only sets the first view. After that the tabs decide, and changed data does
  // not move them.
  const [view, setView] = useState(data.view)
  const close = () => closeLayer(till, 'billHistory')
  return (
    <Sheet title={view === 'bills' ? 'Bill History' : 'Exchange Tokens'} onClose={close}>
      <Tabs label="View" tabs={VIEWS} value={view} onChange={setView}>
        {view === 'bills' ? (
          <Bills till={till} />
        ) : (
          <div className="-mx-4">
            <TokenList till={till} onCalled={close} />
          </div>
        )}
      </Tabs>
    </Sheet>
  )
}

/**
 * Search, method and the bill being shared live in here, so a look at the tokens unmounts them and
 * the list comes back unfiltered.
 */
function Bills({ till }: { till: Till }) {
  const { bills, forms } = useRegisterBills(till)
  const isNarrow = useMediaQuery('(max-width: 480px)')
  const [search, setSearch] = useState('')
  // Null stands for no filter, and a second press on the active chip returns to it. The chips are
  // built from all loaded bills and not from the shown ones, so choosing one method does not take
  // the others away.
  const [method, setMethod] = useState<string | null>(null)
  const [shared, setShared] = useState<SaleWithItems | null>(null)
  // A bill has to pass both filters. A bill that was paid partly in cash and partly by card is
  // found under either method, as its parts are tested and not one single name.
  const shown = bills.filter(
    bill => (!method || billHasPaymentMethod(bill, method)) && billMatchesDashboardQuery(bill, search),
  )
  // The details open as a layer of the till and the history stays where it is, so closing them
  // leads back to the same search.
  const open = (bill: SaleWithItems) => openLayer(till, 'billDetails', { bill })
  // Used when there are bills but the filters left none. If both filters are set, the sentence
  // names the search and not the method.
  const nothingLeft = search.trim()
    ? `No bills match “${search.trim()}”.`
    : 'No bills for that payment method.'
  return (
    <>
      {bills.length > 0 && (
        <div className="grid gap-2 py-3">
          <SearchField
            autoFocus={hasFunctionKeys()}
            label="Search bills"
            placeholder={
              isNarrow ? 'Item, price, code, bill no…' : 'Search item, price, code, barcode, bill no…'
            }
            value={search}
            onChange={setSearch}
            onKeyDown={event => {
              // Enter opens the topmost bill that is shown, which suits a number typed in full.
              // With nothing shown the key keeps its usual effect.
              if (event.key !== 'Enter' || !shown[0]) return
              event.preventDefault()
              open(shown[0])
            }}
          />
          <fieldset aria-label="Filter by payment method" className="flex min-w-0 flex-wrap gap-2">
            {collectBillPaymentMethods(bills).map(({ key, label }) => (
              <Chip key={key} on={key === method} onClick={() => setMethod(key === method ? null : key)}>
                {label}
              </Chip>
            ))}
          </fieldset>
        </div>
      )}
      <div className="-mx-4">
        <List
          {...forms}
          items={shown}
          getKey={keyOf}
          resetKey={`${method} ${search}`}
          empty={
            bills.length > 0
              ? { title: nothingLeft, text: OLDER_BILLS }
              : { icon: receipt, title: 'No bills found', text: OLDER_BILLS }
          }
          renderItem={bill => (
            <BillRow bill={bill} onOpen={() => open(bill)} onShare={() => setShared(bill)} />
          )}
        />
      </div>
      {shared && <BillPdfDialog bill={shared} onClose={() => setShared(null)} />}
    </>
  )
}

/**
 * Looked up by the kind of a bill, so these keys have to cover whatever getBillKind can return.
 */
const STATES = {
  refund: <State tone="bad">Refunded</State>,
  exchange: <State tone="info">Exchange</State>,
  edited: <State tone="warn">Edited</State>,
  normal: <State tone="good">Completed</State>,
}

/**
 * Every row has a task of its own, so printing one bill leaves the print buttons of the others
 * free.
 */
function BillRow({
  bill,
  onOpen,
  onShare,
}: {
  bill: SaleWithItems
  onOpen: () => void
  onShare: () => void
}) {
  const { isBusy, run } = useTask()
  // The count is of lines, not pieces: a bill with one line of twelve soaps counts as one. The
  // customer is named for bills on credit alone; for other bills the last entry is false and is
  // filtered out before the facts are joined.
  const facts = [
    itemCount(bill.items.length),
    ...getBillPaymentParts(bill).map(({ label }) => label),
    billHasPaymentMethod(bill, 'credit') && getSavedBillCustomerLabel(bill),
  ]
  // A failed print comes back as a result with a message and not as an exception, so it has to be
  // looked at here. A remote printer has merely been sent the bill, which is why the wording
  // differs.
  async function printBill() {
    const { success, message, isRemote } = await printReceipt(bill, { isAsked: true })
    if (success) showTillToast(isRemote ? 'Bill sent to remote printer.' : 'Bill printed successfully!')
    else showTillFault(message)
  }
  return (
    <div className="border-b border-line [&>.ui-row]:border-0 [&>.ui-row]:pb-0">
      <ListRow
        title={formatApiDateTime(bill.created_at)}
        note={facts.filter(Boolean).join(' · ')}
        end={formatRupeesCompact(bill.total_amount)}
        endNote={STATES[getBillKind(bill)]}
        onClick={onOpen}
      />
      <div className="flex items-center pr-2 pl-4">
        <CopyBillNumber number={bill.sale_number} className="mr-auto" />
        <IconButton name="Share bill as PDF" icon={share} onClick={onShare} />
        <IconButton
          name="Share receipt PDF on WhatsApp"
          icon={chat}
          onClick={() => shareBillOnWhatsApp(bill)}
        />
        <IconButton name="Print Bill" icon={print} busy={isBusy} onClick={() => run(printBill)} />
      </div>
    </div>
  )
}
