/*
 * Covers booking goods in and out with the stock dialog, by keyboard, scanner and mouse. A scan
 * opens the dialog for a product, and the keys that follow go to whatever has the focus, so the
 * helpers wait for the dialog to close and for the quantity field before they type. The first test
 * books a whole delivery on one device, the second lets three devices change the same product at
 * once, and the third works without a network on records that the server has yet to see. Results
 * are checked on the screen, in the device's local stock and in the server's records, and their
 * figures add up from one step to the next.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { localStock, openTill, registerOf, serverRecords, stockProduct, useService } from './support/till'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const quantity = (page: Page) => page.getByRole('textbox', { name: 'Quantity *' })
/**
 * Pads the number to four digits, giving 13 in all: item 1 becomes 4790000000001.
 */
const codeOf = (item: number) => `479000000${String(item).padStart(4, '0')}`
/** Slower than a scanner. */
const BY_HAND = { delay: 70 }

async function scan(page: Page, code: string): Promise<void> {
  // The keys come without a delay and end with Enter, as from a scanner. The typing helpers differ
  // from this by their pace.
  await page.keyboard.type(`${code}\n`)
}

async function scanForStock(page: Page, code: string): Promise<void> {
  // A code scanned while the last dialog is still open would land in that dialog.
  await expect(page.getByRole('dialog')).toBeHidden()
  await scan(page, code)
  await expect(quantity(page)).toBeFocused()
}

async function bookByHand(page: Page, count: string): Promise<void> {
  await quantity(page).focus()
  await page.keyboard.type(`${count}\n`, BY_HAND)
  await expect(page.getByRole('dialog')).toBeHidden()
}

