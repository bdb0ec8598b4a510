/*
 * Tests that closing a drawer books its money into the ledger accounts exactly once. The first
 * test closes one drawer on two devices that can't see each other, then recalls it and closes it
 * again. The second takes a shop through a whole day, cuts the browser off in the middle of the
 * close, and compares the report, the history, the accounts page, the local ledger and the server.
 * Setup and readings go through services called in the page, while the closes under test mostly
 * use the real forms. The sums build on each other from step to step.
 */
import type { Locator, Page } from '@playwright/test'
import { PAINTED } from '../outside/aiProviders'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, sell, serverRecords, stockProduct, useService } from './support/till'

const SERVICES = { file: 'e2e/inPage/close.ts', name: 'closeServices' }
const DAY = { file: 'e2e/inPage/day.ts', name: 'dayServices' }
const ledgerOf = (page: Page) => useService(page, SERVICES, 'ledger')
const SYNCED = { timeout: 60_000 }

async function choose(select: Locator, option: string) {
  // The list is opened by a click and its options are looked up in the whole page, since they
  // needn't lie inside the control. The last check waits until the choice has been taken over.
  await select.click()
  await select.page().getByRole('option', { name: option }).click()
  await expect(select).toContainText(option)
}

test('a drawer closed on two devices is booked once, and after a recall only the difference', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const [till, other] = [await newDevice(), await newDevice()]
  const { page } = till
  const shop = await openShop(till)
  const soap = await stockProduct(page, 'Soap', 50)
  await useService(page, SERVICES, 'addAccount', 'Savings')
  // The accounts must have arrived before anything is linked to them. The empty ledger is also the
  // starting point for the sums below.
  await expect.poll(() => ledgerOf(page), SYNCED).toEqual({ balances: { Cash: 0, Savings: 0 }, amounts: [] })
  const [drawer, sameDrawer] = [registerOf(page), registerOf(other.page)]
  await drawer.open(1000)

  await page
    .getByRole('button', { name: /^(Point of Sale|POS)$/ })
    .first()
    .click()
  await page.getByRole('button', { name: 'Settings' }).click()
  await expect(page.getByRole('tab', { name: 'Printers' })).toHaveAttribute('aria-selected', 'true')
  await page.getByRole('tab', { name: 'Payment Methods' }).click()
  await page.getByRole('button', { name: 'Add Payment Method' }).click()
  const form = page.getByRole('dialog', { name: 'Add Payment Method' })
  await typeInto(form.getByLabel('Method Name'), 'Lanka QR')
  // The code is cleaned as it is taken in: "Lanka QR!" becomes lankaqr, in small letters, without
  // the space and the exclamation mark.
  await typeInto(form.getByLabel('Method Code'), 'Lanka QR!')
  await typeInto(form.getByLabel('Display Order'), '3')
  await looksRight(page, 'method-form')
  await form.getByRole('button', { name: 'Add Payment Method' }).click()
  await expect(page.getByText('Code: lankaqr')).toBeVisible()
  await looksRight(page, 'methods')

  await page.getByRole('tab', { name: 'Accounts' }).click()
  const cash = page.getByRole('group', { name: 'Cash', exact: true })
  await choose(cash.getByRole('combobox', { name: 'Account' }), 'Cash (Asset)')
  await cash.getByRole('button', { name: 'Add cash account' }).click()
  await choose(cash.getByRole('combobox', { name: 'Extra 1' }), 'Savings (Asset)')
  await typeInto(cash.getByLabel('Fixed amount'), '150')
  await looksRight(page, 'accounts')
  await page
    .getByRole('dialog', { name: 'Settings' })
    .getByRole('button', { name: 'Close', exact: true })
    .last()
    .click()
  // The second device signs in later and gets this setting from the server, so it has to be there
  // first. Its own close must also split off the 150.
  await expect
    .poll(() => serverRecords(page, 'pos_v3_payment_methods'), SYNCED)
    .toContainEqual(
      expect.objectContaining({ extra_ledger_accounts: [expect.objectContaining({ fixed_amount: 150 })] }),
    )

  await sell(page, soap, 6)
  await drawer.takeCash(100)
  await signIn(other, shop)
  await expect(other.page.getByText(shop.branch)).toBeVisible()
  // 1,000 + 600 for six soaps − 100 taken out.
  await expect.poll(() => sameDrawer.expected(), SYNCED).toBe(1500)

  // With both offline, neither close can know of the other, which is the conflict this test is
  // about.
  for (const device of [till, other]) device.network.cut()
  await page.getByRole('button', { name: 'Close register' }).click()
  const closing = page.getByRole('dialog', { name: 'Close Cash Register' })
  await typeInto(closing.getByLabel('Rs. 500', { exact: true }), '3')
  // 3 × 500 = 1,500 counted, less the 1,000 from the opening, leaves 500 to book: the fixed 150 to
  // Savings and the remaining 350 to Cash.
  await expect(closing.getByRole('row')).toHaveText([
    /Type/,
    /Income.*Rs\. 150.*Savings/,
    /Income.*Rs\. 350.*Cash/,
  ])
  await expect(closing).toContainText('1. Total SalesRs. 500')
  // The total reads 500, the counted money above the opening cash, until the right mouse button is
  // used on the count. Then it reads 600, the six soaps sold.
  await closing.getByRole('button', { name: 'Total Counted:' }).click({ button: 'right' })
  await expect(closing).toContainText('1. Total SalesRs. 600')
  await looksRight(page, 'close')
  await closing.getByRole('button', { name: 'Close Register' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).click()
  await expect(page.getByRole('button', { name: 'Done' })).toBeVisible()
  await sameDrawer.close(1400)
  // The second device counted 1,400, so it has 400 to book for now: 150 and 250.
  expect(await ledgerOf(other.page)).toEqual({ balances: { Cash: 250, Savings: 150 }, amounts: [150, 250] })

  till.network.restore()
  // The till's two postings must reach the server before the other device is back, so that the
  // till's close is the first to arrive.
  await expect.poll(() => serverRecords(page, 'transactions'), SYNCED).toHaveLength(2)
  other.network.restore()
  const expectEverywhere = async (Cash: number, amounts: number[]) => {
    for (const device of [till, other])
      await expect
        .poll(() => ledgerOf(device.page), SYNCED)
        .toEqual({ balances: { Cash, Savings: 150 }, amounts })
  }
  // The till's close stands on both devices. The 250 of the other one is gone and not added, which
  // would have made 600.
  await expectEverywhere(350, [150, 350])

  // The device whose count did not stand takes the drawer up again.
  await useService(other.page, SERVICES, 'recall', 1500)
  await expect.poll(() => sameDrawer.expected(), SYNCED).toBe(1500)
  await sell(other.page, soap, 2)
  // Two soaps bring 1,500 to 1,700. Only these 200 are booked, so Cash goes from 350 to 550, and
  // the fixed 150 isn't set aside a second time.
  await sameDrawer.close(1700)
  await expectEverywhere(550, [150, 200, 350])
})

