/*
 * Carries what a form or the till holds for a customer into the stored record, changes it there,
 * or removes it. Input first passes through `RULES`, field by field, and the tidied result is then
 * written inside `saveRecords`. Creating and updating both check the caller's scope before
 * anything is written. The balance starts as the opening balance and later moves with it by the
 * difference. The till's quick way looks for the number first, and goes through the same create
 * and update as the forms.
 */
import { DEFAULT_CUSTOMER_TYPE } from '../../../common/customers/customerTypes'
import { hasNoName } from '../../../common/customers/mobile'
import { readCents, toRupees } from '../../../common/money'
import type { CustomerFields } from '../../../common/records/fields/customers'
import { Refusal } from '../../../common/refusal'
import { firstText, isBlank } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { getCurrentUserContext } from '../../auth/scope'
import { type RecordRef, saveRecords } from '../records/saveRecords'
import { type FieldRules, tidyFields } from '../records/tidyFields'
import { type PosScope, requirePosWriteScope } from '../tillScope'
import { type Customer, findLocalCustomersByMobile } from './findCustomers'

/**
 * Amounts that a form may still hold as text or leave empty; the record itself takes numbers.
 */
type Figure = 'credit_limit' | 'opening_balance' | 'loyalty_points'

/** As a form holds them. What is absent stays as it is. */
export type CustomerInput = Partial<
  Omit<CustomerFields, Figure | 'current_balance' | 'first_sum' | 'opening_changes' | 'name' | 'mobile'>
> & {
  [Name in Figure]?: number | string | null
}

/**
 * An emptied field is stored as null and not as an empty text.
 */
const textOrNull = (typed: string | null) => firstText(typed) || null
/**
 * `??` and not `||`: only what cannot be read falls back to 0.
 */
const figure = (typed: number | string | null) => readNumber(typed) ?? 0

const RULES: FieldRules<CustomerInput, CustomerFields> = {
  customer_name(typed) {
    if (isBlank(typed)) throw new Refusal('Customer name is required')
    return typed.trim()
  },
  customer_code: typed => firstText(typed),
  customer_type: typed => firstText(typed, DEFAULT_CUSTOMER_TYPE),
  phone: textOrNull,
  email: typed => textOrNull(typed)?.toLowerCase() ?? null,
  address: textOrNull,
  city: textOrNull,
  tax_number: textOrNull,
  notes: textOrNull,
  credit_limit: figure,
  loyalty_points: figure,
  // `Number('')` and `Number(null)` are 0, so an emptied field passes, while "abc" or "1,000"
  // gives NaN and is refused. Going through cents and back rounds the amount to whole cents.
  opening_balance(typed) {
    if (!Number.isFinite(Number(typed))) throw new Refusal('Enter a valid opening balance')
    return toRupees(readCents(typed))
  },
  is_active: typed => typed,
}

/** `_scope`: for whom the screen was opened; somebody may have switched the branch since. */
export async function createCustomer({
  _scope,
  ...input
}: CustomerInput & { _scope?: PosScope }): Promise<Customer> {
  // `_scope` was taken out of `input` above, so that it never reaches `RULES` as if it were a
  // field.
  const { business_id } = requirePosWriteScope(await getCurrentUserContext(), _scope)
  const { customer_name, ...given } = tidyFields(input, RULES)
  // The blank check in `RULES` is for a name that was typed; this one also stops input without any
  // name.
  if (!customer_name) throw new Refusal('Customer name is required')
  if (!business_id) throw new Refusal('Business not configured')
  const empty = { phone: null, email: null, address: null, city: null, tax_number: null, notes: null }
  const usual = { credit_limit: 0, opening_balance: 0, loyalty_points: 0, is_active: true }
  // The order of the spreads decides: what was given replaces the defaults, and the last three
  // keys replace what was given. An empty code therefore still gets a made one, and the balance
  // equals the opening balance, or 0 without one.
  return saveRecords(records =>
    records.create('customers', {
      ...empty,
      ...usual,
      customer_type: DEFAULT_CUSTOMER_TYPE,
      ...given,
      customer_name,
      customer_code: given.customer_code || `CUST${Date.now()}${Math.floor(Math.random() * 1000)}`,
      current_balance: given.opening_balance ?? 0,
    }),
  )
}

export async function updateCustomer(
  reference: RecordRef,
  patch: CustomerInput,
  { scope }: { scope?: PosScope } = {},
): Promise<Customer> {
  requirePosWriteScope(await getCurrentUserContext(), scope)
  const fields: Partial<CustomerFields> = tidyFields(patch, RULES)
  // Stored values are read at the time of saving, so the difference is taken from them and not
  // from the copy that a form was opened with.
  return saveRecords(async records => {
    const stored = await records.get('customers', reference)
    if (!stored) throw new Refusal('Customer not found')
    // Counted in whole cents, so that fractions cannot pile up. An opening balance raised from 100
    // to 150 moves 5000 cents, and a current balance of 70 becomes 120. A patch without an opening
    // balance compares the stored one with itself and moves nothing.
    const moved =
      readCents(fields.opening_balance ?? stored.opening_balance) - readCents(stored.opening_balance)
    if (moved !== 0) fields.current_balance = toRupees(readCents(stored.current_balance) + moved)
    return records.update('customers', stored, fields)
  })
}

/** His bills and payments stay. */
export function deleteCustomer(reference: RecordRef): Promise<void> {
  return saveRecords(async records => {
    const stored = await records.get('customers', reference)
    if (!stored) throw new Refusal('Customer not found')
    await records.remove('customers', stored)
  })
}

/** A name that is typed for somebody takes the place of one that is only his number. */
export async function nameCustomer(customer: Customer, typed: unknown, scope: PosScope): Promise<Customer> {
  const customer_name = firstText(typed)
  // Left alone when he has a proper name, or when the typed text would be no name either. In both
  // cases the same object comes back and nothing is written.
  const isNamed = !hasNoName(customer) || hasNoName({ ...customer, customer_name })
  return isNamed ? customer : updateCustomer(customer, { customer_name }, { scope })
}

/** For the till, where a number is enough: whoever has it already is meant, and without a name it is the name. */
export async function quickCreateCustomer(
  input: CustomerInput,
  scope: PosScope,
): Promise<{ customer: Customer; already: boolean }> {
  const customer_name = firstText(input.customer_name, input.phone)
  if (!customer_name) throw new Refusal('Enter a name or mobile number')
  // Of several holders the first, best ranked one is taken. Without a number the list is empty,
  // and a new customer is made.
  const [known] = await findLocalCustomersByMobile(input.phone ?? '')
  const customer = known
    ? await nameCustomer(known, input.customer_name, scope)
    : await createCustomer({ ...input, customer_name, _scope: scope })
  // Tells the caller whether somebody was found, even if he has just been given a name.
  return { customer, already: known !== undefined }
}
