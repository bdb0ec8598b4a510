/*
 * Shows a notes field with chips of earlier notes below it while the list is open. Focusing the
 * field opens the list, and a click elsewhere in the document or the choice of a chip closes it.
 * The known notes come from a live query, and the text typed so far decides which of them are
 * suggested.
 */
import { useEffect, useRef, useState } from 'react'
import { listKnownNotes, suggestNotes } from '../../../../data/ledger/notes'
import { useLive } from '../../../../storage/live/useLive'
import { Chip } from '../../../../ui/controls/Chip'
import { TextArea } from '../../../../ui/form/TextArea'

/** Offers the notes that were written before. */
export function TransactionNotesField({
  value,
  onChange,
}: {
  value: string
  onChange: (notes: string) => void
}) {
  const { data: known = [] } = useLive([], listKnownNotes)
  const [isOpen, setOpen] = useState(false)
  const area = useRef<HTMLTextAreaElement>(null)
  const suggestions = isOpen ? suggestNotes(known, value) : []

  // After the click, not on the press: what was aimed at would move away from under the finger.
  useEffect(() => {
    const closeBeside = ({ target }: MouseEvent) => target !== area.current && setOpen(false)
    document.addEventListener('click', closeBeside)
    return () => document.removeEventListener('click', closeBeside)
  }, [])

  // Closing has to come last. Giving the focus back fires onFocus, which opens the list again, so
  // an earlier setOpen(false) would be undone.
  function choose(note: string) {
    onChange(note)
    area.current?.focus()
    setOpen(false)
  }

  return (
    <div className="grid grid-cols-1 gap-2">
      <TextArea
        ref={area}
        label="Notes"
        placeholder="Optional notes"
        {...{ value, onChange }}
        onFocus={() => setOpen(true)}
      />
      {suggestions.length > 0 && (
        <fieldset aria-label="Earlier notes" className="flex min-w-0 flex-wrap gap-2">
          {suggestions.map(note => (
            <Chip key={note} isShortcut onClick={() => choose(note)}>
              <span className="truncate">{note}</span>
            </Chip>
          ))}
        </fieldset>
      )}
    </div>
  )
}
