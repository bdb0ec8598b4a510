/*
 * Changes products from their cards and checks the result in the rows of the server. In the first
 * test the office does everything without a network, and a phone has to show the same once the
 * connection is back. In the second, `OtherDevice` sends a supplier, a bill, a product and a sale
 * first, so the page has to join records of its own with those of another device. The ids that
 * this push returns are used again for the sale and for finding the movements of the bill.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { addProduct, serverRecords } from './support/till'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * The text may stand anywhere in the card and in any case, so a name that also occurs in another
 * card would find both.
 */
const card = (page: Page, name: string) => page.locator('[data-product-id]').filter({ hasText: name })

/**
 * A field takes part in the bulk edit only when its box is ticked, so that comes before the
 * choice.
 */
async function choose(page: Page, label: string, option: string) {
  await page.getByRole('checkbox', { name: label, exact: true }).check()
  await page.getByRole('combobox', { name: label }).click()
  await page.getByRole('option', { name: option }).click()
}

async function upload(page: Page, name: string, buffer: Buffer) {
  // The wait for the file chooser starts together with the click. Started after it, it could miss
  // the event.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, name).click()])
  // Name and type say PNG whatever the bytes are, which is how an SVG can be offered as a photo.
  await chooser.setFiles({ name: 'photo.png', mimeType: 'image/png', buffer })
}

test('products that the server does not know yet are renamed, photographed and deleted, and end the same everywhere', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice('till', { camera: [{ code: 'qrcode', text: 'Tea' }] })
  const phone = await newDevice('phone')
  const { page } = office
  await signIn(phone, await openShop(office))
  for (const device of [office, phone]) await button(device.page, 'Open Products').click()
  // Settles once a service worker is active, which has to be so before the network is cut.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await button(page, 'Group by item name').click()
  office.network.cut()
  await addProduct(page, 'Cylon tee', 12)
  // Made and deleted again before the server hears of it, so it must not turn up on the phone
  // afterwards.
  await addProduct(page, 'Mistake', 3)

  await button(page, 'Cylon tee').click({ button: 'right' })
  await typeInto(page.getByLabel('Product name'), 'Ceylon tea')
  await looksRight(page, 'product-rename')
  await page.keyboard.press('Enter')
  const tea = card(page, 'Ceylon tea')

  await tea.getByTitle('Click to open camera').click()
  await upload(
    page,
    'Upload',
    Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"><script>1</script></svg>'),
  )
  await expect(page.getByRole('alert')).toContainText(/^Failed to upload image: .*not a photo/)
  // 4 is the state of a video that has enough data to play. The camera has to survive the refused
  // file, since the next step takes a photo with it.
  await expect(page.locator('video')).toHaveJSProperty('readyState', 4)
  await button(page, 'Capture').click()
  await tea.getByTitle('Click to view photo').click()
  // A screenshot of the card is a real PNG and so serves as the second photo, after the captured
  // one.
  await upload(page, 'Upload more images', await tea.screenshot())
  await expect(page.getByText('1 / 2')).toBeVisible()
  await looksRight(page, 'product-photos')
  await page.keyboard.press('Escape')

  await tea.getByTitle('Click to print stickers').click()
  await page.keyboard.type('4792024001236')
  // Raises the sticker count to 1, which the row on the server has to show at the end.
  await button(page, 'One more').click()
  await looksRight(page, 'product-stickers')
  await button(page, 'Save Sticker Count').click()
  await expect(tea).toContainText('4792024001236')
  await tea.getByTitle('Click to print stickers').click()
  // The line break acts as the Enter that a scanner sends. The code must be noticed as a barcode
  // and not be taken as a count, and after Cancel the first barcode still stands.
  await page.keyboard.type('4792024009999\n')
  await expect(page.getByText(/^That looks like a barcode/)).toBeVisible()
  await button(page, 'Cancel').click()
  // The title speaks of holding, and the right mouse button opens the same dialog.
  await tea.getByTitle(/hold to set purchased/).click({ button: 'right' })
  await typeInto(page.getByLabel('Purchased Quantity'), '5')
  await looksRight(page, 'product-purchased')
  await button(page, 'Need').click()
  await button(page, 'Ceylon tea').click()
  await button(page, 'Tags').click()
  // The first two entries differ only in a space and a capital, so they become one tag in its
  // first spelling. No comma follows Export, so saving has to take in what is still being typed.
  await page.getByPlaceholder('Add custom tag').pressSequentially('Loose  leaf,loose leaf,Export')
  await looksRight(page, 'product-tags')
  await button(page, 'Save Tags').click()

  await button(page, 'Mistake').click()
  await card(page, 'Mistake').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(card(page, 'Mistake')).toHaveCount(0)

  office.network.restore()
  // The photos were taken offline, so they have to be uploaded before the phone can count two.
  await expect(card(phone.page, 'Ceylon tea').getByTitle('2 photos')).toBeVisible({ timeout: 60_000 })
  for (const device of [office, phone]) {
    // A list with one pattern asks for exactly one card, so Mistake has to be missing on both
    // devices. The image must come from the server's path by now, on the office too.
    await expect(device.page.locator('[data-product-id]')).toHaveText([/Stock:\s*12.*Loose leaf.*Export/])
    await expect(card(device.page, 'Ceylon tea').locator('img')).toHaveAttribute('src', /upload\/products/)
  }
  // A deleted row may stay on the server with its `deleted_at` set, so such rows are left out.
  expect((await serverRecords(page, 'products')).filter(row => !row.deleted_at)).toMatchObject([
    {
      product_name: 'Ceylon tea',
      barcode: '4792024001236',
      barcode_sticker_count: 1,
      barcode_sticker_status: 'pending',
      purchased_quantity: 5,
      need_to_purchase: 'need',
      tags: ['Loose leaf', 'Export'],
    },
  ])
})

