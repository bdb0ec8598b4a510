import type { BankAccountDetails } from '../../../common/records/fields/banks'
import { plainText } from '../../../common/text/cleanText'
import { readStoredJson } from '../../../common/text/storedJson'
import { isLinked, linkTo } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import type { Records } from '../records/saveRecords'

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
  const accounts = profiles.map(profile => ({
    profile,
    details: parseAccountDetails(profile.account_details),
  }))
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