test('a delivery is booked at the till by scan, quantity and Enter, and nothing of it twice', async ({
  newDevice,
}) => {
  test.slow()
  const till = await newDevice()
  const { page } = till
  const office = await OtherDevice.signIn(await openShop(till))
  const create = (entity: string, local_id: string, data: Record<string, unknown>) =>
    ({ entity, action: 'create', local_id, data }) as const
  const product = (name: string, barcode: string) =>
    create('product', name, {
      product_name: name,
      barcode,
      selling_price: 150,
      average_cost: 100,
      initial_stock: 20,
    })
  const items = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]
  // The two pens share one code on purpose. The bill names its supplier by the local id, since
  // both are created in the same push.
  const ids = await office.push([
    ...items.map(item => product(`Tea ${item}`, codeOf(item))),
    product('Red pen', codeOf(99)),
    product('Blue pen', codeOf(99)),
    create('supplier', 'lanka', { supplier_name: 'Lanka Tea Traders' }),
    create('supplier_bill', 'bill', {
      supplier_local_id: 'lanka',
      bill_number: 'Bill-01',
      bill_date: '2026-08-01',
      bill_amount: 10_000,
    }),
  ])
  // Scans look products up on the device, so the test waits until the last of them has arrived
  // there.
  await expect.poll(() => localStock(page, Number(ids['Blue pen']))).toBe(20)
  await registerOf(page).open(1000)
  await openTill(page, button(page, 'Add stock'))
  await button(page, 'Add stock').click()
  await looksRight(page, 'add-stock')

  // Supplier and bill are chosen once, and stay for the whole delivery.
  for (const item of items) {
    await scanForStock(page, codeOf(item))
    if (item === 1) {
      await page.getByRole('combobox', { name: 'Supplier' }).click()
      await page.getByRole('option', { name: 'Lanka Tea Traders' }).click()
      // While the list is open the keys would go to it and not to the quantity.
      await expect(page.getByRole('listbox')).toBeHidden()
    }
    await page.keyboard.type(`${item}\n`, BY_HAND)
    await expect(page.getByText(`Tea ${item}: ${20 + item} in stock`)).toBeVisible()
  }

  await scanForStock(page, codeOf(1))
  // The ten deliveries come to 1 + 2 + … + 10 = 55 pieces at 100, or 5,500. Of the bill's 10,000
  // that leaves 4,500.
  await expect(page.getByText('Rs. 4,500')).toBeVisible()
  await page.keyboard.type('abc\n', BY_HAND)
  await expect(page.getByText('Quantity must be a valid number greater than 0')).toBeVisible()
  await expect(quantity(page)).toHaveValue('abc')
  await looksRight(page, 'stock-dialog')
  // A held key, then a double tap.
  await typeInto(quantity(page), '4')
  // Repeated down events without an up are what a held key sends. Only the first may book, so Tea
  // 1 goes from 21 to 25.
  for (let repeats = 0; repeats < 20; repeats++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await scanForStock(page, codeOf(1))
  await button(page, '5').click()
  // The 5 is booked once despite the double click, which brings the stock to 30.
  await button(page, 'Add Stock').dblclick()

  await scanForStock(page, codeOf(1))
  await page.getByText('− Remove').click()
  await button(page, 'Damaged').click()
  await expect(page.getByRole('combobox', { name: 'Bill (stock-in)' })).toContainText('Bill-01')
  await looksRight(page, 'stock-removal')
  await page.keyboard.type('2\n', BY_HAND)
  // 30 less the 2 damaged pieces. Had the held key or the double click booked twice, the figure
  // would be higher.
  await expect(page.getByText('Tea 1: 28 in stock')).toBeVisible()
  // Ten deliveries, two more for Tea 1 and one removal make 13 movements on the bill. The opening
  // stock is not among them.
  await expect
    .poll(
      async () =>
        (await serverRecords(page, 'stock_movements')).filter(row => row.bill_id === ids.bill).length,
    )
    .toBe(13)

  // Scans sell again. A shared code asks which product is meant.
  await page.keyboard.press('Escape')
  await scan(page, codeOf(99))
  await expect(page.getByRole('dialog', { name: 'Multiple products' })).toBeVisible()
  await looksRight(page, 'shared-code')
  await page.keyboard.press('ArrowDown')
  const chosen = await page.locator('[role="dialog"] [aria-current] .ui-row__title').innerText()
  // The pause sets Enter well apart from the arrow key, by more than the 70 ms used for typing by
  // hand.
  await sleep(250)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('row', { name: chosen })).toBeVisible()
  await button(page, 'All items').click()
  await looksRight(page, 'all-items')
  await page.getByRole('button', { name: /^Tea 7/ }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByRole('row', { name: 'Tea 7' })).toBeVisible()

  await button(page, 'Back').click()
  await button(page, /Removed Stock/)
    .first()
    .click()
  await button(page, /^Damaged 1 records · 2 qty · 2 need return/).click()
  // The pattern would fit Tea 10 as well, but only Tea 1 was removed as damaged, so one button
  // matches.
  await button(page, /^Tea 1/).click()
  await page
    .getByRole('group', { name: 'Return to supplier' })
    .getByRole('button', { name: 'Returned' })
    .click()
  await expect(button(page, 'Need return 0 Returned 2')).toBeVisible()
  await looksRight(page, 'removed-stock')
  // The server's record carries the supplier, although the removal was booked without choosing
  // one.
  await expect
    .poll(() => serverRecords(page, 'stock_movements'))
    .toContainEqual(
      expect.objectContaining({ stock_remove_return_status: 'returned', supplier_id: ids.lanka }),
    )
})

/** What the stock dialog says of the product, and its whole history. */
async function readStockDialog(page: Page): Promise<string[]> {
  // Part of the history may be held back until this is clicked. isVisible answers at once without
  // waiting, so a dialog that is still loading can be read too early, and the caller has to try
  // again.
  const more = button(page, 'Scroll for more')
  if (await more.isVisible()) await more.click()
  const dialog = page.getByRole('dialog')
  // Each label is found first and then its parent is read, so label and value come joined, as in
  // "Current Stock33".
  const facts = await dialog
    .getByText(/^(Avg Cost|Current Stock)/)
    .locator('..')
    .allTextContents()
  return [...facts, ...(await dialog.getByRole('listitem').allTextContents())]
}