test('a delivery is put on its bill in bulk, shows in the report of its supplier, and is printed for counting', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice()
  const { page } = office
  const other = await OtherDevice.signIn(await openShop(office))
  // `as const` keeps the action as the literal 'create'. The `local_id` lets records of one push
  // refer to each other, as the bill does to its supplier, before the server has given out ids.
  const create = (entity: string, local_id: string, data: Record<string, unknown>) =>
    ({ entity, action: 'create', local_id, data }) as const
  const goods = { selling_price: 150, average_cost: 100, initial_stock: 10 }
  const ids = await other.push([
    create('supplier', 'lanka', { supplier_name: 'Lanka Soap' }),
    create('supplier_bill', 'bill', {
      supplier_local_id: 'lanka',
      bill_number: 'Bill-07',
      bill_amount: 2000,
    }),
    create('product', 'soap', { product_name: 'Soap', ...goods }),
  ])
  await other.push([other.sale(ids.soap, 2)])
  await button(page, 'Open Products').click()
  await addProduct(page, 'Shampoo', 10, goods)
  await expect(card(page, 'Shampoo').getByTitle('Click to print stickers')).toContainText('2')
  await expect(card(page, 'Soap')).toBeVisible()

  await button(page, 'Select multiple items to bulk edit').click()
  await card(page, 'Shampoo').getByRole('button', { name: 'Select product' }).click()
  // One card is selected already. Taking all visible ones must add the other and not drop the
  // first.
  await button(page, 'All visible').click()
  await looksRight(page, 'product-selection')
  await button(page, 'Edit').click()
  // With no field turned on there is nothing to change, so the press only brings a hint.
  await button(page, 'Apply to selected').click()
  await expect(page.getByText('Turn on at least one field to update.')).toBeVisible()
  await choose(page, 'Supplier', 'Lanka Soap')
  await choose(page, 'Bill', 'Bill-07')
  await looksRight(page, 'product-bulk-edit')
  await button(page, 'Apply to selected').click()
  // The ids came back under their local names. Each product was delivered once, so two movements
  // have to carry the bill.
  await expect
    .poll(async () => (await serverRecords(page, 'stock_movements')).filter(row => row.bill_id === ids.bill))
    .toHaveLength(2)
  expect(await serverRecords(page, 'products')).toMatchObject(Array(2).fill({ supplier_name: 'Lanka Soap' }))

  // The search narrows the list and the PDF to one product, while the report still counts both
  // products of the supplier.
  await page.getByRole('searchbox', { name: 'Search products' }).fill('shampoo')
  await expect(page.locator('[data-product-id]')).toHaveCount(1)
  await page.getByRole('button', { name: /Total Cost/ }).click()
  const row = page.getByRole('dialog').getByRole('button', { name: /Lanka Soap/ })
  // Of 10 and 10 pieces 2 were sold, which leaves 18. 20 pieces at a cost of 100 are 2,000, and 2
  // at the price of 150 are 300.
  await expect(row).toContainText(/Have18.*AddedRs. 2,000SoldRs. 300/)
  await row.click()
  const detail = page.getByRole('dialog', { name: 'Lanka Soap' })
  await expect(detail.getByText('+10 · Bill-07')).toHaveCount(2)
  await detail.getByRole('button', { name: 'Download PDF report' }).click()
  await expect(page.getByText('Downloading 1 products · Lanka Soap · Search: shampoo')).toBeVisible()
  await looksRight(page, 'stock-check')
  // As with the file chooser, the wait has to begin before the click can cause the download.
  const [file] = await Promise.all([page.waitForEvent('download'), button(page, 'Download report').click()])
  expect(file.suggestedFilename()).toMatch(/^stock_check_[\d-]{10}\.pdf$/)
  await button(page, 'Show these products').click()
  await expect(page.getByText('Supplier: Lanka Soap')).toBeVisible()

  await card(page, 'Shampoo').getByText('Shampoo').click()
  await button(page, 'Edit').click()
  await page.getByTitle('Tap to edit cost').click()
  await typeInto(page.getByLabel('Stock Cost (Rs.)'), '62.50')
  await button(page, 'Save').click()
  await page.getByTitle('Tap to edit supplier & bill').first().click()
  await page.getByRole('combobox', { name: 'Supplier bill' }).click()
  await page.getByRole('option', { name: '— No bill —' }).click()
  await button(page, 'Save').click()
  // Cost and bill are saved one after the other, and both have to be changed on the same movement.
  // A second save that put back the old cost would leave none that fits.
  const corrected = async () =>
    (await serverRecords(page, 'stock_movements')).filter(({ cost, bill_id }) => cost === 62.5 && !bill_id)
  await expect.poll(corrected).toHaveLength(1)
})
