/*
 * Tests barcode stickers from the moment a product waits for them until they are printed, recorded
 * and recalled. A simulated USB printer in the page collects the bytes it receives, and the names
 * in them show which labels came out. Deliveries and designs are made by calling the application's
 * services inside the page, and a further signed-in device changes data through the server. The
 * first test prints by hand across two devices with the network gone, the second lets the computer
 * print by itself. In both, the printer is plugged in before the shop is opened.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { plugInPrinter } from './support/printer'
import { addBranch, goToBranch, openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { useService } from './support/till'

const STICKERS = { file: 'e2e/inPage/stickers.ts', name: 'stickerServices' }
const use = (page: Page, service: string, ...given: unknown[]) =>
  useService(page, STICKERS, service, ...given)
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const card = (page: Page, name: string) => page.getByRole('checkbox', { name: `Select ${name} for barcode` })
const count = (page: Page, name: string) =>
  page.getByRole('button', { name: `Edit sticker count for ${name}:` })

/** The name on every label that came out since the page was loaded. */
async function labelsOf(page: Page): Promise<string[]> {
  // In ZPL, ^FD begins the text of a field, so "^FDTea" yields "Tea". Without a match there is
  // null, which becomes an empty list. Only the four names listed here are recognised, so a new
  // product name has to be added.
  const bytes = await page.evaluate(() => window.usbPrinter.jobs.flat())
  return (
    Buffer.from(bytes)
      .toString()
      .match(/(?<=\^FD)(Soap|Tea|Rice|Sample)/g) ?? []
  )
}

/**
 * The design uses ZPL, which labelsOf needs in order to find the names as text.
 */
async function setUp(page: Page) {
  await use(page, 'chooseLabelPrinter')
  return use(page, 'saveDesign', { template_name: 'Shelf', print_protocol: 'zpl_latin' })
}

/**
 * The name serves as local_id too, so the ids come back under it, as in ids.Soap. The given fields
 * are spread last and override the defaults.
 */
async function addProducts(other: OtherDevice, products: Record<string, object>) {
  return other.push(
    Object.entries(products).map(([name, fields]) => ({
      entity: 'product',
      action: 'create',
      local_id: name,
      data: { product_name: name, selling_price: 150, cost_price: 100, ...fields },
    })),
  )
}
const waiting = (count: number) => ({ barcode_sticker_status: 'pending', barcode_sticker_count: count })

