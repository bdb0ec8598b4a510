/*
 * Prints address labels in a real browser and measures the resulting PDF, so that a label lands on
 * its cell of the paper. The first test takes two signed-in devices through saving offline,
 * sending, and going on at the next free box, then prints a supplier's address and stores the
 * sender. The second uses the standalone page and the app signed out and offline, and records
 * requests to prove that nothing is sent. Both rely on `print`, which catches the page meant for
 * the print dialog and reads its sheets back.
 */
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { billFrom, serverRecords, useService } from './support/till'

const NAME = 'ශ්‍රී ලංකා සමුපකාර තොග වෙළඳ සංස්ථාව සහ පුත්‍රයෝ පෞද්ගලික සමාගම'
const STREET = 'අංක 245/12, ශ්‍රී ධර්මපාල මාවත, පන්සල අසල, දෙවන පටුමග, නව නගරය'
const RECORDS = { file: 'e2e/inPage/records.ts', name: 'recordServices' }
/**
 * PDF measures in points, 72 to an inch of 25.4 mm.
 */
const MM_PER_POINT = 25.4 / 72

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * Whether an address is selected is told by `aria-pressed`, so only such buttons count as rows.
 */
const row = (page: Page, text: string) => page.locator('button[aria-pressed]').filter({ hasText: text })

/** Presses the button, lets Chromium print what reaches the dialog, and reads the pages back in millimetres. */
async function print(page: Page, name: string, picture: string) {
  // The observer has to be in place before the click, as the frame may not stay. The old result is
  // removed first, or the wait below would end at once with the previous print. Each frame found
  // is marked as seen, so that a later print does not take it again.
  await page.evaluate(() => {
    sessionStorage.removeItem('printed')
    const watcher = new MutationObserver(() => {
      const frame = document.querySelector<HTMLIFrameElement>('iframe[title="Label sheet print"]:not(.seen)')
      frame?.classList.add('seen')
      if (frame) sessionStorage.setItem('printed', frame.srcdoc)
    })
    watcher.observe(document.body, { childList: true })
  })
  await button(page, name).click()
  const html = await (await page.waitForFunction(() => sessionStorage.getItem('printed'))).jsonValue()
  // The caught page is laid out in a tab of its own, which leaves the page under test as it was.
  const paper = await page.context().newPage()
  await paper.setContent(html ?? '')
  // Without this wait the text could be measured in a substitute font.
  await paper.evaluate(() => document.fonts.ready)
  // The PDF is written to disk only where `PICTURES` names a folder; otherwise it stays in memory.
  const path = process.env.PICTURES && join(process.env.PICTURES, `${picture}.pdf`)
  // The paper takes the size that the sheet's own styles ask for, so the measured size tests those
  // styles and not a default of the browser.
  const pdf = await getDocument({ data: new Uint8Array(await paper.pdf({ preferCSSPageSize: true, path })) })
    .promise
  await paper.close()
  const pages = Array.from({ length: pdf.numPages }, async (_, place) => {
    // Pages of a PDF are counted from 1.
    const sheet = await pdf.getPage(place + 1)
    // The last two numbers of `transform` are the place of the text, with y counted upwards from
    // the lower edge. Items without `str` are marks in the content and carry no text.
    const texts = (await sheet.getTextContent()).items.flatMap(item =>
      'str' in item
        ? [{ text: item.str, x: item.transform[4] * MM_PER_POINT, y: item.transform[5] * MM_PER_POINT }]
        : [],
    )
    return {
      size: sheet.view.slice(2).map(points => Math.round(points * MM_PER_POINT)),
      boxes: texts.filter(({ text }) => /^BOX \d/.test(text)),
      text: texts.map(({ text }) => text).join(''),
    }
  })
  return Promise.all(pages)
}

