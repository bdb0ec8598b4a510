/*
 * Lets the user type a cheque, or edit a row of the batch, in one and the same form. What is typed
 * goes through changeForm into the desk, so the preview and the print read the same values. The
 * chosen date preset is kept apart from the form, and the two are compared at each render. The
 * form is also compared with the kept batch and history, to tell work that could be lost from a
 * cheque that is already stored there.
 */
import { type MouseEvent, useState } from 'react'
import { USUAL_PAYEE } from '../../../../common/cheques/cheque'
import { addDays, formatSlDateYmd } from '../../../../common/time/time'
import { useBusinessDay } from '../../../foundation/useBusinessDay'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { ChipGroup } from '../../../ui/controls/Chip'
import { ignoreHeldEnter } from '../../../ui/controls/ignoreHeldEnter'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { DateField } from '../../../ui/form/DateField'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import { useKeptText } from '../../../ui/form/useKeptText'
import { useUnsavedWork } from '../../../ui/layers/unsavedWork'
import { AMOUNT_TOO_LARGE, addChequeToBatch, changeForm, finishRow, isTooLarge } from '../batch/changeBatch'
import { useDesk } from '../desk'
import { DATE_PRESETS, datePreset } from '../kept'

/**
 * The first of each pair is a field of the form, read as form[key] and written back under the same
 * name, so it must name a boolean field there.
 */
const SWITCHES = [
  ['print_payee', 'Payee'],
  ['print_date', 'Date'],
  ['print_amount', 'Amount'],
  ['print_words', 'In Words'],
  ['cross_cheque', 'Cross'],
] as const

export function ChequeForm({ canFold }: { canFold: boolean }) {
  const { desk, form, isFormOpen, editedRow } = useDesk()
  const [stored, today] = [datePreset.use(), useBusinessDay()]
  // The kept preset can outlive its day. If it says "today" while the form holds 2026-03-05 and
  // the day is 2026-03-06, "custom" is shown, so that the chip does not claim a date the cheque
  // lacks.
  const preset = stored === 'today' && form.date !== today ? 'custom' : stored
  const isEditing = editedRow !== null
  const known = [...desk.kept.batch.use(), ...desk.kept.history.use()]
  // Payee and amount decide, the date does not: a form that still shows a cheque just added counts
  // as stored even if its date has moved on.
  const isStored = known.some(({ payee, amount }) => payee === form.payee && amount === form.amount)
  // An empty amount or a stored cheque passes false; otherwise the form itself is handed over as
  // the unsaved work.
  useUnsavedWork(form.amount !== '' && !isStored && form)
  /** Of the cheque before, which is added or printed: the next one goes to somebody else. */
  const [keptPayee, setKeptPayee] = useState(USUAL_PAYEE)
  // Setting state during a render is allowed here because the comparison ends it: the next render
  // finds both names equal. Once Silva with 500 is stored, Silva stays the kept payee when the
  // amount is changed to 600, although the form is then no longer stored.
  if (isStored && !isEditing && form.payee !== keptPayee) setKeptPayee(form.payee)
  // While a row is edited, the payee belongs to that row and is not a leftover, so just the usual
  // payee counts then.
  const typeOver = useKeptText(form.payee === USUAL_PAYEE || (!isEditing && form.payee === keptPayee))

  // A press by keyboard arrives with a detail of 0 and a first click with 1, so both add a cheque.
  function add({ detail }: MouseEvent) {
    // The second half of a double click would add the same cheque again, unless its day has moved on.
    if (detail < 2 || preset === 'plus7' || preset === 'plus30') addChequeToBatch(desk)
  }

  function choosePreset(chosen: typeof preset) {
    datePreset.write(chosen)
    const days = DATE_PRESETS.find(({ value }) => value === chosen)?.days
    // The test is for a number, not for a truthy value, so that 0 days would set the date too. A
    // preset without a number leaves the date as it is.
    if (typeof days === 'number') changeForm(desk, { date: addDays(formatSlDateYmd(), days) })
  }

  return (
    <div data-edits-row>
      <Card
        title={isEditing ? 'Edit row' : 'Add new cheque'}
        collapsible={canFold}
        open={isFormOpen}
        onOpenChange={isFormOpen => desk.set({ isFormOpen })}
        headerExtra={
          canFold && <span className="font-normal text-muted text-sm">{isFormOpen ? 'Hide' : 'Expand'}</span>
        }
        folded="Expand to type a new cheque and add it to the list."
      >
        <div className="grid grid-cols-2 items-start gap-3">
          <TextField
            {...typeOver}
            className="col-span-2"
            label="Payee Name"
            placeholder="e.g. Cash / John Doe"
            value={form.payee}
            onChange={payee => changeForm(desk, { payee })}
          />
          <NumberField
            label="Amount"
            placeholder="0.00"
            fault={isTooLarge(form) && AMOUNT_TOO_LARGE}
            value={form.amount ? Number(form.amount) : null}
            onChange={amount => changeForm(desk, { amount: String(amount ?? '') })}
          />
          <DateField
            label="Date"
            value={form.date}
            onChange={date => {
              // Without this the preset chosen before would stay lit beside a date picked by hand.
              datePreset.write('custom')
              changeForm(desk, { date })
            }}
          />
          <div className="col-span-2 flex flex-col gap-3">
            <ChipGroup label="Cheque date" options={DATE_PRESETS} value={preset} onChange={choosePreset} />
            <fieldset className="flex min-w-0 flex-wrap gap-x-4">
              <legend className="text-muted text-sm">Print</legend>
              {SWITCHES.map(([key, label]) => (
                <ToggleRow
                  key={key}
                  label={label}
                  checked={form[key]}
                  onChange={isOn => changeForm(desk, { [key]: isOn })}
                />
              ))}
            </fieldset>
            {isEditing ? (
              <Button variant="quiet" onClick={() => finishRow(desk)}>
                Done
              </Button>
            ) : (
              <Button
                variant="quiet"
                title="Add current form to batch"
                onKeyDown={ignoreHeldEnter}
                onClick={add}
              >
                + Add cheque
              </Button>
            )}
          </div>
        </div>
      </Card>
    </div>
  )
}
