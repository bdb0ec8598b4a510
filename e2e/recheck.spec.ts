/*
 * Takes one bill through warranty, recheck, payment and customer, then a second that reuses what
 * the first one left behind. The recheck setting is switched on at the server before the till is
 * opened. From then on scanning has two meanings: it adds goods while the bill is being made or
 * edited, and moves them to the checked side during a recheck. The end compares the payments and
 * warranties stored on the server with the totals that the scans add up to.
 */
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { openTill, registerOf, serverRecords, stockProduct } from './support/till'

const RICE = 'Keeri Samba rice from the last harvest in Polonnaruwa, hand cleaned'

test('a bill gets a warranty, is checked across a reload, paid, and given its customer', async ({
  newDevice,
}) => {
  test.setTimeout(180_000)
  const till = await newDevice()
  await openShop(till)
  const { page } = till
  await stockProduct(page, 'Fridge', 5, { barcode: '4790001', selling_price: 1_250_000 })
  await stockProduct(page, RICE, 50, { barcode: '4790002' })
  await stockProduct(page, 'Soap', 50, { barcode: '4790003' })
  await registerOf(page).open(1000)
  await page.evaluate(() =>
    fetch('/api/v1/general-settings/pos-page', {
      method: 'PUT',
      headers: {
        Authorization: `Bearer ${localStorage.getItem('tavro_app_token')}`,
        'Content-Type': 'application/json',
      },
      body: JSON.stringify({ recheck_completed_bill: true }),
    }),
  )
  await openTill(page, page.getByRole('region', { name: 'Bill', exact: true }))
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const said = (text: string) => expect(page.getByText(text)).toBeVisible()
  const bill = page.getByRole('table', { name: 'Bill' })
  const panel = page.getByRole('region', { name: 'Recheck completed bill' })
  // An empty code is of use too: Enter on the empty field asks for payment, which is refused until
  // the check is complete.
  async function scan(code: string) {
    await page.getByLabel('Search', { exact: true }).fill(code)
    await page.keyboard.press('Enter')
  }

  await said('Cart is empty')
  // The fridge comes last, and the warranty below lands on it without a line being selected.
  for (const code of ['4790003', '4790002', '4790002', '4790002', '4790001']) await scan(code)
  await expect(bill.getByRole('row', { name: 'Fridge' })).toBeVisible()
  await button('Warranty').click()
  await page.getByText('Custom', { exact: true }).last().click()
  await typeInto(page.getByPlaceholder('Enter number (e.g. 5)'), '5')
  await button('Years').click()
  await said('Warranty "5 years" applied to Fridge')
  // The button now bears the chosen warranty, and opening it again must show the unit that was
  // picked.
  await button('5 years').click()
  await expect(button('Years')).toHaveAttribute('aria-pressed', 'true')
  await looksRight(page, 'warranty')
  await page.keyboard.press('Escape')

  await expect(button('Check items')).toBeVisible()
  await looksRight(page, 'recheck-required')
  await scan('')
  await said('Check the items before choosing payment.')
  await said('Scan or select items to show them in the cart.')
  await scan('4790002')
  // Three scans of the rice are kept as three parts, not just as their sum.
  await said('Recheck: 1+1+1 = 3')
  await typeInto(page.getByLabel('Quantity checked'), '4')
  await page.keyboard.press('Enter')
  await said('Enter a quantity greater than 0 and no more than 3.')
  // A comma is read as a decimal point. Of 1+1+1, the 1.5 takes the first part whole and half of
  // the second, which leaves 0.5+1.
  await typeInto(page.getByLabel('Quantity checked'), '1,5')
  await said('Move 1.5 to Completed. Recheck: 0.5+1 = 1.5.')
  await looksRight(page, 'recheck-quantity')
  await page.keyboard.press('Enter')
  // A single piece needs no question about quantity and moves over at once.
  await scan('4790003')
  await expect(bill.getByRole('row', { name: 'Soap' })).toBeVisible()

  await openTill(page, page.getByRole('region', { name: 'Bill', exact: true }))
  // The list has to match in length as well: the header, the fridge and the rest of the rice. The
  // soap is gone from it, so both the finished and the half-finished check outlived opening the
  // till again.
  await expect(panel.getByRole('row')).toHaveText([/Item Name/, /Fridge/, /0\.5\+1/])
  await looksRight(page, 'recheck')
  await scan('4790003')
  await said('Item not found in the recheck list')
  // This key asks for payment as well and meets the same refusal.
  await page.keyboard.press('.')
  await said('Check the items before choosing payment.')

  // One more of what was checked whole needs no second look.
  await button('Edit bill with keypad').click()
  await expect(bill.getByRole('row', { name: 'Fridge' })).toBeVisible()
  // The same code that was not found in the recheck list now adds a second soap, because the bill
  // is being edited.
  await scan('4790003')
  await button('Resume recheck').click()
  // The added soap has not come back into the list, so one step down from the fridge is the rice.
  await expect(panel.getByRole('row', { selected: true })).toContainText('Fridge')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // 1.5 is the whole rest of the rice, so the fridge is the last line to be checked.
  await typeInto(page.getByLabel('Quantity checked'), '1.5')
  await page.keyboard.press('Enter')
  await panel.getByRole('button', { name: 'Fridge' }).click()
  await said('Recheck complete. Choose payment when ready.')

  // The empty Enter that was refused before now opens the payment.
  await scan('')
  await said('Process Payment')
  await looksRight(page, 'payment-dialog')
  // The bill is paid first and gets its customer afterwards.
  await button('Mobile Payment').click()
  await button('Add customer').click()
  await typeInto(page.getByLabel('Customer name'), 'Nimal Perera')
  await typeInto(page.getByLabel('Mobile number'), '077 12')
  await button('Save customer').click()
  await said('Enter a name and a valid mobile number.')
  await typeInto(page.getByLabel('Mobile number'), '077 123 4567')
  await button('Save customer').click()
  await said('Nimal Perera · 077 123 4567')
  await button('Close').first().click()

  // The next bill asks for a check of its own, the warranty is remembered, and so is the customer.
  await page.getByLabel('Search', { exact: true }).fill('Fridge')
  await page.getByRole('button', { name: /^Fridge/ }).click()
  await expect(button('5 years')).toBeVisible()
  // Gives up the check for this bill, which lets it be paid without a scan.
  await button('Cancel checking').click()
  await page.getByRole('button', { name: /^Cash/ }).click()
  await button('Add customer').click()
  // The number was saved with a leading 0, and +94 is the same number in its international form,
  // so the search must treat the two alike.
  await typeInto(page.getByLabel('Mobile number'), '+94771')
  const saved = page.getByRole('group', { name: 'Saved customers' })
  await expect(saved).toBeVisible()
  // Escape closes the suggestions and leaves the form open for the name typed next.
  await page.keyboard.press('Escape')
  await expect(saved).toBeHidden()
  // Found by the start of the surname and regardless of case.
  await typeInto(page.getByLabel('Customer name'), 'per')
  await looksRight(page, 'sale-customer')
  await saved.getByRole('button', { name: 'Nimal Perera' }).click()
  await page.keyboard.press('Enter')
  await said('Customer saved on this bill.')

  // Counts nothing unless there is exactly one customer, so a second copy made by the second bill
  // would fail the test.
  const booked = async () => {
    const customers = await serverRecords(page, 'customers')
    const sales = await serverRecords(page, 'sales')
    const his = sales.filter(sale => customers.length === 1 && sale.customer_id === customers[0]?.id)
    return his.map(sale => `${sale.payment_method} ${sale.total_amount}`).sort()
  }
  // The first bill is the fridge at 1250000 with three rice and two soap at 100, which makes
  // 1250500. The second is the fridge alone.
  await expect.poll(booked, { timeout: 40_000 }).toEqual(['cash 1250000', 'mobile_payment 1250500'])
  const lines = await serverRecords(page, 'sale_items')
  // One fridge line in each of the two bills.
  expect(lines.filter(line => line.warranty === '5 years')).toHaveLength(2)
})
