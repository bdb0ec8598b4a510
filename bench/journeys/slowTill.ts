import type { Page } from '@playwright/test'
import type { Device } from '../../e2e/support/device'
import type { NewShop } from '../../e2e/support/shop'

/** What a cheap till needs longer than this machine. It holds for the page, not for its workers nor the database. */
const TIMES_SLOWER = 4
/** Of one of the shop's products. */
const anyBarcode = () => String(4790000000000 + 97 * Math.ceil(Math.random() * 50_000))

/** A cheap till whose pages note when they stood still, and who knows how long people wait at it. */
export class SlowTill {
  private constructor(private readonly page: Page) {}

  static async of({ page }: Device): Promise<SlowTill> {
    page.setDefaultTimeout(900_000)
    await page.addInitScript(() => {
      const blocks: number[] = []
      Object.assign(window, { blocks })
      addEventListener('initialSyncReady', () => Object.assign(window, { canSell: true }))
      addEventListener('initialSyncCompleted', () => Object.assign(window, { hasHistory: true }))
      new PerformanceObserver(list => {
        blocks.push(...list.getEntries().map(({ duration }) => Math.round(duration)))
      }).observe({ type: 'longtask', buffered: true })
      const payment = { pressed: 0, change: 0, booked: 0 }
      Object.assign(window, { payment })
      const press = ({ target, timeStamp }: Event) => {
        if (target instanceof Element && /^Cash/.test(target.closest('button')?.textContent ?? ''))
          Object.assign(payment, { pressed: timeStamp, change: 0, booked: 0 })
      }
      addEventListener('click', press, true)
      new MutationObserver(() => {
        const text = document.querySelector('[role=dialog]')?.textContent ?? ''
        if (/Saving bill|Payment Complete/.test(text)) payment.change ||= performance.now()
        if (/Payment Complete/.test(text)) payment.booked ||= performance.now()
      }).observe(document, { childList: true, subtree: true, characterData: true })
    })
    const browser = await page.context().newCDPSession(page)
    await browser.send('Emulation.setCPUThrottlingRate', { rate: TIMES_SLOWER })
    return new SlowTill(page)
  }

  /** Runs what somebody does, and prints how long it took and for how long the page stood still in one piece. */
  async measure(what: string, work: () => Promise<unknown>): Promise<void> {
    await this.takeBlocks()
    const start = performance.now()
    await work()
    const ms = Math.round(performance.now() - start)
    const blocks = await this.takeBlocks()
    const long = blocks.filter(block => block > 200)
    console.log(`${what}: ${ms} ms, longest block ${Math.max(0, ...blocks)} ms, ${long.length} over 200 ms`)
  }

  private takeBlocks = (): Promise<number[]> =>
    this.page.evaluate(() => {
      const blocks: number[] = Reflect.get(window, 'blocks') ?? []
      return blocks.splice(0)
    })

  async signIn({ username, password }: NewShop): Promise<void> {
    const { page } = this
    await page.getByLabel('Username or Email', { exact: true }).fill(username)
    await page.getByLabel('Password', { exact: true }).fill(password)
    await page.getByRole('button', { name: 'Sign in', exact: true }).click()
    await page.waitForFunction(() => 'canSell' in window, null, { polling: 500 })
    await page.getByRole('button', { name: 'Open menu' }).waitFor()
  }

  async openTill(): Promise<void> {
    await this.page
      .getByRole('button', { name: /^(Point of Sale|POS)$/ })
      .first()
      .click()
    await this.page.getByLabel('Search', { exact: true }).waitFor()
  }

  async openRegister(): Promise<void> {
    await this.page.getByLabel('Rs. 5,000', { exact: true }).fill('1')
    await this.page.getByRole('button', { name: 'Open Register' }).click()
    await this.page.getByRole('dialog').waitFor({ state: 'hidden' })
  }

  async scan(): Promise<void> {
    await this.page.getByLabel('Search', { exact: true }).pressSequentially(anyBarcode())
    await this.page.keyboard.press('Enter')
    await this.page.locator('.till-total', { hasText: /Rs\. [1-9]/ }).waitFor()
  }

  /** Timed within the page: pressing a key from outside takes longer than the payment. */
  async pay(what: string): Promise<void> {
    await this.page.getByRole('button', { name: /^Cash/ }).first().click()
    await this.page.getByRole('dialog', { name: /Payment Complete/ }).waitFor()
    const { pressed, change, booked } = await this.page.evaluate(() => Reflect.get(window, 'payment'))
    console.log(
      `${what}: change shown after ${Math.round(change - pressed)} ms, booked after ${Math.round(booked - pressed)} ms`,
    )
  }

  nextCustomer = async () => {
    await this.page.keyboard.press('Escape')
    // Keys that come right after a payment are taken for its leftovers.
    await this.page.waitForTimeout(2_200)
  }

  async reload(): Promise<void> {
    await this.page.reload()
    await this.page.getByRole('button', { name: 'Open menu' }).waitFor()
  }

  /** From the home page, as the backup. A search by role reads the styles of a long list, and is a block of its own. */
  async readSupplierCosts(): Promise<void> {
    const { page } = this
    await page.getByRole('button', { name: 'Open Products', exact: true }).click()
    await page.locator('button', { hasText: 'Total Cost' }).click()
    await page
      .locator('[role=dialog] button', { hasText: /^Supplier / })
      .first()
      .waitFor()
  }

  async backUp(): Promise<void> {
    const { page } = this
    await page.getByRole('button', { name: 'Settings', exact: true }).first().click()
    await page.getByRole('button', { name: 'Local backup & restore' }).click()
    await page.getByRole('button', { name: 'Create backup file' }).click()
    await page.getByText(/^Backup created/).waitFor()
  }

  async awaitHistory(): Promise<void> {
    await this.page.waitForFunction(() => 'hasHistory' in window, null, { polling: 1_000, timeout: 0 })
  }
}
