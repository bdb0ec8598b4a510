/*
 * Plays the import of a supplier's workbook from upload to booked stock, in a browser against a
 * running server. Each test opens a shop, brings in the workbook, starts an import from an item's
 * card and gets back the button that saves the filled form, so it can look at the form or arrange
 * trouble before pressing. The units left are then read from the card, and the booked stock from
 * the server's records. Every quantity builds on what the step before has left, so none can be
 * changed alone.
 */
import type { Page, Route } from '@playwright/test'
import type { Device } from './support/device'
import {
  addLoadList,
  beginImport,
  button,
  cardOf,
  fillProduct,
  fillStock,
  supplierWorkbook,
} from './support/loadList'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords } from './support/till'

/**
 * A list of one is expected, so a second product made by mistake fails here as surely as a wrong
 * number. It polls because the server may hear of a booking later than the screen shows it.
 */
const expectStock = (page: Page, stock: number) =>
  expect.poll(async () => (await serverRecords(page, 'products')).map(one => one.stock)).toEqual([stock])

/** Of the kettles: other cards may say the same number. */
const expectRemaining = (page: Page, units: number) =>
  expect(
    page
      .getByRole('region', { name: 'Import products' })
      .getByRole('article', { name: 'KT-2' })
      .getByText(`${units} units remaining`, { exact: true }),
  ).toBeVisible()

test("a supplier's workbook becomes a product and its stock, and a second device sees what remains", async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const office = await newDevice()
  const { page } = office
  const shop = await openShop(office)
  await addLoadList(page, await supplierWorkbook())
  await page.getByLabel('Exchange rate after all costs').fill('150')
  // A locator looks its card up again at each use, so this one still finds the kettles after the
  // way back to the list.
  const kettle = cardOf(page, 'KT-2')
  // By hand: 45,000 ÷ 40 = 1,125 of clearance, plus 12.50 × 52; and 12.50 × 150.
  for (const figure of ['Per unit.*Rs. 1,125.00', 'Original unit costRs. 1,775.00', 'rate 150Rs. 1,875.00'])
    await expect(kettle).toContainText(new RegExp(figure))
  await looksRight(page, 'import-file')
  await button(page, 'Back to all files').click()

  // A rate of its own for the mugs: nothing is not one, and Escape saves nothing.
  const mug = cardOf(page, 'MG-10')
  await mug.getByRole('button', { name: 'Edit Rs. × rate 150' }).click()
  await mug.getByRole('textbox').fill('0')
  await mug.getByRole('textbox').press('Enter')
  await expect(mug.getByText('Enter a valid rate.')).toBeVisible()
  await mug.getByRole('textbox').fill('70')
  await mug.getByRole('textbox').press('Escape')
  // The button is sought by the rate it shows: had Escape kept the 70, none would be named "rate
  // 150" here.
  await mug.getByRole('button', { name: 'Edit Rs. × rate 150' }).click()
  await mug.getByRole('textbox').fill('200')
  await mug.getByRole('textbox').press('Enter')
  await expect(mug).toContainText('rate 200Rs. 220.00')

  await kettle.getByRole('button', { name: 'View details' }).click()
  await button(page, 'Details').click()
  await button(page, 'All files').click()
  await expect(kettle).toContainText('45,000.00 ÷ 40 + (12.50 × 52) = Rs. 1,775.00')
  await looksRight(page, 'import-page')
  await button(page, 'View in Excel').click()
  await expect(page.getByText('Highlighted rows: 3, 4')).toBeVisible()
  await expect(page.getByRole('cell', { name: '45000' })).toHaveAttribute('rowspan', '2')
  await looksRight(page, 'import-worksheet')
  await button(page, 'View full image of Row 3 original Excel image').click()
  await expect(page.getByRole('img', { name: 'full size' })).toBeVisible()
  await page.keyboard.press('Escape')
  await button(page, 'Close Excel view').click()

  await button(page, 'Create product').click()
  // Of 40 kettles 12 go into the new product and leave 28; the 20 added next leave 8, and the
  // server must hold 12 + 20 = 32.
  const save = await fillProduct(page, 12)
  await looksRight(page, 'import-form')
  await save.click()
  await expectRemaining(page, 28)
  await beginImport(page, 'KT-2', /^Add stock/)
  const add = await fillStock(page, 20)
  await looksRight(page, 'import-stock')
  await add.click()
  await expectRemaining(page, 8)
  await expectStock(page, 32)
  // Read once, as the line above has already waited for the booking. The cost is 12.50 × 150 =
  // 1,875, not the original 1,775, and there must be exactly one image.
  const [product] = await serverRecords(page, 'products')
  expect(product).toMatchObject({ average_cost: 1875, product_images: [expect.any(String)] })

  const other = await newDevice('phone')
  await signIn(other, shop)
  await button(other.page, 'Open Import Products').click()
  await expectRemaining(other.page, 8)
  await button(other.page, 'History (1)').click()
  await expect(other.page.getByText(`Kandy · 20 units · ${product?.item_code}`)).toBeVisible()
  await looksRight(other.page, 'import-history')
})

