/*
 * Follows what one customer owes through credit sales, payments and refunds, and checks that every
 * place that shows the amount agrees. The first test works offline, then reconnects and lets a
 * second till read the balance and add to it. The second test runs once with a network and once
 * through an outage, comparing till, directory, account, bill, phone and server. Each expected
 * amount builds on the one before, so a step that is added or moved changes all the figures after
 * it.
 */
import type { Page } from '@playwright/test'
import { PAINTED } from '../outside/aiProviders'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, serverRecords, stockProduct, useService } from './support/till'

const patience = { timeout: 40_000 }
const NAME = 'Nimal Wickramasinghe Gunawardena'

function tillAt(page: Page) {
  const search = page.getByLabel('Search', { exact: true })
  // Takes the last match in the document, so that a button in an open dialog is preferred to one
  // of the same name on the page beneath it.
  const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
  return {
    search,
    press,
    card: page.getByRole('region', { name: 'Customer', exact: true }),
    open: () =>
      page
        .getByRole('button', { name: /^(Point of Sale|POS)$/ })
        .first()
        .click(patience),
    async ringUp(product: string) {
      await search.fill(product)
      // By the beginning: "Add New Item" repeats what was typed, and may be there before the products.
      await page
        .locator('.till-card__main', { hasText: new RegExp(`^${product}`) })
        .first()
        .click()
      await expect(page.getByRole('row', { name: product })).toBeVisible()
    },
    /** Gives the number of the bill. */
    async expectOnAccount(amount: number | string) {
      const done = page.getByRole('dialog', { name: /Payment Complete/ })
      await expect(done).toContainText(`On accountRs. ${amount}`)
      const number = /#(\w{6})/.exec(await done.innerText())?.[1]
      await page.keyboard.press('Escape')
      return String(number)
    },
  }
}

test('credit that is given and paid off without a network is the same due everywhere', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const device = await newDevice()
  const { page } = device
  const shop = await openShop(device)
  await stockProduct(page, 'Soap', 10, { selling_price: 600 })
  await stockProduct(page, 'Tea', 10, { selling_price: 400 })
  await registerOf(page).open(1000)
  const till = tillAt(page)
  await till.open()
  // Without a ready service worker the page could not count on loading anything more once the
  // network is cut.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
  await till.ringUp('Soap')
  device.network.cut()

  // A number and the credit key: only the name is missing.
  await till.search.fill('0771234567')
  await till.press(/^Credit Sale/)
  await typeInto(page.getByLabel('Customer Name'), NAME)
  await till.press('Manage types')
  await looksRight(page, 'credit-new-customer')
  await till.press('Save and finish credit sale')
  await till.expectOnAccount(600)

  // Part in cash. Leaving the list gives up the credit sale, not the cash.
  await till.ringUp('Soap')
  await till.ringUp('Tea')
  // A plain number in the search field is taken as cash: of 1,000 for Soap and Tea, 400 is paid
  // and 600 goes on credit.
  await till.search.fill('400')
  await till.press(/^Credit Sale/)
  await expect(page.getByText('Cash Rs. 400 · Credit Rs. 600 only. Tap a customer.')).toBeVisible()
  await till.press('Clear search')
  await expect(page.getByRole('region', { name: 'Customers' })).toBeHidden()
  await till.press(/^Credit Sale/)
  await expect(page.getByText('Due Rs. 600')).toBeVisible()
  await looksRight(page, 'credit-picker')
  await till.press(/Nimal/)
  // Still 600 and not 1,000, so the cash entered earlier outlived leaving the list. With the first
  // bill he now owes 1,200.
  const number = await till.expectOnAccount(600)

  await till.search.fill('250')
  await till.press('Add payment')
  await till.press(/Nimal.*Due Rs. 1,200/)
  // Choosing the customer must leave the amount in the field, because the Cash button books it
  // next: 1,200 - 250 = 950.
  await expect(till.search).toHaveValue('250')
  await page.getByRole('button', { name: /^Cash/ }).first().click()
  await expect(page.getByText(`Cash Rs. 250 · ${NAME} · Due: Rs. 950`)).toBeVisible()
  // The next goods are not his.
  await expect(till.card).toBeHidden()
  await till.search.fill('@nimal')
  await till.press(/Nimal.*Due Rs. 950/)
  await looksRight(page, 'credit-card')

  // Of 400 that go back, 240 were on credit.
  await till.search.fill(`#${number}`)
  await till.search.press('Enter')
  await page.getByRole('checkbox', { name: /Tea/ }).click()
  await till.press(/^Refund$/)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Refund' }).click()
  await till.press(/^OK$/)
  // The bill was 600 credit out of 1,000, so 60 percent of the 400 for Tea comes off the debt: 950
  // - 240 = 710. The other 160 leaves the drawer as cash.
  await expect(till.card).toContainText('Due: Rs. 710')
  expect(await registerOf(page).expected()).toBe(1000 + 400 + 250 - 160)

  device.network.restore()
  // Matching the whole array also proves that there is just one customer, although he was created
  // and used several times before the server knew him.
  await expect
    .poll(() => serverRecords(page, 'customers'), patience)
    .toMatchObject([{ current_balance: 710 }])
  const publicBill = await (await page.request.get(`/b/${number}`)).text()
  expect(publicBill).toContain('On account')

  const other = await newDevice()
  await signIn(other, shop)
  await expect(other.page.getByRole('banner').getByRole('button', { name: shop.branch })).toBeVisible(
    patience,
  )
  await registerOf(other.page).open(0)
  const second = tillAt(other.page)
  await second.open()
  // Finds him by the beginning of his second name, where the first till used his first.
  await second.search.fill('@wick')
  await expect(other.page.getByText('Due Rs. 710')).toBeVisible(patience)

  // The payment dialog asks for him too.
  await second.ringUp('Tea')
  await second.search.press('Enter')
  await other.page.getByRole('dialog').getByRole('button', { name: 'Credit Sale' }).click()
  await typeInto(other.page.getByLabel('Enter 10-digit phone:'), '0771234567')
  await expect(other.page.getByText(`Selected: ${NAME}`)).toBeVisible()
  await looksRight(other.page, 'credit-dialog')
  await second.press(/^Confirm$/)
  await second.expectOnAccount(400)
  // Back on the first till, whose card has been open since the refund: it must take in the sale
  // made on the other one, 710 + 400.
  await expect(till.card).toContainText('Due: Rs. 1,110', patience)
})

