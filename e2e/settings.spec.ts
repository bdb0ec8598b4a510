/*
 * Changes settings as a shopkeeper would and checks that they reach the till, the paper and the
 * server. The first test works in the settings dialog with a bill half entered: a new key, a
 * changed keypad and a logo, whose printed dots are then measured, while the bill must survive the
 * reload after saving. The second uses the settings page, where a change the server does not get
 * is put back, and ends with a second device that starts with the shop's choice.
 */
import type { Locator, Page } from '@playwright/test'
import { PNG } from 'pngjs'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { attachPaper, choosePrinter, paperOf, plugInPrinter } from './support/printer'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, serverRecords, stockProduct } from './support/till'

/** A black square on nothing: half as wide as the picture, and as high. */
function logoFile() {
  const picture = new PNG({ width: 120, height: 60 })
  // Only the fourth byte of a pixel, its opacity, is set; the colour bytes stay 0, which is black.
  // The first pixel of the square is x = 30, y = 0, so byte (0 * 120 + 30) * 4 + 3 = 123.
  for (let y = 0; y < 60; y++) for (let x = 30; x < 90; x++) picture.data[(y * 120 + x) * 4 + 3] = 255
  return { name: 'logo.png', mimeType: 'image/png', buffer: PNG.sync.write(picture) }
}

async function middleOf(key: Locator) {
  // An element that is not visible has no box, and the result is then 0, 0. A key at x = 10 that
  // is 40 wide gives x = 30.
  const { x = 0, y = 0, width = 0, height = 0 } = (await key.boundingBox()) ?? {}
  return { x: x + width / 2, y: y + height / 2 }
}

async function dragByFinger(page: Page, key: Locator, target: Locator) {
  // Hovering scrolls the key into view. It must come before the measuring, because scrolling moves
  // both boxes. The target is not scrolled to, so it has to be on the screen as well.
  await key.hover()
  const [from, to] = [await middleOf(key), await middleOf(target)]
  // Touches go through the browser's debugging protocol, which works in Chromium only. The closing
  // touchEnd has to carry no points, as no finger is left on the screen.
  const screen = await page.context().newCDPSession(page)
  await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [from] })
  await screen.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [to] })
  await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

test('in the middle of a bill the shopkeeper adds a key, moves others and gives the receipt a logo', async ({
  newDevice,
}, info) => {
  test.slow()
  const till = await newDevice()
  const { page } = till
  const dialog = page.getByRole('dialog', { name: 'Settings', exact: true })
  const button = (name: string, within: Page | Locator = page) =>
    within.getByRole('button', { name, exact: true })
  const tab = (name: string) => dialog.getByRole('tab', { name }).click()
  // Clicking Stay needs the question to appear, so this fails if Escape closes the dialog despite
  // unsaved changes. The dialog stays open afterwards.
  async function tryToLeave() {
    await page.keyboard.press('Escape')
    await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
  }
  const soap = page.getByRole('table', { name: 'Bill' }).getByRole('row', { name: 'Soap' })
  await plugInPrinter(page)
  await openShop(till)
  await stockProduct(page, 'Soap', 50)
  await registerOf(page).open(1000)
  await choosePrinter(page)
  await page.getByRole('button', { name: /POS/ }).first().click()
  await page.getByPlaceholder(/Search products/).fill('Soap')
  await page.getByText(/Stock: \d+/).click()
  await expect(soap).toBeVisible()

  await button('Settings').click()
  await tab('General')
  await expect(dialog.getByText('Register #')).toBeVisible()
  await looksRight(page, 'settings-general')

  await tab('Custom Buttons')
  await button('Add Custom Button').click()
  await page.getByLabel('Button Label').fill('Ten off')
  await page.getByLabel('Icon (Emoji or Text)').fill('−10')
  await page.getByLabel('Value (What to send').fill('10%')
  await looksRight(page, 'settings-button-form')
  await button('Add Button').click()
  await expect(dialog.getByText('Value: 10%')).toBeVisible()
  await looksRight(page, 'settings-buttons')

  await tab('Keyboard')
  await dragByFinger(page, button('1', dialog), button('5', dialog))
  // The two keys trade places: 5 now stands in the first row where 1 was.
  await expect(dialog.getByRole('group', { name: 'Row 1' })).toHaveText('523+')
  await looksRight(page, 'settings-keyboard')
  await tryToLeave()
  await button('Save Layout').click()
  await button('Close', dialog).click()
  await expect(page.locator('.till-pad__row').first()).toHaveText('523+')
  await expect(button('−10 Ten off')).toBeVisible()
  await expect(soap).toBeVisible()

  await button('Settings').click()
  await tab('Receipt Settings')
  // Left unsaved while the tabs change twice; the text has to be there still when the receipt
  // settings are saved, as the last check on the server shows.
  await typeInto(dialog.getByLabel('Business Name', { exact: true }), 'Perera & Daughters')
  await tab('Keyboard')
  await tryToLeave()
  await tab('Receipt Settings')
  // Start listening before the click, otherwise the chooser could open before anyone waits for it.
  const choosing = page.waitForEvent('filechooser')
  await button('Upload Logo').click()
  await (await choosing).setFiles(logoFile())
  await expect(dialog.getByAltText('Thermal logo preview')).toBeVisible()
  await looksRight(page, 'settings-receipt')
  await dialog.getByLabel('Logo print width').fill('404')
  await button('Save Receipt Settings').click()
  await button('OK').click()
  // Saving loads the page anew under an address with `update=`. The half-entered bill and the
  // keypad must both outlive that.
  await page.waitForURL(/update=/)

  await page.getByRole('button', { name: /POS/ }).first().click()
  await expect(soap).toBeVisible()
  await expect(page.locator('.till-pad__row').first()).toHaveText('523+')
  await page.getByRole('button', { name: /^Cash/ }).click()
  await expect(page.getByText('Receipt sent to the printer.')).toBeVisible()
  // At a print width of 404 the 120 by 60 picture becomes 404 by 202, and its middle half is 202
  // dots wide. A byte of 255 is eight black dots in a row; 202 / 8 = 25.25, and depending on where
  // the square starts at least 24 bytes are full.
  const paper = await paperOf(page)
  await attachPaper(info, paper)
  // The square is 202 dots wide and high: 24 whole bytes and more, in as many rows.
  const black = paper.slips[0]?.dots.rows
    .slice(0, 202)
    .filter(row => row.filter(dots => dots === 255).length >= 24)
  expect(black).toHaveLength(202)
  // An empty row stands in only to satisfy the types, as the length was checked just before. White
  // bytes on the left and on the right are counted and may differ by two at most.
  const [row = new Uint8Array()] = black ?? []
  expect(Math.abs(row.indexOf(255) - row.toReversed().indexOf(255)), 'in the middle').toBeLessThanOrEqual(2)
  await expect.poll(() => serverRecords(page, 'pos_v3_custom_buttons')).toMatchObject([{ value: '10%' }])
  expect(await serverRecords(page, 'business_receipt_settings')).toMatchObject([
    { settings: { business_name: 'Perera & Daughters', logo_data: { width: 404 } } },
  ])
})

