/*
 * Lists former held bills and opens one of them in a second dialog above the list. The list is
 * read from this device and read again when `held_bills` changes, which is how bills fetched from
 * the server get into it. Closing the details returns to the list, while the Close button ends
 * both.
 */
import { useEffect, useState } from 'react'
import { getHeldBillHistory, type HeldBill } from '../../data/heldBills/heldBills'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { hydrateHeldBillHistoryFromServer } from '../../sync/service/heldBills'
import { Button } from '../../ui/controls/Button'
import { clock } from '../../ui/controls/icons'
import { Dialog } from '../../ui/layers/Dialog'
import { List } from '../../ui/lists/List'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { HeldBillDetails, HeldBillRow } from './HeldBillViews'

const MOST_SHOWN = 150

/** What became of held bills: those that this device knows at once, the server's as they come. */
export function HeldBillHistoryModal({ till }: { till: Till }) {
  // `bills` is empty until the first read is done; `forms` hands the state of that read to the
  // list.
  const { data: bills = [], forms } = useLive(['held_bills'], () => getHeldBillHistory(MOST_SHOWN))
  // The bill itself is kept, not its key, so the details stay open whatever a later read brings.
  const [chosen, setChosen] = useState<HeldBill | null>(null)
  // Runs once on opening. `void` drops the promise, since an effect may return nothing but a
  // cleanup function.
  useEffect(() => void hydrateHeldBillHistoryFromServer(), [])
  const close = () => closeLayer(till, 'heldBillHistory')
  const back = () => setChosen(null)
  // Shared by both dialogs: from the details, too, it closes the whole layer.
  const closeButton = (
    <Button variant="quiet" size="lg" onClick={close}>
      Close
    </Button>
  )
  return (
    <>
      <Dialog title="Held Bill History" footer={closeButton} onClose={close}>
        <div className="-mx-4">
          <List
            {...forms}
            items={bills}
            getKey={keyOf}
            loadingText="Loading history…"
            faultTitle="Failed to load held bill history"
            empty={{
              icon: clock,
              title: 'No held bill history yet',
              text: 'Retrieved or deleted held bills will appear here',
            }}
            renderItem={bill => <HeldBillRow bill={bill} onOpen={() => setChosen(bill)} />}
          />
        </div>
      </Dialog>
      {chosen && (
        <Dialog
          title="Held Bill Details"
          onClose={back}
          footer={
            <>
              <Button variant="quiet" size="lg" onClick={back}>
                Back
              </Button>
              {closeButton}
            </>
          }
        >
          <HeldBillDetails bill={chosen} />
        </Dialog>
      )}
    </>
  )
}