/** The window stands still in the middle of the next close: the register and one of its postings are written. */
function stallAtSecondPosting(): void {
  // The counter lives in the page, because the whole function is sent there and can use nothing
  // from this module.
  let postings = 0
  const { put } = IDBObjectStore.prototype
  // A plain function is needed for this to be the object store of the call. On the second posting
  // the alert blocks the page before the row is put, and the transaction stays open. Other writes
  // pass through unchanged.
  IDBObjectStore.prototype.put = function (row, key) {
    if (this.name === 'tables' && row.table === 'transactions' && ++postings === 2) alert('Halfway')
    return put.call(this, row, key)
  }
}

test('a whole day stands in the report, the history and the accounts, also when the power fails during its close', async ({
  newDevice,
}) => {
  test.setTimeout(300_000)
  const till = await newDevice()
  const button = (name: string | RegExp) => till.page.getByRole('button', { name, exact: true }).last()
  const dialog = (name: string) => till.page.getByRole('dialog', { name })
  const day = <Result>(service: string, ...given: unknown[]) =>
    useService<Result>(till.page, DAY, service, ...given)
  async function visit(name: string) {
    await till.page.goto('/app/')
    await button(`Open ${name}`).click()
  }
  async function closeWith(count: Record<string, number>) {
    await button('Close register').click()
    for (const [note, pieces] of Object.entries(count))
      await typeInto(dialog('Close Cash Register').getByLabel(`Rs. ${note}`, { exact: true }), String(pieces))
    await button('Close Register').click()
    // A double click on the confirmation must still close the drawer once. The amounts checked
    // afterwards would show a second booking.
    await till.page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).dblclick()
  }
  // Compares the balances in three places: on the accounts page, on the server and in the ledger
  // of the device. The amounts are the single postings in ascending order, so money booked twice
  // shows up even where a balance might hide it.
  async function expectAccounts(balances: Record<string, number>, amounts: number[]) {
    await visit('Accounts')
    for (const [name, rupees] of Object.entries(balances))
      await expect(button(new RegExp(`^${name} ?Asset`))).toContainText(
        `Rs. ${rupees.toLocaleString('en-US')}`,
      )
    const onServer = async () =>
      (await serverRecords(till.page, 'accounts')).map(one => [one.account_name, one.current_balance])
    await expect.poll(async () => Object.fromEntries(await onServer()), SYNCED).toEqual(balances)
    await expect.poll(() => ledgerOf(till.page), SYNCED).toEqual({ balances, amounts })
  }

  await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 500)
  for (const name of ['Bank', 'Savings']) await useService(till.page, SERVICES, 'addAccount', name)
  const untouched = { balances: { Cash: 0, Bank: 0, Savings: 0 }, amounts: [] }
  // Later steps link payment methods to these accounts by name, so all three must exist first.
  await expect.poll(() => ledgerOf(till.page), SYNCED).toEqual(untouched)
  await day('link', 'cash', 'Cash', 0)
  await day('link', 'card', 'Bank', 2.5)
  await day('setAside', 'Savings', 2000)

  await registerOf(till.page).open(5000)
  // The bill is kept because the refund of 200 below is made against it.
  const bill = await day<string>('sell', soap, 12_000, 'cash')
  await day('sell', soap, 4000, 'card')
  await day('sell', soap, 900, 'credit_sale', 'Nimal')
  await day('refund', bill, 200)
  await day('payExpense', 250.5, 'Tea', `data:image/png;base64,${PAINTED}`)
  // A browser writes its settings to the disk when it likes, at the latest when it is closed.
  await till.restart()
  await button('Open Point of Sale').click()
  await button('Close register').dispatchEvent('pointerdown', { button: 0 })
  // 12,000 − 200 − 250.50
  await expect(dialog('Cash Out')).toContainText('You can take out Rs. 11,549.50.')
  // 3 × 1,000 leaves the drawer, well below the limit.
  await typeInto(till.page.getByLabel('How many Rs. 1,000 notes'), '3')
  await button('Bank deposit').click()
  await button('Cash Out').click()
  // This till has no printer for the slip, and says nothing of it.
  await expect(dialog('Cash Out')).toBeHidden()

  // 2 × 5,000 + 3 × 1,000 + 500 = 13,500, which is 49.50 less than the drawer should hold.
  const count = { '5,000': 2, '1,000': 3, 500: 1 }
  await test.step('a close that is cut off has not happened', async () => {
    await till.page.evaluate(stallAtSecondPosting)
    // The listener has to be there before the alert: without one Playwright dismisses dialogs by
    // itself, and the close would run on.
    const stalled = till.page.waitForEvent('dialog', SYNCED)
    const closing = closeWith(count).catch(() => {}) // Its last press may never return.
    await stalled
    // Killed while the alert still holds the page, with the register and one posting put but not
    // committed.
    await till.kill()
    await closing
    await till.restart()
    await visit('Point of Sale')
    // All or nothing: the posting that had been put before the stop must be gone too, and the
    // drawer must still be open with its old balance.
    expect(await ledgerOf(till.page)).toEqual(untouched)
    // 5,000 + 12,000 − 200 − 250.50 − 3,000
    expect(await registerOf(till.page).expected()).toBe(13_549.5)
  })

  // The same count again, now without the stall, since that was patched into a page that no longer
  // exists.
  await closeWith(count)
  // 12,000 + 4,000 + 900 − 200 refunded = 16,700. The credit sale counts among the three
  // transactions but brings no cash.
  await expect(dialog('X-REPORT').getByRole('region', { name: 'Summary' }).locator('dl > div')).toHaveText([
    '1. Total SalesRs. 16,700',
    '2. Cash SalesRs. 12,000',
    'Credit Sales (Count)1',
    'Credit Sales (Sum)Rs. 900',
    '3. Card SalesRs. 4,000',
    'Refunds1',
    'Total Refund Amount−Rs. 200',
    'Transactions3',
    '4. Total Expenses−Rs. 250.50',
    'Other expenses−Rs. 250.50',
    'Cash outs−Rs. 3,000',
  ])
  await expect(dialog('X-REPORT')).toContainText('Rs. 13,500ShortRs. 49.50Cash in HandRs. 8,500')
  // Of the 8,500 above the float 2,000 are set aside; the bank keeps 2.5 % of 4,000.
  await expectAccounts({ Cash: 6500, Bank: 3900, Savings: 2000 }, [2000, 3900, 6500])
  // The receipt was handed over as a data URL. The server's record must hold an upload path in its
  // place.
  await expect
    .poll(() => serverRecords(till.page, 'expenses'), SYNCED)
    .toMatchObject([{ photo_urls: [expect.stringContaining('/upload/expenses/')] }])

  await visit('Cash Registry')
  await expect(till.page.getByRole('article').locator('dl > div')).toHaveText([
    'Opening BalanceRs. 5,000',
    'Cash From SalesRs. 12,000',
    'Actual Counted AmountRs. 13,500',
    'Cash in HandRs. 8,500',
    'ShortRs. 49.50',
  ])
  await button('View report').click()
  await expect(till.page.locator('dl').first()).toContainText(
    'Expenses−Rs. 250.50Cash Refunds−Rs. 200Cash Out−Rs. 3,000Expected BalanceRs. 13,549.50',
  )
  await button('Recall to POS').click()
  await expect(dialog('Recall register')).toContainText('Saved breakdown totalRs. 13,500')
  // The digits are swapped on purpose, 15,300 for 13,500, to be corrected after further sales.
  await typeInto(till.page.getByLabel('Counted cash (Rs.)'), '15300')
  await button('Recall & open POS').click()
  await expect(button('Close register')).toBeVisible(SYNCED)
  await day('sell', soap, 700, 'cash')
  await day('sell', soap, 1000, 'card')

  await test.step('two digits of the recall were swapped', async () => {
    await visit('Cash Registry')
    await button('View report').click()
    await button('Edit recalled cash count').click()
    await expect(till.page.getByLabel('Cash counted at recall (Rs.)')).toHaveValue(/15,?300/)
    await typeInto(till.page.getByLabel('Cash counted at recall (Rs.)'), '13500')
    // The correction replaces the starting count and keeps what was sold since: 13,500 + 700 in
    // cash = 14,200. The 1,000 by card never enters the drawer.
    await button('Save cash count').click()
    await expect(till.page.getByText('Expected BalanceRs. 14,200')).toBeVisible(SYNCED)
  })

  await visit('Point of Sale')
  // 2 × 5,000 + 4 × 1,000 + 2 × 100 = 14,200, so nothing is over or short. Total sales grow from
  // 16,700 by 700 and 1,000 to 18,400.
  await closeWith({ '5,000': 2, '1,000': 4, 100: 2 })
  await expect(dialog('X-REPORT')).toContainText(/Total SalesRs. 18,400.*ExcessRs. 0/)
  // The second close adds just its difference: 700 to Cash, and 1,000 less 2.5 % = 975 to Bank.
  // The three postings of the first close stay as they were, and Savings gets no second 2,000.
  await expectAccounts({ Cash: 7200, Bank: 4875, Savings: 2000 }, [700, 975, 2000, 3900, 6500])
})
