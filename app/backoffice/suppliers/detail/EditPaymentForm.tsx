/*
 * Edits the amount, date and notes of a stored payment in a dialog. The form starts from the
 * stored values, checks amount and date, and passes on the changes to `updateLocalTransaction`.
 */
import { readNumber } from '../../../../common/text/numbers'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { updateLocalTransaction } from '../../../data/ledger/transactions'
import { DateField } from '../../../ui/form/DateField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FieldGrid } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { useForm } from '../../../ui/form/useForm'

/**
 * Takes the leading day from the stored date and drops a time behind it. Without such a date the
 * business day of `created_at` is used, and without that the field starts empty.
 */
const dayOf = ({ date, created_at }: LedgerTransaction) =>
  /^\d{4}-\d\d-\d\d/.exec(date ?? '')?.[0] ?? (created_at ? formatBusinessDateYmd(created_at) : '')

/** Corrects what was mistyped. Accounts and method are changed in the ledger. */
export function EditPaymentForm({ payment, onClose }: { payment: LedgerTransaction; onClose: () => void }) {
  const form = useForm({
    initial: { amount: readNumber(payment.amount), date: dayOf(payment), notes: payment.notes ?? '' },
    // Written as "not above zero" so that an amount which isn't a number is refused too, along
    // with 0 and negatives.
    check: ({ amount, date }) => ({
      amount: !(Number(amount) > 0) && 'Please enter a valid amount',
      date: !date && 'Please select a date',
    }),
    // A day filled in from `created_at` is no change by the user, so it is added when the payment
    // had no date. A date he did change comes later in the object and wins. A null amount becomes
    // undefined.
    save: ({ date }, { amount, ...changes }) =>
      updateLocalTransaction(payment, {
        ...(!payment.date && { date }),
        ...changes,
        amount: amount ?? undefined,
      }),
    failure: 'Failed to update payment',
  })
  return (
    <FormDialog title="Edit payment" busyLabel="Saving..." form={form} onClose={onClose}>
      <FieldGrid>
        <NumberField label="Amount *" {...form.field('amount')} />
        <DateField label="Date *" {...form.field('date')} />
      </FieldGrid>
      <TextArea label="Notes" {...form.field('notes')} />
    </FormDialog>
  )
}
