import { isSuppliersAccount } from '../../../../../common/banks/payees'
import { toLedgerPaymentMethod } from '../../../../../common/ledger/vocabulary'
import {
  findSupplierBankProfile,
  parseAccountDetails,
  type TypedBankAccount,
} from '../../../../data/banks/bankAccounts'
import { keyOf } from '../../../../data/records/links'
import { type Entry, NEW_BANK, nameOfBank, type Surroundings } from './entry'

export type BankDetails = Omit<TypedBankAccount, 'bankId'>

export interface SavedBank extends BankDetails {
  value: string
  label: string
  sub: string
  isSuppliers: boolean
}

export function listSavedBanks(profiles: Surroundings['profiles']): SavedBank[] {
  return profiles
    .map(profile => {
      const details = parseAccountDetails(profile.account_details)
      const text = (field: keyof typeof details) => String(details[field] ?? '').trim()
      const supplier = text('supplier_name') && `Supplier · ${text('supplier_name')}`
      return {
        value: keyOf(profile),
        label: `${text('bank_name')} · ${text('account_number')}`,
        sub: text('account_holder_name') || supplier || 'Saved account',
        bankName: text('bank_name'),
        accountNumber: text('account_number'),
        accountHolderName: text('account_holder_name'),
        branchName: text('branch'),
        isSuppliers: isSuppliersAccount(details),
      }
    })
    .filter(({ bankName, accountNumber }) => bankName && accountNumber)
    .sort((a, b) => a.label.localeCompare(b.label))
}

export function findSupplier({ values }: Entry, { lockedSupplier, suppliers }: Surroundings) {
  if (values.type !== 'Payment') return undefined
  return lockedSupplier ?? suppliers.find(supplier => keyOf(supplier) === values.supplier_pick)
}

export type BankChoice = ReturnType<typeof bankChoiceOf>

/** The saved accounts on offer, and the one that pays. */
export function bankChoiceOf(entry: Entry, around: Surroundings) {
  const { values, savedBank } = entry
  // Nobody writes a cheque on a supplier's account.
  const options = listSavedBanks(around.profiles).filter(
    ({ isSuppliers, value }) =>
      !isSuppliers || values.payment_method !== 'Check' || (entry.mode === 'edit' && value === savedBank),
  )
  const find = (key: string | undefined) => options.find(({ value }) => value === key)
  const isNew = savedBank === NEW_BANK
  const supplier = values.payment_method === 'Bank Transfer' && findSupplier(entry, around)
  const suppliersOwn = supplier && findSupplierBankProfile(around.profiles, supplier)?.profile
  const payees = find(suppliersOwn ? keyOf(suppliersOwn) : '')
  const saved = isNew ? undefined : (find(savedBank) ?? payees)
  const details: BankDetails = saved ?? {
    bankName: nameOfBank(values.cheque_bank_dropdown, values.cheque_bank_other),
    accountHolderName: values.paying_account_holder.trim(),
    accountNumber: values.cheque_account_number.trim(),
    branchName: values.cheque_branch.trim(),
  }
  const { edited } = around
  const hadNone =
    edited && !edited.bank_name && toLedgerPaymentMethod(edited.payment_method) === values.payment_method
  return {
    options,
    isNew,
    saved,
    /** The account of the supplier who is paid: it stands while no other is chosen, and gives way to the next one's. */
    payees,
    details,
    /** The takings that a close booked name no bank, and need none when they are corrected. */
    isLeftOut: Boolean(hadNone) && !isNew && !saved,
    /** Undefined with a new account, and when the part's own account is gone. */
    savedOfPart: (part: number) => saved && find(entry.division.banks[part] ?? saved.value),
  }
}
