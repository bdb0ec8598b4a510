/*
 * Fills in the product form, largely by keyboard, and checks where the focus goes, what the form
 * warns of and which rows reach the server. `enter` sends texts to whatever has the focus, so the
 * tests wait for the right field before they type. The first enters a whole delivery offline and
 * sells from it on another till, the second keeps a known product from being entered again by
 * accident, and the third deals with late AI answers, kept photos and a save that is left at once.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, serverRecords, stockProduct } from './support/till'

/**
 * The name may be any part of the label and in any case, so short ones such as Edit and Save are
 * given as patterns with both ends fixed.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })
/**
 * Whole labels only, unlike `button`.
 */
const field = (page: Page, name: string | RegExp) => page.getByLabel(name, { exact: true })
const itemName = (page: Page) => page.getByRole('combobox', { name: 'Item Name' })

/** Types each text and presses Enter after it. */
async function enter({ keyboard }: Page, ...texts: string[]) {
  // An empty text is just an Enter, which leaves the field as it is and goes on to the next.
  for (const text of texts) await keyboard.type(`${text}\n`)
}

/**
 * Ends with the focus on the supplier, so the caller can type at once.
 */
async function openForm(page: Page) {
  await button(page, 'Open Products').press('Enter')
  await button(page, 'Add Product').first().press('Enter')
  await expect(page.getByRole('combobox', { name: 'Supplier', exact: true })).toBeFocused()
}

