/*
 * Takes one batch of seven gift vouchers through a browser: it is created, given a layout,
 * downloaded as a PDF, printed through a popup and sold by a code read from that PDF. The steps
 * form a chain, so a later one relies on the batch, the layout and the open register that earlier
 * ones left behind. In between, a second signed-in device changes the batch's printed mark, and
 * the page has to cope with a list that went stale.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { readPdfCodes } from './support/readPdfCodes'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf } from './support/till'

/**
 * Playwright's own timeout applies where this is not passed; test.slow() stretches the test as a
 * whole, not the single wait.
 */
const patience = { timeout: 40_000 }

/**
 * Without `exact`, a name matches as a part, and 'Print' would find the 'Printed' button too.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })

async function download(page: Page) {
  // The wait starts before the click, since an event that fires before anybody listens is lost.
  const [file] = await Promise.all([
    page.waitForEvent('download', patience),
    button(page, 'Download PDF').click(),
  ])
  return file
}

test('a batch is designed and printed, and a code read from its PDF sells the voucher', async ({
  newDevice,
}) => {
  test.slow()
  const device = await newDevice()
  const { page } = device
  const shop = await openShop(device)
  await registerOf(page).open(1000)
  await button(page, 'Open Gift Vouchers').click()
  await button(page, 'Got it!').click()
  await page.getByText('Bulk generate').click()
  await page.getByLabel('Value (Rs.)').fill('2500')
  await page.getByLabel('Quantity (max 5000)').fill('7')
  await page.getByLabel('Batch name (optional)').fill('New Year')
  await button(page, 'Generate vouchers').click()
  await expect(page.getByText('7 vouchers created')).toBeVisible(patience)

  await tab(page, 'Print layout settings').click()
  // The amount of the batch gets a background by itself.
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage)), patience).toContain('2500.00')
  await looksRight(page, 'studio')
  // The drop point is counted from the target's top left corner, so the amount lands at the edge
  // of the QR code and not on its middle.
  await page
    .getByTitle('Amount', { exact: true })
    .dragTo(page.getByTitle('QR code', { exact: true }), { targetPosition: { x: 2, y: 2 } })
  await expect(page.getByText('Custom layout (you moved a field).')).toBeVisible()
  await button(page, 'Layout Ticket').click()
  await page.getByLabel('Footer message').clear()
  await page.getByLabel('Footer message').pressSequentially('Happy new year')
  // A screenshot is a real PNG, so the logo upload needs no image file on disk.
  const buffer = await button(page, 'Reset layout').screenshot()
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Add logo').click()])
  await chooser.setFiles({ name: 'logo.png', mimeType: 'image/png', buffer })
  await expect(page.getByText('Using the logo you added.')).toBeVisible(patience)
  // The colour is picked while the network is cut and must show at once. 'Rs. 2,500.00 · Mint'
  // further down proves that the choice outlived the cut.
  device.network.cut()
  await button(page, 'Mint').click()
  await expect(button(page, 'Mint')).toHaveAttribute('aria-pressed', 'true')
  device.network.restore()

  await tab(page, 'Print').click()
  await page.getByLabel('Select New Year').check()
  await expect(page.getByText('1 batch · 7 vouchers · 2 pages')).toBeVisible(patience)
  await expect(page.getByText('Rs. 2,500.00 · Mint')).toBeVisible()
  await looksRight(page, 'batch-print')

  // Somebody else has just printed them: a second paper with the same code could be spent by anybody.
  const other = await OtherDevice.signIn(shop)
  const { batches } = await other.askVouchers('batches')
  await other.askVouchers('mark-printed', { batch_id: batches[0].id })
  // A plain click, because download() would wait for a file that a refusal never brings.
  await button(page, 'Download PDF').click()
  await expect(page.getByText('These vouchers were printed or cancelled in the meantime.')).toBeVisible(
    patience,
  )
  // With the mark taken back, the tab is left and entered again before the batch is selected anew.
  await other.askVouchers('mark-printed', { batch_id: batches[0].id, printed: false })
  await tab(page, 'Batches').click()
  await tab(page, 'Print').click()
  await page.getByLabel('Select New Year').check()
  const pdf = await download(page)
  expect(pdf.suggestedFilename()).toMatch(/^gift-vouchers_[\d-]{10}_[\d-]{8}_7-vouchers\.pdf$/)
  // The download has marked the batch as printed, which empties this list; it is found again under
  // 'Printed'.
  await expect(page.getByText('Nothing in this list.')).toBeVisible(patience)
  const codes = await readPdfCodes(await pdf.path())
  expect(new Set(codes).size).toBe(6)

  // Printing would open a dialog outside the page, so the popup's print() is replaced by one that
  // notes its text. The note lies on the opening window, where it can still be read once the popup
  // is gone. A reload would undo the replacement.
  await page.evaluate(() => {
    const open = window.open
    window.open = (...given) => {
      const popup = open(...given)
      if (popup) popup.print = () => Reflect.set(window, 'printed', popup.document.body.textContent)
      return popup
    }
  })
  await button(page, 'Printed').click()
  await page.getByLabel('Select New Year').check()
  await button(page, 'Print').click()
  await expect
    .poll(() => page.evaluate(() => Reflect.get(window, 'printed') ?? ''), patience)
    .toContain('Happy new year')
  // One page left means that the popup has closed after printing.
  await expect.poll(() => page.context().pages().length, patience).toBe(1)

  await tab(page, 'Envelope').click()
  await button(page, 'Envelope colour Red').click()
  await looksRight(page, 'envelope')
  expect((await download(page)).suggestedFilename()).toMatch(/^gift-envelope_/)

  await button(page, 'Back to dashboard').click()
  await button(page, 'Open Point of Sale').click()
  await expect(page.getByText('Cart is empty')).toBeVisible(patience)
  await page.evaluate(
    detail => window.dispatchEvent(new CustomEvent('tavro-pos-barcode', { detail })),
    codes[0],
  )
  // The focus already rests on a choice, so Enter alone completes the sale.
  await expect(page.getByRole('radio', { name: 'No expiry' })).toBeFocused(patience)
  await page.keyboard.press('Enter')
  await expect(page.getByText(`Gift Voucher ${codes[0]}`)).toBeVisible(patience)
})
