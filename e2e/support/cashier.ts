import type { Locator, Page } from '@playwright/test'
import { expect } from './test'

/** Somebody at the till's screen. He types into its search bar and presses its keys. */
export class Cashier {
  private readonly search: Locator

  constructor(private readonly page: Page) {
    this.search = page.getByLabel('Search', { exact: true })
  }

  press = (name: string | RegExp) => this.page.getByRole('button', { name, exact: true }).last().click()

  async type(text: string, key: string | RegExp): Promise<void> {
    await this.search.fill(text)
    await this.press(key)
  }

  /** The largest notes first, down to the last coin. */
  private async count(rupees: number): Promise<void> {
    let left = rupees
    for (const note of [5000, 2000, 1000, 500, 100, 50, 20, 10, 5, 2, 1]) {
      const pieces = Math.floor(left / note)
      left -= pieces * note
      const field = this.page.getByLabel(`Rs. ${note.toLocaleString('en-US')}`, { exact: true })
      if (pieces > 0) await field.fill(String(pieces))
    }
  }

  async open(rupees: number): Promise<void> {
    await this.count(rupees)
    await this.press('Open Register')
    await expect(this.page.getByRole('dialog')).toBeHidden()
  }

  /** One of each goes onto the bill. */
  async ringUp(...products: string[]): Promise<void> {
    for (const product of products) {
      await this.search.fill(product)
      // By the beginning: "Add New Item" repeats what was typed.
      const card = this.page.locator('.till-card__main', { hasText: new RegExp(`^${product}`) })
      await card.first().click()
      await expect(this.line(product)).toBeVisible()
    }
  }

  line = (product: string) => this.page.getByRole('row', { name: new RegExp(`^${product}`) })

  async scan(code: string): Promise<void> {
    await this.page.evaluate(detail => dispatchEvent(new CustomEvent('tavro-pos-barcode', { detail })), code)
  }

  /** Gives the number of the bill that was paid. */
  async isPaid(text = ''): Promise<string> {
    const done = this.page.getByRole('dialog', { name: /Payment Complete/ })
    await expect(done).toContainText(text)
    const number = /#(\w{6})/.exec(await done.innerText())?.[1]
    await this.page.keyboard.press('Escape')
    await expect(done).toBeHidden()
    return String(number)
  }

  /** With the keyboard: the till's own Enter key takes a second press within a third of a second for a slip. */
  private async find(number: string): Promise<void> {
    await this.search.fill(`#${number}`)
    await this.search.press('Enter')
  }

  /** Opens a saved bill, and takes some of it back. */
  async takeBack(number: string, way: 'Refund' | 'Exchange', ...products: string[]): Promise<void> {
    await this.find(number)
    for (const product of products)
      await this.page.getByRole('checkbox', { name: new RegExp(product) }).click()
    await this.press(way)
    if (way === 'Exchange') return
    await this.page.getByRole('alertdialog').getByRole('button', { name: 'Refund' }).click()
    await this.press('OK')
  }

  /** Opens a saved bill for a change. */
  async recall(number: string): Promise<void> {
    await this.find(number)
    await this.press('Cancel')
    await this.press('Recall')
    await expect(this.page.getByText(`Editing sale #${number}`)).toBeVisible()
  }

  async close(rupees: number): Promise<void> {
    await this.press('Close register')
    await this.count(rupees)
    await this.press('Close Register')
    await this.page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).click()
    await this.press('Done')
  }
}
