/*
 * Follows the dashboard that fills the empty cart through a shift: bills, an expense and a held
 * bill, nearly all of it done offline and sent to the server near the end. The steps share one
 * page and one register, so each starts from what the one before left behind, and each has to
 * leave the cart empty for the dashboard to return.
 */
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, sell, serverRecords, stockProduct } from './support/till'

const CODE = '4790000000011'

test('between two customers the empty cart shows the shift, and gives way to the next scan', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const till = await newDevice()
  const { page } = till
  const { keyboard } = page
  page.setDefaultTimeout(30_000)
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()
  const [panel, held, bills, expenses] = [
    page.getByRole('region', { name: 'POS dashboard' }),
    page.getByRole('region', { name: 'Held Bills' }),
    page.getByRole('region', { name: 'Last Bills' }),
    page.getByRole('region', { name: 'Expenses' }),
  ]
  // Types like a scanner, the code followed by Enter, with no field chosen first. Whatever is open
  // has to let the keys through.
  const scan = () => keyboard.type(`${CODE}\n`)

  const shop = await openShop(till)
  const soap = await stockProduct(page, 'Soap', 50_000, { barcode: CODE })
  await registerOf(page).open(1000)
  await button('Open Point of Sale').click()
  await expect(panel).toContainText(shop.business)
  await expect(bills).toContainText('No bills yet on this register.')
  await looksRight(page, 'panel-empty')
  await till.goOffline()

  await test.step('a search finds bills beyond those that are drawn', async () => {
    // Sold first, so the 20 later bills push it out of the part that is drawn. At Rs. 100 each,
    // 12,345 pieces give the Rs. 1,234,500 searched for, an amount no other bill has.
    await sell(page, soap, 12_345)
    for (let bill = 1; bill <= 20; bill++) await sell(page, soap)
    await expect(bills.getByRole('heading')).toContainText('21')
    await expect(button(/Rs. 1,234,500/)).toBeHidden()
    await button('Search last bills').click()
    await keyboard.type('Rs. 1,234,500')
    // One match out of 21 bills, though that bill is not drawn yet: the search covers more than
    // the visible list.
    await expect(bills.getByRole('heading')).toContainText('1/21')
    await keyboard.press('Escape')
    await button('Next 20').click()
    await expect(button(/Rs. 1,234,500/)).toBeVisible()
  })

  await test.step('an expense leaves the drawer, as it was corrected', async () => {
    // Taken before the expense, so that the end can be compared with it: the drawer must be down
    // by the corrected 200, not by 250 or by both together.
    const before = Number(await registerOf(page).expected())
    await button('+ Add').click()
    await page.getByLabel('Amount (Rs.) *').fill('250')
    await page.getByLabel('Notes *').fill('Tea and buns for everybody who unloaded the lorry')
    await keyboard.press('Enter')
    await expenses.getByRole('button', { name: /Shop Expense/ }).click()
    await looksRight(page, 'panel-expense')
    await button('Edit expense').click()
    await page.getByLabel('Amount (Rs.) *').fill('200')
    await keyboard.press('Enter')
    await expect(expenses.getByRole('heading')).toContainText('−Rs. 200')
    expect(await registerOf(page).expected()).toBe(before - 200)
  })

  await test.step('a scan goes through the glance at a held bill, whole', async () => {
    await scan()
    await expect(panel).toBeHidden()
    await button(/Hold bill/).click()
    await page
      .getByRole('textbox', { name: 'Notes' })
      .fill('Gone for her purse, will be back before the shop closes')
    await keyboard.press('Enter')
    await expect(held).toContainText('Gone for her purse')
    await looksRight(page, 'panel-full')
    await button(/Gone for her purse/).click()
    await expect(page.getByRole('dialog', { name: 'Held bill details' })).toContainText('Soap')
    await looksRight(page, 'panel-held')
    // The dialog of the held bill is still open here. The scan has to close it and start a new
    // cart, with no digit lost on the way.
    await scan()
    await expect(page.getByRole('row', { name: 'Soap' })).toBeVisible()
    await button(/^Cash/).click()
    await expect(page.getByText(/Bill #/)).toBeVisible()
    await keyboard.press('Escape')
    // The sale just paid was the scanned one; the held bill must still be there to retrieve.
    await button(/Gone for her purse/).click()
    await button('Retrieve').click()
    await expect(page.getByRole('row', { name: 'Soap' })).toBeVisible()
    await button(/Clear cart/).click()
    await button('Yes, clear it').click()
    await expect(held).toContainText('No held bills right now.')
  })

  // All the work since the network went away is waiting here, and must reach the server once it is
  // back.
  await expect(panel).toContainText(/Offline.*\d+ pending/)
  await till.goOnline()
  await expect(panel).toContainText('All synced', { timeout: 40_000 })
  // A single record with 200 shows that the correction arrived as a change to the expense and not
  // as a second one.
  expect(await serverRecords(page, 'expenses')).toMatchObject([{ amount: 200, payment_method: 'cash' }])
  await expenses.getByRole('button', { name: /Shop Expense/ }).click()
  await button('Delete expense').click()
  await button('Delete').click()
  await expect(expenses).toContainText('No expenses on this register yet.')
})