test('a delivery of twenty products is entered by keyboard without a network, and another till sells from it', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const office = await newDevice('till', { camera: [{ code: 'qrcode', text: 'photo' }] })
  const till = await newDevice()
  const { page } = office
  const { keyboard } = page
  for (const device of [office, till]) device.page.setDefaultTimeout(30_000)
  const shop = await openShop(office)
  // Comes from another device, so the office has the supplier only once it was synced.
  await (await OtherDevice.signIn(shop)).push([
    { entity: 'supplier', action: 'create', local_id: 'lanka', data: { supplier_name: 'Lanka Traders' } },
  ])
  await openForm(page)
  await keyboard.type('lan')
  // Seen before the network goes, since the supplier could not arrive any more after that.
  await expect(page.getByRole('option', { name: 'Lanka Traders' })).toBeVisible()
  await page.evaluate(() => navigator.serviceWorker.ready)
  await office.goOffline()

  // The arrow goes to the suggestion, and the two Enters then lead past the bill to the brand.
  await keyboard.press('ArrowDown')
  await enter(page, '', '')
  // Back from the brand to the "+ Add" of the bill.
  const addBill = button(page, 'Add supplier bill')
  // Goes back one stop at a time until the button has the focus, so the number of fields in
  // between does not matter.
  while (!(await addBill.evaluate(one => one === document.activeElement))) await keyboard.press('Shift+Tab')
  await keyboard.press('Enter')
  await expect(field(page, 'Bill Date *')).toBeFocused()
  await keyboard.type('5.3.2026')
  // Past the calendar.
  for (const key of ['Tab', 'Tab']) await keyboard.press(key)
  // The products cost 100, 200 and so on up to 2,000, which is 21,000 together, so the balance of
  // the bill has to end at 0.
  await enter(page, '21000')
  const summary = page.getByRole('region', { name: 'Supplier bill summary' })
  await expect(summary).toContainText('Rs. 21,000')
  // Past the bill that is now chosen, once its list is there.
  await expect(page.getByRole('combobox', { name: 'Supplier Bill' })).toBeEnabled()
  for (const key of ['Tab', 'Tab']) await keyboard.press(key)
  await expect(page.getByRole('combobox', { name: 'BRAND' })).toBeFocused()
  await enter(page, 'Maliban', 'Biscuits')

  // Adding 100 keeps the ending at three digits, from 101 for the first product to 120 for the
  // last, so all codes have 13 digits.
  const barcodeOf = (n: number) => `4790000000${100 + n}`
  for (let n = 1; n <= 20; n++) {
    // After each save the focus is back here, and brand and category are not typed again.
    await expect(itemName(page)).toBeFocused()
    await enter(page, `Biscuit ${n}`)
    // Only the first three get a photo, which is why three images are expected on the server.
    if (n <= 3) {
      await keyboard.press('Alt+P')
      // The time of the video passes 0 once the camera gives pictures. An Enter before that would
      // find nothing to capture.
      await expect
        .poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime))
        .toBeGreaterThan(0)
      await keyboard.press('Enter')
      await expect(page.getByText('Captured Photos')).toBeVisible()
      // Closes the photos, so that the next keys go to the form again.
      await keyboard.press('Escape')
    }
    await keyboard.type('400 g')
    await keyboard.press('Alt+B')
    // Barcode, total, quantity, the average that follows from them, and the profit that gives the price.
    await enter(page, barcodeOf(n), `${n * 100}`, `${n}`, '', '20')
    // A total of n × 100 for n pieces is 100 each. The profit of 20 is a percentage of the price:
    // 100 / 0.8 = 125, where adding 20 percent to the cost would give 120.
    await expect(field(page, 'Sale Price')).toHaveValue('125.00')
    if (n === 3) await looksRight(page, 'product-form')
    await keyboard.press('Enter')
    // From 13 pieces on, the form stops at the sticker count, and a second Enter is needed to
    // save.
    if (n > 12) {
      await expect(field(page, 'Sticker Count (editable)')).toBeFocused()
      await keyboard.press('Enter')
    }
    // The texts of the summary run together without spaces. The word after the number keeps 1 from
    // matching 10.
    await expect(summary).toContainText(`Added Items${n}Balance`)
  }
  await expect(summary).toContainText('Rs. 0')

  // The server has not heard of it yet.
  await button(page, 'Back to products').click()
  await page.getByLabel('Search products').fill(barcodeOf(7))
  await page.getByText('Exact match').click()
  await button(page, /^Edit$/).click()
  await expect(itemName(page)).toHaveValue('Biscuit 7')
  await typeInto(itemName(page), 'Ginger biscuit')
  // Functions, so that each way out is tried only when its turn comes. Every one of them has to
  // ask first, and Stay has to keep the changed name.
  for (const leave of [
    () => page.goBack(),
    () => button(page, 'Back to products').click(),
    () => button(page, /^Edit$/).click(),
  ]) {
    await leave()
    await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
    await expect(itemName(page)).toHaveValue('Ginger biscuit')
  }
  await typeInto(field(page, 'Sale Price'), '150')
  await keyboard.press('Enter')
  await expect(page.getByText('Product updated')).toBeVisible()

  await office.goOnline()
  const photosOnServer = async () =>
    (await serverRecords(page, 'products')).flatMap(({ product_images }) => product_images)
  // This wait may take a minute, and the reads after it are made only once, so they count on the
  // upload being through.
  await expect
    .poll(photosOnServer, { timeout: 60_000 })
    .toEqual(Array(3).fill(expect.stringContaining('/upload/products/')))
  const products = await serverRecords(page, 'products')
  const [category] = await serverRecords(page, 'categories')
  const [bill] = await serverRecords(page, 'supplier_bills')
  // The quantities were 1 to 20. They are compared as numbers, since a plain sort would put 10
  // before 2.
  expect(products.map(({ stock }) => Number(stock)).sort((a, b) => a - b)).toEqual(
    Array.from({ length: 20 }, (_, n) => n + 1),
  )
  // The item codes were given without the server, and still no two may be the same.
  expect(new Set(products.map(({ item_code }) => item_code)).size).toBe(20)
  expect(products).toMatchObject(
    Array(20).fill({
      brand: 'Maliban',
      category_id: category?.id,
      supplier_id: bill?.supplier_id,
      average_cost: 100,
    }),
  )
  // One movement for each product, all on the one bill. Its id is known only now, since the bill
  // too was made offline.
  expect(await serverRecords(page, 'stock_movements')).toMatchObject(Array(20).fill({ bill_id: bill?.id }))
  await button(page, 'Add Product').first().click()
  await expect(page.getByText('Latest Item Code: 20')).toBeVisible()
  // The finished bill is still chosen after the form was left and opened again.
  await expect(summary).toContainText('Added Items20Balance AmountRs. 0')

  // Signs in only now, so everything it shows has come from the server.
  await signIn(till, shop)
  await button(till.page, 'Open Products').click()
  await expect(till.page.getByText(/^#\d+$/)).toHaveCount(20, { timeout: 30_000 })
  await till.page.getByLabel('Search products').fill(barcodeOf(2))
  const photo = till.page.locator('main img[src*="/upload/products/"]').first()
  // An image that fails to load still has its element but a width of 0, so the width tells whether
  // the photo really arrived.
  await expect
    .poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth), { timeout: 30_000 })
    .toBeGreaterThan(0)
  await button(till.page, 'Back to dashboard').click()
  await registerOf(till.page).open(1000)
  await button(till.page, 'Open Point of Sale').click()
  await expect(till.page.getByRole('region', { name: 'Bill', exact: true })).toBeVisible()
  await enter(till.page, barcodeOf(7))
  // The name and the price are those of the later edit, not those first entered.
  await expect(till.page.getByRole('row', { name: /^Ginger biscuit/ })).toContainText('150')
  await till.page.keyboard.type('.', { delay: 80 })
  await expect(dialog(till.page, 'Payment Complete')).toBeVisible()
  // Of the 7 pieces one was sold.
  await expect
    .poll(async () => (await serverRecords(page, 'products')).find(({ barcode }) => barcode === barcodeOf(7)))
    .toMatchObject({ stock: 6, selling_price: 150 })
})

