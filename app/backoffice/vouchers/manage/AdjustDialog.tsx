/*
 * Asks for an amount and a reason and changes the balance of one voucher by that amount. The typed
 * text is read by amountOf both for the check and for saving, so what passes the check is what is
 * sent.
 */
import { useState } from 'react'
import { newLocalId } from '../../../../common/records/ids'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import { formatVoucherMoney, type GiftVoucher } from '../../../../common/vouchers/voucher'
import { adjustGiftVoucherBalance } from '../../../data/vouchers/vouchers'
import { showToast } from '../../../foundation/events'
import { FormDialog } from '../../../ui/form/FormDialog'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'

/**
 * Drops a leading plus and all spaces and keeps a minus: "+ 1 500" is read as "1500". Text that
 * gives no figure counts as 0.
 */
const amountOf = (typed: string) => readTypedFigure(typed.replace(/^\s*\+|\s/g, '')) ?? 0

export function AdjustDialog({ voucher, onClose }: { voucher: GiftVoucher; onClose: () => void }) {
  // Made once per mount and kept through every retry. Opening the dialog again gives a new id, so
  // the same amount can then be added a second time on purpose.
  const [opening] = useState(newLocalId)
  const form = useForm({
    initial: { amount: '', note: '' },
    // An amount of 0 and text that cannot be read both end as 0 and get the same message.
    check: ({ amount }) => ({ amount: !amountOf(amount) && 'Enter a valid amount' }),
    async save(values) {
      // The number goes into the request id, not the typed text, so "+500" and "500" make the same
      // request, while a corrected amount makes another.
      const amount = amountOf(values.amount)
      // The same amount once more, after an answer that was lost, is the same adjustment.
      await adjustGiftVoucherBalance(voucher.id, {
        amount,
        note: values.note,
        request_id: `${opening} ${amount}`,
      })
      // Reached only when the call above did not throw.
      showToast('Balance updated', { type: 'success' })
    },
  })
  return (
    <FormDialog
      size="sm"
      title="Adjust balance"
      about={`Adjust balance of ${voucher.code} (current ${formatVoucherMoney(voucher.balance)}).`}
      form={form}
      onClose={onClose}
    >
      <TextField
        label="Amount"
        help="Enter + to add or - to remove, e.g. -500"
        autoComplete="off"
        {...form.field('amount')}
      />
      <TextField label="Reason (optional)" {...form.field('note')} />
    </FormDialog>
  )
}
