import type { Device } from './device'
import { beginSignedIn, foundShop, type NewShop } from './session'
import { codeSentTo, expect, newPhone } from './test'

export type { NewShop }

const field = (device: Device, label: string) => device.page.getByLabel(label, { exact: true })

/**
 * A new shop, and this device at its home page. On a new device it is opened on the screens, as a shopkeeper goes them.
 * Elsewhere it is what a journey begins with, and three starts of the application would cost more than most journeys.
 */
export async function openShop(device: Device, named: Partial<NewShop> = {}): Promise<NewShop> {
  const phone = newPhone()
  const shop = {
    username: `owner${phone}`,
    password: 'soap-and-tea',
    business: `Perera Stores ${phone}`,
    branch: 'Kandy',
    ...named,
  }
  if (device.isNew) await openOnScreens(device, shop, phone)
  else {
    await foundShop(device.port, shop, phone)
    await signIn(device, shop)
  }
  await expect(device.page.getByRole('banner').getByRole('button', { name: shop.branch })).toBeVisible()
  await awaitOfflineCopy(device)
  return shop
}

async function openOnScreens(device: Device, shop: NewShop, phone: string): Promise<void> {
  const { page } = device
  await register(device, shop, phone)
  await field(device, 'Business Name *').fill(shop.business)
  await field(device, 'Phone *').fill(`0${phone}`)
  await page.getByRole('button', { name: 'Continue to Branch Setup' }).click()
  await field(device, 'Branch Name *').fill(shop.branch)
  await page.getByRole('button', { name: 'Finish Setup' }).click()
}

/** A shop loses its network hours after its first start, a journey within seconds. The shells keep no such copy. */
async function awaitOfflineCopy({ page }: Device): Promise<void> {
  const isCopying = async () => {
    const registration = await navigator.serviceWorker?.getRegistration('/app/')
    return registration !== undefined && registration.active?.state !== 'activated'
  }
  await expect.poll(() => page.evaluate(isCopying), { timeout: 90_000, intervals: [200] }).toBe(false)
}

export async function register(device: Device, shop: NewShop, phone = newPhone()): Promise<void> {
  const { page } = device
  await page.goto('/app/')
  await page.getByRole('button', { name: /create.*account|register/i }).click()
  await field(device, 'Username').fill(shop.username)
  await field(device, 'Email').fill(`${shop.username}@example.lk`)
  await field(device, 'Mobile number (verification required)').fill(`0${phone}`)
  await field(device, 'Password').fill(shop.password)
  await field(device, 'Confirm Password').fill(shop.password)
  await page.getByRole('button', { name: /code/i }).click()
  await field(device, 'SMS verification code').fill(await codeSentTo(`+94${phone}`))
  await page.getByRole('button', { name: /create account/i }).click()
}

/** A device that shows nothing yet begins signed in. Any other one gets there by its sign-in screen. */
export async function signIn(device: Device, shop: NewShop): Promise<void> {
  const { username, password } = shop
  if (device.page.url() === 'about:blank') {
    await beginSignedIn(device, shop)
    return awaitOfflineCopy(device)
  }
  await device.page.goto('/app/')
  await field(device, 'Username or Email').fill(username)
  await field(device, 'Password').fill(password)
  await awaitOfflineCopy(device)
  await device.page.getByRole('button', { name: 'Sign in', exact: true }).click()
}

export async function addBranch({ page }: Device, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('button', { name: 'Business & Branch Settings' }).click()
  await page.getByRole('button', { name: 'Actions' }).click()
  await page.getByRole('menuitem', { name: 'Add Branch' }).click()
  await page.getByLabel('Branch Name *').fill(name)
  await page.getByRole('button', { name: 'Create' }).click()
  await page.getByRole('button', { name: 'Back to dashboard' }).click()
}

export async function goToBranch({ page }: Device, from: string, to: string): Promise<void> {
  await page.getByRole('banner').getByRole('button', { name: from }).click()
  await page.getByRole('menuitem', { name: to }).click()
  await expect(page.getByRole('banner').getByRole('button', { name: to })).toBeVisible()
}