test('two devices book stock while a third sells, one without a network: all end with the same figures and history', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const devices = [await newDevice(), await newDevice(), await newDevice()] as const
  const [store, office, till] = devices
  const shop = await openShop(store)
  await Promise.all([signIn(office, shop), signIn(till, shop)])
  const soap = await stockProduct(store.page, 'Soap', 10, { barcode: codeOf(1) })
  // All three must know the opening stock of 10 before any of them changes it.
  for (const { page } of devices)
    await expect.poll(() => localStock(page, soap), { timeout: 30_000 }).toBe(10)
  await registerOf(till.page).open(1000)
  for (const { page } of [store, office]) await registerOf(page).open(0)
  for (const { page } of devices) await openTill(page, button(page, 'Add stock'))

  async function receive(page: Page, count: string, cost: string) {
    await page.getByLabel('Edit Unit Cost').check()
    await typeInto(page.getByLabel('Unit Cost (Rs.)'), cost)
    await bookByHand(page, count)
  }
  async function sellOne() {
    // As the device's own scanner sends it: right after a payment, keys that come slowly count as left over.
    await till.page.evaluate(
      detail => dispatchEvent(new CustomEvent('tavro-pos-barcode', { detail })),
      codeOf(1),
    )
    await expect(till.page.getByRole('row', { name: 'Soap' })).toBeVisible()
    await button(till.page, /^Cash/).click()
    // The row disappears once the payment is through, so the next sale starts from an empty cart.
    await expect(till.page.getByRole('row', { name: 'Soap' })).toBeHidden()
  }
  for (const { page } of [store, office]) {
    await button(page, 'Add stock').click()
    await scanForStock(page, codeOf(1))
  }
  store.network.cut()
  // The store books 20 pieces at 90 offline while the office books 5 at 120 and the till sells
  // one. Each has to be right without having heard of the others.
  await Promise.all([receive(store.page, '20', '90'), receive(office.page, '5', '120'), sellOne()])
  await sellOne()
  // 10 + 5 − 2 = 13: the store's 20 are still missing here, and raise the figure to 33 after its
  // return.
  await expect.poll(() => localStock(office.page, soap), { timeout: 30_000 }).toBe(13)
  store.network.restore()

  // Keys are the till's again when the finished sale has gone.
  await expect(till.page.getByRole('dialog')).toBeHidden({ timeout: 20_000 })
  await button(till.page, 'Add stock').click()
  for (const { page } of devices) await scanForStock(page, codeOf(1))
  // The whole comparison is repeated until it holds, because the devices catch up at different
  // moments. The history must agree in content and order, not just in its length.
  await expect(async () => {
    const [first, ...others] = await Promise.all(devices.map(({ page }) => readStockDialog(page)))
    expect(others).toEqual([first, first])
    expect(first).toContain('Current Stock33')
    // Opening stock, two deliveries and two sales.
    expect(first?.filter(text => text.includes('→'))).toHaveLength(5)
    expect(first?.filter(text => text.includes('POS Sale'))).toHaveLength(2)
    const [onServer] = await serverRecords(store.page, 'products')
    // Converting back to a number drops trailing zeros, so 96.40 is looked for as 96.4. As only
    // containment is asked, it fits a display with either form.
    expect(first?.join()).toContain(`Avg Cost: Rs. ${Number(Number(onServer?.average_cost).toFixed(2))}`)
  }).toPass({ timeout: 60_000 })
  await looksRight(office.page, 'stock-history')

  await button(office.page, 'View Bill').first().click()
  await expect(office.page.getByRole('dialog', { name: /^Bill #/ })).toContainText('TotalRs. 100')
  await looksRight(office.page, 'sold-bill')
})

const RECORDS = { file: 'e2e/inPage/records.ts', name: 'recordServices' }
const LONG_NAME =
  'Family pack of assorted cream biscuits with vanilla filling and a free tin, festival edition'

test('free goods of a new supplier, a photo and a new category are taken without a network', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice()
  const { page } = office
  const other = await OtherDevice.signIn(await openShop(office))
  const biscuits = await stockProduct(page, LONG_NAME, 120_001, {
    barcode: codeOf(1),
    average_cost: 12_345.5,
  })
  await other.push([other.sale(biscuits, 1)])
  // The sale made elsewhere brings the stock to a round 120,000 and leaves a bill, which the end
  // of the test opens.
  await expect.poll(() => localStock(page, biscuits)).toBe(120_000)
  await button(page, /^Open Products/).click()
  await button(page, 'Add stock').click()
  await scanForStock(page, codeOf(1))

  office.network.cut()
  // There is no network, so the supplier exists on this device only. The bill is tied to it
  // through the value returned here.
  const supplier = await useService(
    page,
    RECORDS,
    'addSupplier',
    'Ceylon Biscuit and Confectionery Distributors',
  )
  await useService(page, RECORDS, 'addBill', supplier, 12_500_000)
  await button(page, /^Add product photo/).click()
  // The wait has to begin before the click that opens the file chooser, or the event could be
  // missed.
  const choosing = page.waitForEvent('filechooser')
  await button(page, 'Upload').click()
  await (await choosing).setFiles({ name: 'tin.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await button(page, 'View product photos').click()
  await looksRight(page, 'stock-photos')
  await page.keyboard.press('Escape')
  await page.getByRole('combobox', { name: 'Supplier' }).click()
  await page.getByRole('option', { name: /^Ceylon/ }).click()
  await page.getByText('+ Free', { exact: true }).click()
  await looksRight(page, 'free-issue')
  await typeInto(page.getByLabel('Free quantity *'), '30000')
  await button(page, 'Add free issue Stock').click()

  await scanForStock(page, codeOf(1))
  // Free goods lower the average: 120,000 pieces at 12,345.50 spread over 150,000 give 9,876.40.
  await expect(page.getByText('Avg Cost: Rs. 9,876.40')).toBeVisible()
  await page.getByText('− Remove').click()
  await button(page, 'Add category').click()
  await page.keyboard.type('Expired\n')
  // A category that has just been added is also chosen, so the removal can be booked right away.
  await expect(button(page, 'Expired')).toHaveAttribute('aria-pressed', 'true')
  await looksRight(page, 'long-removal')
  await bookByHand(page, '3')

  office.network.restore()
  // The first two movements, the opening stock and the sale, are left out. The free issue and the
  // removal remain.
  const movements = async () => (await serverRecords(page, 'stock_movements')).slice(2)
  await expect.poll(movements, { timeout: 40_000 }).toHaveLength(2)
  const [{ id: bill_id, supplier_id } = {}] = await serverRecords(page, 'supplier_bills')
  // Without this check a missing supplier could pass the comparison below, where undefined would
  // match undefined.
  expect(supplier_id).toBeGreaterThan(0)
  // Both movements carry the ids that the server gave, though they were booked before supplier and
  // bill had reached it.
  expect(await movements()).toMatchObject([
    { cost: 0, supplier_id, bill_id },
    { stock_remove_category: 'Expired', supplier_id, bill_id },
  ])
  // 120,000 + 30,000 − 3 = 149,997. The photo is now a path that begins with a slash, so it has
  // been uploaded.
  await expect
    .poll(() => serverRecords(page, 'products'), { timeout: 20_000 })
    .toMatchObject([{ stock: 149_997, supplier_id, product_images: [expect.stringMatching(/^\//)] }])

  // The till has not been loaded yet.
  await scanForStock(page, codeOf(1))
  // The bill has to open from the products screen, where nothing has yet loaded the till's own
  // code.
  await button(page, 'View Bill').click()
  await expect(page.getByRole('dialog', { name: /^Bill #/ })).toContainText('TotalRs. 150')
})
