/*
 * Shows one bill line's unchecked remainder and takes the amount to check. The line is read from
 * the till store, so the name, the limit and the preview sentence follow the bill while the dialog
 * is open; typing changes local state only. Submitting hands the amount to checkItem, which
 * records it on the bill and closes this layer itself. When it returns false, the dialog stays
 * open with a fault text.
 */
import { useId, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../ui/controls/Button'
import { NumberField } from '../../ui/form/NumberField'
import { Dialog } from '../../ui/layers/Dialog'
import { findLine } from '../cart/bill'
import type { CartLine } from '../cart/line'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { checkItem } from './checking'
import { NEW_RECHECK, splitLineQuantity, uncheckedPart } from './recheck'

/**
 * Parts 2 and 3 read "2+3 = 5". A piece with nothing left has an empty parts list and reads "0 =
 * 0".
 */
const sumOf = ({ quantity, quantity_parts }: CartLine) =>
  `${quantity_parts?.join('+') || 0} = ${Math.abs(quantity)}`

/** Asks how much has been seen of a line that came together in steps, and proposes the next step. */
export function RecheckQuantityDialog({ till, data }: { till: Till; data: { lineKey: string } }) {
  // The submit button is passed in as the footer, outside the form element, and reaches the form
  // through this id.
  const id = useId()
  const bill = useStore(till, state => state.bill)
  const line = findLine(bill, data.lineKey)
  // Undefined once the line has left the bill, which makes `remaining` 0.
  const part = line && uncheckedPart(bill.recheck ?? NEW_RECHECK, line)
  const remaining = Math.abs(part?.quantity ?? 0)
  // Read at mount only. With parts 2 and 3 and 1 already checked, the unchecked parts are 1 and 3,
  // so 1 is proposed.
  const [quantity, setQuantity] = useState<number | null>(part?.quantity_parts?.[0] ?? remaining)
  const [fault, setFault] = useState('')
  const isValid = quantity !== null && quantity > 0 && quantity <= remaining
  const close = () => closeLayer(till, 'recheckQuantity')

  function confirm() {
    // When the line is gone, the range is not judged: checkItem finds no line and returns false,
    // so the cashier reads that the bill changed and not a limit of 0.
    if (part && !isValid) setFault(`Enter a quantity greater than 0 and no more than ${remaining}.`)
    else if (quantity === null || !checkItem(till, data.lineKey, quantity))
      setFault('The bill changed. Close this dialog and check the item again.')
  }

  return (
    <Dialog
      size="sm"
      title="Check quantity"
      closeName="Close quantity dialog"
      onClose={close}
      footer={
        <>
          <Button variant="quiet" size="lg" onClick={close}>
            Cancel
          </Button>
          <Button type="submit" form={id} size="lg">
            Check quantity
          </Button>
        </>
      }
    >
      <form
        id={id}
        className="grid gap-3.5 [overflow-wrap:anywhere]"
        onSubmit={event => {
          event.preventDefault()
          confirm()
        }}
      >
        {part && (
          <p>
            <strong className="block font-semibold">
              {part.product_name || 'Item'}
              {part.variant_name && ` — ${part.variant_name}`}
            </strong>
            Recheck: {sumOf(part)}
          </p>
        )}
        <NumberField
          label="Quantity checked"
          kind="weight"
          autoFocus
          value={quantity}
          onChange={typed => {
            setQuantity(typed)
            setFault('')
          }}
          fault={fault}
        />
        <p className="text-sm text-muted">
          {part && isValid
            ? `Move ${quantity} to Completed. Recheck: ${sumOf(splitLineQuantity(part, quantity, remaining))}.`
            : 'Quantities are checked in history order.'}
        </p>
      </form>
    </Dialog>
  )
}
