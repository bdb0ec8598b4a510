/*
 * Takes a bill through holding, retrieval, payment, editing, refund and exchange, and then spends
 * the exchange token on a new bill. The same script runs with keys, with taps, and with keys while
 * the network is cut, because Cashier turns each step into whichever input the device has. With a
 * network, a second device retrieves what the first one held; without it, one device plays both
 * parts and its changes reach the server late. At the end the drawer, the server's rows and the
 * stock on the first device must agree. A second test carries a refund from the reports over to
 * the till.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { localStock, registerOf, sell, serverRecords, stockProduct } from './support/till'

const patience = { timeout: 40_000 }

/** A cashier who uses nothing but the keyboard, or nothing but a finger. */
class Cashier {
  constructor(
    readonly page: Page,
    private readonly hasKeyboard: boolean,
  ) {}

  /**
   * Looked up anew at each use. The last match in the document counts, so a confirmation opened
   * over another dialog is the one that gets the input.
   */
  get dialog() {
    return this.page.locator('[role=dialog], [role=alertdialog]').last()
  }

  async openTill() {
    await registerOf(this.page).open(1000)
    await this.page
      .getByRole('button', { name: /^(Point of Sale|POS)$/ })
      .first()
      .click()
    await expect(this.page.getByRole('button', { name: 'Cash', exact: true })).toBeVisible(patience)
  }

  /** In the dialog on top. */
  async choose(name: string | RegExp, role: 'button' | 'checkbox' = 'button') {
    const control = this.dialog.getByRole(role, { name, exact: true }).first()
    if (!this.hasKeyboard) return control.tap()
    // A disabled control takes no focus, so Tab would pass it by until the limit below is reached.
    await expect(control).toBeEnabled()
    for (let tabs = 0; !(await control.evaluate(one => one === document.activeElement)); tabs++) {
      // Allows thirty presses, counted 0 to 29. Without a limit, a control that Tab cannot reach
      // would keep the loop going until the test times out.
      expect(tabs, `Tab reaches ${name}`).toBeLessThan(30)
      await this.page.keyboard.press('Tab')
    }
    // Space works a button and a checkbox alike, while Enter does not tick a checkbox.
    await this.page.keyboard.press('Space')
  }

  async press(key: string, caption: string) {
    if (this.hasKeyboard) await this.page.keyboard.press(key)
    else await this.page.getByRole('button', { name: caption, exact: true }).last().tap()
  }

  async enter(code: string) {
    // The search field belongs to the till beneath, so a dialog still closing has to be gone
    // first. Products, bill numbers, bill links and tokens all go in this way, for both kinds of
    // cashier.
    await expect(this.dialog).toHaveCount(0)
    await this.page.getByLabel('Search', { exact: true }).fill(code)
    await this.page.keyboard.press('Enter')
  }

  async sell(code: string, total: number) {
    await this.enter(code)
    await this.expectTotal(total)
  }

  expectTotal = (total: number) => expect(this.page.locator('.till-total')).toContainText(`Rs. ${total}`)

  /** Gives the number of the bill. */
  async pay(): Promise<string> {
    await this.press('.', 'Cash')
    const number = /#(\w{6})/.exec(await this.page.getByText(/Bill #\w{6}/).innerText())?.[1]
    await this.page.keyboard.press('Escape')
    // Keys that come right after a payment are taken for its leftovers.
    await this.page.waitForTimeout(2100)
    return String(number)
  }

  /**
   * Expects the bill's dialog to be open already, as after enter() with its number. An exchange is
   * done after the second choice; a refund asks again, and the Rs. 50 it must name ties that
   * branch to one Tea.
   */
  async giveBack(way: 'Refund' | 'Exchange', goods: RegExp) {
    await this.choose(goods, 'checkbox')
    await this.choose(way)
    if (way === 'Exchange') return
    await expect(this.page.getByRole('alertdialog')).toContainText('Rs. 50?')
    await this.choose('Refund')
    await expect(this.page.getByText('Refund processed.')).toBeVisible()
    await this.choose('OK')
  }
}

