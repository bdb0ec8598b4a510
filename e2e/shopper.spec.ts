/*
 * Drives the customer's side of the online shop in a phone-sized browser while the shop itself
 * works through a till and a second signed-in device. The setup order is the same throughout: a
 * shop is opened, its products are published, and the returned path is what the customer visits.
 * Orders then travel through the server and are checked from the shop's side. A recurring theme is
 * the lost answer, where the server has taken an order but the customer's page sees a failure, and
 * ordering again must not double it.
 */
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openOnlineShop, servePictures } from './support/onlineShop'
import { OtherDevice } from './support/otherDevice'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { localStock } from './support/till'

const MARKUP = '<img src=x onerror="document.title=\'run\'">'

test('a guest searches and orders once though the answer is lost, and a till learns of the bill', async ({
  newDevice,
}) => {
  // The till only opens the shop and is left running, so that it can later show what reached it by
  // itself. The customer uses the new phone, which never signs in.
  const [till, { page }] = await Promise.all([newDevice(), newDevice('phone', { isNew: true })])
  const office = await OtherDevice.signIn(await openShop(till))
  const { path, ids } = await openOnlineShop(office, [
    { product_name: 'Sandalwood Soap', brand: 'Lotus', display_price: 200, description: MARKUP },
    { product_name: 'Ceylon tea, broken orange pekoe in a wooden gift chest', selling_price: 1234567.5 },
    { product_name: 'Coconut oil', initial_stock: 0, product_images: [] },
    { product_name: 'Hidden soap', shopfront_published: false },
  ])
  const [soap = 0] = ids
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  await servePictures(page)
  await page.goto(path)
  // Four products were pushed, but the one with shopfront_published false is not counted. The one
  // with no stock is.
  await expect(page.getByText('3 products available')).toBeVisible()
  await looksRight(page, 'shop-home')

  // The trailing space is echoed in the heading but must not spoil the match, since "Sandalwood
  // Soap" ends without one. "Hidden soap" would match too, so a count of 1 also shows that it
  // stays out of the search.
  await page.getByLabel('Search products').fill('soap ')
  await expect(page.getByText('1 results for "soap "')).toBeVisible()
  await looksRight(page, 'shop-search')
  await button('Add to cart').click()
  await button('Sandalwood Soap').click()
  // The markup is found as visible text, so the description was written out as characters and not
  // turned into an image element.
  await expect(page.getByText(MARKUP)).toBeVisible()
  await button('More of Sandalwood Soap').click()
  await looksRight(page, 'shop-product')
  // Two pieces at 150 make 300. With the one added from the search results the cart holds 3 for
  // 450, and it must survive the reload that follows.
  await button('Add to Cart — LKR 300').click()

  await page.reload()
  await button('3 View Cart LKR 450').click()
  await looksRight(page, 'shop-cart')
  await button('Proceed to Checkout').click()
  await typeInto(page.getByLabel('Delivery Address'), '12 Hill Street, Kandy')
  await typeInto(page.getByLabel('Full Name *'), 'Nimal Perera')
  const loseAnswer = { times: 1 }
  // The request is really sent and answered before the page is told that it failed, so the server
  // holds the order while the customer reads an error. With times set to 1, the second attempt
  // gets its answer.
  await page.route('**/orders', route => route.fetch().then(() => route.abort()), loseAnswer)
  await button('Place Order — LKR 800').click()
  await expect(page.getByRole('alert')).toContainText('The store could not be reached.')
  await looksRight(page, 'shop-checkout')
  await page.goBack()
  await page.reload()
  await button('3 View Cart LKR 450').click()
  await button('Proceed to Checkout').click()
  await expect(page.getByLabel('Delivery Address')).toHaveValue('12 Hill Street, Kandy')
  // The same cart is sent a second time, after going back and reloading. The total is 350 above
  // the goods, 450 + 350 = 800, as it was at the first attempt.
  await button('Place Order — LKR 800').click()
  await expect(page.getByText('Order Placed!')).toBeVisible()
  await looksRight(page, 'shop-confirmation')
  await page.reload()
  await button('Open cart').click()
  await expect(page.getByText('Your cart is empty')).toBeVisible()

  const orders = await office.manageShop('orders')
  // The expected array has one element, so a second order from the repeated attempt would fail
  // here.
  expect(orders).toMatchObject([{ order_number: 1, total: 800 }])
  const move = (status: string) => office.manageShop(`orders/${orders[0].id}/status`, { status })
  const bill = till.page.getByRole('button', { name: /^Sales Rs\. 800, 1 bill/ })
  await move('confirmed')
  // Confirming takes the 3 ordered pieces from 10 and makes a bill; cancelling returns them and
  // removes the bill. Polling the till's local stock shows that the news arrives without a reload.
  await expect.poll(() => localStock(till.page, soap)).toBe(7)
  await expect(bill).toBeVisible()
  await move('cancelled')
  await expect.poll(() => localStock(till.page, soap)).toBe(10)
  await expect(bill).toBeHidden()
})

