import type { Bank } from '../../../../common/banks/knownBanks'
import { Refusal } from '../../../../common/refusal'
import { nowIsoUtc } from '../../../../common/time/time'
import type { UserContext } from '../../../auth/scope'
import { savePayingAccount } from '../../../data/banks/bankAccounts'
import { rememberPayingHolder } from '../../../data/banks/bankChoices'
import { addNoteToHistory } from '../../../data/ledger/notes'
import { parseAttachmentList } from '../../../data/ledger/paymentTexts'
import {
  createLocalTransactions,
  editLocalTransaction,
  findLocalTransaction,
  type LedgerTransaction,
  type TransactionFields,
} from '../../../data/ledger/transactions'
import { type Entry, needsBankAccount, type Surroundings } from './entry/entry'
import { bankChoiceOf, findSupplier } from './entry/savedBanks'
import { changesTo, toTransactions } from './entry/toTransactions'

export interface Workplace extends Surroundings {
  /** In which the dialog was opened. */
  shop: UserContext
  banks: readonly Bank[]
}

/** Stores an entry without faults: all of its transactions, or none. */
export async function saveEntry(entry: Entry, around: Workplace): Promise<void> {
  const { business_id, branch_id, user_id } = around.shop
  if (!user_id) throw new Refusal('User session missing. Please login again.')
  const records = toTransactions(entry, around, nowIsoUtc())
  if (around.edited) await saveEdit(around.edited, records[0] ?? {})
  else await createLocalTransactions(records.map(record => ({ ...record, business_id, branch_id })))

  // The money is booked: nothing after this may look like a failure, or it would be entered again.
  await keepForNextTime(entry, around).catch(error =>
    console.warn('The bank account could not be saved:', error),
  )
}

async function saveEdit(opened: LedgerTransaction, { pictures, ...edited }: TransactionFields) {
  const stored = await findLocalTransaction(opened)
  await editLocalTransaction(stored, {
    ...changesTo(opened, edited),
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
