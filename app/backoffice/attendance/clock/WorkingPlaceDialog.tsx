/*
 * Asks for the working place before a clock in and reports the answer through `onChoose`: a recent
 * place, a typed one, or null for none. A loading area stands in until the places are read. If
 * there are recent ones, pressing a card answers at once and "Add New" opens the text field; if
 * there are none, the field is there from the start. Closing the dialog after an answer is left to
 * the caller.
 */
import { useId, useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { LoadingArea } from '../../../ui/controls/Spinner'
import { TextField } from '../../../ui/form/TextField'
import { Dialog } from '../../../ui/layers/Dialog'
import { LONGEST_PLACE, PlaceCards, useRecentPlaces } from './PlaceCards'

interface WorkingPlaceDialogProps {
  name: string
  onChoose: (place: string | null) => void
  onClose: () => void
}

export function WorkingPlaceDialog({ name, onChoose, onClose }: WorkingPlaceDialogProps) {
  // The submit button sits in the footer, outside the form element. The id ties them together, so
  // the button and the Enter key both end in `onSubmit`.
  const formId = useId()
  const places = useRecentPlaces()
  const [isAdding, setAdding] = useState(false)
  const [typed, setTyped] = useState('')
  // While the places are still being read the comparison is false, so the field does not flash up
  // before the cards.
  const isTyping = isAdding || places?.length === 0
  const place = typed.trim()
  const footer = (
    <>
      <Button variant="quiet" size="lg" onClick={() => onChoose(null)}>
        Clock In Without Location
      </Button>
      {isTyping && (
        <Button type="submit" form={formId} size="lg" disabled={!place}>
          <span className="max-w-48 truncate">Clock In at {place || '…'}</span>
        </Button>
      )}
    </>
  )
  return (
    <Dialog title={`Clock In — ${name}`} footer={places && footer} onClose={onClose}>
      {!places && <LoadingArea />}
      {places && places.length > 0 && (
        <section className="grid gap-2">
          <h3 className="font-semibold text-ink">Select Working Place</h3>
          <p className="-mt-2 text-sm">Choose where you'll be working today:</p>
          <PlaceCards
            places={places}
            chosen={isAdding ? null : undefined}
            onChoose={one => (one ? onChoose(one) : setAdding(true))}
          />
        </section>
      )}
      {isTyping && (
        <form
          id={formId}
          className="text-ink"
          onSubmit={event => {
            event.preventDefault()
            // Blank text must not be reported as a place; going without one is the other button's
            // null.
            if (place) onChoose(place)
          }}
        >
          <TextField
            autoFocus
            label="Enter Working Location:"
            placeholder="E.g., Main Store, Colombo Branch…"
            maxLength={LONGEST_PLACE}
            value={typed}
            onChange={setTyped}
          />
        </form>
      )}
    </Dialog>
  )
}
