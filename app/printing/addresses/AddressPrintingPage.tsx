/*
 * Brings together what the address screen needs of a signed-in member's business: customers,
 * suppliers, the sender and the rule on who may edit. The view permissions choose the reader
 * behind each list, and the results go down as one `shop` object.
 */
import { usePermissions } from '../../auth/permissions'
import type { SessionUser } from '../../auth/types'
import { BALANCE_KINDS } from '../../data/customers/balances'
import { useLive } from '../../storage/live/useLive'
import { AddressScreen } from './screen/AddressScreen'
import type { AddressListEntry } from './screen/entries'
import { findSender, readCustomerEntries, readSupplierEntries, saveContactAddress } from './shopData'

const REST_MS = 2_000
const readNobody = async (): Promise<AddressListEntry[]> => []

/** Parcel labels for the address book, and for the customers and suppliers that this member may see. */
export function AddressPrintingPage({ user }: { user: SessionUser }) {
  const { hasPermission, may } = usePermissions()
  const [seesCustomers, seesSuppliers] = [
    hasPermission('customers', 'view'),
    hasPermission('suppliers', 'view'),
  ]
  // The hook runs with or without the permission, since React needs the same hooks at each render.
  // Without it the reader is `readNobody`, which gives an empty list.
  const customers = useLive(
    BALANCE_KINDS,
    seesCustomers ? readCustomerEntries : readNobody,
    seesCustomers,
    REST_MS,
  )
  const suppliers = useLive(
    ['suppliers', 'supplier_bills', 'transactions'],
    seesSuppliers ? readSupplierEntries : readNobody,
    seesSuppliers,
    REST_MS,
  )
  const sender = useLive(['businesses', 'branches'], () => findSender(user), user.id)

  /** Told before anybody types. */
  function whyNoEdit({ source }: AddressListEntry) {
    const kind = source === 'customers' ? 'customers' : 'suppliers'
    return may(kind, 'update') ? undefined : `You don't have permission to edit ${kind}.`
  }

  // A different business gives a new key, so React builds the screen afresh and keeps no state of
  // the previous business.
  return (
    <AddressScreen
      key={user.business_id}
      shop={{
        businessId: user.business_id,
        customers,
        suppliers,
        sender: sender.data,
        whyNoEdit,
        saveContact: saveContactAddress,
      }}
    />
  )
}
