/*
 * Holds one recipient, a balance and a number of copies in local state and turns them into a label
 * that either joins the selection or goes straight to the printer. Both ways run through handTo,
 * which checks the name, builds the label and passes it to add or print. Adding empties the form
 * for the next parcel, while printing leaves the typed fields in place.
 */
import { useRef, useState } from 'react'
import { Button } from '../../../../ui/controls/Button'
import { Card } from '../../../../ui/controls/Card'
import { ignoreHeldEnter } from '../../../../ui/controls/ignoreHeldEnter'
import { NumberField } from '../../../../ui/form/NumberField'
import { useChangedWork } from '../../../../ui/layers/unsavedWork'
import { inCapitals, NO_RECIPIENT, randomLetters } from '../../book/printAddress'
import { RecipientFields } from '../../RecipientFields'
import { showAddressStatus } from '../entries'
import { Stepper } from '../Stepper'
import { MOST_BOXES, type SelectedEntry, wholeUpTo } from '../useSelection'

/**
 * The result is dropped, so the synchronous add and the promise-returning print both fit.
 */
type Taker = (label: SelectedEntry) => unknown

interface ManualLabelCardProps {
  onAdd: Taker
  /** True when it went to the printer. */
  onPrint: (label: SelectedEntry) => Promise<boolean>
}

/** A label for one parcel, which need not be kept in the address book. */
export function ManualLabelCard({ onAdd, onPrint }: ManualLabelCardProps) {
  const [recipient, setRecipient] = useState(NO_RECIPIENT)
  const [balance, setBalance] = useState<number | null>(null)
  const [copies, setCopies] = useState(1)
  const form = useRef<HTMLFormElement>(null)
  const letGo = useChangedWork(recipient)
  // Takes the first input inside the form, so the name has to stay the first input of
  // RecipientFields, and RecipientFields the first part of the form.
  const focusName = () => form.current?.querySelector('input')?.focus()

  function handTo(take: Taker) {
    // A name of spaces alone counts as missing: focus goes back to the form and take is not
    // called.
    if (!recipient.shopName.trim()) {
      focusName()
      return showAddressStatus('Please enter a name for the label', false)
    }
    // The random letters keep two ids apart even when both labels are built in the same
    // millisecond.
    take({
      ...inCapitals(recipient),
      id: `m_${Date.now()}_${randomLetters(4)}`,
      source: 'manual',
      balance,
      copies,
      startBox: 1,
    })
  }

  function add(label: SelectedEntry) {
    onAdd(label)
    setRecipient(NO_RECIPIENT)
    setBalance(null)
    setCopies(1)
    focusName()
  }

  // letGo waits until onPrint resolves to true, so after a print that did not go ahead the
  // recipient still counts as changed work.
  async function print(label: SelectedEntry) {
    if (await onPrint(label)) letGo()
  }

  return (
    <Card
      title="One label"
      headerExtra={
        <span className="text-xs font-normal text-muted">Quick label with custom balance & copies</span>
      }
    >
      <form
        ref={form}
        onKeyDown={ignoreHeldEnter}
        className="grid grid-cols-1 gap-3 sm:grid-cols-2"
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page, losing the
          // typed state.
          event.preventDefault()
          handTo(add)
        }}
      >
        <RecipientFields values={recipient} onChange={change => setRecipient({ ...recipient, ...change })} />
        <NumberField
          negative
          label="COD / Due Balance (Rs.)"
          placeholder="e.g. 2500"
          value={balance}
          onChange={setBalance}
        />
        <div className="ui-field">
          <span className="ui-field__label" aria-hidden="true">
            Copies
          </span>
          <Stepper
            label="Copies"
            value={copies}
            onChange={count => setCopies(wholeUpTo(MOST_BOXES, count))}
          />
        </div>
        <div className="col-span-full flex flex-wrap justify-end gap-2">
          <Button type="submit" variant="accent-soft">
            + Add to selection
          </Button>
          <Button variant="quiet" onClick={() => handTo(print)}>
            Print now
          </Button>
        </div>
      </form>
    </Card>
  )
}
