/*
 * Takes a supplier from creation to deletion on one device while a phone keeps the same list open.
 * Creation, a rename and a bill happen with the network cut; the phone must then show them without
 * being reloaded. A further edit is left open across the reconnection, to be saved once the
 * supplier has reached the server.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { billFrom, serverRecords } from './support/till'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

test('a supplier made, edited and billed without a network arrives once, and open lists follow', async ({
  newDevice,
}) => {
  // Triples the time limit, as the wait for the phone alone may take 40 seconds.
  test.slow()
  const [office, phone] = [await newDevice(), await newDevice('phone')]
  const { page } = office
  await signIn(phone, await openShop(office))
  // Both lists are open and empty before the network is cut, so what the phone shows later has
  // come to it through the server.
  for (const device of [office, phone]) {
    await button(device.page, 'Open Suppliers').click()
    await expect(device.page.getByText('Start by adding your first supplier')).toBeVisible()
  }
  await looksRight(page, 'suppliers-empty')

  office.network.cut()
  await button(page, 'Add Supplier').click()
  await field(page, 'Supplier Name *').press('Enter')
  await expect(page.getByText('Supplier name is required')).toBeVisible()
  await typeInto(field(page, 'Supplier Name *'), 'Lanka Soap')
  await button(page, '30 days').click()
  await page.getByRole('combobox', { name: 'Bank Name' }).click()
  await page.getByRole('option', { name: 'Sampath Bank' }).click()
  // Picking a bank must move the focus here, since the number is then typed at the keyboard
  // without a click. Its leading zeros must survive as far as the phone.
  await expect(field(page, 'Account Number *')).toBeFocused()
  await page.keyboard.type('001234')
  await looksRight(page, 'supplier-form')
  await button(page, 'Save Supplier').click()

  await button(page, /Lanka Soap/).click()
  await button(page, 'Edit supplier').click()
  await typeInto(field(page, 'Supplier Name *'), 'Lanka Soap Works')
  await button(page, 'Update Supplier').click()
  await expect(page.getByText('Sampath Bank · 001234')).toBeVisible()
  // Waits for the form to close, so that Back is pressed on the page and not behind a dialog.
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  const row = button(page, /Lanka Soap Works/)
  await expect(row).toContainText('Rs. 0')
  await billFrom(page, 'Lanka Soap Works', 12_500)
  await expect(page.getByRole('region', { name: 'Need to Pay' })).toContainText('Rs. 12,500')

  // The server's id comes while the supplier is open.
  await row.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  // Typed but not saved when the network returns: the row must stay the current one and the save
  // must still reach the same supplier.
  await typeInto(field(page, 'Phone Number'), '081 222 3344')
  office.network.restore()
  const rowOnPhone = button(phone.page, /Lanka Soap Works/)
  await expect(rowOnPhone).toContainText('Rs. 12,500', { timeout: 40_000 })
  await expect(row).toHaveAttribute('aria-current', 'true')
  await button(page, 'Update Supplier').click()
  await expect(rowOnPhone).toContainText('081 222 3344')
  await looksRight(page, 'suppliers')

  const suppliers = await serverRecords(page, 'suppliers')
  // The one-element list also proves that no second supplier was stored, and the bill below must
  // carry this supplier's server id.
  expect(suppliers).toMatchObject([{ supplier_name: 'Lanka Soap Works', payment_terms: '30' }])
  expect(await serverRecords(page, 'supplier_bills')).toMatchObject([{ supplier_id: suppliers[0]?.id }])
  await rowOnPhone.tap()
  await button(phone.page, 'Edit supplier').tap()
  await expect(field(phone.page, 'Account Number *')).toHaveValue('001234')
  await button(phone.page, 'Cancel').tap()

  // Holding a row offers its actions, and letting go does not open it.
  await row.hover()
  // The button stays down until the menu shows, which makes it a long press and not a click.
  await page.mouse.down()
  await expect(page.getByRole('menu')).toBeVisible()
  await page.mouse.up()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await button(page, 'Delete').click()
  await expect(phone.page.getByText('No Suppliers Found')).toBeVisible()
})