test('the stickers of a delivery are printed without a network, leave every device, and are recalled', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice('till')
  const phone = await newDevice('phone')
  const { page } = office
  await plugInPrinter(page)
  const shop = await openShop(office)
  const other = await OtherDevice.signIn(shop)
  const ids = await addProducts(other, { Soap: { initial_stock: 5 }, Tea: waiting(1), Sample: waiting(2) })
  const { template } = Object(await setUp(page))
  await signIn(phone, shop)
  // The phone stays on this list for the rest of the test, to show what reaches it from the
  // office.
  await button(phone.page, 'Open Barcode Printing').click()
  await button(page, 'Open Products').click()
  await button(page, 'Print Barcodes').click()
  await expect(card(page, 'Tea')).toBeChecked()
  await expect(card(page, 'Sample')).toBeChecked()
  await other.push([
    { entity: 'product', action: 'update', entity_id: ids.Sample, data: { selling_price: 0 } },
  ])
  await expect(page.getByText('Set sale price above 0 to print')).toBeVisible()
  // The service worker must be in place before the network goes, as the page has to carry on
  // without it.
  await page.evaluate(() => navigator.serviceWorker.ready)

  office.network.cut()
  await use(page, 'deliver', ids.Soap, 3)
  await card(page, 'Soap').check()
  // This raises Tea from 1 to 2. With the 3 that the delivery of Soap brought, 5 stickers are due.
  await button(page, 'Increase stickers for Tea').click()
  await looksRight(page, 'stickers')
  await page.evaluate(() => Object.assign(window.usbPrinter, { fault: 'held' }))
  // The 3 counts chosen products, not stickers. Sample is among them but is skipped for its price
  // of 0, and while the printer is held nothing may leave the list.
  await button(page, 'Print (3)').click()
  await expect(
    page.getByText('Skipped 1 item(s). Sample: set a sale price greater than 0 before printing'),
  ).toBeVisible()
  await expect(count(page, 'Soap')).toHaveText('3')
  expect(await labelsOf(page)).toEqual([])

  // A sale elsewhere, of which this device has not heard when it prints.
  await other.push([other.sale(ids.Soap, 2)])
  await page.evaluate(() => Object.assign(window.usbPrinter, { fault: '' }))
  await button(page, 'Print (3)').click()
  await expect(page.getByText(/^Printed 5 stickers — BATCH-V2-/)).toBeVisible()
  expect(await labelsOf(page)).toEqual(['Soap', 'Soap', 'Soap', 'Tea', 'Tea'])
  // The office is still cut off, so the phone cannot know of the print yet. Seeing Tea here gives
  // meaning to its disappearance below.
  await expect(card(phone.page, 'Tea')).toBeVisible()
  office.network.restore()
  await expect(card(phone.page, 'Tea')).toBeHidden({ timeout: 60_000 })
  // 5 in stock, 3 delivered offline and 2 sold elsewhere make 6. Printing with outdated figures
  // must not undo that sale.
  await expect.poll(() => use(phone.page, 'stockOf', ids.Soap), { timeout: 60_000 }).toBe(6)
  await expect(card(phone.page, 'Soap')).toBeHidden()

  await button(page, 'Barcode batch history').click()
  await expect(page.getByText('2 items · 5 stickers printed')).toBeVisible()
  await looksRight(page, 'sticker-history')
  await button(page, /^View batch/).click()
  await page.getByRole('checkbox', { name: 'Select Soap for batch actions' }).check()
  await button(page, 'Recall Selected').click()
  await expect(page.getByText('1 item returned to pending.')).toBeVisible()
  await looksRight(page, 'sticker-batch')
  // The recall brings back the whole printed number, and the phone hears of it as well.
  await expect(count(phone.page, 'Soap')).toHaveText('3')

  // The design is changed elsewhere while this screen stands open.
  const text = { id: 'a', type: 'custom_text', content: 'Sample', x: 1, y: 1, width: 28, height: 4 }
  await use(phone.page, 'saveDesign', { ...template, elements: [text] })
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await card(page, 'Soap').check()
  await button(page, 'Print (1)').click()
  // The page was not reloaded, so the first five labels are still in the list and are cut off. The
  // new ones bear the design's fixed text instead of "Soap", which proves that the changed design
  // was used.
  await expect.poll(async () => (await labelsOf(page)).slice(5)).toEqual(['Sample', 'Sample', 'Sample'])
})

test('automatic printing prints what is new, and never the list that a reload or another branch brings', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice('till')
  const { page } = office
  await plugInPrinter(page)
  const shop = await openShop(office)
  const other = await OtherDevice.signIn(shop)
  // Tea is already waiting before automatic printing is switched on. It is the list that must
  // never print by itself.
  const ids = await addProducts(other, { Soap: {}, Tea: waiting(4), Rice: {} })
  await addBranch(office, 'Galle')
  await setUp(page)
  await button(page, 'Open Barcode Printing').click()
  await expect(card(page, 'Tea')).toBeVisible()
  await button(page, /^Labels · USB detected/).click()
  await page.getByRole('switch', { name: 'Auto print on this computer' }).check()
  await looksRight(page, 'sticker-printer')
  await button(page, 'Close printer menu').click()

  /** Nothing tells when the first look was taken, and a delivery before it is left alone: so one more follows. */
  async function deliverUntilPrinted(name: string) {
    // A try that brings no label within 5 seconds delivers once more, so the number of labels is
    // not known in advance and only the name is checked.
    await expect(async () => {
      await use(page, 'deliver', ids[name], 1)
      await expect.poll(() => labelsOf(page), { timeout: 5_000 }).toContain(name)
    }).toPass({ timeout: 60_000 })
    await expect(card(page, name)).toBeHidden()
    expect(await labelsOf(page)).not.toContain('Tea')
  }
  await deliverUntilPrinted('Soap')
  // A changed number on an old entry is not a new delivery and must not start a print either.
  await button(page, 'Increase stickers for Tea').click()
  await deliverUntilPrinted('Rice')
  await page.reload()
  await button(page, 'Open Barcode Printing').click()
  await expect(count(page, 'Tea')).toHaveText('5')
  // The reload emptied the printer's record, so Soap has to come out anew to be found.
  await deliverUntilPrinted('Soap')
  await button(page, 'Back to previous page').click()
  await goToBranch(office, shop.branch, 'Galle')
  await goToBranch(office, 'Galle', shop.branch)
  await button(page, 'Open Barcode Printing').click()
  await expect(count(page, 'Tea')).toHaveText('5')
  // Rice is used because Soap is already in the record since the reload, and would be found
  // without any new print.
  await deliverUntilPrinted('Rice')
})
