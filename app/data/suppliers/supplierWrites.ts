/*
 * Creates, edits and deletes suppliers and keeps the bank account in step with them. Form input is
 * tidied field by field through RULES before the save begins. The supplier and his account are
 * then written in the same saveRecords callback, so they succeed or fail together.
 */
import type { KindFields } from '../../../common/records/fields/kindFields'
import { Refusal } from '../../../common/refusal'
import { DEFAULT_BUSINESS_COUNTRY } from '../../../common/time/countries'
import { getCurrentUserContext } from '../../auth/scope'
import {
  renameSupplierBankProfile,
  saveSupplierBankProfile,
  type TypedBankAccount,
} from '../banks/bankAccounts'
import type { RecordOf } from '../records/listRecords'
import { type RecordRef, saveRecords } from '../records/saveRecords'
import { type FieldRules, tidyFields } from '../records/tidyFields'

type SupplierFields = KindFields['suppliers']

/** What a form hands in. An emptied amount is null. */
export type SupplierInput = Partial<Omit<SupplierFields, 'credit_limit'>> & { credit_limit?: number | null }

export const NAME_REQUIRED = 'Supplier name is required'

/**
 * Creation calls this directly and edits reach it through RULES, so a blank name is refused in
 * both; an edit that gives no name passes.
 */
function requireName(name = ''): string {
  if (!name.trim()) throw new Refusal(NAME_REQUIRED)
  return name.trim()
}

const textOrNull = (typed: string | null) => typed?.trim() || null

/**
 * Text is trimmed and blank text becomes null, so an emptied field clears the stored value.
 */
const RULES: FieldRules<SupplierInput, SupplierFields> = {
  supplier_name: requireName,
  supplier_code: textOrNull,
  contact_person: textOrNull,
  phone: textOrNull,
  email: typed => textOrNull(typed)?.toLowerCase() ?? null,
  address: textOrNull,
  city: textOrNull,
  state: textOrNull,
  country: textOrNull,
  tax_number: textOrNull,
  payment_terms: textOrNull,
  // An emptied amount is stored as 0, not as null.
  credit_limit: typed => typed || 0,
  is_active: typed => typed,
}

/** Together with his bank account, so that a second try after a failure does not make him twice. */
export async function createSupplier(
  input: SupplierInput,
  account?: TypedBankAccount,
): Promise<RecordOf<'suppliers'>> {
  // Typed values override the defaults. The name is required once more because tidying skips a
  // field that is absent.
  const fields = {
    credit_limit: 0,
    is_active: true,
    ...tidyFields(input, RULES),
    supplier_name: requireName(input.supplier_name),
  }
  // This also fills in a country that was emptied in the form.
  fields.country ??= DEFAULT_BUSINESS_COUNTRY
  const { business_id, user_id } = await getCurrentUserContext()
  if (!business_id) throw new Refusal('Business not configured')
  return saveRecords(async records => {
    const supplier = await records.create('suppliers', fields)
    if (account) await saveSupplierBankProfile(records, supplier, account, user_id)
    return supplier
  })
}

/** Changes what is given and nothing else: without `account` the bank account stays as it is. */
export async function updateSupplier(
  ref: RecordRef,
  changes: SupplierInput,
  account?: TypedBankAccount,
): Promise<void> {
  const fields = tidyFields(changes, RULES)
  const { user_id } = await getCurrentUserContext()
  await saveRecords(async records => {
    const supplier = await records.get('suppliers', ref)
    if (!supplier) throw new Refusal('Supplier not found')
    // An edit of the bank account alone writes no change to the supplier.
    if (Object.keys(fields).length > 0) await records.update('suppliers', supplier, fields)
    // Gets the supplier as read before the edit, because an older account may be found only by his
    // former name.
    if (fields.supplier_name) await renameSupplierBankProfile(records, supplier, fields.supplier_name)
    // The merged record gives the account the new name, not the former one.
    if (account) await saveSupplierBankProfile(records, { ...supplier, ...fields }, account, user_id)
  })
}

/** His bills, payments and bank account stay. */
export function deleteSupplier(ref: RecordRef): Promise<void> {
  return saveRecords(records => records.remove('suppliers', ref))
}