/**
 * An import writes to the first address before its stock is saved and to the second afterwards, so
 * stopping one or the other leaves it half done at different points.
 */
const CLAIM = '**/product-imports/*/claim?*'
const STATE = '**/product-imports/*/state?*'

/** The next write of this kind reaches the server or not, and the device never hears of it. */
async function breakAt({ page }: Device, address: string, { isHeard = true, thenFail = false } = {}) {
  let hasCome = () => {}
  const come = new Promise<void>(resolve => {
    hasCome = resolve
  })
  async function hold(route: Route) {
    if (route.request().method() === 'GET') return route.fallback()
    // The request goes on to the server but its answer stays here: the work is done there while
    // the page still waits, which is where a careless repeat would book twice.
    if (isHeard) await route.fetch()
    if (thenFail) {
      // The page sees a broken connection, and the handler takes itself away so that the next
      // press gets through. Without thenFail the request is neither answered nor refused and
      // simply hangs.
      await route.abort()
      await page.unroute(address, hold)
    }
    hasCome()
  }
  await page.route(address, hold)
  // Wrapped in an object, because an async function returning the bare promise would make its
  // caller wait for the write, and the press that causes the write comes only after this call.
  return { come }
}

test('wherever an import breaks off, and whoever presses at the same time, its stock is booked once', async ({
  newDevice,
}) => {
  test.setTimeout(300_000)
  const [office, other] = await Promise.all([newDevice(), newDevice()])
  const shop = await openShop(office)
  await addLoadList(office.page, await supplierWorkbook())
  await button(office.page, 'Back to all files').click()

  // The answer to the claim is lost, and the second press is for another quantity.
  await beginImport(office.page, 'KT-2', 'Create product')
  await breakAt(office, CLAIM, { thenFail: true })
  await (await fillProduct(office.page, 11)).click()
  await button(office.page, 'OK').click()
  // The server has already heard a claim for 11. This one for 10 must replace it: 40 − 10 leaves
  // 30, where both together would leave 19.
  await (await fillProduct(office.page, 10)).click()
  await expectRemaining(office.page, 30)

  // The power goes after the claim, after the save, and after the sharing.
  const steps = [
    { address: CLAIM, isHeard: true, remaining: 30 },
    { address: STATE, isHeard: false, remaining: 25 },
    { address: STATE, isHeard: true, remaining: 20 },
  ]
  // Each round adds 5. Cut off right after the claim, nothing is booked and 30 remain. Cut off
  // before or after the sharing, the saved stock counts, so 25 and then 20 remain; the server ends
  // with 10 + 5 + 5 = 20.
  for (const { address, isHeard, remaining } of steps) {
    await beginImport(office.page, 'KT-2', /^Add stock/)
    const add = await fillStock(office.page, 5)
    const { come } = await breakAt(office, address, { isHeard })
    await add.click()
    // Without this wait the power could go before the write had left, and the round would test an
    // earlier break than it means to.
    await come
    await office.kill()
    await office.restart()
    await button(office.page, 'Open Import Products').click()
    await expectRemaining(office.page, remaining)
  }
  await expectStock(office.page, 20)

  await signIn(other, shop)
  await button(other.page, 'Open Products').click()
  await expect(other.page.getByText('Stainless steel').first()).toBeVisible()
  await button(other.page, 'Back to dashboard').click()
  await button(other.page, 'Open Import Products').click()
  const pages = [office.page, other.page]
  for (const page of pages) await beginImport(page, 'KT-2', /^Add stock/)
  const presses = await Promise.all(pages.map(page => fillStock(page, 8)))
  // Twice 8 would fit into the 20 that remain, so one is refused because the other came first, not
  // for want of units.
  await Promise.all(presses.map(press => press.click()))

  // One is refused, and stays so when he presses again, by which time he has the other's receipt.
  const refusals = () => Promise.all(pages.map(page => page.getByRole('dialog').getByRole('alert').count()))
  // Sorted, because either device may win. Below, a count above zero in first place means that the
  // office was refused, so the other device is the one that booked.
  await expect.poll(async () => (await refusals()).sort()).toEqual([0, 1])
  const [first, late] = (await refusals())[0] ? [other.page, office.page] : [office.page, other.page]
  await expectRemaining(first, 12)
  await button(late, 'Add Stock').click()
  await expect(late.getByText('This item was imported in the meantime.')).toBeVisible()
  await expectStock(first, 28)
})

