import { startPrintService } from '../outside/printer/printService'
import { readEscPos } from '../outside/printer/readEscPos'
import { installUsbPrinter } from '../outside/printer/usbPrinter'
import { openShop } from './support/shop'
import { expect, test } from './support/test'

test('a new printer is added, chosen and tried out, and so is the print helper', async ({ newDevice }) => {
  const helper = await startPrintService()
  const { page } = await newDevice().then(async till => {
    await till.page.addInitScript(installUsbPrinter, { isAuthorised: false })
    await openShop(till)
    return till
  })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const choose = async (name: RegExp) => {
    await page.getByRole('combobox', { name: 'Receipt printer' }).click()
    await page.getByRole('option', { name }).click()
  }
  await button('Open menu').click()
  await button('Printer Settings').click()

  await page.getByText('Add USB printer').click()
  await button('Add USB…').click()
  await page.getByLabel('Printer name').fill('Counter')
  await page.keyboard.press('Enter')
  await choose(/^Counter \(USB\) — connected/)
  await button('Test').click()
  await expect(page.getByText('POS test print sent')).toBeVisible()
  const [job = []] = await page.evaluate(() => window.usbPrinter.jobs)
  expect(readEscPos(Uint8Array.from(job))).toMatchObject({ slips: [{ isCut: true }], unknown: [] })

  await page.evaluate(
    address => localStorage.setItem('tavro_app_localhost_print_server', address),
    helper.address,
  )
  await page.getByText('Local print server (optional helper)').click()
  await expect(page.getByText('1 printer(s) ready')).toBeVisible()
  helper.close()
})
