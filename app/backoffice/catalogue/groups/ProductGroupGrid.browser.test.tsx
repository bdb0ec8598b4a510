/*
 * Draws the real grid in a browser, on top of a fake server and stored rows, and checks what a
 * user would see or press. A test first stores its rows, then calls `open`, which signs in, resets
 * the screen and shows the grid. After that it searches, presses or stores changed rows, and waits
 * for the page to follow. Stores live at module level and outlast a single test, so `open` has to
 * clear what an earlier one left.
 */
import '../../../ui/ui.css'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { fakeServer, shop, signIn } from '../../../auth/testing'
import { productRow, storeProducts } from '../../../data/products/testing'
import { emitAppEvent } from '../../../foundation/events'
import { fill, row } from '../../../storage/commits/testing'
import { bulkUpsert } from '../../../storage/database/bulk'
import { withoutOfflineDB } from '../../../storage/testing'
import { show } from '../../../ui/testing'
import { actionState } from '../actions/actionState'
import { ProductActionsLayer } from '../actions/ProductActionsLayer'
import type { GroupBy } from '../model/filters'
import { followCatalogue } from '../model/followCatalogue'
import { applyFilters, screenState, search, toggleSelectionMode } from '../screenState'
import { ProductGroupGrid } from './ProductGroupGrid'

const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * Finds the open panel by its fieldset's label. The scrolling box inside a long panel has the role
 * `region`, so it does not match here.
 */
const records = () => page.getByRole('group', { name: /product records$/ })
const elementCount = () => document.querySelectorAll('main *').length
const many = (count: number, fields: (id: number) => object) =>
  Array.from({ length: count }, (_, at) => productRow(at + 1, fields(at + 1)))

/**
 * `scopeChanged` also makes the group choices forget which group is open and which row was chosen.
 * The function that `followCatalogue` returns runs when the test ends, so that one test's follower
 * does not serve the next.
 */
function open(groupBy: GroupBy, role = 'owner') {
  signIn({ role })
  emitAppEvent('userBranchChanged')
  emitAppEvent('scopeChanged')
  applyFilters({ groupBy })
  search('')
  onTestFinished(followCatalogue())
  show(
    <ProductActionsLayer>
      <ProductGroupGrid />
    </ProductActionsLayer>,
  )
}

beforeEach(async () => {
  await withoutOfflineDB()
  await page.viewport(1000, 700)
  fakeServer()
})

// The 2,500 odd ids share the variant "All" and each even id has its own, which makes 2,501
// options. The limit on elements lies far below one for each record, so it fails if the panel or
// the chips draw everything.
test('a name with 5,000 records draws a few chips and a few cards, and opens at a searched code', async () => {
  await storeProducts(
    ...many(5_000, id => ({ product_name: 'Shirt', variant_name: id % 2 ? 'All' : `No ${id}` })),
  )
  open('name')
  await expect.element(page.getByText('2,501 options · 5,000 separate records')).toBeVisible()
  search('4793001')
  const match = page.getByText('Exact match')
  await expect.element(match).toBeInViewport()
  expect(elementCount()).toBeLessThan(1_500)

  // The browser stops at the end of the box, however large the number. Id 4999 is the last odd
  // one, at index 2,499, and the earlier match must have left the page by then.
  page.getByRole('region', { name: 'All 2500 product records' }).element().scrollTo(0, 1e7)
  await expect.element(button('P4999')).toBeVisible()
  await expect.element(match).not.toBeInTheDocument()
  expect(elementCount()).toBeLessThan(1_500)
})

// Equal name and variant put both rows in one cluster, so the stocks of 10 and 10 show as 20.
test('a searched code opens its duplicates once; a press on one of them leaves them open', async () => {
  await storeProducts(...many(2, () => ({ product_name: 'Tea', variant_name: 'Green' })))
  open('none')
  const group = page.getByRole('group', { name: 'Tea combined details' })
  await expect.element(group).toHaveTextContent('Stock: 20')
  await expect.element(group).not.toHaveTextContent('Price:')
  search('4792')
  await records().getByText('4791').click()
  await expect.element(records().getByRole('button', { name: 'Edit' })).toBeVisible()
  // Closing by hand stores an empty set, not null, and so overrules the searched code until the
  // query changes.
  await group.getByText('1 exact match').click()
  await expect.element(records()).not.toBeInTheDocument()

  // A sale changes no product's object.
  await storeProducts(productRow(1, { product_name: 'Tea', variant_name: 'Green', stock: 7 }))
  // Waiting for 7 + 10 = 17 proves that the new stock has arrived. Without it, the next check
  // could pass before the update had a chance to open the group again.
  await expect.element(group).toHaveTextContent('Stock: 17')
  await expect.element(records()).not.toBeInTheDocument()
  // Another query sets `opened` back to null, and the searched code may open the group once more.
  search('4791')
  await expect.element(records()).toBeVisible()
})

