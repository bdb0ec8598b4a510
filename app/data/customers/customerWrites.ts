import { DEFAULT_CUSTOMER_TYPE } from '../../../common/customers/customerTypes'
import { readCents, toRupees } from '../../../common/money'
import type { CustomerFields } from '../../../common/records/fields/customers'
import { Refusal } from '../../../common/refusal'
import { firstText, isBlank } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { getCurrentUserContext } from '../../auth/scope'
import { type RecordRef, saveRecords } from '../records/saveRecords'
import { type PosScope, requirePosWriteScope } from '../tillScope'
import { type Customer, findLocalCustomersByMobile } from './findCustomers'

type Figure = 'credit_limit' | 'opening_balance' | 'loyalty_points'

/** As a form holds them. What is absent stays as it is. */
export type CustomerInput = Partial<Omit<CustomerFields, Figure | 'current_balance'>> & {
  [Name in Figure]?: number | string | null
}

const TEXTS = ['phone', 'email', 'address', 'city', 'tax_number', 'notes'] as const

function fieldsOf(input: CustomerInput): Partial<CustomerFields> {
  const { customer_name, customer_code, customer_type, opening_balance, is_active } = input
  const fields: Partial<CustomerFields> = {}
  if (customer_name !== undefined) {
    if (isBlank(customer_name)) throw new Refusal('Customer name is required')
    fields.customer_name = customer_name.trim()
  }
  if (customer_code !== undefined) fields.customer_code = firstText(customer_code)
  if (customer_type !== undefined) fields.customer_type = firstText(customer_type, DEFAULT_CUSTOMER_TYPE)
  if (is_active !== undefined) fields.is_active = is_active
  for (const name of TEXTS) if (input[name] !== undefined) fields[name] = firstText(input[name]) || null
  if (fields.email) fields.email = fields.email.toLowerCase()
  for (const name of ['credit_limit', 'loyalty_points'] as const)
    if (input[name] !== undefined) fields[name] = readNumber(input[name]) ?? 0
  if (opening_balance !== undefined) {
    if (!Number.isFinite(Number(opening_balance))) throw new Refusal('Enter a valid opening balance')
    fields.opening_balance = toRupees(readCents(opening_balance))
  }
  return fields
}

/** `_scope`: for whom the screen was opened; somebody may have switched the branch since. */
export async function createCustomer({
  _scope,
  ...input
}: CustomerInput & { _scope?: PosScope }): Promise<Customer> {
  const { business_id } = requirePosWriteScope(await getCurrentUserContext(), _scope)
  const { customer_name, ...given } = fieldsOf(input)
  if (!customer_name) throw new Refusal('Customer name is required')
  if (!business_id) throw new Refusal('Business not configured')
  const empty = { phone: null, email: null, address: null, city: null, tax_number: null, notes: null }
  const usual = { credit_limit: 0, opening_balance: 0, loyalty_points: 0, is_active: true }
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
  const fields = fieldsOf(patch)
  return saveRecords(async records => {
    const stored = await records.get('customers', reference)
    if (!stored) throw new Refusal('Customer not found')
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

/** For the till, where a number is enough: whoever has it already is meant, and without a name it is the name. */
export async function quickCreateCustomer(
  input: CustomerInput,
  scope: PosScope,
): Promise<{ customer: Customer; already: boolean }> {
  const customer_name = firstText(input.customer_name, input.phone)
  if (!customer_name) throw new Refusal('Enter a name or mobile number')
  const [known] = await findLocalCustomersByMobile(input.phone ?? '')
  const customer = known ?? (await createCustomer({ ...input, customer_name, _scope: scope }))
  return { customer, already: known !== undefined }
}