test('labels divide the page exactly, and another device goes on at the next box', async ({ newDevice }) => {
  test.slow()
  const [office, store] = [await newDevice(), await newDevice()]
  const { page } = office
  await signIn(store, await openShop(office))
  await useService(page, RECORDS, 'addSupplier', 'Lanka Soap')
  await billFrom(page, 'Lanka Soap', 12_500)
  await button(page, 'Open Address Printing').click()
  await page.getByRole('tab', { name: /A4 Layouts/ }).click()
  await looksRight(page, 'address-guide')
  await button(page, /Apply this layout now/).click()
  await expect(page.getByText('No addresses found.')).toBeVisible()
  await looksRight(page, 'addresses-empty')

  // The address is saved and printed without a network, so both the address and the record of the
  // print have to wait on the device.
  await office.goOffline()
  await button(page, '+ New address').click()
  await page.getByRole('combobox', { name: 'Name / shop name' }).fill(NAME)
  await page.getByRole('combobox', { name: 'street' }).fill(STREET)
  await page.getByRole('combobox', { name: 'city' }).fill('ශ්‍රී ජයවර්ධනපුර කෝට්ටේ')
  await page.getByRole('textbox', { name: 'phone' }).fill('0771234567')
  await button(page, 'Save address').click()
  await row(page, NAME).click()
  await page.getByRole('textbox', { name: 'Box count' }).fill('4')
  const four = await print(page, 'Print', 'four')
  expect(four.map(({ size }) => size)).toEqual([
    [297, 210],
    [297, 210],
  ])
  // Labels have the same inner layout, so the distance between two box numbers is the distance
  // between their cells. As y grows upwards, the lower box is subtracted from the first. Without
  // boxes the distance is 0 and the check fails.
  const expectCells = ([first, beside, below]: { x: number; y: number }[], width: number, height: number) => {
    expect(Math.abs((beside?.x ?? 0) - (first?.x ?? 0) - width)).toBeLessThan(0.3)
    expect(Math.abs((first?.y ?? 0) - (below?.y ?? 0) - height)).toBeLessThan(0.3)
  }
  // Two by two cells on a sheet of 297 × 210 mm are 148.5 × 105 mm each.
  expectCells(four[0]?.boxes ?? [], 148.5, 105)
  // A finished print clears the selection.
  await expect(row(page, NAME)).toHaveAttribute('aria-pressed', 'false')

  // The waits begin before the network returns, or a quick answer could be missed. The store's
  // device needs both: the address itself, and the log that tells how many boxes are printed.
  const sent = ['import', 'print-log'].map(end =>
    page.waitForResponse(answer => answer.url().endsWith(end) && answer.ok(), { timeout: 0 }),
  )
  await office.goOnline()
  await Promise.all(sent)
  await button(store.page, 'Open Address Printing').click()
  await button(store.page, '✓ Got it!').click()
  await row(store.page, NAME).click()
  // Four boxes are printed, so the next is 5. The count starts at 1, and one more makes it 5 to 6.
  await button(store.page, /Start at Box 5/).click()
  await button(store.page, 'Increase box count').click()
  await expect(store.page.getByText('Boxes 5 to 6')).toBeVisible()
  await looksRight(store.page, 'addresses-resuming')
  const [two] = await print(store.page, 'Print', 'two')
  expect([two?.size, two?.boxes.map(({ text }) => text)]).toEqual([
    [210, 297],
    ['BOX 5', 'BOX 6'],
  ])
  const [upper, lower] = two?.boxes ?? []
  // These two lie one below the other, so the lower stands in for the one beside as well: no
  // distance across, and half of 297 mm down.
  if (upper && lower) expectCells([upper, lower, lower], 0, 148.5)

  await page.getByRole('tab', { name: /Suppliers/ }).click()
  await expect(row(page, 'Lanka Soap')).toContainText('Due: Rs. 12,500')
  await row(page, 'Lanka Soap').click()
  await page.getByLabel('Street Address / Landmark *').fill('7 mill road')
  await page.getByLabel('City / District *').fill('galle')
  await looksRight(page, 'address-of-contact')
  await button(page, 'Save & Select for Print').click()
  // What was typed in small letters is saved in capitals, and the address is selected at once.
  await expect(row(page, '7 MILL ROAD, GALLE')).toHaveAttribute('aria-pressed', 'true')
  await button(page, 'Filter').click()
  await button(page, /^8 cells/).click()
  await button(page, 'Fragile sticker').click()
  await button(page, 'URGENT').click()
  await looksRight(page, 'addresses-suppliers')
  await page.getByRole('tab', { name: /Saved/ }).click()
  await row(page, NAME).click()
  await page.getByRole('textbox', { name: 'Set copies for all' }).fill('3')
  const eight = await print(page, 'Print', 'eight')
  // Two selected addresses with three copies each give six boxes, all on one sheet of eight cells.
  // A cell is 210 / 2 = 105 mm wide and 297 / 4 = 74.25 mm high.
  expect(eight.map(({ size, boxes }) => [size, boxes.length])).toEqual([[[210, 297], 6]])
  expectCells(eight[0]?.boxes ?? [], 105, 74.25)
  // The address typed for the label is also stored in the supplier's own record.
  await expect.poll(() => serverRecords(page, 'suppliers')).toMatchObject([{ city: 'GALLE' }])

  const sender = [
    ['Business Name (Sender Details)', 'Perera Parcels'],
    ['Sender Phone 1', '0811234567'],
    ['Sender Phone 2', '0719990001'],
  ] as const
  await button(page, 'Settings').last().click()
  for (const [label, text] of sender) await typeInto(page.getByLabel(label), text)
  await button(page, 'Save Settings').click()
  await button(page, 'Back to dashboard').click()
  await button(page, 'Open Address Printing').click()
  // It comes together with the name of the business.
  await expect(page.getByRole('tab', { name: /Suppliers/ })).toContainText('1')
  // The sender details must still be there after the page was left and opened again.
  await button(page, 'Settings').last().click()
  for (const [label, text] of sender) await expect(page.getByLabel(label)).toHaveValue(text)
})

