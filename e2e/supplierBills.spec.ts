/*
 * Follows one supplier through two signed-in browsers: the first enters supplier, bill, product
 * and a second stock-in with its network cut, the second watches. After the network returns, both
 * must show the same figures and the server must hold one linked supplier, bill and product. Each
 * stage starts from the amounts the one before left (1,000 billed, then 400, 700 and 850 of goods
 * entered), so the order of steps matters. Payments, a smaller bill and its deletion then bring
 * the debt back to zero.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords, useService } from './support/till'

const RECORDS = { file: 'e2e/inPage/records.ts', name: 'recordServices' }
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
/**
 * Without exact, a name matches any part of a label and ignores case; the forms below tell 'Bill
 * Amount *' from 'Bill amount *'.
 */
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const region = (page: Page, name: string) => page.getByRole('region', { name, exact: true })

/** Back to the home page, however many steps that takes, and from there to another. */
async function goTo(page: Page, name: string) {
  const tile = page.getByRole('button', { name: `Open ${name}`, exact: true })
  // Each try takes at most one step back. If the tile is still out of reach, its click gives up
  // after two seconds and the next try goes back once more.
  await expect(async () => {
    if (!(await tile.isVisible())) await button(page, /^Back/).click({ timeout: 2_000 })
    await tile.click({ timeout: 2_000 })
  }).toPass()
}

async function choose(page: Page, name: string, option: string | RegExp) {
  await page.getByRole('combobox', { name, exact: true }).click()
  await page.getByRole('option', { name: option }).click()
}

