import type { Page, TestInfo } from '@playwright/test'
import { type Printed, readEscPos } from '../../outside/printer/readEscPos'
import { toPng } from '../../outside/printer/toPng'
import { installUsbPrinter } from '../../outside/printer/usbPrinter'
import { expect } from './test'

/** From the next page load on the browser knows a receipt printer. */
export const plugInPrinter = (page: Page) => page.addInitScript(installUsbPrinter, {})

/** From the home page to the printer settings, where the plugged-in printer becomes the one for receipts. */
export async function choosePrinter(page: Page): Promise<void> {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).press('Enter')
  await press('Open Printer Settings')
  await page.locator('summary', { hasText: 'Add USB printer' }).press('Enter')
  await press('Add USB…')
  await page.getByLabel('Printer name').fill('Counter')
  await page.keyboard.press('Enter')
  const choice = page.getByRole('combobox', { name: 'Receipt printer' })
  await expect(choice).toBeEnabled()
  await choice.press('Enter')
  await page.getByRole('option', { name: 'Counter (USB) — connected' }).press('Enter')
  await press('Back to dashboard')
}

/** All that came out of the printer since the page was loaded. */
export async function paperOf(page: Page): Promise<Printed> {
  const jobs = await page.evaluate(() => window.usbPrinter.jobs)
  return readEscPos(Uint8Array.from(jobs.flat()))
}

/** The slips as pictures, beside the report of the test. */
export async function attachPaper(info: TestInfo, { slips }: Printed): Promise<void> {
  for (const [index, slip] of slips.entries())
    await info.attach(`receipt ${index + 1}`, { body: toPng(slip), contentType: 'image/png' })
}
