/*
 * Puts cash into a drawer or takes it out, with one form for both directions. The parent owns the
 * direction: it picks the entry of WAYS that supplies the texts and the data call, and turning the
 * switch reports back through onTurn. The amount, reason and notes live in the form, so they
 * belong to the component and not to one direction.
 */
import { TOO_LARGE_RUPEES } from '../../../../common/money'
import { cashIn, cashOut } from '../../../data/registers/cashMovements'
import type { RegisterSession } from '../../../data/registers/session'
import { showToast } from '../../../foundation/events'
import { ChipGroup } from '../../../ui/controls/Chip'
import { Choice } from '../../../ui/controls/Choice'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { type Form, useForm } from '../../../ui/form/useForm'
import { CASH_REASONS } from '../cashReasons'
import { describeDrawer } from '../describeDrawer'

/**
 * Each key repeats its own value, because the entries also serve as the options of the switch. The
 * const assertion keeps these values literal, which the Direction type and the switch rely on.
 */
const WAYS = {
  in: { value: 'in', label: 'Cash In', button: 'Add Cash', news: 'Cash added successfully!', move: cashIn },
  out: {
    value: 'out',
    label: 'Cash Out',
    button: 'Remove Cash',
    news: 'Cash removed successfully!',
    move: cashOut,
  },
} as const

export type Direction = keyof typeof WAYS
type Values = { amount: number | null; reason: string; notes: string }

interface MovementFormProps {
  register: RegisterSession
  /** Null while the form is not shown. */
  direction: Direction | null
  onTurn: (direction: Direction) => void
  onClose: () => void
}

export function MovementForm({ register, direction, onTurn, onClose }: MovementFormProps) {
  // A hidden form has no direction, yet useForm below must still be called on each render. The
  // fallback merely gives save something to refer to; nothing is drawn with it, since the
  // component returns null further down.
  const way = WAYS[direction ?? 'in']
  const form: Form<Values> = useForm<Values>({
    initial: { amount: null, reason: '', notes: '' },
    // Here 0 is refused together with null, unlike in the forms that count a drawer, as moving
    // nothing is no movement. A reason of blanks alone is refused too.
    check: ({ amount, reason }) => ({
      amount: (!amount || amount >= TOO_LARGE_RUPEES) && 'Please enter a valid amount',
      reason: !reason.trim() && 'Please enter a reason',
    }),
    async save({ amount, reason, notes }) {
      await way.move({ amount: Number(amount), reason: reason.trim(), notes }, register)
      form.reset()
      showToast(way.news, { type: 'success' })
    },
  })
  if (!direction) return null
  return (
    <FormDialog
      title={way.label}
      about={describeDrawer(register)}
      saveLabel={way.button}
      form={form}
      onBack={onClose}
      onClose={onClose}
    >
      <Choice<Direction>
        label="Cash in or out"
        hideLabel
        options={[WAYS.in, WAYS.out]}
        value={direction}
        onChange={next => {
          // The usual reasons differ by direction: "Expense" is offered for cash out but not for
          // cash in. A reason picked before the turn could be wrong after it, so it is emptied.
          form.set({ reason: '' })
          onTurn(next)
        }}
      />
      <NumberField label="Amount *" placeholder="0.00" end="Rs." autoFocus {...form.field('amount')} />
      <TextField
        label="Reason *"
        placeholder="Or enter custom reason"
        maxLength={200}
        {...form.field('reason')}
      />
      <ChipGroup
        isShortcut
        label="Usual reasons"
        options={CASH_REASONS[direction]}
        {...form.field('reason')}
      />
      <TextArea
        label="Notes (Optional)"
        placeholder="Any additional notes..."
        rows={3}
        maxLength={1000}
        {...form.field('notes')}
      />
    </FormDialog>
  )
}