test('supplier, bill, product and stock-in made offline arrive linked and once, and their figures agree', async ({
  newDevice,
}) => {
  test.setTimeout(300_000)
  const [office, other] = [await newDevice(), await newDevice()]
  const { page } = office
  const shop = await openShop(office)
  await signIn(other, shop)
  const account = { account_name: 'Bank', account_type: 'Asset', status: 'active' }
  // The result is read by local_id; this bank is what the payments further down are made from.
  const { bank } = await (await OtherDevice.signIn(shop)).push([
    { entity: 'account', action: 'create', local_id: 'bank', data: account },
  ])
  await button(other.page, 'Open Supplier Bills').click()
  await button(page, 'Open Suppliers').click()
  await expect(page.getByText('No Suppliers Found')).toBeVisible()
  // Waits for an active service worker while there is still a network to install it from.
  await page.evaluate(() => navigator.serviceWorker.ready)

  office.network.cut()
  await button(page, 'Add Supplier').click()
  await typeInto(field(page, 'Supplier Name *'), 'Lanka Soap')
  await button(page, 'Save Supplier').click()
  await button(page, /Lanka Soap/).click()
  await button(page, 'Actions').click()
  await page.getByRole('menuitem', { name: 'Add Supplier Bill' }).click()
  await typeInto(field(page, 'Description'), 'Evening lorry')
  // The newline is typed as Enter, so this submits an amount that is no number.
  await field(page, 'Bill Amount *').pressSequentially('ten\n')
  await expect(page.getByText('Please enter a valid bill amount')).toBeVisible()
  // Listens before the click, or the event could pass unheard.
  const chooser = page.waitForEvent('filechooser')
  await button(page, 'Upload Photos').click()
  await (await chooser).setFiles({ name: 'bill.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await expect(page.getByRole('dialog').getByRole('img')).toBeVisible()
  await typeInto(field(page, 'Bill Amount *'), '1000')
  await looksRight(page, 'bill-form')
  // A held key.
  await field(page, 'Bill Amount *').evaluate((input: HTMLInputElement) => {
    // The five submits run in one go, before the page can redraw or disable anything. A second
    // bill would break the next check, whose locator must match a single button.
    for (let press = 0; press < 5; press++) input.form?.requestSubmit()
  })
  await expect(button(page, /Bill-01/)).toContainText('Evening lorry')

  await goTo(page, 'Products')
  await button(page, /Add Product/)
    .first()
    .click()
  await typeInto(page.getByRole('combobox', { name: 'Supplier', exact: true }), 'Lanka')
  await page.getByRole('option', { name: 'Lanka Soap' }).click()
  await typeInto(page.getByRole('combobox', { name: 'CATEGORY' }), 'Bath')
  await typeInto(page.getByRole('combobox', { name: /Item Name/ }), 'Soap')
  await typeInto(page.getByLabel('Stock quantity', { exact: true }), '4')
  await typeInto(page.getByLabel('Total Cost', { exact: true }), '400')
  await typeInto(page.getByLabel('Sale Price', { exact: true }), '150')
  await page.getByLabel('Sale Price', { exact: true }).press('Enter')
  await expect(region(page, 'Supplier bill summary')).toContainText('600')

  await goTo(page, 'Products')
  const stock = page.getByTitle('Click to adjust stock')
  const bar = page.getByRole('dialog').getByRole('region', { name: 'Supplier bill summary' })
  // For a moment after it has closed, the cards take no press.
  const openStock = () =>
    expect(async () => {
      // A retry must not click the card again while the dialog already covers it.
      if (!(await page.getByRole('dialog').isVisible())) await stock.click({ timeout: 2_000 })
      await expect(field(page, 'Quantity *')).toBeVisible({ timeout: 2_000 })
    }).toPass()
  await openStock()
  await choose(page, 'Supplier', 'Lanka Soap')
  await expect(bar).toContainText('600')
  await typeInto(field(page, 'Quantity *'), '3')
  await field(page, 'Quantity *').press('Enter')
  await expect(stock).toContainText('7')

  // Set before the network returns, so that it is in place for the first request that goes out.
  // Sending again must not store anything twice.
  office.network.loseNextAnswer()
  office.network.restore()
  await button(other.page, /Bill-01.*Lanka Soap/).click({ timeout: 60_000 })
  // Checks the watching device first, then the dialog on the entering one, and closes that dialog
  // for the steps that follow. Two stock-ins of one product still count as one added item.
  const expectEntered = async (cost: string, rest: string) => {
    const status = region(other.page, 'Bill Status')
    await expect(status).toContainText(`Total Added Cost:Rs. ${cost}Difference:Rs. -${rest}`, {
      timeout: 40_000,
    })
    await openStock()
    await expect(bar).toContainText(new RegExp(`Added Items1Balance AmountRs.? ${rest}`))
    await page.keyboard.press('Escape')
  }
  // 4 pieces for 400 make 100 each, so 3 more add 300: 700 entered, 300 of the 1,000 left.
  await expectEntered('700', '300')
  const [suppliers, bills, products, movements] = await Promise.all(
    ['suppliers', 'supplier_bills', 'products', 'stock_movements'].map(kind => serverRecords(page, kind)),
  )
  const supplier_id = suppliers?.[0]?.id
  const links = { supplier_id, bill_id: bills?.[0]?.id, product_id: products?.[0]?.id }
  expect(suppliers).toHaveLength(1)
  // An array here must also match in length, so a doubled bill or photo fails.
  expect(bills).toMatchObject([{ supplier_id, bill_images: [expect.stringContaining('/upload/')] }])
  expect(products).toMatchObject([{ supplier_id, stock: 7 }])
  expect(movements).toMatchObject([links, links])

  // The second stock-in now costs 3 × 150 = 450, and with the first 400 that makes 850 for 7
  // pieces, or 121.43 each.
  await useService(page, RECORDS, 'correctCost', 150)
  await expectEntered('850', '150')
  expect((await serverRecords(page, 'products')).at(-1)?.average_cost).toBeCloseTo(850 / 7)
  await openStock()
  await expect(page.getByText('Avg Cost: Rs. 121.43')).toBeVisible()
  await page.getByText('− Remove').click()
  // So soon after the opening, an Enter without a typed quantity would pass for a scanner's second one.
  await field(page, 'Quantity *').clear()
  await typeInto(field(page, 'Quantity *'), '1')
  await field(page, 'Quantity *').press('Enter')
  // The figures stay the same after a removal, so only this line shows that it has arrived;
  // without it the next check could pass on the old state.
  await expect(other.page.getByText('REMOVED', { exact: true })).toBeVisible({ timeout: 40_000 })
  await expectEntered('850', '150')
  await looksRight(other.page, 'bill-details')
  await other.page.keyboard.press('Escape')

  await goTo(other.page, 'Suppliers')
  await goTo(page, 'Suppliers')
  await button(page, /Lanka Soap/).click()
  // Takes the three amounts in the order the summary shows them, where owed is unpaid less
  // pending. The other device's list shows just the last.
  const expectOwed = async (...[unpaid, pending, owed]: string[]) => {
    await expect(region(page, 'Account summary').getByText(/^Rs\./)).toHaveText(
      [unpaid, pending, owed].map(amount => `Rs. ${amount}`),
    )
    await expect(button(other.page, /Lanka Soap/)).toContainText(`Rs. ${owed}`, { timeout: 40_000 })
  }
  const act = async (payment: RegExp, action: string) => {
    await button(page, payment).click()
    await page.getByRole('menuitem', { name: action }).click()
  }
  // The pending 300 lowers what is owed to 700 but not the unpaid 1,000; the cancelled 50 counts
  // in neither.
  await useService(page, RECORDS, 'pay', 'Lanka Soap', bank, 300, 'Pending')
  await useService(page, RECORDS, 'pay', 'Lanka Soap', bank, 50, 'Cancelled')
  await expect(button(page, /Cancelled/)).toBeVisible()
  await expectOwed('1,000', '300', '700')
  await looksRight(page, 'supplier-account')
  await act(/Payment.*Pending/, 'Mark as paid')
  await button(page, 'Mark as paid').click()
  await expectOwed('700', '0', '700')
  await act(/Payment.*Completed/, 'Edit payment')
  await typeInto(field(page, 'Amount *'), '400')
  await field(page, 'Amount *').press('Enter')
  await expectOwed('600', '0', '600')
  await act(/Payment.*Completed/, 'Delete payment')
  await button(page, /^Delete$/).click()
  await expectOwed('1,000', '0', '1,000')

  await button(page, /Bill-01/).click()
  await button(page, 'Edit supplier bill').click()
  // Equal to the goods entered, so the difference is zero and the bill counts as completed.
  await typeInto(field(page, 'Bill amount *'), '850')
  await button(page, 'Save changes').click()
  await expect(region(page, 'Bill Status')).toContainText('COMPLETED')
  await expectOwed('850', '0', '850')
  await button(page, 'Delete supplier bill').click()
  // The stock-ins of 4 and 3, and the removal of 1.
  await expect(page.getByText('This bill has 3 stock line(s) linked.')).toBeVisible()
  await button(page, 'Delete bill').click()
  await expectOwed('0', '0', '0')
  await expect(page.getByRole('dialog')).toBeHidden()
})
