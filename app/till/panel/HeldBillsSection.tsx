/*
 * Draws the till panel's strip of pending exchange tokens and held bills, and lets the cashier
 * look at one before acting on it. A tap on a card stores only that record's key. On each render
 * the key is looked up in the lists at hand, and whichever record is found gets its dialog,
 * HeldPeek or TokenPeek. The dialogs pass the record on to be retrieved, deleted or applied, and
 * clear the key through onClose.
 */
import { useState } from 'react'
import { formatWholeRupees, toRupees } from '../../../common/money'
import { tenderedCents } from '../../../common/sale/payments'
import { getApiDateTimeMs } from '../../../common/time/time'
import { getHeldBills, type HeldBill, heldAtMs } from '../../data/heldBills/heldBills'
import { keyOf } from '../../data/records/links'
import type { ExchangeToken } from '../../data/returns/exchangeTokens'
import { getRecentBillsLimit } from '../../foundation/performance'
import { Button } from '../../ui/controls/Button'
import { pause } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { useTask } from '../../ui/form/useTask'
import { Facts } from '../../ui/lists/Facts'
import { openBillHistory } from '../bills/openBills'
import { getSavedBillCustomerLabel, savedBillMatchesQuery } from '../bills/savedBills'
import { toCartLine } from '../cart/line'
import { itemCount } from '../held/HeldBillViews'
import { deleteHeldBill, retrieveHeldBill } from '../held/holding'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { applyExchangeToken, listPendingTokens } from '../tokens/applyToken'
import { PanelCard, PanelSection, Strip, useSectionSearch } from './PanelSection'
import { PeekDialog, PeekLines } from './PeekDialog'
import { formatTimeAndDay, formatTodayTimeOrDate } from './panelTexts'
import { useNow, usePanelData } from './usePanelData'

/**
 * An empty number falls through to the id as well, and the fixed word appears only when both are
 * empty.
 */
const numberOf = (token: ExchangeToken) => token.token_number || token.token_id || 'TOKEN'

/** What waits to become a bill: today's exchange tokens, then the held bills. */
export function HeldBillsSection({ till }: { till: Till }) {
  // held stays undefined until something has been read, which is not the same as an empty list:
  // the count and the sentence below depend on that difference.
  const { data: held, error } = usePanelData(till, 'held', ['held_bills'], getHeldBills)
  // Asked again as time passes: a day's tokens leave with it.
  const now = useNow(60_000)
  // The minute goes in as the last argument, so the same question counts as a new one each time it
  // changes.
  const { data: tokens = [] } = usePanelData(
    till,
    'tokens',
    ['exchange_tokens'],
    () => listPendingTokens(till),
    now,
  )
  const search = useSectionSearch()
  // One key serves both kinds of card, keyOf(bill) or token_id, so opening one replaces the other.
  // Null means that nothing is open.
  const [peek, setPeek] = useState<string | null>(null)
  const { query } = search
  const all = held ?? []
  // The limit holds only without a query, so a search also finds bills that have no card
  // otherwise. With a limit of 10 and 30 held bills, 10 cards are drawn while the count still says
  // 30.
  const shown = query
    ? all.filter(bill => savedBillMatchesQuery(bill, query))
    : all.slice(0, getRecentBillsLimit())
  // The query is matched against bills only, so tokens step aside while it is set. They still
  // count below, when the sentence for an empty strip is chosen.
  const shownTokens = query ? [] : tokens
  const none =
    query && all.length + tokens.length > 0 ? `No held bills match “${query}”.` : 'No held bills right now.'
  // Out of the lists: what another till takes meanwhile is not offered any longer.
  const peekedBill = all.find(bill => keyOf(bill) === peek)
  // Looked up in the full list and not in shownTokens, so an open dialog does not depend on what
  // the search leaves visible.
  const peekedToken = tokens.find(token => token.token_id === peek)
  const close = () => setPeek(null)
  // Before the first answer the count is blank and the strip gets an empty sentence, so it does
  // not claim that nothing is held. An error takes the place of that sentence, but cards already
  // at hand stay in view. With a query the count reads like 3/12, matches before all.
  return (
    <PanelSection
      icon={pause}
      title="Held Bills"
      count={held && (query ? `${shown.length}/${all.length}` : all.length)}
      search={{
        ...search,
        name: 'Search held bills',
        hint: 'Search held bills by notes, amount, item name or code',
        placeholder: 'Notes, amount, item name or code…',
      }}
      actions={
        <>
          <button type="button" title="Held bill history" onClick={() => openLayer(till, 'heldBillHistory')}>
            History
          </button>
          <button type="button" title="Open Exchange Tokens" onClick={() => openBillHistory(till, 'tokens')}>
            Tokens {tokens.length > 0 && <State tone="info">{tokens.length}</State>}
          </button>
          {all.length > 0 && (
            <button type="button" onClick={() => openLayer(till, 'heldBills')}>
              View all →
            </button>
          )}
        </>
      }
    >
      <Strip instead={shown.length + shownTokens.length === 0 && (error ?? (held ? none : ''))}>
        {shownTokens.map(token => (
          <PanelCard
            key={token.token_id}
            title="Tap to view token"
            when={formatTodayTimeOrDate(getApiDateTimeMs(token.created_at))}
            mark={<State tone="info">TOKEN</State>}
            amount={token.amount > 0 && formatWholeRupees(token.amount)}
            isOpen={token === peekedToken}
            onOpen={() => setPeek(token.token_id)}
          >
            <span title={numberOf(token)}>
              <span className="sr-only">Exchange token </span>
              {numberOf(token)}
            </span>
          </PanelCard>
        ))}
        {shown.map(bill => (
          <PanelCard
            key={keyOf(bill)}
            when={formatTodayTimeOrDate(heldAtMs(bill))}
            mark={<span>{itemCount(bill.items.length)}</span>}
            amount={formatWholeRupees(bill.total)}
            isOpen={bill === peekedBill}
            onOpen={() => setPeek(keyOf(bill))}
          >
            <span title={bill.notes ?? undefined}>
              {[getSavedBillCustomerLabel(bill), bill.notes].filter(Boolean).join(' · ')}
            </span>
          </PanelCard>
        ))}
      </Strip>
      {peekedBill && <HeldPeek till={till} bill={peekedBill} onClose={close} />}
      {peekedToken && <TokenPeek till={till} token={peekedToken} onClose={close} />}
    </PanelSection>
  )
}

