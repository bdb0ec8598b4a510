/*
 * Follows the product list of one shop through a single long test. One device shows the list while
 * a second one pushes products to the server, so what appears on the page has had to travel there.
 * The steps share the shop and must run in this order: the stock booked by scanning gives the
 * filters their totals and the last step its figures, and the many soaps arrive only once the
 * filters have been counted.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords } from './support/till'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const cards = (page: Page) => page.locator('[data-product-id]')
const searchField = (page: Page) => page.getByRole('searchbox', { name: 'Search products' })
const scrollPlace = (page: Page) => page.evaluate(() => scrollY)

/** The cost has cents, because the search also looks at ids, which may hold any digits. */
async function stockShop(office: OtherDevice): Promise<void> {
  const create = (entity: string, data: Record<string, unknown>) =>
    ({ entity, action: 'create', local_id: crypto.randomUUID(), data }) as const
  // The category is pushed first and alone, because the products carry the id that comes back for
  // it.
  const [category_id] = Object.values(await office.push([create('category', { category_name: 'Kitchen' })]))
  await office.push(
    [
      { product_name: 'Ceylon tea 400 g', barcode: '4790001', initial_stock: 10, category_id },
      { product_name: 'Samba rice 5 kg', barcode: '4790002', initial_stock: 2, category_id },
      { product_name: 'Family pack of assorted cream biscuits with vanilla filling', initial_stock: 120_000 },
    ].map(product => create('product', { ...product, average_cost: 777.25, selling_price: 1000 })),
  )
}

