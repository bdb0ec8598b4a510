/*
 * Runs the stock history card of an edited product in a browser, against stored records. Each test
 * starts with the same product and four stock-in movements, one with a supplier and two without a
 * cost. The tests click through the card's dialogs, then check both what the card shows and what
 * was written to the product.
 */
import '../../../ui/ui.css'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { signIn } from '../../../auth/testing'
import { productRow } from '../../../data/products/testing'
import { saveRecords } from '../../../data/records/saveRecords'
import { createLocalSupplierBill } from '../../../data/suppliers/bills'
import { contents, fill, row } from '../../../storage/commits/testing'
import { withoutOfflineDB } from '../../../storage/testing'
import { show } from '../../../ui/testing'
import { createProductFormStore, ProductFormContext } from '../state/store'
import { StockMovementHistoryCard } from './StockMovementHistoryCard'

const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * The day also goes to row as its number, so each movement needs its own. It must be a single
 * digit, as the date puts a 0 before it.
 */
const stockIn = (day: number, fields: object) =>
  row('stock_movement', day, {
    product_id: 5,
    movement_type: 'in',
    created_at: `2026-03-0${day}T09:30:00.000Z`,
    ...fields,
  })

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  const product = productRow(5)
  // Marks movement 3 as entered free. Movement 4 also costs 0 but lacks these fields, and the
  // first test depends on that difference.
  const free = { is_free_issue: true, free_issue_free_qty: 2, free_issue_unit_cost: 12.5 }
  await fill({
    products: [product],
    tables: [row('suppliers', 7, { supplier_name: 'Acme' })],
    stock_movements: [
      stockIn(1, { quantity: 10, cost: 100 }),
      stockIn(2, { quantity: 30, cost: 120, supplier_id: 7 }),
      stockIn(3, { quantity: 2, cost: 0, ...free }),
      stockIn(4, { quantity: 1, cost: 0 }),
    ],
  })
  show(
    <ProductFormContext value={createProductFormStore({ isEdit: true, product })}>
      <StockMovementHistoryCard />
    </ProductFormContext>,
  )
})

test('a cost is put right and the average follows; only goods entered as free have no cost to correct', async () => {
  // One of the four movements is shown at first, so three are left to load.
  await button('Load More (Next 3)').click()
  // The free issue is plain text in a cell, while the movement that merely costs 0 is a button and
  // can be corrected.
  await expect.element(page.getByText('Free issue (ref Rs. 12.50)')).toHaveRole('cell')
  await expect.element(button('Free issue')).toBeVisible()
  await button('Rs. 100').click()
  // The minus sign must survive the typing for the refusal to appear.
  await userEvent.keyboard('-5{Enter}')
  await expect.element(page.getByText('Invalid cost value')).toBeVisible()
  await page.getByPlaceholder('Enter cost').fill('1,080')
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Rs. 1,080')).toBeVisible()
  // (10 × 1,080 + 30 × 120) ÷ 40 = 14,400 ÷ 40 = 360. The three pieces that cost 0 do not count;
  // over 43 pieces it would be about 335.
  expect((await contents()).products[0]?.average_cost).toBe(360)
})

test('goods are moved to a supplier and a bill that the server does not know yet', async () => {
  // Created on the device only, so the supplier has a local id and no server id. The bill below is
  // linked through that local id.
  const { local_id } = await saveRecords(records =>
    records.create('suppliers', { supplier_name: 'Tea House' }),
  )
  await createLocalSupplierBill({ supplier_local_id: local_id, bill_date: '2026-03-02', bill_amount: 900 })
  await button('Acme').click()
  const bill = page.getByRole('combobox', { name: 'Supplier bill' })
  await expect.element(bill).toHaveTextContent('No bills for this supplier')
  await page.getByRole('combobox', { name: 'Supplier', exact: true }).click()
  // Choosing the supplier also chooses its only bill, which is why the test can save at once and
  // then find "Bill-01" on the card.
  await page.getByRole('option', { name: 'Tea House' }).click()
  await button('Save').click()
  await expect.element(button('Tea House')).toBeVisible()
  await button('Bill-01').click()
  await expect.element(bill).toHaveTextContent('Bill-01 · Rs. 900 · 2026-03-02')
  // The product follows its movement to the new supplier: the old id 7 must be gone, not left
  // beside the local id.
  expect((await contents()).products[0]).toMatchObject({ supplier_id: null, supplier_local_id: local_id })
})
