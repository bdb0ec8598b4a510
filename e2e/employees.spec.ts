/*
 * Takes an employee from hiring to a raise in pay, and checks what each device and the server hold
 * along the way. The office fills in the wizard online, because the linked staff account is
 * created on the way, and goes offline just before the last click. After the sync, a second till
 * must know the new cashier's PIN well enough to let them start. The raise, the ID card and the
 * product earnings then follow in the office, on the record made before.
 */
import type { Page } from '@playwright/test'
import { everythingStored } from './support/everythingStored'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, newPhone, test } from './support/test'
import { serverRecords } from './support/till'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

test('a cashier who is hired without a network gets a card, and signs in at another till', async ({
  newDevice,
}) => {
  test.slow()
  const [office, till] = [await newDevice(), await newDevice()]
  const { page } = office
  const next = () => button(page, 'Next').click()
  // A screenshot of the page serves as the photo, so no image file is needed. It returns with the
  // crop still open, and the caller confirms it.
  const choosePhoto = async (name: string) => {
    const buffer = await page.screenshot()
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, name).click()])
    await chooser.setFiles({ name: 'photo.png', mimeType: 'image/png', buffer })
    await field(page, 'Zoom').fill('2')
  }
  await signIn(till, await openShop(office))
  await button(page, 'Open Employees').click()
  await expect(button(page, 'Open Add Employee')).toBeVisible()
  await looksRight(page, 'employees-hub')
  await button(page, 'Open Employees').click()
  await button(page, 'Add Your First Employee').click()

  // Pressed with nothing filled in, to see that the step is held back with a reason.
  await next()
  await expect(page.getByText('Enter the employee’s full name.')).toBeVisible()
  await typeInto(field(page, 'Full name *'), 'Asha Perera')
  await choosePhoto('Choose employee photo')
  await looksRight(page, 'employee-crop')
  await button(page, 'Use photo').click()
  await next()
  await page.getByText('Female').click()
  await next()
  // A day has no 25 hours, so this and the leave below are both wrong on purpose.
  await typeInto(field(page, 'Regular hours'), '25')
  await typeInto(field(page, 'Basic pay'), '30000')
  // As rupees, every hour would pay a whole month.
  await typeInto(field(page, 'Leave / month'), '1250')
  // Enter must lead to the first wrong field, and Next later to the second. The new value is typed
  // without clearing, so the old text has to be selected along with the focus.
  await page.keyboard.press('Enter')
  await expect(field(page, 'Regular hours')).toBeFocused()
  await page.keyboard.type('8')
  await next()
  await expect(field(page, 'Leave / month')).toBeFocused()
  await page.keyboard.type('4')
  // 30,000 over 208 hours, which is 26 days of 8 hours, gives 144.23 an hour. One and a half times
  // that is 216.345, shown as 216.34.
  await expect(field(page, 'OT rate')).toHaveAttribute('placeholder', '216.34')
  await looksRight(page, 'employee-pay')
  await next()
  await page.getByRole('checkbox', { name: 'POS cashier' }).check()
  await next()
  await expect(page.getByText('Enter a 4-digit PIN.')).toBeVisible()
  await typeInto(field(page, 'PIN *'), '4711')
  const link = async (account: string) => {
    await page.getByRole('combobox', { name: 'Linked staff *' }).click()
    await page.getByRole('option', { name: account }).click()
  }
  // Choosing the owner's account raises a question first. It is cancelled, and a new account is
  // made instead.
  await link('(owner)')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await button(page, '+ Add staff account').click()
  // The generated number keeps the username and email different from those of other runs.
  const asha = `asha${newPhone()}`
  await typeInto(field(page, 'Email *'), `${asha}@example.lk`)
  await typeInto(field(page, 'Username *'), asha)
  await typeInto(field(page, 'Password *'), 'tea-and-buns')
  await button(page, 'Create').click()
  await expect(page.getByRole('dialog', { name: 'Manage Permissions' })).toContainText(asha)
  await button(page, 'Close permissions').click()
  // The new account must already be chosen when the permissions close, without picking it from the
  // list.
  await expect(page.getByRole('combobox', { name: 'Linked staff *' })).toHaveText(`${asha} (staff)`)
  await looksRight(page, 'employee-access')
  await next()
  await choosePhoto('Choose NIC front photo')
  await button(page, 'Use photo').click()
  // Cut only now, so the employee and the photos wait on the device, while the staff account
  // already exists.
  office.network.cut()
  await page.getByRole('dialog').getByRole('button', { name: 'Add Employee' }).click()
  const card = page.getByRole('article', { name: 'Asha Perera' })
  await expect(card.getByRole('img', { name: 'POS Cashier' })).toBeVisible()
  // Until it is sent, the PIN is kept on this device as typed. After the sync, neither device may
  // hold it any more.
  expect(await everythingStored(page)).toContain('"4711"')

  office.network.restore()
  const uploaded = expect.stringMatching(/^\/pos\/upload\/employees\//)
  // Gives back a waiting expectation, so each caller adds its own match and has a minute for the
  // sync.
  const onServer = () => expect.poll(() => serverRecords(page, 'employees'), { timeout: 60_000 })
  await onServer().toMatchObject([{ employee_photo: uploaded, nic_front: uploaded, rate: 144.23 }])
  // The till can check the PIN only once the hash has arrived, so the point of sale isn't opened
  // before that.
  await expect
    .poll(() => everythingStored(till.page), { timeout: 60_000 })
    .toContain('"pos_cashier_pin_hash":"$2')
  await button(till.page, 'Open Point of Sale').click()
  await expect(till.page.getByText('Enter PIN', { exact: true })).toBeVisible()
  await till.page.keyboard.type('4711', { delay: 50 })
  await expect(till.page.getByText('Asha Perera, count the starting cash')).toBeVisible()
  // The optional backslash also finds the PIN inside JSON that was stored as a string within JSON.
  for (const device of [office, till])
    await expect.poll(() => everythingStored(device.page)).not.toMatch(/"4711\\?"/)

  // A rise reaches the rates, and the PIN stays.
  await expect(card.locator('img')).toHaveAttribute('src', /upload/)
  await card.getByRole('button', { name: 'Edit' }).click()
  await button(page, 'Add Increment').click()
  // 30,000 + 1,200 = 31,200, which over the same 208 hours makes 150 an hour and 225 for overtime.
  await typeInto(field(page, 'Amount'), '1200')
  await button(page, 'Add').click()
  await expect(field(page, 'Basic pay (total)')).toHaveValue('31,200.00')
  await looksRight(page, 'employee-edit')
  await button(page, 'Save changes').click()
  await onServer().toMatchObject([
    { rate: 150, ot_rate: 225, pos_cashier_pin_hash: expect.stringMatching(/^\$2/) },
  ])
  await looksRight(page, 'employees')

  await button(page, 'Back').click()
  await button(page, 'Open Print ID Card').click()
  await expect(page.getByRole('img', { name: 'ID card of Asha Perera' })).toBeVisible()
  await looksRight(page, 'id-card')
  // The wait for the download begins with the click, or a quick download could be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), button(page, 'Download PDF').click()])
  expect(download.suggestedFilename()).toBe('ID_Card_Asha_Perera.pdf')

  await page.goBack()
  await button(page, 'Open Product Earnings').click()
  await button(page, '+ Add item').click()
  await typeInto(field(page, 'Product name'), 'Candle')
  await typeInto(field(page, 'Rate (Rs.)'), '12.5')
  await button(page, 'Save').click()
  await expect(page.getByText('Rs. 12.50')).toBeVisible()
  await looksRight(page, 'earning-items')
})