test('a known barcode is noticed while typing, and nothing typed is lost on the way to a save', async ({
  newDevice,
}) => {
  test.setTimeout(150_000)
  const office = await newDevice()
  const { page } = office
  const { keyboard } = page
  await openShop(office)
  // The barcode is in small letters here and typed in capitals below, and the two have to count as
  // the same.
  await stockProduct(page, 'Soap', 10, { barcode: 'abc123', selling_price: 250, average_cost: 200 })
  // Sorted, so that the order of the rows on the server does not matter.
  const stocks = async () =>
    (await serverRecords(page, 'products')).map(({ stock }) => Number(stock)).sort((a, b) => a - b)
  // Fills in everything but presses no Enter after the price, so the form is not saved and the
  // caller decides how to go on. The empty texts skip the total and the profit.
  async function typeSoap(name: string) {
    await expect(itemName(page)).toBeFocused()
    await keyboard.type(name)
    await expect(itemName(page)).toHaveValue(name)
    await keyboard.press('Alt+B')
    await enter(page, 'ABC123', '', '5', '200', '')
    await keyboard.type('250')
  }
  await openForm(page)
  await looksRight(page, 'product-form-empty')
  // Nimal is not known yet and the category stays empty. Both are left for the save to ask about.
  await enter(page, 'Nimal', '', '')
  await typeSoap('Soap bar')
  // The price has not been confirmed yet, so the warning has to come while it is being typed.
  await expect(page.getByText(/Same barcode & sale price in invent · Soap · Code 1/)).toBeVisible()
  await looksRight(page, 'product-form-known')

  await page.reload()
  await openForm(page)
  // What was typed before the reload is there again, including the price that no Enter had
  // finished.
  await expect(field(page, 'Sale Price')).toHaveValue('250')
  // The save stops three times: for the new supplier, for the missing category and for the product
  // that exists. None of these may lose the quantity of 5 or the cost of 200.
  await field(page, 'Sale Price').press('Enter')
  await expect(dialog(page, 'Add New Supplier?')).toContainText('“Nimal” is not in your suppliers list.')
  await keyboard.press('Enter')
  await expect(page.getByRole('alertdialog')).toContainText('Category is required', { timeout: 20_000 })
  await keyboard.press('Enter')
  await typeInto(page.getByRole('combobox', { name: 'CATEGORY' }), 'Bath')
  await field(page, 'Sale Price').press('Enter')
  await expect(dialog(page, 'Already in inventory')).toContainText(
    'opens stock entry with qty 5 at cost Rs. 200.',
  )
  await keyboard.press('Enter')
  await expect(page.getByRole('dialog').getByRole('textbox', { name: /quantity/i })).toBeFocused()
  // An Enter this soon after the last would count as a scanner's second one.
  await dialog(page, 'Soap').getByRole('button', { name: 'Add Stock' }).click()
  await expect(page.getByText('Stock added to existing product')).toBeVisible()
  // 10 and 5 pieces on one product. A second row would mean that the form had made a new one.
  await expect.poll(stocks).toEqual([15])

  await typeSoap('Other soap')
  // Two clicks in quick succession may make one product only, so a single 5 joins the 15.
  await button(page, 'Add New Item').dblclick()
  await expect.poll(stocks).toEqual([5, 15])
  await itemName(page).click()
  await typeSoap('Third soap')
  await button(page, 'Add Stock…').click()
  // Two products share the barcode by now, so the form cannot tell which one gets the stock and
  // has to ask.
  await expect(dialog(page, 'Select item for stock').getByText(/^Item Code/)).toHaveCount(2)
  await looksRight(page, 'product-form-which')

  // Without a barcode, the name tells. Saving stays as near as it was.
  await keyboard.press('Escape')
  await button(page, 'Reset product form').click()
  await expect(itemName(page)).toBeFocused()
  // The name is in small letters here and still finds Soap.
  await enter(page, 'soap', '', '', '5')
  await expect(page.getByText('You have this already · Soap · Code 1')).toBeVisible()
  await looksRight(page, 'product-form-early')
  await enter(page, '200', '')
  await keyboard.type('250')
  await expect(page.getByText('You have this already · Soap · Code 1')).toBeVisible()
  await expect(button(page, /^Save$/)).toBeEnabled()
  await looksRight(page, 'product-form-namesake')
  const supplier = page.getByRole('combobox', { name: 'Supplier', exact: true })
  await typeInto(supplier, 'Sunil')
  await page.getByRole('button', { name: 'Add Stock', exact: true }).click()
  await button(page, 'Add New Supplier').click()
  // The supplier that was just created has to be taken over into the stock entry.
  await expect(dialog(page, 'Soap').getByRole('combobox', { name: 'Supplier' })).toContainText('Sunil')
  await dialog(page, 'Soap').getByRole('button', { name: 'Add Stock' }).click()
  // The 5 pieces go to the 15 of Soap, and the other product keeps its 5.
  await expect.poll(stocks).toEqual([5, 20])

  // At another price and without a look at the foot of the page, Enter after Enter still makes no second one.
  await expect(itemName(page)).toBeFocused()
  await office.goOffline()
  await button(page, '✕ Clear').first().click()
  await expect(supplier).toHaveValue('')
  await itemName(page).click()
  // Capitals and a space at the end do not make it another name. The price of 300 differs from the
  // 250 that is known.
  await enter(page, 'SOAP ', '', '', '4', '200', '', '300')
  await expect(dialog(page, 'Already in inventory')).toContainText('You have “Soap” already at Rs. 250.')
  await looksRight(page, 'product-form-other-price')
  await keyboard.press('Enter')
  await expect(dialog(page, 'Soap')).toContainText('New price: Rs. 300')
  // The supplier was cleared before, so the former one must not come back here.
  await expect(dialog(page, 'Soap')).toContainText('-- Select Supplier --')
  await dialog(page, 'Soap').getByRole('button', { name: 'Add Stock' }).click()
  await expect(itemName(page)).toBeFocused()
  await office.goOnline()
  // The 4 pieces entered offline bring 20 to 24, and there are still two products.
  await expect.poll(stocks).toEqual([5, 24])
  expect((await serverRecords(page, 'products')).map(({ selling_price }) => selling_price)).toContain(300)
})

