/*
 * Plays an owner at one device and a second device that feels what he does: a branch taken back, a
 * device blocked and unblocked, a branch deleted under a working till. The first two tests start
 * from a branch already shared with a cashier; the third opens a new shop and signs in twice with
 * the same account. The owner's page acts first and the other page is then watched, so each step
 * waits for its visible result before the next.
 */
import { looksRight } from './support/look'
import { openPage, shareBranch } from './support/sharing'
import { goToBranch, openShop, signIn } from './support/shop'
import { expect, test } from './support/test'

test('a branch is shared with somebody else, who works there until it is taken back', async ({
  newDevice,
}) => {
  const [office, till] = [await newDevice(), await newDevice('phone')]
  const { cashier } = await shareBranch(office, till)

  await office.page.getByRole('button', { name: 'Share', exact: true }).click()
  await office.page.getByRole('checkbox', { name: cashier.username }).uncheck()
  await looksRight(office.page, 'branch-sharing')
  await office.page.getByRole('button', { name: 'Save sharing' }).click()
  await expect(office.page.getByText('Branch sharing updated')).toBeVisible()
  // The cashier had this one branch through sharing. Loading the page again without it leads back
  // to the sign-in form.
  await till.page.reload()
  await expect(till.page.getByLabel('Username or Email')).toBeVisible()
})

test('two devices of a shop see each other, and one that the owner blocks stays out until he unblocks it', async ({
  newDevice,
}) => {
  const [office, till] = [await newDevice(), await newDevice()]
  const { shop, cashier } = await shareBranch(office, till)

  await openPage(till, 'Online Sessions')
  const seenByCashier = till.page.getByRole('region', { name: 'Online now' })
  await expect(seenByCashier).toContainText(shop.username)
  const devicesOfCashier = till.page.getByRole('region', { name: 'Signed-in devices' })
  // The owner's device is online too, but the cashier is offered a single Revoke button.
  await expect(devicesOfCashier.getByRole('button', { name: 'Revoke' })).toHaveCount(1)

  await office.page.getByRole('button', { name: 'Back to dashboard' }).click()
  await openPage(office, 'Online Sessions')
  await expect(office.page.getByText('1 other on this branch')).toBeVisible()
  const devices = office.page.getByRole('region', { name: 'Signed-in devices' })
  // Found by the cashier's name, the row stays the same while its button changes from Revoke to
  // Unblock and back.
  const tillRow = devices.locator('.ui-row', { hasText: cashier.username })
  await tillRow.getByRole('button', { name: 'Revoke' }).click()
  await office.page.getByRole('alertdialog').getByRole('button', { name: 'Revoke' }).click()

  const reason = till.page.getByText('This device is blocked. Ask the shop owner to unblock it')
  await expect(reason).toBeVisible()
  // The right password does not lift the block; only the owner can.
  await signIn(till, cashier)
  await expect(reason).toBeVisible()

  await tillRow.getByRole('button', { name: 'Unblock' }).click()
  await office.page.getByRole('alertdialog').getByRole('button', { name: 'Unblock' }).click()
  // Revoke coming back shows that the unblocking has gone through. Signing in sooner could still
  // meet the block.
  await expect(tillRow.getByRole('button', { name: 'Revoke' })).toBeVisible()
  await signIn(till, cashier)
  await expect(till.page.getByText(shop.branch)).toBeVisible()
})

test('the owner opens a branch, is told which link customers could not follow, and closes it while a till sells there', async ({
  newDevice,
}) => {
  const [office, till] = [await newDevice(), await newDevice()]
  const { page } = office
  const shop = await openShop(office)
  await openPage(office, 'Business & Branch Settings')
  await page.getByRole('button', { name: 'Actions' }).click()
  await page.getByRole('menuitem', { name: 'Add Branch' }).click()
  await page.getByLabel('Branch Name *').fill('Galle')
  // A link that is not http or https is refused with a message, which must also be scrolled into
  // view on this long form. The form stays open with its other fields kept, so the name is not
  // typed again.
  await page.getByLabel('Website').fill('javascript:alert(1)')
  await page.getByRole('button', { name: 'Create' }).click()
  await expect(page.getByRole('alert')).toHaveText('The Website link must begin with https:// or http://.')
  await expect(page.getByRole('alert')).toBeInViewport()
  await looksRight(page, 'branch-form')
  await page.getByLabel('Website').fill('galle.example.lk')
  await page.getByRole('button', { name: 'Create' }).click()

  const galle = page.getByRole('listitem').filter({ has: page.getByRole('heading', { name: 'Galle' }) })
  await galle.getByRole('button', { name: 'Edit' }).click()
  await expect(page.getByLabel('Website')).toHaveValue('https://galle.example.lk')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await signIn(till, shop)
  // The till has to be working in Galle before it is deleted, or there would be no move to
  // observe.
  await goToBranch(till, shop.branch, 'Galle')
  await galle.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(galle).toBeHidden()
  // With one branch left no Delete button is offered, so the shop cannot lose its last one.
  await expect(page.getByRole('button', { name: 'Delete' })).toBeHidden()
  // The till is told and moved to the remaining branch without being reloaded.
  await expect(till.page.getByText('Galle is no longer open to you. You go on in Kandy.')).toBeVisible()
  await expect(till.page.getByRole('banner').getByRole('button', { name: shop.branch })).toBeVisible()
})
