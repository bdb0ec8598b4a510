/*
 * Opens a register with the cash that lies in the drawer at the start. The form holds the typed
 * values, check judges them and save passes them to openRegister; the parent decides through
 * isShown whether the dialog is drawn.
 */
import { TOO_LARGE_RUPEES } from '../../../../common/money'
import { openRegister } from '../../../data/registers/openRegister'
import { showToast } from '../../../foundation/events'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { type Form, useForm } from '../../../ui/form/useForm'

type Values = { cash: number | null; notes: string }

export function OpenForm({ isShown, onClose }: { isShown: boolean; onClose: () => void }) {
  const form: Form<Values> = useForm<Values>({
    initial: { cash: null, notes: '' },
    // An opening balance of 0 is accepted, but an untouched field, which is null, is not.
    check: ({ cash }) => ({
      cash: (cash === null || cash >= TOO_LARGE_RUPEES) && 'Please enter a valid opening balance',
    }),
    async save({ cash, notes }) {
      await openRegister({ openingCash: Number(cash), notes, isNew: true })
      // Reached after openRegister has succeeded; a failure leaves the typed values as they were.
      form.reset()
      showToast('Register opened successfully!', { type: 'success' })
    },
  })
  if (!isShown) return null
  return (
    <FormDialog
      title="Open Register"
      saveLabel="Open Register"
      form={form}
      onBack={onClose}
      onClose={onClose}
    >
      <NumberField
        label="Opening Cash Balance"
        placeholder="Enter starting cash amount"
        autoFocus
        {...form.field('cash')}
      />
      <TextArea
        label="Notes (Optional)"
        placeholder="Any notes..."
        rows={3}
        maxLength={1000}
        {...form.field('notes')}
      />
    </FormDialog>
  )
}
