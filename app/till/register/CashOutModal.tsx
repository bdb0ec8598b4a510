/*
 * Books a cash or card amount out of the register, then prints its slip. On submit, toMovement
 * turns the form's values into a movement or refuses them, cashOutOfTakings saves it, and
 * sendCashOut prints from what the save returned. The money is booked before printing starts, so a
 * slow or failed slip replaces the form with a notice that can only be closed. The dialog may be
 * gone before the print ends, which is why closing first asks a ref whether it is still mounted.
 */
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { formatRupees, TOO_LARGE_RUPEES } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { formatRegisterTime } from '../../../common/register/registerReport'
import { cashAvailableToTakeOut } from '../../../common/register/registerSummary'
import { firstText } from '../../../common/text/cleanText'
import { CASH_REASONS } from '../../backoffice/registers/cashReasons'
import { useRunningSummary } from '../../backoffice/registers/useRegisterSummary'
import { cashOutOfTakings, type NewCashMovement } from '../../data/registers/cashMovements'
import { NO_PRINTER } from '../../printing/dispatch/printResult'
import { sendCashOut } from '../../printing/slips/cashOutSlip'
import { Button } from '../../ui/controls/Button'
import { ChipGroup } from '../../ui/controls/Chip'
import { Choice } from '../../ui/controls/Choice'
import { FormDialog } from '../../ui/form/FormDialog'
import { Message } from '../../ui/form/Message'
import { NumberField } from '../../ui/form/NumberField'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'
import { Dialog } from '../../ui/layers/Dialog'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { type Count, countedNotes, DENOMINATIONS, totalOf } from './cashCount'

interface Values {
  method: 'cash' | 'card'
  count: Count
  cardAmount: number | null
  reason: string
  notes: string
}

const METHODS = [
  { value: 'cash', label: 'Cash' },
  { value: 'card', label: 'Card' },
] as const

const SLOW_SLIP_MS = 2_000

/**
 * Reads only the input of the chosen method. A card field left empty counts as 0, which toMovement
 * refuses.
 */
const amountOf = ({ method, count, cardAmount }: Values) =>
  method === 'cash' ? totalOf(count) : (cardAmount ?? 0)

function toMovement(values: Values): NewCashMovement {
  const { method, count, reason, notes } = values
  const amount = amountOf(values)
  // Both limits are themselves refused: 0 is too little, and TOO_LARGE_RUPEES is already too much.
  if (amount <= 0 || amount >= TOO_LARGE_RUPEES) {
    throw new Refusal(method === 'cash' ? 'Count the notes to take out' : 'Please enter a valid amount')
  }
  // The form starts with an empty reason, so this holds until the cashier picks one.
  if (!reason) throw new Refusal('Please select a reason')
  return { amount, method, reason, notes: notes.trim(), cash_breakdown: countedNotes(count) }
}