test('no AI changes a typed price, a photo outlives a look at the list, and a save that is left at once happens once', async ({
  newDevice,
}) => {
  test.setTimeout(120_000)
  const office = await newDevice('till', { camera: [{ code: 'qrcode', text: 'photo' }] })
  const { page } = office
  const { keyboard } = page
  await openShop(office)
  await openForm(page)
  await typeInto(page.getByRole('combobox', { name: 'CATEGORY' }), 'Tea')
  // Holds back the answer until 95 stands in the price field, so the 950 of the AI arrives after
  // the typing. The empty name is filled in, but the typed price has to stay.
  await page.route('**/ai/extract-product-data/', async route => {
    await expect(field(page, 'Sale Price')).toHaveValue('95')
    const data = { product_name: 'Green tea', selling_price: 950 }
    const tokens = { prompt_tokens: 1, completion_tokens: 1, total_tokens: 2 }
    await route.fulfill({ json: { success: true, data, tokens } })
  })
  await button(page, 'AI photo extraction').click()
  await page.getByText('Claude', { exact: true }).click()
  await expect
    .poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime))
    .toBeGreaterThan(0)
  await button(page, /^Capture/).click()
  await button(page, 'Extract Data from Photos').click()
  // The answer is still held back at this point, so the form can be used while the photos are
  // being read.
  await expect(field(page, 'Stock quantity')).toBeFocused()
  await enter(page, '5', '70', '')
  await keyboard.type('95')
  await expect(itemName(page)).toHaveValue('Green tea')
  await expect(field(page, 'Sale Price')).toHaveValue('95')

  await button(page, 'Back to products').click()
  await button(page, 'Add Product').first().click()
  // The photo belongs to a product that is not saved yet, and has to be there after a visit to the
  // list.
  await expect(page.getByAltText('New 1')).toBeVisible()

  // Nothing waits for the save to finish before the form is left.
  await button(page, 'Save').click()
  await button(page, 'Back to products').click()
  // The list must hold exactly one product with one photo, so leaving neither lost the save nor
  // repeated it.
  await expect
    .poll(() => serverRecords(page, 'products'))
    .toMatchObject([{ selling_price: 95, product_images: [expect.stringContaining('/upload/products/')] }])
  // Once saved, the entries must not come back as unfinished ones, neither now nor after the
  // reload, which leaves only what was stored.
  await button(page, 'Add Product').first().click()
  await expect(field(page, 'Sale Price')).toHaveValue('')
  await page.reload()
  await button(page, 'Open Products').click()
  await button(page, 'Add Product').first().click()
  await expect(field(page, 'Sale Price')).toHaveValue('')
  await field(page, 'Sale Price').press('Enter')
  await expect(field(page, 'Stock quantity')).toBeFocused()
})
