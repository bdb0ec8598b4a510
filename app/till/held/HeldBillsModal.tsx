/*
 * Shows the bills that wait and the exchange tokens still to be applied, both read live from this
 * device. A search narrows the bills; a tap or Enter opens one in a second dialog, where it is
 * retrieved or deleted. Those actions change the stored bills, and the live list then decides what
 * is still open. A token is applied straight from the list.
 */
import { useState } from 'react'
import { getHeldBills, type HeldBill } from '../../data/heldBills/heldBills'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { pause } from '../../ui/controls/icons'
import { SearchField } from '../../ui/form/SearchField'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { List } from '../../ui/lists/List'
import { savedBillMatchesQuery } from '../bills/savedBills'
import { hasFunctionKeys } from '../keypad/functionKeys'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { applyExchangeToken, listPendingTokens } from '../tokens/applyToken'
import { HeldBillDetails, HeldBillRow } from './HeldBillViews'
import { deleteHeldBill, retrieveHeldBill } from './holding'
import { PendingTokens } from './PendingTokens'

/** What waits for its customer. Enter in the search opens the first bill, and Enter again takes it. */
export function HeldBillsModal({ till }: { till: Till }) {
  const { data: bills = [], forms } = useLive(['held_bills'], getHeldBills)
  const { data: tokens = [] } = useLive(['exchange_tokens'], () => listPendingTokens(till))
  const { run } = useTask()
  const [search, setSearch] = useState('')
  // An empty key means that no bill is open.
  const [chosenKey, setChosenKey] = useState('')
  // From the list: once it is taken or deleted, at whichever till, nothing of it is left to open.
  const chosen = bills.find(bill => keyOf(bill) === chosenKey)
  const shown = bills.filter(bill => savedBillMatchesQuery(bill, search))
  const close = () => closeLayer(till, 'heldBills')
  // The list shows this only when it has no rows: with bills at hand the search must have excluded
  // them, otherwise there are none at all.
  const empty =
    bills.length > 0
      ? { title: `No held bills match “${search.trim()}”` }
      : { icon: pause, title: 'No held bills', text: 'Hold a bill from the cart to save it here' }
  const footer = (
    <Button variant="quiet" size="lg" onClick={close}>
      Close
    </Button>
  )
  // The list is hidden when only tokens are waiting, so that "No held bills" does not stand below
  // them; with neither, the note is shown. Applying a token closes the layer only when it
  // succeeded.
  return (
    <>
      <Dialog title="Held Bills" footer={footer} onClose={close}>
        {bills.length > 0 && (
          <SearchField
            autoFocus={hasFunctionKeys()}
            label="Search held bills"
            placeholder="Search notes, amount, item name or code…"
            value={search}
            onChange={setSearch}
            onKeyDown={event => {
              if (event.key !== 'Enter') return
              event.preventDefault()
              // Takes the first bill in the filtered order. The details focus their Retrieve
              // button on opening, which is why a second Enter takes the bill. Without a match
              // nothing opens.
              if (shown[0]) setChosenKey(keyOf(shown[0]))
            }}
          />
        )}
        <PendingTokens
          tokens={tokens}
          onApply={token => run(async () => (await applyExchangeToken(till, token)) && close())}
        />
        <div className="-mx-4" hidden={bills.length === 0 && tokens.length > 0}>
          <List
            {...forms}
            items={shown}
            getKey={keyOf}
            resetKey={search}
            empty={empty}
            renderItem={bill => <HeldBillRow bill={bill} onOpen={() => setChosenKey(keyOf(bill))} />}
          />
        </div>
      </Dialog>
      {chosen && <OpenHeldBill till={till} bill={chosen} onBack={() => setChosenKey('')} />}
    </>
  )
}

function OpenHeldBill({ till, bill, onBack }: { till: Till; bill: HeldBill; onBack: () => void }) {
  // A task of its own: `isBusy` here tells of deleting and retrieving, not of a token being
  // applied in the list.
  const { isBusy, run } = useTask()
  // Both actions share one signature, and their result is not needed: a bill that is gone leaves
  // the live list and its dialog with it, while a declined question leaves the dialog open.
  const act = (action: typeof deleteHeldBill) => () => void run(() => action(till, bill))
  const footer = (
    <>
      <Button variant="quiet" size="lg" disabled={isBusy} onClick={onBack}>
        Back
      </Button>
      {/* These two are not disabled: the focus returns to them when their question is declined. */}
      <Button variant="quiet" size="lg" aria-busy={isBusy} onClick={act(deleteHeldBill)}>
        Delete
      </Button>
      <Button autoFocus size="lg" aria-busy={isBusy} onClick={act(retrieveHeldBill)}>
        Retrieve
      </Button>
    </>
  )
  return (
    <Dialog title="Held Bill Details" footer={footer} onClose={onBack}>
      <HeldBillDetails bill={bill} />
    </Dialog>
  )
}
