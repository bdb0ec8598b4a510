/*
 * Takes two devices through an invitation to a branch: the office opens the shop and invites, the
 * till registers the invited person and accepts. The steps alternate between the two pages, and a
 * visible text confirms each side's part before the other goes on.
 */
import type { Device } from './device'
import { type NewShop, openShop, register } from './shop'
import { expect, newPhone } from './test'

export async function openPage({ page }: Device, name: string) {
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button', { name }).click()
}

/** The owner shares his branch with a person who has an account but no shop, and who then works there. */
export async function shareBranch(
  office: Device,
  till: Device,
): Promise<{ shop: NewShop; cashier: NewShop }> {
  const shop = await openShop(office)
  const phone = newPhone()
  // Only the username differs, so this person signs in with the owner's password.
  const cashier = { ...shop, username: `cashier${phone}` }
  await register(till, cashier, phone)
  await expect(till.page.getByText('Create Your Business')).toBeVisible()

  await openPage(office, 'Business & Branch Settings')
  await office.page.getByRole('button', { name: 'Share', exact: true }).click()
  const dialog = office.page.getByRole('dialog', { name: 'Share branch' })
  // The name was registered in lower case, so this passes only if the lookup ignores case.
  await dialog.getByLabel('Invite from another business').fill(cashier.username.toUpperCase())
  await dialog.getByRole('button', { name: 'Add' }).click()
  await expect(office.page.getByText('they see the invitation after signing in')).toBeVisible()
  await till.page.reload()
  await till.page.getByRole('button', { name: 'Accept' }).click()
  await expect(till.page.getByText(shop.branch)).toBeVisible()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  return { shop, cashier }
}
