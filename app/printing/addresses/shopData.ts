/*
 * Turns the customers and suppliers of a shop into entries for the address list, writes a changed
 * address back, and gathers the sender's name, branches and phones. Both lists go through
 * loadContactAddresses, which filters and shapes the rows while its callers supply name and
 * balance. Balances, branches, businesses and receipt settings are optional: when one cannot be
 * read, a warning is logged and the rest goes on. A failure to read the customers or suppliers
 * themselves reaches the caller.
 */
import { needToPay } from '../../../common/ledger/supplierDebt'
import { firstText, plainText } from '../../../common/text/cleanText'
import { internationalPhone } from '../../../common/text/phone'
import { localBranches, localBusinesses } from '../../auth/businessList'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import type { SessionUser } from '../../auth/types'
import { loadCustomerListStats } from '../../data/customers/balances'
import { updateCustomer } from '../../data/customers/customerWrites'
import { listCustomers } from '../../data/customers/findCustomers'
import type { LedgerTransaction } from '../../data/ledger/transactions'
import { groupByLink, type Identified, keyOf } from '../../data/records/links'
import { listRecords } from '../../data/records/listRecords'
import { listRowsOfAllSuppliers } from '../../data/records/shopRows'
import { updateSupplier } from '../../data/suppliers/supplierWrites'
import { getBusinessReceiptSettings } from '../receipts/template/businessReceiptSettings'
import { inCapitals } from './book/printAddress'
import { type AddressListEntry, splitAddressText } from './screen/entries'
import type { FoundSender } from './screen/setup/printSettings'

// What address printing takes from the records of a shop. Signed out, none of this is loaded.

type Contact = Identified &
  Parameters<typeof matchesScope>[0] & {
    address?: string | null
    city?: string | null
    phone?: string | null
    is_active?: boolean
  }

/**
 * Rows outside the user's scope or switched off are dropped, and so are those left without a shop
 * name; a row that has no is_active counts as active. The id is the first letter of the source, an
 * underscore and the record's key, so a customer with key 17 becomes c_17. saveContactAddress cuts
 * off exactly two characters, so the prefix must keep its length.
 */
async function loadContactAddresses<Row extends Contact>(
  source: 'customers' | 'suppliers',
  rows: readonly Row[],
  describe: (row: Row) => { shopName: string; balance: number | null },
): Promise<AddressListEntry[]> {
  const { business_id, branch_id } = await getCurrentUserContext()
  return rows
    .filter(row => row.is_active !== false && matchesScope(row, business_id, branch_id))
    .map(row => ({
      id: `${source[0]}_${keyOf(row)}`,
      source,
      phone: firstText(row.phone),
      ...splitAddressText(row.address, row.city),
      ...describe(row),
    }))
    .filter(entry => entry.shopName)
}

/** A part that cannot be read is left out: labels can be printed without it. */
const without = (what: string) => (error: unknown) =>
  void console.warn(`[addressPrinting] ${what} error:`, error)

export async function readCustomerEntries(): Promise<AddressListEntry[]> {
  const customers = await listCustomers()
  // After a failure accountOf is undefined, and every balance becomes null instead of a figure.
  const accountOf = await loadCustomerListStats(customers).catch(without('customer stats'))
  return loadContactAddresses('customers', customers, customer => ({
    shopName: firstText(customer.customer_name),
    balance: accountOf?.(customer).currentBalance ?? null,
  }))
}

/** The figure of the suppliers' page: what the shop still has to pay. */
async function computeSupplierBalances() {
  const billsOf = groupByLink(await listRecords('supplier_bills'), 'supplier_id')
  const paymentsTo = groupByLink(
    await listRowsOfAllSuppliers<LedgerTransaction>('transactions'),
    'supplier_id',
  )
  return (supplier: Identified) => {
    const [bills, payments] = [billsOf(supplier), paymentsTo(supplier)]
    // No bills and no payments gives null, which tells a supplier without an account from one
    // whose account comes to 0.
    return bills.length + payments.length > 0 ? needToPay(bills, payments) : null
  }
}

export async function readSupplierEntries(): Promise<AddressListEntry[]> {
  const balanceOf = await computeSupplierBalances().catch(without('supplier balance'))
  return loadContactAddresses('suppliers', await listRecords('suppliers'), supplier => ({
    shopName: firstText(supplier.supplier_name),
    balance: balanceOf?.(supplier) ?? null,
  }))
}

/** Into the customer or supplier himself. An empty phone leaves his number as it is. */
export async function saveContactAddress(contact: AddressListEntry): Promise<void> {
  const { street, city, phone } = inCapitals(contact)
  const update = contact.source === 'customers' ? updateCustomer : updateSupplier
  // The source prefix comes off the id again. Spreading an empty phone adds no key to the update.
  // The shop name is not written, even if the entry has another one.
  await update(contact.id.slice(2), { address: street, city, ...(phone && { phone }) })
}

export async function findSender(user: SessionUser): Promise<FoundSender> {
  // A read that fails resolves to undefined, and the default empty lists step in for exactly that
  // value.
  const [allBranches = [], businesses = [], receipt] = await Promise.all([
    localBranches().catch(without('branches DB')),
    localBusinesses().catch(without('businesses DB')),
    getBusinessReceiptSettings({ preferCache: true }).catch(without('receipt settings')),
  ])
  const branches = allBranches.filter(branch => matchesScope(branch, user.business_id, null))
  // The user's own branch comes first and the main branch is the fallback; the choice matters only
  // for phone2.
  const branch = branches.find(({ id }) => id === user.branch_id) ?? branches.find(one => one.is_main_branch)
  const business = businesses.find(({ id }) => id === user.business_id)
  const phone1 = firstText(Reflect.get(user, 'phone'), receipt?.phone_number, receipt?.business_phone)
  const phone2 = firstText(business?.phone, branch?.phone, receipt?.phone_2)
  // Both numbers are compared in their international form, so one number written in two ways is
  // not given twice.
  return {
    businessName: firstText(business?.business_name),
    branchNames: branches.map(one => plainText(one.branch_name)),
    phone1,
    phone2: internationalPhone(phone2) === internationalPhone(phone1) ? '' : phone2,
  }
}
