import { setTimeout as sleep } from 'node:timers/promises'
import { Device } from './device'
import { askServer } from './session'
import { type NewShop, signIn } from './shop'
import { expect } from './test'
import { randomFrom, type Truth, Worker } from './trade'

/** The main branch of his other business. */
const FAR_BRANCH = 'Ella'

/**
 * The owner himself. He sells new goods wherever he is, and then goes to another branch or to his other business, or signs
 * in anew, with or without a network. His device never gets a WebSocket through.
 */
export class Traveller {
  private constructor(
    readonly worker: Worker,
    private readonly shop: NewShop,
    private readonly branches: string[],
    private readonly random: () => number,
  ) {}

  static async start(shop: NewShop, branches: string[], port: number, truth: Truth, seed: number) {
    await openOtherBusiness(shop, port)
    const device = await Device.start('till', { port })
    device.network.refuseSockets()
    await signIn(device, shop)
    await expect(homeOf(device)).toBeVisible({ timeout: 60_000 })
    const worker = new Worker(device, shop.branch, truth, seed)
    return new Traveller(worker, shop, [...branches, FAR_BRANCH], randomFrom(seed))
  }

  async travel(isOver: () => boolean): Promise<void> {
    const { device } = this.worker
    while (!isOver()) {
      const hasNetwork = this.random() < 0.5
      if (!hasNetwork) await device.goOffline()
      await this.worker.addProduct()
      for (let bills = this.worker.upTo(3); bills > 0; bills--) await this.worker.sell()
      if (hasNetwork && this.random() < 0.3) await this.signInAnew()
      else await this.goElsewhere()
      await device.goOnline()
      await sleep(this.random() * 3_000)
    }
  }

  /** Where the way is barred, because the server is down or the device has never been there, he stays. */
  private async goElsewhere(): Promise<void> {
    const { page } = this.worker.device
    const next = this.worker.pick(this.branches.filter(branch => branch !== this.worker.branch))
    const selector = (branch = '') => page.getByRole('banner').getByRole('button', { name: branch })
    const patience = { timeout: 12_000 }
    try {
      await selector(this.worker.branch).click(patience)
      await page.getByRole('menuitem', { name: next }).click(patience)
      await selector(next).waitFor(patience)
    } catch {}
    // The services of the journey begin anew with the page, in the branch that it is in by now.
    await page.reload()
    this.worker.branch = await this.worker.use('branch')
  }

  /** The till goes on in the branch that he has left. */
  private async signInAnew(): Promise<void> {
    const { device, branch } = this.worker
    const button = (name: string) => device.page.getByRole('button', { name, exact: true })
    await button('Open menu').click()
    await button('Logout').click()
    // It asks whoever leaves unsent work behind.
    await button('Sign out').or(button('Sign in')).waitFor()
    if (await button('Sign out').isVisible()) await button('Sign out').click()
    await button('Sign in').waitFor()
    while (!(await homeOf(device).isVisible())) {
      await signIn(device, this.shop).catch(() => {})
      await homeOf(device)
        .waitFor({ timeout: 30_000 })
        .catch(() => {})
    }
    expect(await this.worker.use('branch')).toBe(branch)
  }
}

const homeOf = ({ page }: Device) => page.getByRole('button', { name: 'Open menu' })

async function openOtherBusiness({ username, password }: NewShop, port: number): Promise<void> {
  const { access_token } = await askServer(port, 'auth/login', { username, password })
  const form = {
    email: 'tea@example.lk',
    phone: '+94771234567',
    country: 'Sri Lanka',
    timezone: 'Asia/Colombo',
  }
  const { data } = await askServer(
    port,
    'branches/businesses',
    { ...form, business_name: 'Ella Tea' },
    access_token,
  )
  await askServer(port, 'branches/branches', { business_id: data.id, branch_name: FAR_BRANCH }, access_token)
}
