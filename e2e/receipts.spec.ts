/*
 * Sells twice on a till with a simulated USB printer, once with paper and once without, then opens
 * the bill's public page. The inner sell leaves the payment message open, so that the test can
 * look at the printing before it goes on. Printed slips add up over the test, which is why the
 * second check expects two.
 */
import { attachPaper, choosePrinter, paperOf, plugInPrinter } from './support/printer'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, stockProduct } from './support/till'

test('a sale is paid, and its receipt comes by itself; without paper in the printer it comes later', async ({
  newDevice,
}, info) => {
  test.slow()
  const till = await newDevice()
  const { page } = till
  await plugInPrinter(page)
  await openShop(till)
  await stockProduct(page, 'Soap', 50)
  await registerOf(page).open(1000)

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await choosePrinter(page)
  // Pays 500 for a piece costing 100, hence the change of Rs. 400.
  const sell = async () => {
    const bar = page.getByPlaceholder(/Search products/)
    await bar.fill('Soap')
    await page.getByText(/Stock: \d+/).click()
    await bar.fill('500') // keys would be dropped so soon after a payment
    await page.getByRole('button', { name: /^Cash/ }).click()
    await expect(page.getByText('Payment Complete')).toBeVisible()
    await expect(page.getByText('Rs. 400').last()).toBeVisible()
  }
  await page.getByRole('button', { name: /POS/ }).first().click()
  await sell()
  await expect(page.getByText('Receipt sent to the printer.')).toBeVisible()
  const first = await paperOf(page)
  expect(first).toMatchObject({ slips: [{ isCut: true }], drawerPulses: 1, unknown: [] })
  await attachPaper(info, first)
  // Takes the captured group and skips the full match. The number must be read before Escape
  // closes the message.
  const [, number] = /Bill #(\w+)/.exec(await page.getByRole('status').getByText('Bill #').innerText()) ?? []
  await page.keyboard.press('Escape')

  await page.evaluate(() => {
    window.usbPrinter.fault = 'noPaper'
  })
  await sell()
  await expect(page.getByText(/Check its paper/)).toBeVisible({ timeout: 30_000 })
  await page.evaluate(() => {
    window.usbPrinter.fault = ''
  })
  await press('Print')
  await expect(page.getByText('Receipt sent to the printer.')).toBeVisible()
  expect((await paperOf(page)).slips).toHaveLength(2)
  // The opening 1000 and two cash sales of 100 make 1200; the change handed back doesn't count.
  await expect.poll(() => registerOf(page).expected()).toBe(1200)

  // What the code on the receipt opens, here beside the application and its offline copy.
  const bill = await page.context().newPage()
  // Loads the page anew in each attempt, and the short inner timeout leaves room for several.
  await expect(async () => {
    await bill.goto(`/b/${number}`)
    await expect(bill.getByText('Rs. 100.00')).toBeVisible({ timeout: 1000 })
  }).toPass({ intervals: [1000], timeout: 20_000 })
})