test('the settings page keeps what the server takes, and puts back what it never got', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice()
  const { page } = office
  const button = (name: string) => page.getByRole('main').getByRole('button', { name, exact: true })
  const recheck = page.getByRole('switch', { name: 'Recheck completed bill' })
  const skip = page.getByRole('switch', { name: 'Skip cash registry' })
  const shop = await openShop(office)
  await button('Open Settings').click()

  await button('Printer settings').click()
  await expect(page.getByRole('heading', { name: 'Printer settings', exact: true })).toBeVisible()
  await page.goBack()
  await button('Printer settings').click()
  await expect(button('Close')).toBeFocused()
  await page.keyboard.press('Escape')

  await button('POS Page Settings').click()
  await recheck.check()
  // The first switch has to be stored before the network goes, so that only the second one can
  // fail.
  await expect
    .poll(() => serverRecords(page, 'general_settings'))
    .toMatchObject([{ recheck_completed_bill: true }])
  await office.goOffline()
  // `check()` would fail here, since it insists on the switch ending up on, and this one has to
  // fall back.
  await skip.click()
  await expect(page.getByRole('main').getByRole('alert')).toBeVisible()
  await expect(skip).not.toBeChecked()
  await expect(recheck).toBeChecked()
  await looksRight(page, 'settings-page-till')
  await office.goOnline()

  await button('AI Settings').click()
  // Opening one group closes the one before.
  await expect(recheck).toBeHidden()
  await button('Save AI Settings').click()
  await expect(page.getByText('A Gemini API key is required')).toBeVisible()
  await page.getByLabel('Gemini API Key').fill('AIza-not-a-real-key-1234')
  await button('Save AI Settings').click()
  await expect(page.getByText(/^Saved to server for this branch/)).toBeVisible()
  await looksRight(page, 'settings-page-ai')

  await button('More settings').click()
  await button('Open full settings').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()

  await button('General Settings').click()
  await page.getByRole('group', { name: 'Startup page' }).getByRole('button', { name: 'Reports' }).click()
  await page.getByRole('switch', { name: 'Divide net profit' }).check()
  const share = (name: string) => page.getByRole('textbox', { name })
  await share('Share 1 label').clear()
  // Typed key by key, so that saving may happen in the middle of the word. What comes back from a
  // save must not cut the label short.
  await share('Share 1 label').pressSequentially('Share of Ann')
  await share('Share 1 percent').fill('70')
  // The second share is the rest: 100 - 70 = 30.00.
  await expect(share('Share 2 percent')).toHaveValue('30.00')
  await expect(page.getByText('Saving…')).toHaveCount(0)
  await expect(share('Share 1 label')).toHaveValue('Share of Ann')
  await looksRight(page, 'settings-page-general')
  await page.reload()
  const another = await newDevice()
  await signIn(another, shop)
  // The startup page belongs to the shop and not to the device, so the one that has just signed in
  // begins there too.
  for (const { page } of [office, another])
    await expect(page.getByRole('banner').getByRole('heading', { name: 'Reports' })).toBeVisible()
})
