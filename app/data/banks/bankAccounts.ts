import { isSuppliersAccount } from '../../../common/banks/payees'
import type { BankAccountDetails } from '../../../common/records/fields/banks'
import { Refusal } from '../../../common/refusal'
import { plainText } from '../../../common/text/cleanText'
import { readStoredJson } from '../../../common/text/storedJson'
import { serverIdOf } from '../../storage/database/records'
import { isLinked, linkTo } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import { type Records, saveRecords } from '../records/saveRecords'

// Saved bank accounts arrive with all other records: `listRecords('bank_account_profiles')` gives those of the branch.

type Profile = RecordOf<'bank_account_profiles'>
type Supplier = RecordOf<'suppliers'>

export interface SavedBankAccount {
  profile: Profile
  details: Partial<BankAccountDetails>
}

/** An account as somebody entered it. */
export interface TypedBankAccount {
  /** In the server's list of banks, where that is known. */
  bankId: number | null
  bankName: string
  accountHolderName: string
  accountNumber: string
  branchName: string
}

export function parseAccountDetails(stored: Profile['account_details']): Partial<BankAccountDetails> {
  return readStoredJson(stored) ?? {}
}

export function findSupplierBankProfile(
  profiles: readonly Profile[],
  supplier: Supplier,
): SavedBankAccount | null {
  // A payment may have named another account since. Only the supplier's own form replaces the one that he has.
  const idOf = (profile: Profile) => serverIdOf(profile) ?? Number.MAX_SAFE_INTEGER
  const accounts = profiles
    .toSorted((a, b) => idOf(a) - idOf(b))
    .map(profile => ({ profile, details: parseAccountDetails(profile.account_details) }))
  // Only an account that is linked to nobody goes by the name: a namesake must not be paid into another's account.
  const isNamed = ({ details }: SavedBankAccount) =>
    details.account_holder_type === 'supplier' &&
    !details.supplier_id &&
    !details.supplier_local_id &&
    plainText(details.supplier_name) === plainText(supplier.supplier_name)
  return (
    accounts.find(({ details }) => isLinked(details, 'supplier_id', supplier)) ??
    accounts.find(isNamed) ??
    null
  )
}

/** A supplier has one account in each branch. Without a bank and a number he has none. */
export async function saveSupplierBankProfile(
  records: Records,
  supplier: Supplier,
  typed: TypedBankAccount,
  userId: number | null,
): Promise<void> {
  const saved = findSupplierBankProfile(await records.list('bank_account_profiles'), supplier)
  const [bank_name, account_number] = [typed.bankName.trim(), typed.accountNumber.trim()]
  if (!bank_name && !account_number) {
    if (saved) await records.remove('bank_account_profiles', saved.profile)
    return
  }
  const account_details: BankAccountDetails = {
    has_cheque_book: false,
    // What the ledger has noted on the account stays.
    ...saved?.details,
    bank_name,
    account_number,
    account_holder_name: typed.accountHolderName.trim() || supplier.supplier_name,
    branch: typed.branchName.trim() || null,
    account_holder_type: 'supplier',
    supplier_name: supplier.supplier_name,
    ...linkTo('supplier_id', supplier),
  }
  // Without a network the list of banks is not at hand, and the id that was found earlier still holds.
  const bank_id = typed.bankId ?? (saved?.details.bank_name === bank_name ? saved.profile.bank_id : null)
  if (saved) await records.update('bank_account_profiles', saved.profile, { bank_id, account_details })
  else await records.create('bank_account_profiles', { bank_id, account_details, user_id: userId })
}

/** Pickers show an account under its supplier's name, and one that goes by the name alone would be lost to him. */
export async function renameSupplierBankProfile(
  records: Records,
  supplier: Supplier,
  supplier_name: string,
): Promise<void> {
  const saved = findSupplierBankProfile(await records.list('bank_account_profiles'), supplier)
  if (!saved) return
  const account_details = { ...saved.details, supplier_name, ...linkTo('supplier_id', supplier) }
  await records.update('bank_account_profiles', saved.profile, { account_details })
}

/**
 * Keeps the account that a payment has named, for the next one. An account of the branch with this number is
 * refreshed, and stays its supplier's; one that another user has saved is left alone.
 */
export async function savePayingAccount(
  typed: TypedBankAccount,
  supplier: Supplier | undefined,
  userId: number | null,
): Promise<void> {
  const { bankId, accountNumber } = typed
  if (!accountNumber) return
  await saveRecords(async records => {
    const saved = (await records.list('bank_account_profiles')).find(
      ({ bank_id, account_details }) =>
        parseAccountDetails(account_details).account_number?.trim() === accountNumber &&
        (!bank_id || !bankId || bank_id === bankId),
    )
    if (saved?.user_id && saved.user_id !== userId) return
    const before = saved ? parseAccountDetails(saved.account_details) : {}
    const payee = supplier &&
      !isSuppliersAccount(before) && {
        account_holder_type: 'supplier' as const,
        supplier_name: supplier.supplier_name,
        ...linkTo('supplier_id', supplier),
      }
    const account_details: BankAccountDetails = {
      account_holder_type: 'other',
      ...before,
      ...payee,
      bank_name: typed.bankName,
      account_number: accountNumber,
      account_holder_name: typed.accountHolderName,
      branch: typed.branchName || null,
      has_cheque_book: true,
    }
    const fields = { bank_id: bankId ?? saved?.bank_id ?? null, account_details }
    if (saved) await records.update('bank_account_profiles', saved, fields)
    else await records.create('bank_account_profiles', { ...fields, user_id: userId })
  })
}

export function deleteSavedBankAccount(key: string): Promise<void> {
  return saveRecords(async records => {
    if (!(await records.get('bank_account_profiles', key))) throw new Refusal('Saved bank account not found')
    await records.remove('bank_account_profiles', key)
  })
}