test('signed out and offline both pages print, send nothing and show markup as text', async ({
  newDevice,
}) => {
  test.slow()
  const device = await newDevice()
  const { page } = device
  const asked: string[] = []
  // Notes each request that carries a sign-in, or asks for the stored addresses or the shop's own
  // script. The list must still be empty at the end of the test.
  page.on('request', request => {
    if (request.headers().authorization || /print-addresses|assets\/shop-/.test(request.url()))
      asked.push(request.url())
  })
  await page.goto('/app/address-printing/')
  await expect(page.getByText('NO ADDRESSES FOUND.')).toBeVisible()
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(loaded.filter(name => /cashier|\/api\//.test(name))).toEqual([])
  // Only a page that the service worker controls can be reloaded without a network, so this has to
  // come before going offline.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 0 })
  await device.goOffline()
  await page.reload()

  // The second name is markup. It has to show up as text in the list, in the suggestions and on
  // paper.
  for (const name of ['first', '<img src=x>']) {
    await button(page, 'NEW ADDRESS').click()
    await page.getByRole('combobox', { name: 'SHOP NAME' }).fill(name)
    await page.getByRole('combobox', { name: 'SHOP NAME' }).press('Enter')
    // Enter leads on from the name, so the street is typed on the bare keyboard to prove where the
    // focus is. The length of the name gives each address its own house number: 5 and 11.
    await expect(page.getByRole('combobox', { name: 'STREET' })).toBeFocused()
    await page.keyboard.type(`${name.length} temple road`)
    await page.getByRole('textbox', { name: 'PHONE' }).press('Enter')
  }
  await row(page, '<IMG SRC=X>').click()
  await button(page, 'Increase copies').click()
  await button(page, 'Delete Address').first().click()
  await button(page, 'DELETE').click()
  await expect(row(page, 'FIRST')).toBeHidden()
  await button(page, 'NEW ADDRESS').click()
  await page.getByRole('combobox', { name: 'SHOP NAME' }).pressSequentially('<im')
  // Choosing a suggestion fills in a saved address, which the form must then report as a possible
  // duplicate.
  await page.getByRole('option', { name: /SRC=X/ }).click()
  await expect(page.getByText('Possible duplicate')).toBeVisible()
  await looksRight(page, 'addresses-standalone')
  const [labels, summary] = await print(page, 'PRINT', 'standalone')
  // The tag can be read in the PDF only if it was printed as text; as an element it would leave
  // none.
  expect(labels?.text).toMatch(/<IMG SRC=X>.*BOX 1 OF 2.*BOX 2 OF 2/)
  expect(summary?.text).toContain('TOTAL BOX: 2')

  await page.goto('/app/')
  await button(page, 'Open address printing').click()
  await button(page, '✓ Got it!').click()
  await row(page, '<IMG SRC=X>').click()
  // The app finds the address saved on the standalone page, and its two printed boxes as well, so
  // it goes on at box 3.
  await button(page, /Start at Box 3/).click()
  await page.getByRole('tab', { name: /Manual/ }).click()
  await page.getByRole('combobox', { name: 'Name / shop name' }).fill('once')
  await button(page, '+ Add to selection').click()
  await looksRight(page, 'addresses-signed-out')
  const [first, second] = await print(page, 'Print', 'signed-out')
  expect(first?.text).toMatch(/<IMG SRC=X>.*BOX 3/)
  expect(second?.text).toContain('ONCE')

  await typeInto(page.getByRole('combobox', { name: 'Name / shop name' }), 'half')
  await button(page, 'Back').click()
  // Staying must keep the half-typed name, which is then printed directly. After that, going back
  // no longer asks.
  await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
  await print(page, 'Print now', 'signed-out-now')
  await button(page, 'Back').click()
  await expect(button(page, 'Open address printing')).toBeVisible()
  expect(asked).toEqual([])
})
