/*
 * Tests the label designer in the browser: with mouse and keyboard, with a finger on a phone, and
 * with two devices at the same template. Elements are dragged by pixels and the result is read
 * from the millimetre fields or the CSS. Each test opens its own shop, and its steps depend on
 * each other, since an undo, a save or a conflict refers to what was done just before. Pictures
 * are compared at a few settled points.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { drag, labelElement, openLabelTemplates } from './support/labelDesigner'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'

/**
 * The exact match matters: "Save" would otherwise also find "Saved" and "Save & Close".
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const handle = (page: Page, mode: string) => page.locator(`[data-handle="${mode}"]`)

async function importFile(page: Page, text: string): Promise<void> {
  // The wait starts together with the click, because a file chooser that opens before anyone
  // listens would be missed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Import').click()])
  await chooser.setFiles({ name: 'label.json', mimeType: 'application/json', buffer: Buffer.from(text) })
}

test('a label is designed with mouse and keys, saved, and carried in a file', async ({ newDevice }) => {
  const office = await newDevice()
  const { page } = office
  await openShop(office)
  await openLabelTemplates(page)
  await expect(page.getByText('No templates yet')).toBeVisible()
  await button(page, 'New Template').click()
  await page.getByLabel('Template name').fill('Shelf label')
  await looksRight(page, 'label-designer')
  // At this zoom a millimetre is 10 pixels, so a drag of 30 pixels is a move of 3 mm.
  await page.getByRole('slider', { name: 'Zoom' }).fill('10')

  const [price, y] = [labelElement(page, 'price'), page.getByLabel('Y', { exact: true })]
  await drag(price, 'mouse', 0, -30)
  await expect(y).toHaveValue('9')
  // 150 pixels would be 15 mm and lead from 9 to 24, but the element is held at 13.
  await drag(price, 'mouse', 0, 150)
  await expect(y).toHaveValue('13')
  // One undo takes back the whole drag, from 13 to 9, and not just its last bit.
  await page.keyboard.press('Control+z')
  await expect(y).toHaveValue('9')
  await page.keyboard.press('ArrowDown')
  await expect(y).toHaveValue('9.1')
  await drag(handle(page, 'resize-w'), 'mouse', 90, 0)
  await expect(page.getByLabel('X', { exact: true })).toHaveValue('10')

  await labelElement(page, 'product_name').dblclick()
  await expect(page.getByLabel('Text of Product Name')).toBeFocused()
  await page.keyboard.type('Ceylon tea')
  await page.keyboard.press('Enter')
  // The event is sent to the button directly, without Playwright's checks that it can be reached
  // by the mouse.
  await page.getByTitle('Show right sidebar').dispatchEvent('click')
  await expect(page.getByText('Canvas preview: “Ceylon tea”')).toBeVisible()
  await button(page, 'Save').click()
  await expect(button(page, 'Saved')).toBeDisabled()

  const [download] = await Promise.all([page.waitForEvent('download'), button(page, 'Export').click()])
  const file = await readFile(await download.path(), 'utf8')
  // Cut off after 200 characters, the file is no longer a whole template. The refused import must
  // leave the design untouched, which shows in "Saved" staying disabled.
  await importFile(page, file.slice(0, 200))
  await expect(page.getByText('This file is not a barcode template.')).toBeVisible()
  await expect(button(page, 'Saved')).toBeDisabled()

  // An undo to before the first save makes no second template.
  await button(page, 'Undo').click()
  await button(page, 'Save & Close').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Shelf label' })).toHaveCount(1)

  await button(page, 'New Template').click()
  // The export comes back under another name into a new template, which shows that a file carries
  // a design over.
  await importFile(page, file.replace('Shelf label', 'Jar label'))
  await expect(page.getByLabel('Template name')).toHaveValue('Jar label')
  await labelElement(page, 'product_name').dblclick()
  await page.keyboard.type('Mango jam')
  // Saved while the text is still being typed: the shortcut has to close the text field and keep
  // what is in it.
  await page.keyboard.press('Control+s')
  await expect(page.getByLabel('Text of Product Name')).toBeHidden()
  await expect(button(page, 'Saved')).toBeDisabled()
  // From here on the server cannot be reached, so closing has to report that the template is on
  // this device only, and the list must show it all the same.
  await office.goOffline()
  await button(page, 'Save & Close').click()
  await expect(page.getByText('Saved on this device only')).toBeVisible()
  await expect(page.getByRole('main').getByRole('heading', { level: 3 })).toHaveText([
    'Jar label',
    'Shelf label',
  ])
  // The dialog must be gone before the picture of the list is taken.
  await expect(page.getByRole('dialog')).toBeHidden()
  await looksRight(page, 'label-templates')
})

test('on a phone a finger moves, sizes and turns an element, and Back leaves the designer', async ({
  newDevice,
}) => {
  const phone = await newDevice('phone')
  const { page } = phone
  await openShop(phone)
  await openLabelTemplates(page)
  await button(page, 'New Template').tap()
  await page.getByRole('slider', { name: 'Zoom' }).fill('10')
  const bars = labelElement(page, 'barcode')
  await drag(bars, 'finger', 0, 40)
  await expect(bars).toHaveCSS('top', '90px')
  // 190 pixels narrower leaves 100, which is the 10 mm that the Width field shows further down.
  await drag(handle(page, 'resize-se'), 'finger', -190, 0)
  await expect(bars).toHaveCSS('width', '100px')
  // The handle goes equally far right and down, from above the middle of the element to beside it,
  // which is a quarter turn.
  await drag(handle(page, 'rotate'), 'finger', 52, 52)
  await expect(bars).toHaveCSS('rotate', '90deg')
  await button(page, 'More tools').press('Enter')
  await looksRight(page, 'label-designer-finger')
  // Only the turn is undone; the narrower width from the step before remains.
  await button(page, 'Undo').tap()
  await expect(bars).toHaveCSS('rotate', '0deg')
  await page.getByRole('tab', { name: 'Element' }).tap()
  await expect(page.getByLabel('Width', { exact: true })).toHaveValue('10')
  await expect(page.getByText('Bars exceed the box')).toBeVisible()
  await button(page, 'Save').tap()
  await expect(button(page, 'Saved')).toBeDisabled()
  // Everything is saved by now, so the browser's Back closes the designer without a question and
  // shows the list.
  await page.goBack()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByText('31 × 17 mm · 3 cells · 3 elements')).toBeVisible()
})

test('two devices at one template lose neither design nor default, and a reload asks first', async ({
  newDevice,
}) => {
  const [office, till] = [await newDevice(), await newDevice()]
  const rename = (page: Page, name: string) => page.getByLabel('Template name').fill(name)
  const shop = await openShop(office)
  await openLabelTemplates(office.page)
  await button(office.page, 'New Template').click()
  await button(office.page, 'Save').click()
  await signIn(till, shop)
  await openLabelTemplates(till.page)
  await expect(button(till.page, 'Edit')).toBeVisible()

  // The office still has the designer open after its first save. It renames and saves again, and
  // the till must then open the newer design, not the one it saw first.
  await rename(office.page, 'Office')
  await button(office.page, 'Save').click()
  await expect(button(office.page, 'Saved')).toBeDisabled()
  await button(till.page, 'Edit').click()
  await expect(till.page.getByLabel('Template name')).toHaveValue('Office')
  // The till now saves over the design that the office has open, and also makes the template the
  // default.
  await rename(till.page, 'Till')
  await button(till.page, 'Save & Close').click()
  await button(till.page, 'Set Default').click()
  await expect(till.page.getByText('DEFAULT', { exact: true })).toBeVisible()

  await rename(office.page, 'Office again')
  await button(office.page, 'Save & Close').click()
  // The office's save meets the till's newer one and is asked about it. Going back keeps the
  // designer open with the change unsaved.
  await button(office.page, 'Go back').click()
  // The reload is put off by a timer so that evaluate can return; otherwise it would hang on the
  // page that the browser's question holds up.
  const [question] = await Promise.all([
    office.page.waitForEvent('dialog'),
    office.page.evaluate(() => setTimeout(() => location.reload())),
  ])
  // Dismissing means staying, so the unsaved name is still there to be saved next.
  await question.dismiss()
  await button(office.page, 'Save & Close').click()
  await button(office.page, 'Replace').click()
  await expect(office.page.getByRole('heading', { name: 'Office again' })).toBeVisible()
  // Replacing the design must not undo the default that the till has set in the meantime.
  await expect(office.page.getByText('DEFAULT', { exact: true })).toBeVisible()
})
