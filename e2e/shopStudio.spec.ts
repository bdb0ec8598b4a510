/*
 * Takes an online shop from closed to its first order on a phone. The owner sets address,
 * delivery, products and design, and a separate new device then sees what was published. An order
 * sent to the public address becomes a bill that lowers the stock, and cancelling it brings the
 * stock back. Edits are left unsaved on purpose at several points, to show that tab changes, Back
 * and a return to the studio keep them.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { localStock, serverRecords } from './support/till'

const PHOTO = {
  name: 'photo.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
}
/**
 * Read as markup this would change the page's title. As a headline it has to appear letter for
 * letter, in the editor and in the shop.
 */
const SCRIPT = '<img src=x onerror="document.title=1">'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const tab = (page: Page, name: string | RegExp) => page.getByRole('tab', { name })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

async function choosePhoto(page: Page, buttonName: string) {
  // The wait begins before the click so that the chooser cannot be missed.
  const chooser = page.waitForEvent('filechooser')
  await button(page, buttonName).click()
  await (await chooser).setFiles(PHOTO)
}

test('on a phone the owner opens his shop, shows products, publishes a design and confirms an order', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice('phone')
  const { page } = office
  const other = await OtherDevice.signIn(await openShop(office))
  // The shop's address contains its business number, which keeps it apart from the shops of other
  // tests.
  const slug = `perera-${other.place.business_id}`
  const [soap = 0] = await other.addProducts(4)
  // These products have no stock, so the order further down can be confirmed only if selling below
  // zero is allowed.
  await other.push([
    { entity: 'product', action: 'update', entity_id: soap, data: { allow_sale_out_of_stock: true } },
  ])
  await button(page, 'Open Shopfront').click()
  await expect(page.getByText('Store is closed')).toBeVisible()
  await looksRight(page, 'shop-overview')

  await tab(page, 'Settings').click()
  await page.getByRole('switch', { name: 'Enable Shopfront' }).click()
  // Typed in capitals, yet the shop is reached in small letters later on.
  await field(page, 'Store URL').fill(slug.toUpperCase())
  await expect(page.getByText('✓ Available')).toBeVisible()
  await button(page, 'Save URL').click()
  await expect(page.getByText('Customer link')).toBeVisible()
  await looksRight(page, 'shop-address')
  await tab(page, 'Delivery').click()
  await button(page, '+ Standard Delivery').click()

  await tab(page, 'Products').click()
  // Three of the four products are shown; the fourth keeps the count of 3 from being simply all of
  // them.
  for (const name of ['Soap 1', 'Soap 2', 'Soap 3']) await button(page, `Show ${name} on the shop`).click()
  await expect(page.getByRole('region', { name: 'State of the shop' })).toContainText('On the shop3')
  await looksRight(page, 'shop-products')
  // What was typed before is still there.
  await tab(page, 'Settings').click()
  await looksRight(page, 'shop-delivery')
  await button(page, 'Save Delivery Settings').click()
  await expect(button(page, 'Saved ✓')).toBeVisible()

  await tab(page, 'Templates').click()
  await page.getByRole('button', { name: /Fresh market/ }).click()
  await button(page, 'Dismiss message').click()
  const headline = page.locator('[data-storefront-preview] h1')
  await headline.fill(SCRIPT)
  await headline.press('Escape')
  // Undo returns to the headline that came with the template, and Redo brings the typed one back.
  await button(page, 'Undo').click()
  await expect(headline).toHaveText('Fresh finds. Everyday favourites.')
  await button(page, 'Redo').click()
  await choosePhoto(page, 'Upload photo')
  await expect(page.getByText('Photo uploaded.')).toBeVisible()
  await page.getByText('Customize', { exact: true }).click()
  await field(page, 'Button link').fill('javascript:alert(1)')
  await looksRight(page, 'shop-inspector')
  // The script link stops the publishing until it is replaced by one within the page.
  await button(page, 'Publish design').click()
  await expect(page.getByRole('alert')).toContainText('Check the link URL')
  await field(page, 'Button link').fill('#catalog')
  await page.goBack()
  await expect(headline).toHaveText(SCRIPT)

  // In the middle of a word.
  await headline.fill(`${SCRIPT} and more`)
  // Back leaves the editor with the last words neither saved nor published. They are recovered
  // from this device when the shopfront is opened again.
  await page.goBack()
  await button(page, 'Open Shopfront').click()
  await expect(page.getByText('Recovered your unsaved edits on this device.')).toBeVisible()
  await tab(page, 'Live editor').click()
  await button(page, 'Publish design').click()
  await expect(page.getByText('Design published to your store.')).toBeVisible()
  await expect(page.getByText('Unsaved changes')).toBeHidden()

  const publicShop = `/api/v1/shopfront/${slug}`
  // The order needs the id of a delivery option, which the public answer supplies.
  const shop = await (await page.request.get(publicShop)).json()
  const shopper = (await newDevice('phone', { isNew: true })).page
  await shopper.goto(`/app/store/${slug}`)
  await expect(shopper.getByRole('heading', { name: `${SCRIPT} and more` })).toBeVisible()
  // The photo is one pixel wide, so a natural width of 1 proves that it was loaded; a broken
  // picture has 0.
  await expect(shopper.locator('.sf-hero img')).toHaveJSProperty('naturalWidth', 1)
  // 2 x 150 + 300 delivery + 0 packing = 600, the sum the order list must show. A refused order
  // fails the test at once.
  await page.request.post(`${publicShop}/orders`, {
    data: {
      order_key: crypto.randomUUID(),
      customer_name: 'Nimal',
      customer_phone: '077 123 4567',
      customer_address: 'Lake Road 5',
      delivery_option_id: shop.delivery_options[0].id,
      delivery_charge: 300,
      packing_charge: 0,
      items: [{ product_id: soap, product_name: 'Soap 1', unit_price: 150, quantity: 2 }],
    },
    failOnStatusCode: true,
  })
  await tab(page, /^Orders/).click()
  const order = page.getByRole('button', { name: /#1 · Nimal/ })
  await expect(order).toContainText('LKR 600')
  await looksRight(page, 'shop-orders')
  await order.click()
  // Pressed twice on purpose: the stock must go to -2, not to -4, so one order is booked once.
  await button(page, 'Confirm').dblclick()
  await expect(page.getByText(/Order confirmed\. Bill \S+ was created/)).toBeVisible()
  await looksRight(page, 'shop-order')
  const [bill] = await serverRecords(page, 'sales')
  await expect(page.getByText(`Bill #${bill?.sale_number}. A till opens it`)).toBeVisible()
  await expect.poll(() => localStock(page, soap)).toBe(-2)
  await button(page, 'Cancel').click()
  // The first Cancel only asks; this one cancels, and the two pieces return, -2 + 2 = 0.
  await button(page, 'Cancel order').click()
  await expect(button(page, 'Complete')).toBeHidden()
  await expect.poll(() => localStock(page, soap)).toBe(0)
  await button(page, 'Back to orders').click()
  await expect(order).toContainText('Cancelled')

  await button(page, 'Back to dashboard').click()
  await button(page, 'Open Products').click()
  // The product page of the dashboard agrees with the studio about the three products shown.
  await expect(button(page, 'Hide from shopfront')).toHaveCount(3)
})
