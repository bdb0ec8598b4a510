/*
 * Fills the offline database with a shop of 20 suppliers and times three screens on it: the
 * directory, a supplier's page and a bill. Each is set against a bare read of the records behind
 * it. All three comparisons share the one filling, so the signed-in owner is put in place and the
 * data written before a screen opens. The first and last open and close their screen within the
 * round, while the middle one keeps a single directory mounted throughout.
 */
import '../app/ui/ui.css'
import { createElement } from 'react'
import { onTestFinished, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { SupplierBillDetails } from '../app/backoffice/bills/SupplierBillDetails'
import { SuppliersView } from '../app/backoffice/suppliers/SuppliersView'
import { fill, row, shop } from '../app/storage/commits/testing'
import { withoutOfflineDB } from '../app/storage/testing'
import { compare } from './compare'
import { open, readBare, shown } from './screens'

const SUPPLIERS = 20
const BILLS = 2_000
/** Transactions that concern no supplier. */
const TRANSFERS = 10_000
const MOVEMENTS = 200_000
const PORTION = 10_000

/**
 * Ids start at `from + 1`, so a count of 10,000 from 2,000 gives 2,001 to 12,000.
 */
const many = (count: number, make: (id: number) => object, from = 0) =>
  Array.from({ length: count }, (_, index) => make(from + index + 1))

/** Each supplier has a hundred bills and as many payments, each bill a hundred lines. */
async function fillShop() {
  const created_at = '2026-01-02T03:04:05.678Z'
  // Deals the ids out in turn: id 19 goes to supplier 20, id 20 to supplier 1, id 21 to supplier
  // 2.
  const ofSupplier = (id: number) => ({ supplier_id: 1 + (id % SUPPLIERS), created_at })
  // Payments and transfers are both rows of 'transactions', so the transfers are numbered from
  // BILLS on; otherwise their ids would repeat those of the payments.
  await fill({
    tables: [
      ...many(SUPPLIERS, id => row('suppliers', id, { supplier_name: `Supplier ${id}` })),
      ...many(BILLS, id =>
        row('supplier_bills', id, { ...ofSupplier(id), bill_number: `Bill-${id}`, bill_amount: 50_000 }),
      ),
      ...many(BILLS, id =>
        row('transactions', id, { ...ofSupplier(id), type: 'Payment', status: 'Completed', amount: 40_000 }),
      ),
      ...many(TRANSFERS, id => row('transactions', id, { type: 'Transfer', amount: 500, created_at }), BILLS),
    ],
    products: many(1_000, id => row('product', id, { product_name: `Soap ${id}`, selling_price: 150 })),
  })
  // Movements 1 to 100 belong to bill 1, 101 to 200 to bill 2, and 200,000 to bill 2,000.
  const movement = (id: number) =>
    row('stock_movement', id, {
      product_id: 1 + (id % 1_000),
      bill_id: Math.ceil(id / (MOVEMENTS / BILLS)),
      movement_type: 'in',
      quantity: 5,
      cost: 100,
      created_at,
    })
  // Twenty portions, made and written one after the other, so that the 200,000 rows are never all
  // built at once. MOVEMENTS has to stay a multiple of PORTION, or the last portion would run past
  // it.
  for (let from = 0; from < MOVEMENTS; from += PORTION)
    await fill({ stock_movements: many(PORTION, movement, from) })
}

test('suppliers with 200,000 stock movements', async () => {
  await withoutOfflineDB()
  onTestFinished(withoutOfflineDB)
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, role: 'owner' }))
  await fillShop()
  // In IndexedDB an array sorts after numbers, dates and strings, so `[kind, []]` lies above every
  // key of a kind with a plain supplier id.
  const readAccounts = () =>
    Promise.all(
      ['supplier_bills', 'transactions'].map(kind =>
        readBare('tables', 'table_supplier_id', IDBKeyRange.bound([kind], [kind, []])),
      ),
    )

  await compare(
    'The directory drawn, against reading the bare bills and payments',
    {
      async ours() {
        const close = open(createElement(SuppliersView))
        await shown('button.ui-row')
        close()
      },
      bare: readAccounts,
    },
    9,
  )

  const close = open(createElement(SuppliersView))
  // Found once and clicked in every round, so the row must stay in the document while the
  // supplier's page is open.
  const supplier = await shown('button.ui-row')
  await compare(
    'A supplier’s page drawn and left again, against the same',
    {
      async ours() {
        supplier.click()
        await shown('[aria-label="Account summary"]')
        history.back()
        // Waits for the summary under a parent that is not hidden, so the round includes the way
        // back and the next click starts from a visible directory.
        await shown('div:not([hidden]) > [aria-label="Supplier summary"]')
      },
      bare: readAccounts,
    },
    9,
  )
  close()

  await compare(
    'A bill of 100 lines drawn, against reading its bare lines',
    {
      // Another bill in each round, and the same one for both sides. Ids begin at 1, hence `round
      // + 1`.
      async ours(round) {
        const close = open(createElement(SupplierBillDetails, { bill: { id: round + 1 }, onClose() {} }))
        await shown('.ui-table')
        close()
      },
      bare: round => readBare('stock_movements', 'bill_id', round + 1),
    },
    9,
  )
}, 900_000)
