/*
 * A notes input between two rows of chips, the latest notes above and suggestions below. Both rows
 * are worked out again from the saved notes as the text changes, and a click on a chip replaces
 * the text.
 */
import { useRef } from 'react'
import { plainText } from '../../../../common/text/cleanText'
import { buildExpenseNoteSuggestions, listExpenseNotes } from '../../../data/expenses/notes'
import { useLive } from '../../../storage/live/useLive'
import { Chip } from '../../../ui/controls/Chip'
import { TextField, type TextFieldProps } from '../../../ui/form/TextField'

/** Most expenses come again, so their notes are offered. */
export function NotesField(field: TextFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  const { data = [] } = useLive(['expenses'], listExpenseNotes)
  const { recent, suggestions } = buildExpenseNoteSuggestions(data, field.value)

  // The click has moved the focus to the chip; it goes back to the input so that the user can type
  // on.
  function take(note: string) {
    field.onChange(note)
    input.current?.focus()
  }
  // An empty row is left out, label and all.
  const chips = (name: string, notes: string[]) =>
    notes.length > 0 && (
      <fieldset aria-label={name} className="flex min-w-0 flex-wrap gap-2">
        {notes.map(note => (
          <Chip
            key={note}
            isShortcut
            name={note}
            on={plainText(note) === plainText(field.value)}
            onClick={() => take(note)}
          >
            <span className="max-w-44 truncate">{note}</span>
          </Chip>
        ))}
      </fieldset>
    )

  return (
    <>
      {chips('Latest notes', recent)}
      <TextField autoComplete="off" {...field} ref={input} />
      {chips('Note suggestions', suggestions)}
    </>
  )
}
