import type { Link } from './link'

export interface BankKinds {
  banks: BankFields
  bank_account_profiles: BankAccountFields
}

/** Only the server writes banks. */
interface BankFields {
  name: string
  is_active?: boolean
}

interface BankAccountFields {
  bank_id?: number | null
  /** Who saved it. */
  user_id?: number | null
  /** Older records hold the JSON text of the details. */
  account_details: Partial<BankAccountDetails> | string
}

export interface BankAccountDetails extends Link<'supplier_id'> {
  bank_name: string
  account_holder_name: string
  account_number: string
  /** The branch of the bank, by name. */
  branch?: string | null
  account_holder_type: 'supplier' | 'other'
  supplier_name?: string | null
  has_cheque_book?: boolean
}
