/*
 * Fills a shop with customers and bills, then times the directory, the picker's search and the due
 * of one customer, each against a bare read or filter of the rows. All comparisons share the same
 * data, which is written once before the first of them.
 */
import '../app/ui/ui.css'
import { createElement } from 'react'
import { test } from 'vitest'
import { CustomersView } from '../app/backoffice/customers/CustomersView'
import { getCustomerDue } from '../app/data/customers/balances'
import { searchCustomers } from '../app/data/customers/findCustomers'
import { openShop, syncedSale } from '../app/data/sales/testing'
import { fill, row, shop } from '../app/storage/commits/testing'
import { announceStored } from '../app/storage/live/onStored'
import { getAllByIndex } from '../app/storage/reads/queries'
import { compare } from './compare'
import { open, shown } from './screens'

const CUSTOMERS = 50_000
const BILLS = 100_000
const PORTION = 10_000
const NAMES = ['Nimal', 'Kamala', 'Ruwan', 'Fathima', 'Suresh', 'Dilani', 'Asanka']

/**
 * Eight digits follow the "07": customer 42 gets 0700000042. The search text "07000123" thus fits
 * customers 12300 to 12399.
 */
const phoneOf = (id: number) => `07${String(id).padStart(8, '0')}`

/**
 * 7919 shares no factor with 50,000, so each customer gets a different number in a scattered
 * order: 1 is Kamala Perera 7919, and 7 is Nimal Perera 5433.
 */
const customer = (id: number) =>
  row('customers', id, {
    local_id: `customer-${id}`,
    customer_name: `${NAMES[id % NAMES.length]} Perera ${(id * 7919) % CUSTOMERS}`,
    customer_code: `CUST${id}`,
    phone: phoneOf(id),
  })

/** Every second bill is on credit, fifty for each of a thousand regulars. */
function bill(id: number) {
  // Bill 2 goes to customer 2, bill 2000 to customer 1, and bill 2002 to customer 2 again. An odd
  // id gives a fraction here, but such a bill is paid in cash and leaves the link out.
  const customer_id = 1 + ((id / 2) % 1_000)
  const link = {
    customer_id,
    customer_local_id: `customer-${customer_id}`,
    customer_phone: phoneOf(customer_id),
  }
  return syncedSale(id, id % 2 ? { payment_method: 'cash' } : { ...link, payment_method: 'credit_sale' })
}

/**
 * Writes whole portions only, so the count must be a multiple of 10,000: 25,000 would make 30,000
 * rows.
 */
async function fillWith(count: number, make: (id: number) => object) {
  for (let from = 1; from <= count; from += PORTION)
    await fill({ tables: Array.from({ length: PORTION }, (_, index) => make(from + index)) })
}

/**
 * Closed again after the first row is there, so that each round mounts the view anew.
 */
async function drawDirectory() {
  const close = open(createElement(CustomersView, { user: shop }))
  await shown('button.ui-row')
  close()
}

test('50,000 customers and 100,000 bills', { timeout: 900_000 }, async () => {
  await openShop()
  await fillWith(CUSTOMERS, customer)
  await fillWith(BILLS, bill)
  const readCustomers = () => getAllByIndex('tables', 'table', 'customers')
  // The index holds only rows with a valid key, so those without a customer are not read.
  const readTheirBills = () => getAllByIndex('tables', 'customer_id', IDBKeyRange.lowerBound(0))

  await compare(
    'the directory drawn with all balances, the first time',
    {
      // Announced before each draw, the warm-up included, so that all rounds start alike.
      ours: () => {
        announceStored({ customers: 'all', sales: 'all' })
        return drawDirectory()
      },
      bare: () => Promise.all([readCustomers(), readTheirBills()]),
    },
    3,
  )
  await compare(
    'the directory again, against its customers alone',
    { ours: drawDirectory, bare: readCustomers },
    3,
  )

  const all = await readCustomers()
  const texts = ['', 'per', 'kamala perera 4', '07000123', 'nobody']
  // The texts take turns, from one that fits everybody to one that fits nobody. The round may run
  // past 25, as quick calls are repeated, hence the remainder.
  const textOf = (round: number) => texts[round % texts.length] ?? ''
  await compare(
    'a search of the picker',
    {
      ours: round => searchCustomers(textOf(round)),
      bare: async round => all.filter(one => String(one.customer_name).toLowerCase().includes(textOf(round))),
    },
    25,
  )
  await compare(
    'the due of a customer with fifty bills',
    {
      // The two ways ask for different customers, 1 to 500 here and 501 to 1000 in the bare one,
      // as long as the round stays below 500. All of these have fifty bills.
      ours: round => getCustomerDue(1 + round),
      bare: round => getAllByIndex('tables', 'customer_id', 501 + round),
    },
    25,
  )
})
