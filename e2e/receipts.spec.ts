import { readEscPos } from '../outside/printer/readEscPos'
import { toPng } from '../outside/printer/toPng'
import { installUsbPrinter } from '../outside/printer/usbPrinter'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, stockProduct } from './support/till'

test('a sale is paid, and its receipt comes by itself; without paper in the printer it comes later', async ({
  newDevice,
}, info) => {
  test.slow()
  const till = await newDevice()
  const { page } = till
  await page.addInitScript(installUsbPrinter, {})
  await openShop(till)
  await stockProduct(page, 'Soap', 50)
  await registerOf(page).open(1000)

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Open menu')
  await press('Printer Settings')
  await page.getByText('Add USB printer').click()
  await press('Add USB…')
  await page.getByLabel('Printer name').fill('Counter')
  await page.keyboard.press('Enter')
  await page.getByRole('combobox', { name: 'Receipt printer' }).click()
  await page.getByRole('option', { name: 'Counter (USB) — connected' }).click()
  await page.keyboard.press('Escape')

  const paper = async () => {
    const jobs = await page.evaluate(() => window.usbPrinter.jobs)
    return readEscPos(Uint8Array.from(jobs.flat()))
  }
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
  const first = await paper()
  expect(first).toMatchObject({ slips: [{ isCut: true }], drawerPulses: 1, unknown: [] })
  for (const slip of first.slips)
    await info.attach('receipt', { body: toPng(slip), contentType: 'image/png' })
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
  expect((await paper()).slips).toHaveLength(2)
  await expect.poll(() => registerOf(page).expected()).toBe(1200)

  // What the code on the receipt opens, here beside the application and its offline copy.
  const bill = await page.context().newPage()
  await expect(async () => {
    await bill.goto(`/b/${number}`)
    await expect(bill.getByText('Rs. 100.00')).toBeVisible({ timeout: 1000 })
  }).toPass({ intervals: [1000], timeout: 20_000 })
})