for (const hasNetwork of [true, false])
  test(`till, directory, account, bill, a phone and the server name the same due, ${hasNetwork ? 'at each step' : 'after an outage'}`, async ({
    newDevice,
  }) => {
    test.setTimeout(240_000)
    const [device, phone] = [await newDevice(), await newDevice('phone')]
    const { page } = device
    await signIn(phone, await openShop(device))
    // The phone stays in the directory from here on and is never reloaded, so each new total it
    // shows has come to it by itself.
    await phone.page.getByRole('button', { name: 'Open Customers' }).click(patience)
    const records = { file: 'e2e/inPage/records.ts', name: 'recordServices' }
    // The cheque further down is paid into this account, so it has to exist before then.
    await useService(page, records, 'addAccount', { account_name: 'Current' })
    await stockProduct(page, 'Soap', 10, { selling_price: 600 })
    await stockProduct(page, 'Tea', 10, { selling_price: 400 })
    await registerOf(page).open(0)
    page.setDefaultTimeout(patience.timeout)
    const till = tillAt(page)
    const button = (name: string | RegExp) => page.getByRole('button', { name })
    const field = (name: string) => page.getByRole('textbox', { name, exact: true })
    const account = page.getByRole('region', { name: 'Customer account summary' })
    const directoryOf = (page: Page) => page.getByRole('region', { name: 'Customer summary' })
    await till.open()
    await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))

    // The capital letter at the end belongs to the next label and proves that the amount is
    // complete. Without it, a due of 75 would also match Rs. 750.
    const figures = (label: string, due: number) =>
      new RegExp(`${label}Rs\\. ${due.toLocaleString('en-US')}[A-Z]`)
    // Asks through the phone, whose network is never cut, first for what its screen shows and then
    // for the server's own row.
    async function othersSay(due: number) {
      await expect(directoryOf(phone.page)).toContainText(figures('Total Due', due), patience)
      await expect
        .poll(() => serverRecords(phone.page, 'customers'), patience)
        .toMatchObject([{ current_balance: due }])
    }
    /** From the till by his card, to the directory, and by Back to the till again. */
    async function visitAccount(before: number, work: () => Promise<void>, after: number) {
      await expect(till.card).toContainText(`Due: Rs. ${before.toLocaleString('en-US')}`)
      await till.card.getByRole('button', { name: 'More' }).click()
      await expect(account).toContainText(figures('Balance due', before), patience)
      await work()
      await expect(account).toContainText(figures('Balance due', after))
      // What has closed gives its entry back a moment later.
      await expect
        .poll(() => page.evaluate(() => history.state.__modal))
        .toMatch(/^customerAccount-ovl-.*-0$/)
      // The account's own entry is on top now, so the first Back leads to the directory and the
      // second to the till. A dialog's leftover entry would use up one of them.
      await page.goBack()
      await expect(directoryOf(page)).toContainText(figures('Total Due', after))
      await page.goBack()
      await expect(till.card).toContainText(`Due: Rs. ${after.toLocaleString('en-US')}`, patience)
    }

    // During the outage this gives false and checks nothing, as the others cannot have heard of
    // the changes yet.
    const check = (due: number) => hasNetwork && othersSay(due)

    // Then he pays before the server has heard of him.
    if (!hasNetwork) device.network.cut()
    await till.ringUp('Soap')
    await till.ringUp('Tea')
    await till.search.fill('0771234567')
    await till.press(/^Credit Sale/)
    await typeInto(page.getByLabel('Customer Name'), NAME)
    await till.press('Save and finish credit sale')
    const number = await till.expectOnAccount('1,000')
    await check(1000)
    await till.search.fill('@wick')
    await till.press(/Nimal.*Due Rs/)

    async function atHisAccount() {
      // Cash into the drawer, saved twice in a hurry.
      await till.press('Add Payment')
      await typeInto(field('Amount *'), '250')
      // Both clicks happen in one call inside the page, leaving no time between them for the
      // dialog to close. A due of 750, and not 500, shows that the payment was recorded once.
      await button('Record Payment').evaluate((save: HTMLElement) => [save.click(), save.click()])
      await expect(page.getByRole('dialog')).toBeHidden()
      await expect(account).toContainText(figures('Balance due', 750))
      await check(750)

      // No provider reads the photo: the cheque is entered from it.
      const [chooser] = await Promise.all([page.waitForEvent('filechooser'), till.press('Scan cheque')])
      await chooser.setFiles({
        name: 'cheque.png',
        mimeType: 'image/png',
        buffer: Buffer.from(PAINTED, 'base64'),
      })
      await expect(button('Record Payment')).toBeEnabled(patience)
      await typeInto(field('Date *'), '30.06.2025')
      await typeInto(field('Amount *'), '300')
      await till.press(/^Current/)
      await page.getByRole('combobox', { name: 'Bank *' }).click()
      await page.getByRole('option', { name: 'HSBC Sri Lanka' }).click()
      await typeInto(field('Cheque number *'), '0001')
      await till.press('Record Payment')
      // A cheque lowers the due only when it is completed: it stays at 750 with 300 pending, then
      // falls to 450. Cancelling it afterwards brings back the 750.
      await expect(account).toContainText('Rs. 750PendingRs. 300')
      await till.press(/1 attached image.*Cheque #0001/)
      if (hasNetwork) await looksRight(page, 'customer-account')
      await till.press('Mark completed')
      await expect(account).toContainText(figures('Balance due', 450))
      await check(450)

      await till.press('Edit payment')
      await till.press('Change Status')
      await page.getByRole('dialog').getByRole('button', { name: 'Cancelled' }).click()
      await till.press('Save Payment')
      await expect(account).toContainText(figures('Balance due', 750))
      await check(750)

      await till.press(new RegExp(`^Bill.*#${number}`))
      // The bill keeps the total due from the time of the sale, though 250 has been paid since.
      await expect(page.getByRole('dialog')).toContainText(/Total due after\D*1,000/)
      await page.keyboard.press('Escape')
      await expect(page.getByRole('dialog')).toBeHidden()
    }
    await visitAccount(1000, atHisAccount, 750)

    await till.search.fill(`#${number}`)
    await till.search.press('Enter')
    await page.getByRole('checkbox', { name: /Tea/ }).click()
    await till.press(/^Refund$/)
    await page.getByRole('alertdialog').getByRole('button', { name: 'Refund' }).click()
    await till.press(/^OK$/)
    // This bill was wholly on credit, so the 400 for Tea comes off the debt in full: 750 - 400 =
    // 350. No work is passed, as the visit only compares the figures.
    await visitAccount(350, async () => {}, 350)
    if (!hasNetwork) device.network.restore()
    // Runs in both cases. After the outage, the customer, his payments and the refund all have to
    // reach the server and the phone before this holds.
    await othersSay(350)
    if (hasNetwork) await looksRight(phone.page, 'customer-directory')
  })