for (const way of ['keyboard', 'touch', 'keyboard, offline'] as const)
  test(`a bill is held, paid, edited, partly refunded and exchanged (${way})`, async ({ newDevice }) => {
    test.setTimeout(240_000)
    const [kind, isOffline] = [way === 'touch' ? 'phone' : 'till', way.endsWith('offline')] as const
    const device = await newDevice(kind)
    const shop = await openShop(device)
    const first = new Cashier(device.page, kind === 'till')
    const soap = await stockProduct(first.page, 'Soap', 10, { barcode: 'SOAP1' })
    const tea = await stockProduct(first.page, 'Tea', 10, { barcode: 'TEA01', selling_price: 50 })
    await first.openTill()
    let cashier = first
    if (isOffline) {
      // The worker must be ready before the network goes, as it is what can serve the page without
      // one. The empty callback drops the registration, so nothing has to be passed out of the
      // browser.
      await first.page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
      device.network.cut()
    } else {
      const other = await newDevice(kind)
      await signIn(other, shop)
      await expect(other.page.getByRole('banner').getByRole('button', { name: shop.branch })).toBeVisible(
        patience,
      )
      // Until a new till knows the shop, it lies behind a window that takes all keys.
      await expect.poll(() => localStock(other.page, tea), patience).toBe(10)
      cashier = new Cashier(other.page, kind === 'till')
      await cashier.openTill()
    }
    const { page } = cashier
    for (const one of [first, cashier]) one.page.setDefaultTimeout(30_000)
    const look = (name: string) => (way === 'touch' ? looksRight(page, name) : undefined)

    await first.sell('SOAP1', 100)
    await first.press('F3', 'Hold bill')
    await typeInto(first.dialog.getByLabel('Notes'), 'Lady in the red sari')
    await first.choose('Hold Bill')
    await expect(first.page.getByText('Bill held successfully!')).toBeVisible()

    await cashier.press('F3', 'Held bills')
    await expect(cashier.dialog.getByText('red sari')).toBeVisible(patience)
    await look('held-bills')
    await cashier.choose(/red sari/)
    await look('held-bill')
    await cashier.choose('Retrieve')
    await cashier.expectTotal(100)
    const number = await cashier.pay()

    await cashier.press('F6', 'Bill history')
    await expect(cashier.dialog.getByText(`#${number}`)).toBeVisible()
    await look('bill-history')
    await cashier.choose(/Completed/)
    await cashier.choose('Recall')
    await expect(page.getByText(`Editing sale #${number}`)).toBeVisible()
    // What the customer has yet to pay.
    await cashier.sell('TEA01', 50)
    // Soap for 100 was paid before, so Tea raises the bill to 150 and only 50 is taken now. The
    // bill keeps its number, which the refund and the exchange below rely on.
    expect(await cashier.pay()).toBe(number)

    await cashier.enter(new URL(`/b/${number}`, page.url()).href)
    await cashier.giveBack('Refund', /Tea/)
    await cashier.enter(`#${number}`)
    await cashier.giveBack('Exchange', /Soap/)
    if (isOffline) {
      // The token arrives ahead of the edit of its bill.
      device.network.restore()
      // The token must be on the server with its sale attached before the network is cut again.
      // What follows, the use of the token included, then happens offline.
      const billOfToken = async () =>
        (await serverRecords(page, 'exchange_tokens')).map(({ status, sale_id }) => [
          status,
          Boolean(sale_id),
        ])
      await expect.poll(billOfToken, patience).toEqual([['pending', true]])
      device.network.cut()
    }

    // Soap and Tea come to 150. The token for the returned Soap is worth 100, which leaves 50 to
    // pay.
    await cashier.sell('SOAP1', 100)
    await cashier.sell('TEA01', 150)
    await cashier.press('F4', 'Tokens')
    const token = await cashier.dialog.getByText(/^#\w{6}$/).innerText()
    await look('tokens')
    await cashier.choose('Call Token')
    await cashier.expectTotal(50)
    const last = await cashier.pay()
    // A token is good for one bill: entered again, it is answered with the number of the bill that
    // used it.
    await cashier.enter(token)
    await expect(page.getByText(`Exchange token already used in bill: ${last}`)).toBeVisible()

    // The float of 1000, the edited bill of 150 in its two payments, less 50 for the Tea refunded,
    // plus 50 paid on top of the token: 1150.
    expect(await registerOf(page).expected()).toBe(1000 + 150 - 50 + 50)
    device.network.restore()
    const stored = (table: string, field: string) =>
      expect.poll(async () => (await serverRecords(page, table)).map(row => row[field]).sort(), patience)
    await stored('exchange_tokens', 'new_bill_number').toEqual([last])
    // sort() without a comparator orders by text, which puts 150 ahead of 50. The three rows are
    // the refund, the edited bill and the bill paid with the token.
    await stored('sales', 'total_amount').toEqual([-50, 150, 50])
    // Both products went out, came back and went out again: 10 - 1 + 1 - 1 = 9.
    await stored('products', 'stock').toEqual([9, 9])
    await expect
      .poll(() => Promise.all([soap, tea].map(id => localStock(first.page, id))), patience)
      .toEqual([9, 9])
  })

test('a refund that begins in the reports goes on at the till, with what was chosen', async ({
  newDevice,
}) => {
  const device = await newDevice()
  const { page } = device
  await openShop(device)
  const soap = await stockProduct(page, 'Soap', 10)
  await registerOf(page).open(1000)
  await sell(page, soap, 3)
  const office = new Cashier(page, true)
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().press('Enter')

  await press('Open Reports')
  await press(/^Total sales/)
  await press(/^Open bill/)
  await office.choose('Refund')
  await office.choose(/Rs. 300/, 'checkbox')
  // Three were sold for 300. One less leaves two to give back, and the Rs. 200 shown at the till
  // proves that this choice came along.
  await office.choose('Decrease quantity')
  await office.choose('Refund')
  await expect(office.dialog).toContainText('Refund requires approval')
  await office.choose('Go on at the till')
  await expect(office.dialog).toContainText('Token / refund valueRs. 200', patience)
  // The first Refund is in the dialog with the goods, the second in the confirmation that follows.
  await office.choose('Refund')
  await office.choose('Refund')
  await expect(page.getByText('Refund processed.')).toBeVisible()
  expect(await registerOf(page).expected()).toBe(1000 + 300 - 200)
  // Three sold and two returned: 10 - 3 + 2 = 9.
  expect(await localStock(page, soap)).toBe(9)
})
