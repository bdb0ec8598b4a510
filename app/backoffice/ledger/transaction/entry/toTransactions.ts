/*
 * Turns the values of a transaction form into records to store, and compares an edited record with
 * the opened one. toTransactions joins the fields that all payments share with the payments from
 * listPayments, which come from the reviewed cheques, the parts of a division or the form itself.
 * changesTo then takes such a record and keeps the fields that differ. The two depend on each
 * other: empty notes are left out by the first and turned into null by the second.
 */
import { needsFromAccount, needsToAccount } from '../../../../../common/ledger/vocabulary'
import type { LedgerTransaction, TransactionFields } from '../../../../data/ledger/transactions'
import { keyOf, linkTo } from '../../../../data/records/links'
import { listParts } from './division'
import {
  type Entry,
  isCustomerCheque,
  isDivided,
  isReviewing,
  keepsDeleted,
  nameOfBank,
  needsBankAccount,
  type Surroundings,
} from './entry'
import { type BankDetails, bankChoiceOf, findSupplier } from './savedBanks'

/** The records of an entry without faults: one, or one for each part or cheque. */
export function toTransactions(entry: Entry, around: Surroundings, now: string): TransactionFields[] {
  const { values } = entry
  const shared = { ...partiesOf(entry, around), type: values.type, payment_method: values.payment_method }
  const payments = listPayments(entry, around)
  // A reviewed cheque brings its own photos, even an empty list, so the default serves just the
  // other payments, and each part of a division gets the same attachments. Taking photos out here
  // keeps it from being written as a field.
  return payments.map(({ photos = entry.photos, ...payment }, index) => {
    // Three payments with the note "Rent" give "Rent · Payment 2 of 3" for the second. A single
    // payment gives false, which the filter below drops.
    const position = payments.length > 1 && `Payment ${index + 1} of ${payments.length}`
    const notes = [values.notes.trim(), position].filter(Boolean).join(' · ')
    // The payment is spread after the shared fields, so that the method of a reviewed cheque wins
    // over the one in the form.
    return {
      ...shared,
      ...payment,
      ...(notes && { notes }),
      ...(photos.length > 0 && { pictures: photos.map(url => ({ url, uploaded_at: now })) }),
    }
  })
}

function partiesOf(entry: Entry, around: Surroundings): TransactionFields {
  const { type } = entry.values
  const { lockedCustomer: customer, accounts } = around
  // Where keepsDeleted holds, this gives false, and spreading false adds nothing: the side stays
  // out of the record and changesTo leaves the stored link alone. A side that the type does not
  // need is passed to linkTo as null instead.
  const linkAccount = (side: 'from_account_id' | 'to_account_id', isNeeded: boolean) =>
    !keepsDeleted(entry, around, side) &&
    linkTo(side, isNeeded ? accounts.find(account => keyOf(account) === entry.values[side]) : null)
  const supplier = findSupplier(entry, around)
  return {
    ...linkAccount('from_account_id', needsFromAccount(type)),
    ...linkAccount('to_account_id', needsToAccount(type)),
    ...(supplier && { ...linkTo('supplier_id', supplier), supplier_name: supplier.supplier_name }),
    ...(customer && { ...linkTo('customer_id', customer), customer_name: customer.customer_name }),
  }
}

type Payment = TransactionFields & { photos?: readonly string[] }

function listPayments(entry: Entry, around: Surroundings): Payment[] {
  const { values, scan, division } = entry
  // Each row becomes a pending cheque with just the photo it was read from. No rows give no
  // payments, and a photoIndex without a photo gives an empty list, hence no pictures.
  if (scan && isReviewing(entry))
    return (scan.rows ?? []).map(({ date, amount, bank, otherBank, number, photoIndex }) => ({
      date,
      amount: amount ?? 0,
      status: 'Pending',
      payment_method: 'Check',
      bank_name: nameOfBank(bank, otherBank),
      check_number: number.trim(),
      photos: [scan.photos[photoIndex] ?? ''].filter(Boolean),
    }))

  const { details, savedOfPart, isLeftOut } = bankChoiceOf(entry, around)
  // A customer's cheque takes the bank entered in the form and a number, and the account is
  // ignored. Otherwise the account fills the fields and the number is ignored.
  function paperOf(account: BankDetails, chequeNumber: string): TransactionFields {
    if (isCustomerCheque(entry)) {
      const bank_name = nameOfBank(values.cheque_bank_dropdown, values.cheque_bank_other)
      return { bank_name, check_number: chequeNumber.trim() }
    }
    if (!needsBankAccount(entry) || isLeftOut) return {}
    return {
      bank_name: account.bankName,
      paying_account_holder: account.accountHolderName,
      cheque_account_number: account.accountNumber,
      cheque_branch: account.branchName,
      cheque_print_status: values.cheque_print_status,
    }
  }

  // A part without a saved bank of its own falls back to the details chosen for the whole entry.
  // Its number finds the bank and the cheque number but is not stored.
  if (isDivided(entry))
    return listParts(entry).map(({ number, ...part }) => ({
      ...part,
      ...paperOf(savedOfPart(number) ?? details, division.chequeNumbers[number] ?? ''),
    }))
  const { date, amount, status } = values
  return [{ date, amount: amount ?? 0, status, ...paperOf(details, values.check_number) }]
}

/** Only what was changed here, so that an edit undoes nothing that another device did while the dialog was open. */
export function changesTo(opened: LedgerTransaction, edited: TransactionFields): TransactionFields {
  // An expense may still have gone to the supplier. Income, a salary or a transfer pays none of his bills.
  const leavesSupplier = edited.type !== opened.type && !['Payment', 'Expense'].includes(edited.type ?? '')
  // Fields that the edited record leaves out would otherwise look unchanged; these nulls make a
  // cleared note count as a change. A cheque number survives while the method stays Check, because
  // the shop's own cheques bring none.
  const emptied = {
    ...(leavesSupplier && { ...linkTo('supplier_id', null), supplier_name: null }),
    notes: null,
    bank_name: null,
    ...(edited.payment_method !== 'Check' && { check_number: null }),
  }
  // Undefined, null, an empty text and 0 count as the same, so a record that never had notes gets
  // no change from null.
  const changed = Object.entries({ ...emptied, ...edited }).filter(
    ([field, value]) => (value || null) !== (Reflect.get(opened, field) || null),
  )
  // A changed payment method takes the status along even when the status itself is the same.
  const changes: TransactionFields = Object.fromEntries(changed)
  // Whether a cheque has cleared is derived when the status is written.
  return changes.payment_method ? { ...changes, status: edited.status } : changes
}
