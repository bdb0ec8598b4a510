import { readAllEntries } from '../../../data/customers/accountRows'
import { loadCustomerListStats } from '../../../data/customers/balances'
import { type Customer, listCustomers } from '../../../data/customers/findCustomers'
import type { ListedCustomer } from './directory'

const byName = new Intl.Collator(undefined, { sensitivity: 'base' })

let lastSorted: Customer[] = []

/** Begins with the last order: after a sale all but one stand where they stood, and sorting is then a single pass. */
function sortByName(customers: readonly Customer[]): Customer[] {
  const unplaced = new Set(customers)
  lastSorted = [...lastSorted.filter(customer => unplaced.delete(customer)), ...unplaced].sort((a, b) =>
    byName.compare(a.customer_name ?? '', b.customer_name ?? ''),
  )
  return lastSorted
}

/** The active customers of all branches by name, each with his balance. */
export async function readDirectory(): Promise<ListedCustomer[]> {
  // The customers are put in order while the database still looks for their bills.
  const [customers] = await Promise.all([listCustomers().then(sortByName), readAllEntries()])
  const balanceOf = await loadCustomerListStats(customers)
  return customers
    .filter(customer => customer.is_active !== false)
    .map(customer => ({
      customer,
      balance: balanceOf(customer),
    }))
}
