import type { Bank } from '../../../../common/banks/knownBanks'
import { isChequeReadyToPrint } from '../../../../common/ledger/customerIncome'
import { MAX_TRANSACTION_ATTACHMENTS } from '../../../../common/ledger/vocabulary'
import { bytesOfEmbedded } from '../../../../common/pictures/embedded'
import { Refusal } from '../../../../common/refusal'
import { nowIsoUtc } from '../../../../common/time/time'
import type { UserContext } from '../../../auth/scope'
import { savePayingAccount } from '../../../data/banks/bankAccounts'
import { rememberPayingHolder } from '../../../data/banks/bankChoices'
import { createCustomerPayment, updateCustomerPayment } from '../../../data/customers/customerPayments'
import { parseAttachmentList } from '../../../data/ledger/attachments'
import { addNoteToHistory } from '../../../data/ledger/notes'
import {
  createLocalTransactions,
  editLocalTransaction,
  findLocalTransaction,
  type LedgerTransaction,
  type TransactionFields,
} from '../../../data/ledger/transactions'
import { uploadPicture } from '../../../foundation/pictures/uploadPicture'
import { listParts } from './entry/division'
import { type Entry, goesIntoRegister, needsBankAccount, type Surroundings } from './entry/entry'
import { bankChoiceOf, findSupplier } from './entry/savedBanks'
import { changesTo, toTransactions } from './entry/toTransactions'

export interface Workplace extends Surroundings {
  /** In which the dialog was opened. */
  shop: UserContext
  /** What was left unsaved on this device belongs to this window. */
  hasDraft: boolean
  banks: readonly Bank[]
}

/**
 * Photos lie inside their records until the push sends them, and every part of a divided payment has them all. Where
 * so many copies would fill the device they are uploaded first; null when that fails.
 */
export async function photosToStore(entry: Entry): Promise<Entry['photos'] | null> {
  const { photos } = entry
  if (listParts(entry).length * photos.length <= MAX_TRANSACTION_ATTACHMENTS) return photos
  const upload = async (photo: string) =>
    (await uploadPicture('expense', new Blob([bytesOfEmbedded(photo)]))).url
  return Promise.all(photos.map(upload)).catch(() => null)
}

/** Stores an entry without faults: all of its transactions, or none. `formId` is that of one opening of the dialog. */
export async function saveEntry(entry: Entry, around: Workplace, formId: string): Promise<void> {
  const { business_id, branch_id, user_id } = around.shop
  if (!user_id) throw new Refusal('User session missing. Please login again.')
  if (goesIntoRegister(entry, around)) return takeIntoRegister(entry, around)
  const records = toTransactions(entry, around, nowIsoUtc())
  if (around.edited) await saveEdit(around.edited, records[0] ?? {})
  else
    await createLocalTransactions(
      records.map(record => ({ ...record, business_id, branch_id })),
      formId,
    )

  // The money is booked: nothing after this may look like a failure, or it would be entered again.
  await keepForNextTime(entry, around).catch(error =>
    console.warn('The bank account could not be saved:', error),
  )
}

/** As the till does it. */
async function takeIntoRegister(
  { values, photos }: Entry,
  { shop, register, lockedCustomer = {} }: Workplace,
): Promise<void> {
  const { amount, date: payment_date, notes } = values
  const { local_id, duplicate } = await createCustomerPayment({
    ...{ customer_id: lockedCustomer, amount: amount ?? 0, payment_date, notes },
    ...{ payment_method: 'Cash', link_register: register ?? true },
    // Another window may have gone to another branch since.
    _scope: { ...shop, id: shop.user_id },
  })
  if (duplicate) throw new Refusal('This payment was recorded a moment ago, and not again.')
  const pictures = photos.map(url => ({ url, uploaded_at: nowIsoUtc() }))
  if (photos.length > 0) await updateCustomerPayment({ local_id }, { pictures })
  addNoteToHistory(notes)
}

async function saveEdit(opened: LedgerTransaction, { pictures, ...edited }: TransactionFields) {
  const stored = await findLocalTransaction(opened)
  await editLocalTransaction(stored, {
    ...changesTo(opened, edited),
    // The cheque was printed while the form stood open, and whoever typed has not heard of it.
    ...(isChequeReadyToPrint(opened) && { cheque_print_batch: null }),
    ...(pictures && { pictures: [...parseAttachmentList(stored.pictures), ...pictures] }),
  })
}

async function keepForNextTime(entry: Entry, around: Workplace) {
  addNoteToHistory(entry.values.notes)
  if (!needsBankAccount(entry)) return
  const { isNew, details } = bankChoiceOf(entry, around)
  rememberPayingHolder(details.bankName, details.accountHolderName)
  if (!isNew) return
  const bankId = around.banks.find(({ name }) => name.trim() === details.bankName)?.id ?? null
  const isPayees = entry.values.payment_method === 'Bank Transfer' && entry.mode !== 'edit'
  const supplier = isPayees ? findSupplier(entry, around) : undefined
  await savePayingAccount({ ...details, bankId }, supplier, around.shop.user_id)
}
