/*
 * Asks for notes before a bill is put aside, then hands them to `confirmHoldBill`, which saves the
 * bill and closes this layer itself. Cancel closes the layer and leaves the bill as it was.
 */
import { useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { TextArea } from '../../ui/form/TextArea'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { useChangedWork } from '../../ui/layers/unsavedWork'
import { hasFunctionKeys } from '../keypad/functionKeys'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { confirmHoldBill } from './holding'

export function HoldBillNotesModal({ till }: { till: Till }) {
  // Read once on opening: the field starts with the notes the bill has, and later changes of the
  // bill do not overwrite what is being typed.
  const [notes, setNotes] = useState(till.getState().bill.notes)
  useChangedWork(notes)
  const { isBusy, run } = useTask()
  const hold = () => void run(() => confirmHoldBill(till, notes))
  const close = () => closeLayer(till, 'holdBillNotes')
  const footer = (
    <>
      <Button variant="quiet" size="lg" disabled={isBusy} onClick={close}>
        Cancel
      </Button>
      <Button size="lg" busy={isBusy} onClick={hold}>
        {isBusy ? 'Holding...' : 'Hold Bill'}
      </Button>
    </>
  )
  return (
    <Dialog title="Add Notes for Held Bill" busy={isBusy} footer={footer} onClose={close}>
      <TextArea
        autoFocus
        hideLabel
        label="Notes"
        rows={4}
        enterKeyHint="done"
        placeholder="Enter notes for this held bill (optional)..."
        help={
          hasFunctionKeys() ? 'Enter to hold bill · Shift+Enter for a new line · Esc to cancel' : undefined
        }
        value={notes}
        onChange={setNotes}
        onKeyDown={event => {
          // Enter that ends a word in an input method must not hold the bill, and Shift+Enter
          // keeps its usual new line.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          // Without this, Enter would also put a line break into the notes.
          event.preventDefault()
          hold()
        }}
      />
    </Dialog>
  )
}