/** Takes money out of the open register, and prints the slip that goes with it. */
export function CashOutModal({ till }: { till: Till }) {
  const session = useStore(till, state => state.register.session)
  const summary = useRunningSummary(session && { ...session })
  /** The money is out, but not its slip. */
  const [saved, setSaved] = useState<{ news: string; isFault: boolean } | null>(null)
  const isShown = useIsShown()
  // closeLayer goes by name, so a call from a dialog that has gone would hit a newer one of the
  // same name. The ref is read at the moment of the call, which also works for a `close` kept from
  // an earlier render.
  const close = () => isShown.current && closeLayer(till, 'cashOut')
  const form = useForm<Values>({
    initial: { method: 'cash', count: {}, cardAmount: null, reason: '', notes: '' },
    failure: 'Failed to add cash out',
    async save(values) {
      // When this throws, nothing after it runs: no timer starts, no slip is sent and `saved`
      // stays null, so the form is still what is shown.
      const { movement, register, earlier } = await cashOutOfTakings(toMovement(values))
      // Another device's printer may take a minute, and the next customer is waiting.
      const timer = setTimeout(
        () => setSaved({ news: 'Cash out saved. The slip is still printing.', isFault: false }),
        SLOW_SLIP_MS,
      )
      // The slip takes its time, register and amounts from the saved records, not from the form,
      // and lists the earlier cash outs along with this one.
      const { success, message } = await sendCashOut({
        ...movement,
        createdAt: formatRegisterTime(movement.created_at),
        registerNumber: firstText(register.register_number),
        employeeName: firstText(register.employee_name),
        cashBreakdown: movement.cash_breakdown,
        previousCashOuts: earlier,
      })
      // Without this, a print that fails after half a second would show its fault, and the timer
      // would then overwrite it with "still printing" at two seconds. If the notice is already up,
      // clearing has no effect on it.
      clearTimeout(timer)
      // Having no printer at all is not treated as a fault: the save ends normally and no notice
      // about a slip appears.
      if (success || message === NO_PRINTER) return
      // Also replaces the "still printing" notice when the failure comes after it.
      const news = `Cash out saved. Slip did not print: ${message || 'printer not ready'}`
      setSaved({ news, isFault: true })
      // The form must not close over this news.
      throw new Refusal(message)
    },
  })

  // `saved` is never set back to null, so the form does not return in this dialog and the same
  // cash out cannot be submitted from it twice.
  if (saved) {
    const button = (
      <Button size="lg" autoFocus onClick={close}>
        Close
      </Button>
    )
    return (
      <Dialog key="saved" title="Cash Out" size="sm" closeName="Dismiss" footer={button} onClose={close}>
        <Message isFault={saved.isFault}>{saved.news}</Message>
      </Dialog>
    )
  }

  const { method, count } = form.values
  // The same function that the save uses, so the total on screen is the amount that gets booked.
  const amount = amountOf(form.values)
  // Here it only feeds the hint and its colour; toMovement does not compare the amount with it.
  const available = cashAvailableToTakeOut(summary)
  return (
    <FormDialog title="Cash Out" saveLabel="Cash Out" busyLabel="Saving..." form={form} onClose={close}>
      <Choice<Values['method']> label="1. Take out" options={METHODS} {...form.field('method')} />
      {method === 'cash' ? (
        <NoteTiles count={count} onChange={next => form.set({ count: next })} />
      ) : (
        <NumberField label="2. Card amount" placeholder="0.00" autoFocus {...form.field('cardAmount')} />
      )}
      <div className="ui-field">
        <span className="ui-field__label">3. Reason</span>
        <ChipGroup label="Reason" options={CASH_REASONS.out} {...form.field('reason')} />
      </div>
      <TextField label="Note (optional)" placeholder="Optional" maxLength={200} {...form.field('notes')} />
      <div>
        <p className="flex items-baseline justify-between gap-3">
          Taking out <output className="font-semibold text-xl tabular-nums">{formatRupees(amount)}</output>
        </p>
        {method === 'cash' && summary && (
          <p className={`text-sm ${amount > available ? 'text-bad' : 'text-muted'}`}>
            You can take out {formatRupees(available)}. Opening balance stays in the drawer.
          </p>
        )}
      </div>
    </FormDialog>
  )
}

/** A slip that prints late must not close the next cash out. */
function useIsShown() {
  // A ref and not state, because a save still waiting for the printer has to see the present
  // value, and a change needs no new render.
  const isShown = useRef(true)
  useEffect(() => {
    // Needed although the ref starts as true: in development, Strict Mode runs the effect, its
    // cleanup and the effect again, and the ref would otherwise stay false and `close` would do
    // nothing.
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return isShown
}

/**
 * Keeps no state of its own. Each edit passes up a new count with one denomination replaced and
 * the others carried over; a denomination without an entry reaches its field as null. The first
 * tile takes the focus, so counting can start at once.
 */
function NoteTiles({ count, onChange }: { count: Count; onChange: (count: Count) => void }) {
  return (
    <fieldset className="min-w-0">
      <legend className="ui-field__label mb-1.25">2. How many notes?</legend>
      <div className="grid grid-cols-4 gap-2 sm:grid-cols-6">
        {DENOMINATIONS.map((value, position) => (
          <div key={value} className="grid grid-cols-1 gap-0.5 text-right">
            <span
              aria-hidden="true"
              className={`pr-1 text-sm ${count[value] ? 'font-semibold' : 'text-muted'}`}
            >
              {value.toLocaleString()}
            </span>
            <NumberField
              hideLabel
              label={`How many Rs. ${value.toLocaleString()} notes`}
              kind="whole"
              placeholder="0"
              maxLength={6}
              autoFocus={position === 0}
              value={count[value] ?? null}
              onChange={pieces => onChange({ ...count, [value]: pieces })}
            />
          </div>
        ))}
      </div>
    </fieldset>
  )
}