test('products are found, filtered and stocked by scanning; the list stays as it was left', async ({
  newDevice,
}) => {
  test.slow()
  const device = await newDevice()
  const { page } = device
  const shop = await openShop(device)
  await button(page, 'Open Products').click()
  await expect(page.getByText('Start by adding your first product')).toBeVisible()
  await looksRight(page, 'products-empty')
  const office = await OtherDevice.signIn(shop)
  await stockShop(office)
  const summary = page.getByRole('region', { name: 'Product summary' })
  // 10 + 2 + 120,000 pieces at 1,000 each. The list was already open and empty when they were
  // created, so they must appear without a reload.
  await expect(summary).toContainText('Rs. 120,012,000')
  await expect(cards(page).first()).toContainText('Family pack')
  await looksRight(page, 'products')

  await test.step('a delivery is booked without the mouse and without a network', async () => {
    await device.goOffline()
    await button(page, 'Add stock').click()
    for (const [code, quantity] of [['4790001', '5'], ['4790009'], ['4790002', '12'], ['4790001', '3']]) {
      // The line end presses Enter. In the first round no field has been chosen, so the page
      // itself must catch the keys. A row without a quantity is a code that no product has.
      await page.keyboard.type(`${code}\n`)
      if (!quantity) {
        const fault = page.getByText('No product found for this barcode.')
        await expect(fault).toBeVisible()
        // It says nothing of the name that is looked for instead.
        await searchField(page).fill('Ceylon')
        await expect(fault).toBeHidden()
        // Emptied again, or the search would still hold something when the next code is scanned.
        await searchField(page).clear()
        continue
      }
      await expect(page.getByRole('dialog').getByRole('button', { name: 'Add Stock' })).toBeVisible()
      // As quick as a scanner, "3" would be the code of another product.
      await page.keyboard.type(`${quantity}\n`, { delay: 80 })
      await expect(page.getByRole('dialog')).toBeHidden()
    }
    // Typed by name, since the label is torn off.
    await page.keyboard.type('samba\n', { delay: 80 })
    await expect(page.getByRole('dialog')).toContainText('Samba rice')
    await page.keyboard.press('Escape')
    // Tea has 10 + 5 + 3 = 18 and rice 2 + 12 = 14, as Escape booked nothing. The total below
    // grows by 20 × 1,000, and all of it is reckoned without a network.
    await expect(cards(page).first()).toContainText(/Ceylon tea.*Stock:?\s*18/)
    await expect(summary).toContainText('Rs. 120,032,000')
    await device.goOnline()
    await button(page, 'Add stock').click()
    // The biscuits have no barcode and drop out. The plain sort compares as text, which does for
    // two numbers of two digits. The poll waits long, because the bookings made offline reach the
    // server only now.
    const stocks = async () =>
      (await serverRecords(page, 'products'))
        .filter(one => one.barcode)
        .map(one => one.stock)
        .sort()
    await expect.poll(stocks, { timeout: 40_000 }).toEqual([14, 18])
  })

  await test.step('filters narrow list and totals', async () => {
    await button(page, 'Product filters and sort').click()
    await button(page, 'Categories').click()
    await page.getByRole('checkbox', { name: 'Kitchen' }).check()
    await page.getByLabel('Stock minimum').fill('15')
    await looksRight(page, 'products-filters')
    for (const tab of ['Sort', 'Display']) {
      await page.getByRole('tab', { name: tab }).click()
      await looksRight(page, `products-${tab}`)
    }
    await button(page, 'Apply (2)').click()
    // Of the kitchen goods only the tea, with 18, reaches the minimum of 15; the rice has 14. The
    // total is therefore 18 × 1,000.
    await expect(cards(page)).toHaveCount(1)
    await expect(summary).toContainText(/Selected category.*Rs\. 18,000/)
    await button(page, 'Low Stock').click()
    await expect(page.getByText('Try adjusting search or filters')).toBeVisible()
    await looksRight(page, 'products-filtered')
    await button(page, 'Reset').click()
    // All three cost 777.25, and this user may find them by it. The last step makes the same
    // search without the right and must find none.
    await searchField(page).fill('777.25')
    await expect(cards(page)).toHaveCount(3)
  })

  await test.step('search and place outlast the form and the home page', async () => {
    await office.addProducts(120)
    await searchField(page).fill('soap')
    await expect(cards(page).first()).toContainText('Soap 120')
    await page.getByText('Load more products').scrollIntoViewIfNeeded()
    const card = (name: string) => cards(page).getByText(name, { exact: true })
    await card('Soap 50').scrollIntoViewIfNeeded()
    await expect(card('Soap 50')).toBeInViewport()
    const place = await scrollPlace(page)
    await button(page, 'Add Product').click()
    await expect(page.getByRole('region', { name: 'Products tools' })).toContainText('Filters & Sort')
    await expect(card('Soap 50')).toBeAttached()
    await button(page, 'Back to products').click()
    await expect.poll(() => scrollPlace(page)).toBe(place)
    await button(page, 'Back to dashboard').click()
    await button(page, 'Open Products').click()
    await expect(searchField(page)).toHaveValue('soap')
    // Polled, because a page cannot scroll further than it is tall, and the list has to be drawn
    // again first.
    await expect.poll(() => scrollPlace(page)).toBe(place)
    await expect(card('Soap 50')).toBeInViewport()
    // Cards far from the screen are drawn when they come near.
    await expect(card('Soap 120')).not.toBeAttached()
    await searchField(page).scrollIntoViewIfNeeded()
    await expect(card('Soap 120')).toBeVisible()
  })

  await test.step('without the right no cost and no total is ever drawn', async () => {
    const phone = await newDevice('phone')
    await phone.page.addInitScript(() => {
      // Set up before the app's own scripts run, the observer looks at the text after each change,
      // so a cost drawn for only a moment is caught too. Session storage keeps the find through a
      // reload until the check at the end.
      new MutationObserver(() => {
        const [cost] = /Rs\. 777|Avg Cost|Total Cost|Total Sale/.exec(document.body?.textContent ?? '') ?? []
        if (cost) sessionStorage.setItem('costSeen', cost)
      }).observe(document, { subtree: true, childList: true, characterData: true })
    })
    const withheld = ['products.view_summary', 'products.view_supply_summary']
    await signIn(phone, await office.hire(shop, withheld))
    await button(phone.page, 'Open Products').tap()
    // A sale price shows that the list is really drawn; without it, the absence of costs would
    // prove nothing.
    await expect(cards(phone.page).first()).toContainText('Rs. 150')
    await searchField(phone.page).fill('777.25')
    // A hit would give the cost away even if the card did not show it.
    await expect(phone.page.getByText('No Products Found')).toBeVisible()
    await button(phone.page, 'Add stock').tap()
    await searchField(phone.page).fill('4790001')
    await phone.page.keyboard.press('Enter')
    await phone.page.getByRole('checkbox', { name: 'Edit Unit Cost' }).check()
    await expect(phone.page.getByLabel('Unit Cost (Rs.)')).toHaveValue('')
    // The last scan took the tea from 15 to 18. That movement may be seen, while the cost field
    // above stays empty instead of offering the known cost.
    await expect(phone.page.getByRole('dialog')).toContainText('15 → 18')
    expect(await phone.page.evaluate(() => sessionStorage.getItem('costSeen'))).toBeNull()
  })
})
