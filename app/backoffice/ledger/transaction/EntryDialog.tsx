/*
 * Lays out the dialog for adding or editing a transaction or a customer payment. useEntry holds
 * the state, and the groups of fields receive the same form, so what is entered in one can decide
 * which others appear. useChequeScan gets the form's dispatch, through which a scan can feed the
 * same entry. The mode sets the title and the usual save label, while a cheque review or a
 * division into several payments can replace that label.
 */
import { useState } from 'react'
import type { ChequeScanIntent } from '../../../data/banks/scanCheques'
import { FormDialog } from '../../../ui/form/FormDialog'
import { isPartCount } from './entry/division'
import {
  type Entry,
  isCustomerCheque,
  isDivided,
  isReviewing,
  isScanning,
  type Mode,
  needsBankAccount,
} from './entry/entry'
import { countCheques } from './entry/scan'
import { BankAccountFields, CustomerChequeFields } from './fields/BankFields'
import { ChequeReview } from './fields/ChequeReview'
import { DetailFields } from './fields/DetailFields'
import { DividedPayments } from './fields/DividedPayments'
import { ExtraFields } from './fields/ExtraFields'
import { PartyFields } from './fields/PartyFields'
import type { Workplace } from './saveEntry'
import { useChequeScan } from './useChequeScan'
import { useEntry } from './useEntry'

/**
 * Typed as a Record over Mode, so a newly added mode does not compile until its words are given
 * here.
 */
const WORDS: Record<Mode, { title: string; save: string }> = {
  general: { title: 'Add Transaction', save: 'Create Transaction' },
  supplier: { title: 'Add Transaction', save: 'Create Transaction' },
  customer: { title: 'Add Customer Payment', save: 'Record Payment' },
  customerEdit: { title: 'Edit Customer Payment', save: 'Save Payment' },
  edit: { title: 'Edit Transaction', save: 'Save changes' },
}

interface EntryDialogProps {
  around: Workplace
  initialAmount: number | null | undefined
  scanIntent: ChequeScanIntent | undefined
  onClose: () => void
}

export function EntryDialog({ around, initialAmount, scanIntent, onClose }: EntryDialogProps) {
  // Without a scan the photo count is undefined, not 0.
  const form = useEntry(around, { initialAmount, photoCount: scanIntent?.files.length })
  useChequeScan(scanIntent, form.dispatch)
  // ExtraFields reports here while it is attaching, and the dialog around it receives the value as
  // isWaiting.
  const [isAttaching, setAttaching] = useState(false)
  const { entry } = form
  const isReview = isReviewing(entry)
  // An edit whose amount is gone has nothing to pay from.
  const showsParties = entry.mode === 'edit' ? Boolean(entry.values.amount) : entry.isTypePicked

  // Saving is held back during a scan and when the scan's list is empty. The comparison with 0
  // matters: without a scan the length is undefined, so an ordinary entry is not held back by it.
  // In a review the detail and customer cheque fields give way to ChequeReview, but the party and
  // bank account fields can still appear.
  return (
    <FormDialog
      title={WORDS[entry.mode].title}
      about={describe(around)}
      size="lg"
      closeName="Close transaction form"
      saveLabel={saveLabelOf(entry)}
      busyLabel="Saving..."
      isWaiting={isAttaching}
      keepOpen={entry.mode === 'edit'}
      cannotSave={isScanning(entry) || entry.scan?.rows?.length === 0}
      form={form}
      onClose={onClose}
    >
      {entry.scan && <ChequeReview form={form} scan={entry.scan} />}
      {!isReview && <DetailFields form={form} />}
      {isDivided(entry) && <DividedPayments form={form} />}
      {showsParties && <PartyFields form={form} />}
      {showsParties && !isReview && isCustomerCheque(entry) && <CustomerChequeFields form={form} />}
      {showsParties && needsBankAccount(entry) && <BankAccountFields form={form} />}
      <ExtraFields form={form} onAttaching={setAttaching} />
    </FormDialog>
  )
}

function describe({ lockedCustomer, lockedSupplier, edited }: Workplace): string | undefined {
  if (lockedCustomer) return `Payment from ${lockedCustomer.customer_name || 'customer'}`
  // This stands between the two others on purpose of order: a locked customer is named even in an
  // edit, while an edit with a locked supplier shows no line.
  if (edited) return undefined
  if (lockedSupplier) return `Payment for ${lockedSupplier.supplier_name || 'supplier'}`
  return 'Record a payment, transfer or other account activity.'
}

function saveLabelOf(entry: Entry): string {
  // Undefined without a scan or before it has rows, and 0 for an empty list; in a review both give
  // the plain 'Record cheques'.
  const cheques = entry.scan?.rows?.length
  if (isReviewing(entry)) return cheques ? `Record ${countCheques(cheques)}` : 'Record cheques'
  const { count } = entry.division
  // A divided entry with a valid count of 3 reads 'Create 3 payments'. While the count does not
  // pass isPartCount, the mode's own label stands.
  return isDivided(entry) && isPartCount(count) ? `Create ${count} payments` : WORDS[entry.mode].save
}
