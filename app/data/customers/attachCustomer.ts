import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import type { StoredSale } from '../../../common/sale/records'
import { mayWrite } from '../../../common/staff/rights'
import { normalizeSmsPhone } from '../../../common/text/phone'
import { readRights } from '../../auth/rights'
import { getCurrentUserContext } from '../../auth/scope'
import { type Identified, isLinked, linkTo } from '../records/links'
import { patchPendingSaleCustomer } from '../sales/pending/records'
import { updateSale } from '../sales/updateSale'
import { type PosScope, requirePosWriteScope } from '../tillScope'
import { createCustomer, nameCustomer, updateCustomer } from './customerWrites'
import { type Customer, findCustomer, findLocalCustomersByMobile, hasMobile } from './findCustomers'

interface Contact {
  name: string
  mobile: string
  /** The saved customer whom the cashier chose. */
  picked: Customer | null
}

/** A bill that was sold to somebody stays his. */
export const mayTakeCustomer = (sale: StoredSale, customer: Customer) =>
  !ownerOf(sale) || isLinked(sale, 'customer_id', customer)

function ownerOf({ customer_id: id, customer_local_id }: StoredSale): Identified | null {
  if (!id && !customer_local_id) return null
  return isServerId(id) ? { id, local_id: customer_local_id } : { local_id: customer_local_id || String(id) }
}

/**
 * Puts a name and a mobile number on a bill that is paid, and gives its new fields. Should the bill fail, the next try
 * finds the customer by his number and makes no second one.
 */
export async function attachCustomerToCompletedSale(
  { sale, commitId, scope }: { sale: StoredSale; commitId: string; scope: PosScope },
  { name, mobile, picked }: Contact,
) {
  requirePosWriteScope(await getCurrentUserContext(), scope)
  if (!name.trim() || !normalizeSmsPhone(mobile)) throw new Refusal('Enter a name and a valid mobile number.')
  if (picked && !mayTakeCustomer(sale, picked)) throw new Refusal('Choose a customer for this bill again.')
  const contact = { name: name.trim(), mobile: mobile.trim(), picked }
  const customer = await findOrSave(ownerOf(sale) ?? picked, contact, scope)
  const link = {
    ...linkTo('customer_id', customer),
    customer_name: customer.customer_name,
    customer_phone: customer.phone,
  }
  // First: a sale that still waits for its products is sent from there, perhaps in the next moment.
  await patchPendingSaleCustomer(commitId, link)
  await updateSale(sale.local_id ?? sale.server_id ?? sale.id, { ...link, _scope: scope })
  return link
}

async function findOrSave(known: Identified | null, { name, mobile, picked }: Contact, scope: PosScope) {
  const fields = { customer_name: name, phone: mobile }
  const holder = (await findLocalCustomersByMobile(mobile)).find(customer => hasMobile(customer, mobile))
  if (!known) return holder ? nameCustomer(holder, name, scope) : createCustomer({ ...fields, _scope: scope })
  const customer = await findCustomer(known)
  if (customer && hasMobile(customer, mobile)) return nameCustomer(customer, name, scope)
  if (holder) throw new Refusal('This mobile number is already saved for another customer.')
  const [{ role, grants }, { user_id }] = await Promise.all([readRights(), getCurrentUserContext()])
  const cashier = { role: role ?? '', grants, user_id: user_id ?? undefined }
  // Everybody may add a number, but not call somebody otherwise who has a name.
  const change = [fields, { phone: mobile }].find(fields =>
    mayWrite(cashier, { kind: 'customers', action: 'update', fields }, { ...customer }),
  )
  if (normalizeSmsPhone(picked?.phone) || !change)
    throw new Refusal('The saved mobile number changed. Search for the customer again.')
  return updateCustomer(known, change, { scope })
}
