/*
 * The parts that opening and closing a register share: the fields for notes and coins, the notes
 * and the running total. None of them keeps state. The dialog passes the count in, gets a whole
 * new one back for each change, and the row amounts and the total are worked out from it on every
 * render.
 */
import type { KeyboardEvent } from 'react'
import { formatRupees } from '../../../common/money'
import { classes } from '../../ui/classes'
import { NumberField } from '../../ui/form/NumberField'
import { TextArea } from '../../ui/form/TextArea'
import { type Count, DENOMINATIONS, totalOf } from './cashCount'
import { FullViewSwitch } from './FullViewSwitch'

interface CountFormProps {
  /**
   * Pieces by value of the note. It is never changed in place; onChange gets a copy with one entry
   * replaced.
   */
  count: Count
  onChange: (count: Count) => void
  disabled: boolean
  /** Something else stands beside it. */
  isNarrow?: boolean
}

/** Enter and the arrows lead from note to note, and from the last one to the button: no mouse, no Tab. */
function moveOn(event: KeyboardEvent<HTMLElement>) {
  const steps: Record<string, number> = { Enter: 1, ArrowDown: 1, ArrowUp: -1 }
  const step = steps[event.key]
  const field = event.target
  // Other keys, and keys from anything but an input, keep their usual effect.
  if (!step || !(field instanceof HTMLInputElement)) return
  event.preventDefault()
  // Read afresh at each key press. The order in the page is that of DENOMINATIONS, so one step
  // from 5000 leads to 2000.
  const fields = [...event.currentTarget.querySelectorAll('input')]
  // Undefined past either end: index -1 for the arrow up in the first field, index 11 for a step
  // on from the last of the 11.
  const next = fields[fields.indexOf(field) + step]
  if (next) next.focus()
  else if (event.key === 'Enter') {
    // Enter in the last field only moves the focus to the main button. A second Enter is needed to
    // press it, so nobody closes a register by typing too fast.
    field.closest('[role=dialog]')?.querySelector<HTMLElement>('footer .ui-btn--primary')?.focus()
  }
}

/** The drawer by notes and coins. It adds up while somebody types. */
export function CountForm({ count, onChange, disabled, isNarrow }: CountFormProps) {
  // In the wide form six rows fill column by column: 5000 to 50 on the left, 20 to 1 on the right.
  // Each row shows its own amount, 3 × 500 as 1500, and nothing for zero or untouched.
  return (
    <section className="flex min-w-0 flex-col gap-3">
      <h3 className="font-medium text-muted text-sm">Cash count</h3>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of its fields */}
      <div
        className={classes(
          'grid gap-x-8 gap-y-1',
          !isNarrow && 'sm:grid-flow-col sm:grid-cols-2 sm:grid-rows-6',
        )}
        onKeyDown={moveOn}
      >
        {DENOMINATIONS.map((value, index) => (
          <div key={value} className="grid grid-cols-[4.5rem_5.5rem_minmax(0,9rem)] items-center gap-3">
            <span className="text-right tabular-nums" aria-hidden="true">
              Rs. {value.toLocaleString()}
            </span>
            <NumberField
              hideLabel
              label={`Rs. ${value.toLocaleString()}`}
              kind="whole"
              placeholder="0"
              maxLength={6}
              autoFocus={index === 0}
              disabled={disabled}
              value={count[value] ?? null}
              onChange={next => onChange({ ...count, [value]: next })}
            />
            <span className="truncate text-right text-muted tabular-nums">
              {count[value] ? formatRupees(value * count[value]) : ''}
            </span>
          </div>
        ))}
      </div>
    </section>
  )
}

interface CountNotesProps {
  notes: string
  onChange: (notes: string) => void
  disabled: boolean
}

export function CountNotes({ notes, ...field }: CountNotesProps) {
  return (
    <TextArea
      label="Notes (Optional)"
      placeholder="Any notes..."
      rows={2}
      maxLength={1000}
      value={notes}
      {...field}
    />
  )
}

/** Stands beside the buttons, where it is in sight while somebody counts. */
export function TotalCounted({ count, onHold }: { count: Count; onHold?: () => void }) {
  // Shared by both forms below, so the total stands in the same place whether or not it can be
  // held.
  const className = 'mr-auto flex items-baseline gap-3 self-center max-sm:w-full max-sm:justify-between'
  const total = (
    <>
      <span className="text-muted">Total counted</span>
      <output className="font-semibold text-xl tabular-nums">{formatRupees(totalOf(count))}</output>
    </>
  )
  // Without onHold it is plain text. Whoever counts blind gets no hint that there is more to see.
  if (!onHold) return <p className={className}>{total}</p>
  return (
    <FullViewSwitch className={className} onSwitch={onHold}>
      {total}
    </FullViewSwitch>
  )
}
