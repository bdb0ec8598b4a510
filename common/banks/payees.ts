/*
 * Reads the account details kept as JSON in a bank profile, and tells from the old and new details
 * whether a change could send a supplier's money elsewhere.
 */
import type { BankAccountDetails } from '../records/fields/banks'
import { firstText } from '../text/cleanText'
import { readStoredJson } from '../text/storedJson'

type Details = Partial<BankAccountDetails>
type Profile = Readonly<Record<string, unknown>>

export const accountDetailsOf = ({ account_details }: Profile): Details =>
  Object(readStoredJson(account_details))

export const isSuppliersAccount = (details: Details) =>
  details.account_holder_type === 'supplier' ||
  Boolean(details.supplier_id || details.supplier_local_id || details.supplier_name)

const WHOSE = ['account_holder_type', 'supplier_id', 'supplier_local_id', 'supplier_name'] as const

/** Whether the next payments to a supplier would go elsewhere after a change. */
export function isRedirected(changes: Profile, stored: Profile): boolean {
  const before = accountDetailsOf(stored)
  const isSuppliers = isSuppliersAccount(before)
  // Any given `deleted_at` counts here, even null; only a change that leaves it out goes on to the
  // comparison.
  if (isSuppliers && changes.deleted_at !== undefined) return true
  // Details that are not part of the change stay as stored, so nothing is redirected.
  if (changes.account_details === undefined) return false
  const after = accountDetailsOf(changes)
  const changed = (name: keyof Details) => firstText(before[name]) !== firstText(after[name])
  // What is nobody's may become a supplier's next.
  return changed('account_number') || (isSuppliers && WHOSE.some(changed))
}