/**
 * Retrieve closes the dialog itself, while Delete leaves it open. After a deletion the bill is
 * gone from the list, the parent no longer finds it under the key, and the dialog goes with it.
 */
function HeldPeek({ till, bill, onClose }: { till: Till; bill: HeldBill; onClose: () => void }) {
  // While the deletion runs, Retrieve is disabled, so one bill cannot be put back into the cart
  // and deleted at the same time.
  const deleting = useTask()
  // Payments are added up in cents and turned into rupees only for display. The Paid row appears
  // when something was tendered.
  const paid = toRupees(tenderedCents(bill.payments.partial_payments))
  function retrieve() {
    // Closed first, because the retrieval is not waited for. The bill is held by this closure, so
    // clearing the key does not lose it.
    onClose()
    void retrieveHeldBill(till, bill)
  }
  // Discount, tax and paid become false when they are not above zero and so give no row. The total
  // is listed even when it is zero.
  return (
    <PeekDialog
      name="Held bill details"
      title={getSavedBillCustomerLabel(bill) ?? 'Held bill'}
      about={`${formatTimeAndDay(heldAtMs(bill))} · ${itemCount(bill.items.length)}`}
      onClose={onClose}
      footer={
        <>
          <Button
            variant="quiet"
            size="lg"
            // Not disabled: the focus returns to it when the question is declined.
            aria-busy={deleting.isBusy}
            onClick={() => deleting.run(() => deleteHeldBill(till, bill))}
          >
            Delete
          </Button>
          <Button size="lg" disabled={deleting.isBusy} onClick={retrieve}>
            Retrieve
          </Button>
        </>
      }
    >
      {bill.notes && <p className="whitespace-pre-line [overflow-wrap:anywhere]">{bill.notes}</p>}
      <PeekLines lines={bill.items.map(toCartLine)} />
      <Facts
        facts={[
          bill.discount_amount > 0 && ['Discount', `− ${formatWholeRupees(bill.discount_amount)}`],
          bill.tax_amount > 0 && ['Tax', formatWholeRupees(bill.tax_amount)],
          ['Total', formatWholeRupees(bill.total)],
          paid > 0 && ['Paid', formatWholeRupees(paid)],
        ]}
      />
    </PeekDialog>
  )
}

function TokenPeek({ till, token, onClose }: { till: Till; token: ExchangeToken; onClose: () => void }) {
  // The time may be an empty text and the original bill number may be missing. Both are filtered
  // out before joining, so no separator is left hanging.
  const about = [
    formatTimeAndDay(getApiDateTimeMs(token.created_at)),
    token.original_bill_number && `↩ ${token.original_bill_number}`,
    itemCount(token.products.length),
  ]
  // Same order as in HeldPeek: the dialog goes first, then the token is applied without waiting
  // for the result.
  function apply() {
    onClose()
    void applyExchangeToken(till, token)
  }
  // A token's products already have the fields that PeekLines needs, so they skip the conversion
  // that a held bill's items go through.
  return (
    <PeekDialog
      name="Exchange token details"
      title={
        <>
          {numberOf(token)} <State tone="info">PENDING TOKEN</State>
        </>
      }
      about={about.filter(Boolean).join(' · ')}
      onClose={onClose}
      footer={
        <Button size="lg" onClick={apply}>
          Apply token
        </Button>
      }
    >
      <PeekLines lines={token.products} />
      <Facts facts={[token.amount > 0 && ['Total', formatWholeRupees(token.amount)]]} />
    </PeekDialog>
  )
}