// Two toggles would leave the card closed, so `aria-expanded` tells one action from two.
test('a double click acts once, and a hold does not also tap', async () => {
  await storeProducts(productRow(1))
  open('none')
  await button('Product 1').dblClick()
  await expect.element(button('Product 1')).toHaveAttribute('aria-expanded', 'true')
  await button('Tags').dblClick()
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await userEvent.keyboard('{Escape}')

  // The delay keeps the button down for 900 ms. The hold opens the dialog, and `stockProduct`
  // stays null if the release did not count as a tap as well.
  await button('Stock: 10').click({ delay: 900 })
  expect(actionState.getState().dialog?.kind).toBe('purchased')
  expect(screenState.getState().stockProduct).toBeNull()
})

test('a selected product that another device deletes leaves the selection', async () => {
  await storeProducts(productRow(1), productRow(2))
  open('none')
  await expect.element(button('Product 2')).toBeVisible()
  toggleSelectionMode()
  for (const name of ['Product 1', 'Product 2']) await button(name).click()
  await expect.element(page.getByText('2 selected')).toBeVisible()
  // Stores the first row again with a deletion time. The second is untouched and must stay
  // selected.
  await storeProducts(productRow(1, { deleted_at: '2026-03-02T09:30:00.000Z' }))
  await expect.element(page.getByText('1 selected')).toBeVisible()
})

// Ids 1 to 3 give "Tea 1", 4 to 6 give "Tea 2", and so on: ten groups of three. At 390 px there is
// room for one column, so the open records push the next group down.
test('a pressed group stays where it is while a tall one above it closes', async () => {
  await page.viewport(390, 700)
  await storeProducts(
    ...many(30, id => ({ product_name: `Tea ${Math.ceil(id / 3)}`, variant_name: 'Green' })),
  )
  open('none')
  const groups = page.getByRole('group', { name: /combined details/ }).getByRole('button')
  await groups.first().click()
  const next = groups.nth(1).element()
  document.body.style.paddingTop = '1000px'
  onTestFinished(() => void document.body.style.removeProperty('padding-top'))
  // With the first card still in sight, the browser by itself would keep that one in place.
  scrollTo(0, 1_100)
  // Measured right before the press. The event is dispatched by hand because a click through the
  // locator may scroll the element into view first, and that would shift the position under test.
  const top = next.getBoundingClientRect().top
  next.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await expect.element(groups.first()).toHaveAttribute('aria-expanded', 'false')
  expect(Math.abs(next.getBoundingClientRect().top - top)).toBeLessThan(1)
})

test('large sums get smaller and are not cut', async () => {
  await page.viewport(300, 700)
  await storeProducts(
    productRow(1, { stock: 12_500.75, selling_price: 12_500_000.5, average_cost: 9_875_000 }),
  )
  open('none')
  const price = page.getByText('Rs. 12,500,000.50')
  await expect.element(page.getByText('Cost:')).toBeVisible()
  // The ratio asks for nearly the whole text in sight, so a price that runs off the 300 px wide
  // page fails.
  await expect.element(price).toBeInViewport({ ratio: 0.99 })
})

// The product's own supplier is "Usual", but the card must show the one on the bill of the latest
// movement. The second movement is a day later and arrives while the card is already drawn.
test('a card names the bill and the supplier of the latest stock-in, and follows the next', async () => {
  const stockIn = (id: number) => ({
    pk: `stock_movement:${id}`,
    ...{ id, ...shop, product_id: 1, movement_type: 'in', quantity: 5, bill_id: id },
    created_at: `2026-03-0${id}T09:30:00.000Z`,
  })
  await fill({
    tables: [
      row('suppliers', 1, { supplier_name: 'Acme' }),
      row('suppliers', 2, { supplier_name: 'Tea House' }),
      row('supplier_bills', 1, { bill_number: 'B-1', supplier_id: 1 }),
      row('supplier_bills', 2, { bill_number: 'B-2', supplier_id: 2 }),
    ],
  })
  await storeProducts(productRow(1, { category_name: 'Drinks', supplier_name: 'Usual' }))
  await bulkUpsert('stock_movements', [stockIn(1)])
  open('none')
  await expect.element(page.getByText(/Drinks · Acme · .*B-1/)).toBeVisible()
  await bulkUpsert('stock_movements', [stockIn(2)])
  await expect.element(page.getByText(/Drinks · Tea House · .*B-2/)).toBeVisible()
})

test.each(['none', 'name', 'brand'] as const)(
  'by %s, no cost is ever drawn without the right',
  async groupBy => {
    await storeProducts(...many(2, () => ({ product_name: 'Tea', variant_name: 'Green', average_cost: 777 })))
    emitAppEvent('sessionEnded')
    // Collects the page after each batch of changes, so that a cost which appears briefly and goes
    // away is still caught. The watcher must start before `open` draws anything.
    let drawn = ''
    const watcher = new MutationObserver(() => {
      drawn += document.body.innerHTML
    })
    watcher.observe(document.body, { subtree: true, childList: true, characterData: true })
    onTestFinished(() => watcher.disconnect())
    open(groupBy, 'cashier')
    await page.getByRole('button', { expanded: false }).click()
    await records().getByText('4791').click()
    // The group and then a record are opened, and this button shows that the record's actions are
    // drawn. Checking sooner could miss what comes with them.
    await expect.element(button('Sticker').last()).toBeVisible()
    expect(drawn).not.toMatch(/Rs\. 777|cost:|margin:|>Edit<|>Delete</i)
  },
)
