/*
 * Edits a payment that is already stored. The record is first turned into form values, with its
 * method brought to one of the listed spellings, since both the cheque fields and the checks
 * depend on the exact value 'Check'. useForm then keeps the values, runs the checks and hands the
 * changed fields to updateCustomerPayment. The markup only binds fields to that form.
 */
import { isChequePaymentMethod } from '../../../../common/ledger/vocabulary'
import { TOO_LARGE_RUPEES } from '../../../../common/money'
import { isBlank, plainText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { getBankNameChoices } from '../../../data/banks/bankChoices'
import type { AccountPayment } from '../../../data/customers/balances'
import { updateCustomerPayment } from '../../../data/customers/customerPayments'
import { showToast } from '../../../foundation/events'
import { Select } from '../../../ui/controls/Select'
import { DateField } from '../../../ui/form/DateField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FieldGrid } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { ScannedField } from '../../../ui/form/ScannedField'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'

/**
 * These are the values that get stored. 'Check' is shown to people as 'Cheque' by optionsOf, so
 * the stored word must not be changed to match the label.
 */
const METHODS = ['Cash', 'Check', 'Bank Transfer', 'Credit Card', 'Mobile Payment', 'Other']

/** A till names its methods in its own way, and may have others. */
function asListed(method: string): string {
  // Cheques are recognised first, by the shared test, so that another spelling still ends up as
  // the 'Check' that the form compares with.
  if (isChequePaymentMethod(method)) return 'Check'
  // Underscores count as spaces, so 'Bank_Transfer' finds 'Bank Transfer'. A method that matches
  // none is returned unchanged and gets an option of its own below, so that opening the form does
  // not alter it.
  return METHODS.find(listed => plainText(listed) === plainText(method).replaceAll('_', ' ')) ?? method
}

/**
 * The set removes repeats, as the payment's own method is usually in METHODS already, and the
 * filter drops the empty bank name of a payment that has none.
 */
const optionsOf = (names: readonly string[]) =>
  [...new Set(names)].filter(Boolean).map(value => ({ value, label: value === 'Check' ? 'Cheque' : value }))

/** Corrects a payment that was taken at a till. */
export function PaymentEditDialog({ payment, onClose }: { payment: AccountPayment; onClose: () => void }) {
  // The date field takes a plain day, so a longer timestamp is cut to its first ten characters:
  // '2024-05-01T09:30' becomes '2024-05-01'. An empty or missing date falls back to the business
  // day on which the record was created.
  const form = useForm({
    initial: {
      amount: readNumber(payment.amount) ?? null,
      payment_method: asListed(payment.payment_method || 'Cash'),
      payment_date: payment.payment_date?.slice(0, 10) || formatBusinessDateYmd(payment.created_at),
      bank_name: payment.bank_name ?? '',
      check_number: payment.check_number ?? '',
      reference_number: payment.reference_number ?? '',
      notes: payment.notes ?? '',
    },
    // A falsy entry means no fault. An empty amount and 0 share the second message, and an amount
    // equal to TOO_LARGE_RUPEES is already too large. Bank and cheque number are asked for only
    // while the method is 'Check', the same condition that shows their fields.
    check: ({ amount, payment_date, payment_method, bank_name, check_number }) => ({
      amount: amount
        ? amount >= TOO_LARGE_RUPEES && 'Amount is too large'
        : 'Payment amount must be greater than 0',
      payment_date: !payment_date && 'Enter the day of the payment',
      bank_name: payment_method === 'Check' && !bank_name && 'Select the bank of the cheque',
      check_number: payment_method === 'Check' && isBlank(check_number) && 'Enter the cheque number',
    }),
    async save(_, changes) {
      // Only the changed fields are sent, not the whole form. The form's null for an empty amount
      // is turned into undefined here.
      await updateCustomerPayment(payment, { ...changes, amount: changes.amount ?? undefined })
      // Comes after the awaited update, so a failed one throws past it and no success is
      // announced.
      showToast('Payment updated', { type: 'success', duration: 2500 })
    },
    failure: 'Failed to record payment',
  })
  // The payment's own method and bank are added to the choices. A bank that is no longer among
  // getBankNameChoices would otherwise have no option to show as selected.
  return (
    <FormDialog
      title="Edit Payment"
      closeName="Close payment"
      saveLabel="Save Payment"
      form={form}
      onClose={onClose}
    >
      <FieldGrid>
        <NumberField label="Amount (Rs.) *" placeholder="Enter payment amount" {...form.field('amount')} />
        <Select
          label="Payment Method *"
          options={optionsOf([...METHODS, form.initial.payment_method])}
          {...form.field('payment_method')}
        />
        {form.values.payment_method === 'Check' && (
          <>
            <Select
              label="Bank *"
              placeholder="Select bank"
              options={optionsOf([form.initial.bank_name, ...getBankNameChoices()])}
              {...form.field('bank_name')}
            />
            <TextField
              label="Cheque number *"
              inputMode="numeric"
              data-first-code=""
              maxLength={100}
              {...form.field('check_number')}
            />
          </>
        )}
        <DateField label="Payment Date *" {...form.field('payment_date')} />
        <ScannedField
          label="Reference Number"
          placeholder="Cheque number, transaction ID, etc."
          {...form.field('reference_number')}
        />
      </FieldGrid>
      <TextArea
        label="Notes"
        rows={3}
        placeholder="Additional notes about this payment"
        {...form.field('notes')}
      />
    </FormDialog>
  )
}