/** A load list of a second business of his, without a visit there. */
const addOtherBusiness = (page: Page, workbook: Buffer) =>
  page.evaluate(
    async bytes => {
      // This function runs inside the page and sees nothing of the test's own scope, so the
      // workbook comes in as plain numbers. The token is that of the user signed in there.
      const authorization = { Authorization: `Bearer ${localStorage.getItem('tavro_app_token')}` }
      async function make(what: string, fields: object): Promise<number> {
        const headers = { ...authorization, 'content-type': 'application/json' }
        const body = JSON.stringify(fields)
        const answer = await fetch(`/api/v1/branches/${what}`, { method: 'POST', headers, body })
        return (await answer.json()).data.id
      }
      const place = { email: 'galle@example.lk', phone: '+94771234567', country: 'Sri Lanka' }
      const business_id = await make('businesses', {
        ...place,
        business_name: 'Galle Stores',
        timezone: 'Asia/Colombo',
      })
      const branch_id = await make('branches', { business_id, branch_name: 'Fort' })
      const body = new FormData()
      body.set('file', new File([new Uint8Array(bytes)], 'Galle.xlsx'))
      const address = `/api/v1/product-imports/galle?business_id=${business_id}&branch_id=${branch_id}`
      // No content type is given here: the browser writes it itself, with the boundary that
      // separates the parts of the form.
      await fetch(address, { method: 'POST', headers: authorization, body })
    },
    [...workbook],
  )

test('the items of all files stand in one list, also of another business, and without a connection', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const office = await newDevice()
  const { page } = office
  await openShop(office)
  await button(page, 'Open Import Products').click()
  await button(page, 'Work through all files').click()
  const files = [
    { name: 'Old.xls', mimeType: '', buffer: Buffer.from('') },
    { name: 'Harbour.xlsx', mimeType: '', buffer: await supplierWorkbook() },
  ]
  await page.getByLabel('Choose Excel files').setInputFiles(files)
  // In a notice: the other file's list takes the place of the one that has refused it.
  const refusal = 'Old.xls: Choose an .xlsx file smaller than 80 MB.'
  await expect(page.getByRole('button', { name: refusal })).toBeVisible()
  await expect(cardOf(page, 'KT-2')).toBeVisible()

  await addOtherBusiness(page, await supplierWorkbook('GL-5'))
  await button(page, 'Refresh shared files').click()
  await page.getByRole('button', { name: /^Galle.xlsx · Galle Stores/ }).click()
  await page.getByLabel('Exchange rate after all costs').fill('150')
  await page.getByRole('combobox', { name: 'Price (RMB)' }).click()
  await page.getByRole('option', { name: 'J · RMB · 12.5' }).click()
  await beginImport(page, 'GL-5', 'Import')
  const save = await fillProduct(page, 10)
  // Leaving a filled form asks first. The save button found before is pressed after "Stay", so
  // what was typed must still be there.
  await button(page, 'Back to load list').click()
  await button(page, 'Stay').click()
  await save.click()
  await expect(cardOf(page, 'GL-5').getByText('30 units remaining')).toBeVisible()
  await expectStock(page, 10)
  await looksRight(page, 'import-all')

  await office.goOffline()
  // The reload throws away what the page held in memory, so the items shown from here on come from
  // what the device has stored.
  await page.reload()
  await button(page, 'Open Import Products').click()
  await expect(page.getByText('The server cannot be reached.')).toBeVisible()
  await button(page, 'All files').click()
  const library = page.getByRole('group', { name: 'Uploaded Excel files' })
  await expect(library).not.toContainText('No uploaded files')
  await button(page, 'Work through all files').click()
  await beginImport(page, 'KT-2', 'Import')
  await expect(page.getByRole('main').getByRole('alert')).toHaveText(/^Connect to the internet/)
  await looksRight(page, 'import-all-offline')
  await button(page, 'Clear files').click()
  await expect(cardOf(page, 'KT-2')).toBeHidden()
  // Not that there are no files: somebody would upload them once more.
  await expect(page.getByRole('main').getByRole('alert')).toHaveText(/^The server cannot be reached/)
  await office.goOnline()
  // Both lists must come back by themselves once the network does; nothing is pressed in between.
  await expect(cardOf(page, 'GL-5').getByText('30 units remaining')).toBeVisible()
  await expect(cardOf(page, 'KT-2')).toBeVisible()
})
