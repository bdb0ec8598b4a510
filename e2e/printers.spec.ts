import { startPrintService } from '../outside/printer/printService'
import { readEscPos } from '../outside/printer/readEscPos'
import { installUsbPrinter } from '../outside/printer/usbPrinter'
import { openShop } from './support/shop'
import { expect, test } from './support/test'

const SLIP = { slips: [{ isCut: true }], unknown: [] }

test('a USB printer and the print helper are set up, and a test slip comes out of each', async ({
  newDevice,
}) => {
  const till = await newDevice()
  const { page } = till
  await page.addInitScript(installUsbPrinter, { isAuthorised: false })
  // Several runs share this computer, and the port of the helper is always the same.
  const helper = await startPrintService()
  await page.route('http://localhost:9753/**', async route => {
    const { pathname } = new URL(route.request().url())
    await route.fulfill({ response: await route.fetch({ url: `http://${helper.address}${pathname}` }) })
  })
  await openShop(till)

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const choose = async (name: string) => {
    await page.getByRole('combobox', { name: 'Receipt printer' }).click()
    await page.getByRole('option', { name }).click()
  }
  await press('Open menu')
  await press('Printer Settings')

  await page.getByText('Add USB printer').click()
  await press('Add USB…')
  await page.getByLabel('Printer name').fill('Counter')
  await page.keyboard.press('Enter')
  await choose('Counter (USB) — connected')
  await press('Test')
  await expect(page.getByText('POS test print sent')).toBeVisible()
  const [job = []] = await page.evaluate(() => window.usbPrinter.jobs)
  expect(readEscPos(Uint8Array.from(job))).toMatchObject(SLIP)

  await page.getByText('Local print server (optional helper)').click()
  await expect(page.getByText('1 printer(s) ready')).toBeVisible()
  await choose('Localhost POS (helper online)')
  await press('Test')
  await expect.poll(() => helper.jobs).toMatchObject([SLIP])
  helper.fault = 'Out of paper'
  await press('Test')
  await expect(page.getByText('POS: Out of paper')).toBeVisible()
  helper.close()
})
