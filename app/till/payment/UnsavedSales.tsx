/*
 * Warns about bills whose money was taken but which did not become sales, and lets the cashier
 * settle each one. A live query on the pending sales feeds both the strip with count and sum and
 * the dialog behind it, so a bill leaves the list once its record no longer counts as unsaved.
 * Each bill can be sent again or taken back to the cart, and one helper runs both with the same
 * handling of failures.
 */
import { useState } from 'react'
import { formatRupeesCompact, sumOf, toRupees } from '../../../common/money'
import { retryRefusedSale } from '../../data/sales/pending/flush'
import { type PendingSale, totalCentsOf } from '../../data/sales/pending/records'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { PENDING_SALES } from '../../storage/database/schema'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { warning } from '../../ui/controls/icons'
import { Dialog } from '../../ui/layers/Dialog'
import { ListRow } from '../../ui/lists/List'
import { showTillFault } from '../screen/feedback'
import type { Till } from '../screen/tillStore'
import { listUnsavedSales, takeBackUnsavedSale } from './unsavedSales'

const money = (cents: number) => formatRupeesCompact(toRupees(cents))

/** Stands over the bill for as long as there are paid bills that somebody has to look at. */
export function UnsavedSales({ till }: { till: Till }) {
  // Falls back to an empty list while the query is still loading, so no warning flashes up at the
  // start.
  const { data: sales = [] } = useLive([PENDING_SALES], () => listUnsavedSales(till), till.scope)
  const [isOpen, setIsOpen] = useState(false)
  if (sales.length === 0) return null
  const count = sales.length === 1 ? 'One paid bill is' : `${sales.length} paid bills are`
  return (
    <>
      <button type="button" className="till-unsaved" onClick={() => setIsOpen(true)}>
        <Icon of={warning} />
        <span>
          {count} not saved yet:{' '}
          <span className="whitespace-nowrap">{money(sumOf(sales, totalCentsOf))}</span>
        </span>
        <strong>Show</strong>
      </button>
      <Dialog open={isOpen} title="Paid bills that are not saved" onClose={() => setIsOpen(false)}>
        <p className="till-paid__note">
          The money is taken, but the bill is no sale yet. Try again, or take it back to the cart and change
          what is at fault.
        </p>
        {sales.map(sale => (
          <UnsavedSale key={sale.commit_id} till={till} sale={sale} onTaken={() => setIsOpen(false)} />
        ))}
      </Dialog>
    </>
  )
}

function UnsavedSale({ till, sale, onTaken }: { till: Till; sale: PendingSale; onTaken: () => void }) {
  // Kept for each bill, so work on one leaves the buttons of the others usable.
  const [isBusy, setIsBusy] = useState(false)
  const { sale_number, items = [] } = sale.saleData
  // Gets work that has already started. Taking back closes the dialog in a then before it comes
  // here, so a failure leaves the dialog open, and trying again never closes it.
  async function run(work: Promise<void>) {
    setIsBusy(true)
    // The failure ends here as a log entry and a message, so the line after it runs either way and
    // the buttons come back for another try.
    await work.catch(error => {
      logCaughtError('[pending sale]', error, { level: 'error' })
      showTillFault('That did not work. The bill is still kept here, please try again.')
    })
    setIsBusy(false)
  }
  return (
    <section className="till-unsaved__sale">
      <ListRow title={`Bill #${sale_number}`} note={sale.refusal} end={money(totalCentsOf(sale))} />
      <ul>
        {items.map((line, position) => (
          <li key={`${position.toString()}`}>
            {line.quantity} × {line.product_name}
          </li>
        ))}
      </ul>
      <footer>
        <Button
          variant="quiet"
          disabled={isBusy}
          onClick={() => void run(takeBackUnsavedSale(till, sale).then(onTaken))}
        >
          Back to the cart
        </Button>
        <Button busy={isBusy} onClick={() => void run(retryRefusedSale(sale.commit_id))}>
          Try again
        </Button>
      </footer>
    </section>
  )
}
