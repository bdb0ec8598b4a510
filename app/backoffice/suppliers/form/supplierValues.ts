/*
 * Turns a supplier and its saved bank account into the flat values that a form edits, checks them,
 * and turns the bank part back into an account to save. One saved bank name is spread over two
 * fields, bank and otherBank. The check and the way back both read that pair by the same rule:
 * otherBank counts only while bank holds OTHER_BANK_VALUE.
 */
import type { Bank } from '../../../../common/banks/knownBanks'
import { isBlank } from '../../../../common/text/cleanText'
import { emailFault } from '../../../../common/text/email'
import { readNumber } from '../../../../common/text/numbers'
import { DEFAULT_BUSINESS_COUNTRY } from '../../../../common/time/countries'
import type { SavedBankAccount, TypedBankAccount } from '../../../data/banks/bankAccounts'
import { OTHER_BANK_VALUE } from '../../../data/banks/bankChoices'
import type { RecordOf } from '../../../data/records/listRecords'
import { getDueDays } from '../../../data/suppliers/supplierAccount'
import { NAME_REQUIRED, type SupplierInput } from '../../../data/suppliers/supplierWrites'
import type { Faults } from '../../../ui/form/useForm'
import { findBank, findBankChoice } from './supplierBanks'

export type SupplierValues = ReturnType<typeof valuesOf>

/**
 * Its keys are also the list of fields that changedAccount looks for. A bank field left out here
 * would not count as a change.
 */
export const NO_BANK = { bank: '', otherBank: '', accountNumber: '', accountHolderName: '', branchName: '' }

/** What the form begins with. */
export function valuesOf(
  supplier: RecordOf<'suppliers'> | undefined,
  account: SavedBankAccount['details'] | undefined,
  banks: readonly Bank[],
) {
  const bankName = account?.bank_name?.trim() ?? ''
  // A name with no matching choice goes into otherBank, with bank set to OTHER_BANK_VALUE. Without
  // a name and a choice, both stay empty.
  const choice = findBankChoice(banks, bankName)
  // Due days of 0 fall back to the stored payment terms, and a credit limit of 0 becomes null.
  // Only an explicit false makes a supplier inactive, so a new one starts active.
  return {
    supplier_name: supplier?.supplier_name ?? '',
    phone: supplier?.phone ?? '',
    contact_person: supplier?.contact_person ?? '',
    payment_terms: String(getDueDays(supplier) || (supplier?.payment_terms ?? '')),
    email: supplier?.email ?? '',
    // The product form takes it in two lines. A field of one would join their words.
    address: (supplier?.address ?? '').trim().replace(/\s*[\r\n]+\s*/g, ', '),
    city: supplier?.city ?? '',
    country: supplier?.country ?? DEFAULT_BUSINESS_COUNTRY,
    credit_limit: readNumber(supplier?.credit_limit) || null,
    is_active: supplier?.is_active !== false,

    bank: choice ?? (bankName && OTHER_BANK_VALUE),
    otherBank: choice ? '' : bankName,
    accountNumber: account?.account_number ?? '',
    accountHolderName: account?.account_holder_name ?? '',
    branchName: account?.branch ?? '',
  } satisfies SupplierInput & typeof NO_BANK
}

export function checkSupplier({
  supplier_name,
  email,
  bank,
  otherBank,
}: SupplierValues): Faults<SupplierValues> {
  return {
    supplier_name: isBlank(supplier_name) && NAME_REQUIRED,
    email: emailFault(email),
    otherBank: bank === OTHER_BANK_VALUE && isBlank(otherBank) && 'Enter the name of the bank',
  }
}

/** The bank account to save; none when its fields were not touched. */
export function changedAccount(
  values: SupplierValues,
  changes: Partial<SupplierValues>,
  banks: readonly Bank[],
): TypedBankAccount | undefined {
  // Looks for the key and not its value, so a field that was emptied still counts as touched.
  if (!Object.keys(NO_BANK).some(name => name in changes)) return undefined
  const bankName = values.bank === OTHER_BANK_VALUE ? values.otherBank : values.bank
  return { ...values, bankName, bankId: findBank(banks, bankName)?.id ?? null }
}