test('who hears no answer and wants one thing more orders nothing twice', async ({ newDevice }) => {
  const phone = await newDevice('phone', { isNew: true })
  const office = await OtherDevice.signIn(await openShop(phone))
  const { path } = await openOnlineShop(office, [{ product_name: 'Soap' }, { product_name: 'Tea' }])
  const { page } = phone
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  async function addAndOrder(product: string, total: number) {
    await page.goto(path)
    await button(product).click()
    await button(/^Add to Cart/).click()
    // A fresh load leaves the product page, and the cart must outlast it. The second call
    // therefore adds Tea to a cart that still holds the unconfirmed Soap: 150 + 150 + 350 = 650.
    await page.goto(path)
    await button(/View Cart/).click()
    await button('Proceed to Checkout').click()
    await page.getByLabel('Full Name *').fill('Nimal')
    await page.getByLabel('Delivery Address').fill('Lake Road 5')
    await button(`Place Order — LKR ${total}`).click()
  }
  await servePictures(page)
  await page.route('**/orders', route => route.fetch().then(() => route.abort()), { times: 1 })
  await addAndOrder('Soap', 500)
  await expect(page.getByRole('alert')).toContainText('could not be reached')
  await addAndOrder('Tea', 650)
  // The attempt at 650 places nothing. The shopper is told what order #1 already contains, and the
  // Soap leaves the cart, so that the next button asks 150 + 350 = 500 for Tea alone.
  await expect(page.getByRole('alert')).toContainText('order #1 has already been placed: Soap × 1.')
  await looksRight(page, 'shop-placed-before')
  await button('Place Order — LKR 500').click()
  await expect(page.getByText('Order Placed!')).toBeVisible()
  const orders: { id: number }[] = await office.manageShop('orders')
  const details = await Promise.all(orders.map(({ id }) => office.manageShop(`orders/${id}`)))
  // The newest order comes first, and neither product appears in both.
  expect(
    details.map(({ items }) => items.map((item: { product_name: string }) => item.product_name)),
  ).toEqual([['Tea'], ['Soap']])
})

test('an account keeps cart, favourites and orders, also those sent by chat', async ({ newDevice }) => {
  const phone = await newDevice('phone', { isNew: true })
  const office = await OtherDevice.signIn(await openShop(phone))
  const { path } = await openOnlineShop(office, [{ product_name: 'Soap' }, { product_name: 'Tea' }])
  const { page } = phone
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (label: string) => page.getByLabel(label, { exact: true })
  await servePictures(page)
  // The route is set on the context because the chat opens in a new tab, which a route on the page
  // would not cover.
  await page.context().route('https://wa.me/**', route => route.fulfill({ body: 'chat' }))
  await page.goto(path)

  await button('Menu').click()
  await button('Sign In / Register').click()
  await button('Register').click()
  await field('Full Name *').fill('Kumari Silva')
  await field('Password *').fill('secret1')
  await field('Confirm Password *').fill('secret1')
  await button('Create Account').click()
  await expect(page.getByText('Phone or email required')).toBeVisible()
  await looksRight(page, 'shop-register')
  await field('Phone Number').fill('071 555 1234')
  await button('Create Account').click()
  await button('Kumari').click()
  await expect(page.getByText('No orders yet')).toBeVisible()
  await button('Profile').click()
  await field('Delivery Address').fill('8 Temple Road')
  await button('Save Profile').click()
  await expect(page.getByText('Profile saved!')).toBeVisible()
  await looksRight(page, 'shop-profile')
  await button('Shop').click()

  // Both waits start before the clicks, or a quick answer could be missed. A sync with an empty
  // cart does not count: the server must hold the item before the local storage is cleared further
  // down.
  const favouriteKept = page.waitForResponse('**/favourites/toggle')
  const cartKept = page.waitForResponse(
    answer => answer.url().endsWith('/cart/sync') && answer.request().postDataJSON().items.length > 0,
  )
  await button('Add to favourites').first().click()
  await button('Add to cart').first().click()
  await Promise.all([favouriteKept, cartKept])

  await button('Tea').click()
  await button('Order via WhatsApp').click()
  await expect(page.getByText('8 Temple Road')).toBeVisible()
  const opened = page.context().waitForEvent('page')
  await button('Order via WhatsApp — LKR 500').click()
  const chat = await opened
  await expect(chat).toHaveURL(/^https:\/\/wa\.me\/94771234567\?text=Hi%20Lotus.*Order%20No%3A%20\*1\*/)
  // The chat tab gets neither a handle on the shop's window nor the address it came from.
  expect(await chat.evaluate(() => [window.opener, document.referrer])).toEqual([null, ''])
  await chat.close()
  await button('Continue Shopping').click()
  // Ordering Tea by chat leaves the cart alone, with the one item put there earlier.
  await expect(button('1 View Cart LKR 150')).toBeVisible()

  // As on another phone.
  await page.evaluate(() => localStorage.clear())
  await page.reload()
  await button('Sign In').click()
  // The same number as at registration, 071 555 1234, now in its international form. Both must
  // lead to one account.
  await field('Phone or Email *').fill('+94715551234')
  await field('Password *').fill('secret1')
  // The search is limited to the dialog because the button that opened it bears the same name.
  await page.getByRole('dialog').getByRole('button', { name: 'Sign In' }).click()
  await expect(button('1 View Cart LKR 150')).toBeVisible()
  await button('Menu').click()
  await looksRight(page, 'shop-menu')
  await button(/^My Favourites/).click()
  await expect(page.getByText('Saved Items 1')).toBeVisible()
  await page.goBack()
  await button('Kumari').click()
  await expect(button(/^#1 pending/)).toBeVisible()
  await looksRight(page, 'shop-orders')
  await button(/^#1 pending/).click()
  await expect(page.getByText('LKR 150 × 1')).toBeVisible()
})
