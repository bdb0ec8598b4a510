/*
 * Follows one cashier from being hired to being deactivated, with the owner on one device and the
 * cashier on another. What the owner changes passes through the server and has to reach the
 * cashier's open screen without a reload. The middle part makes changes without a network, so that
 * the server judges them only later and may refuse one of them. The owner's screen keeps the
 * cashier's card selected from its first click to the end, and the later edits depend on that.
 */
import type { Page } from '@playwright/test'
import { everythingStored } from './support/everythingStored'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { sell, serverRecords, stockProduct } from './support/till'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })
const card = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`@${name}`) })

async function openStaff(page: Page) {
  await button(page, 'Open menu').click()
  await button(page, 'Staff Management').click()
}

test('a new cashier sells at once, and a withdrawn right leaves his open screen', async ({ newDevice }) => {
  test.slow()
  const [office, till] = [await newDevice(), await newDevice()]
  const { page } = office
  const shop = await openShop(office)
  const cashier = { ...shop, username: `ruwan-${shop.username}`, password: 'first-secret' }
  await openStaff(page)

  await card(page, shop.username).click()
  await button(page, 'Edit').click()
  await button(page, 'Deactivate Staff').click()
  await button(page, 'Deactivate').click()
  await expect(page.getByText('This is the only owner.')).toBeVisible()
  // Whoever stands here need not be the owner.
  await typeInto(field(page, 'Password (leave blank to keep current)'), 'a-cashiers-own')
  await button(page, 'Update').click()
  await expect(page.getByText('Enter your current password')).toBeVisible()
  await typeInto(field(page, 'Your current password *'), 'a-guess')
  await looksRight(page, 'staff-edit')
  await button(page, 'Update').click()
  await expect(page.getByText('Please enter your current password correctly.')).toBeVisible()
  // Nothing of this edit may be kept, since the owner's old password is used again at the end.
  await button(page, 'Cancel').click()

  await button(page, 'Add Staff').click()
  await typeInto(field(page, 'Email *'), `${cashier.username}@example.lk`)
  // The owner's own name is already taken, which is reported while the form is being filled in,
  // before anything is sent.
  await typeInto(field(page, 'Username *'), shop.username)
  await expect(page.getByText('Username already used. Please change it.')).toBeVisible()
  await expect(button(page, 'Create')).toBeDisabled()
  await looksRight(page, 'staff-new')
  await typeInto(field(page, 'Username *'), cashier.username)
  await typeInto(field(page, 'Password *'), cashier.password)
  await typeInto(field(page, 'Full Name'), 'Ruwan Wickramasinghe Mudiyanselage Bandara')
  await page.getByRole('combobox', { name: 'Role *' }).click()
  await page.getByRole('option', { name: 'Cashier' }).click()
  await button(page, 'Create').click()
  // The rights open by themselves after a person is created. Cancelling leaves the cashier with
  // what the role brings.
  const rights = page.getByRole('dialog', { name: 'Manage Permissions' })
  await expect(rights).toContainText('Ruwan')
  await rights.getByRole('button', { name: 'Cancel' }).click()
  await card(page, cashier.username).click()
  await looksRight(page, 'staff')

  await signIn(till, cashier)
  await openStaff(till.page)
  await sell(till.page, await stockProduct(till.page, 'Soap', 5))
  // The sale is read from the server through the owner's page, which shows that a person hired
  // moments ago can already sell and have it recorded.
  await expect.poll(() => serverRecords(page, 'sales')).toHaveLength(1)
  await card(till.page, cashier.username).click()
  await button(till.page, 'Permissions').click()
  await expect(till.page.getByText('You cannot change your own rights.')).toBeVisible()
  await button(till.page, 'Cancel').click()
  // The button must be seen here first, or its absence later would prove nothing about the
  // withdrawn right.
  await expect(button(till.page, 'Add Staff')).toBeVisible()

  // Without a network: a right is withdrawn, and a new password goes with a name that the server will refuse.
  office.network.cut()
  await button(page, 'Permissions').click()
  // All four staff rights are held at this point, and one of them is taken away.
  await page.getByRole('button', { name: /^Staff\s*4\/4/ }).click()
  await page.getByRole('checkbox', { name: 'Add' }).uncheck()
  await looksRight(page, 'staff-permissions')
  await button(page, 'Save Permissions').click()
  await button(page, 'Edit').click()
  await typeInto(field(page, 'Username'), shop.username)
  await typeInto(field(page, 'Password (leave blank to keep current)'), 'second-secret')
  await button(page, 'Update').click()
  await expect(page.getByText('works once the server has it.')).toBeVisible()
  office.network.restore()

  await expect(button(till.page, 'Add Staff')).toBeHidden({ timeout: 60_000 })
  // Hiding the button is not enough: the server itself must refuse when the cashier tries to hire
  // through a direct request.
  await expect((await OtherDevice.signIn(cashier)).hire(shop, [])).rejects.toThrow('do not have the right')
  // The refused name takes the password down with it, so the owner is asked for it again, and the
  // card goes back to the old name.
  await expect(page.getByText('The password was not kept, so please enter it again.')).toBeVisible({
    timeout: 60_000,
  })
  await expect(card(page, cashier.username)).toBeVisible()
  await looksRight(page, 'staff-refused')
  // Neither password may be found in what the devices store, not even the second one, which had to
  // wait for the network.
  for (const device of [office, till])
    expect(await everythingStored(device.page)).not.toMatch(/(first|second)-secret/)

  await button(page, 'Edit').click()
  await button(page, 'Deactivate Staff').click()
  await button(page, 'Deactivate').click()
  // Deactivation ends the open session at the till, without anyone touching that device.
  await expect(button(till.page, 'Sign in')).toBeVisible({ timeout: 40_000 })

  // The next person signs in where he stood, in the same window.
  await typeInto(field(till.page, 'Username or Email'), shop.username)
  await typeInto(field(till.page, 'Password'), shop.password)
  await button(till.page, 'Sign in').click()
  await expect(button(till.page, 'Open menu')).toBeVisible()
  await openStaff(till.page)
  // The withdrawn right belonged to the cashier and must not cling to the device when the owner
  // signs in there.
  await expect(button(till.page, 'Add Staff')).toBeVisible()
})
