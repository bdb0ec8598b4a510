/*
 * Plays two signed-in devices that change the same accounts, in turn with and without a network,
 * and compares their balances with each other and with the server's records. Accounts are made
 * through the forms, most transactions through a service called inside the page. The steps build
 * on one another: every expected figure follows from the bookings before it, so a changed amount
 * shifts all later balances. The end covers search, attachments, an unfinished edit and the
 * deletion of an account.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords, useService } from './support/till'

const LEDGER = { file: 'e2e/inPage/ledger.ts', name: 'ledgerServices' }
const BANK = 'Sampath current account, Kandy main street'
const PATIENT = { timeout: 60_000 }

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const book = (page: Page, ...bookings: object[]) => useService(page, LEDGER, 'book', bookings)

/**
 * Waits until the dialog is gone, so that the next click does not land while it still covers the
 * page.
 */
async function addAccount(page: Page, name: string, opening: string) {
  await button(page, 'Actions').click()
  await page.getByRole('menuitem', { name: 'Add Account' }).click()
  await typeInto(field(page, 'Account Name *'), name)
  await typeInto(field(page, 'Opening Balance'), opening)
  await button(page, 'Create Account').click()
  await expect(page.getByRole('dialog')).toBeHidden()
}

/** What the records give and what is stored must be one figure. */
const expectBalances = (page: Page, safe: number, bank: number) =>
  expect
    .poll(() => useService(page, LEDGER, 'balances'), PATIENT)
    .toMatchObject({ Safe: [safe, safe], [BANK]: [bank, bank] })

test('two devices and the server agree on every balance, also while changes wait', async ({ newDevice }) => {
  test.slow()
  const [office, phone] = [await newDevice(), await newDevice('phone')]
  const { page } = office
  const balance = page.getByRole('region', { name: 'Account balance' })
  await signIn(phone, await openShop(office))
  for (const device of [office, phone]) {
    await button(device.page, 'Open Accounts').click()
    await expect(button(device.page, 'Actions for Cash')).toBeVisible(PATIENT)
  }

  // From here until the network is restored, the office works alone: both accounts, the bookings,
  // the limit and the image are made offline.
  office.network.cut()
  await addAccount(page, 'Safe', '1000')
  await addAccount(page, BANK, '12500000')
  await button(page, /^Sampath current/).click()
  await expect(page.getByText('No Transactions Yet')).toBeVisible()
  await looksRight(page, 'account-empty')
  // Shared by both cheques below. They are pending, so they count towards the pending total and
  // not yet towards the balance.
  const cheque = {
    type: 'Expense',
    from: BANK,
    status: 'Pending',
    payment_method: 'Check',
    bank_name: 'Sampath Bank',
  }
  // The bank goes from 12,500,000 to 12,459,799.75: less 200.25 and 45,000, plus 5,000. The page
  // shows it rounded to whole rupees, and the two cheques make up the 20,000 pending.
  await book(
    page,
    { type: 'Transfer', from: BANK, to: 'Safe', amount: 200.25 },
    { type: 'Salary', from: BANK, amount: 45_000, employee_name: 'Kumari Wickramasinghe' },
    { type: 'Income', to: BANK, amount: 5_000, inDays: -40, notes: 'Rent of the upper floor' },
    { ...cheque, amount: 12_500, inDays: -3, notes: 'Shop rent' },
    { ...cheque, amount: 7_500, inDays: 14 },
  )
  await expect(balance).toContainText('Rs. 12,459,800Total pending: Rs. 20,000')

  await button(page, /Transaction filters/).click()
  await button(page, 'Payment limits').click()
  // Text that is no number must be refused with a message, and the dialog stays open for the next
  // try.
  await typeInto(field(page, 'Weekly limit (Rs.)'), '12a')
  await button(page, 'Save limits').click()
  await expect(page.getByText('Limits must be valid numbers')).toBeVisible()
  await looksRight(page, 'payment-limits')
  await typeInto(field(page, 'Weekly limit (Rs.)'), '10,000')
  await button(page, 'Save limits').click()
  await button(page, /^Planned payments/).click()
  // The limit of 10,000 is held against each group of planned payments: the past cheque of 12,500
  // is 2,500 over it, the coming one of 7,500 leaves 2,500.
  await expect(button(page, /^Past due/)).toContainText('Over limit: Rs. 2,500')
  await expect(page.getByText('Limit remaining: Rs. 2,500')).toBeVisible()
  await button(page, /Shop rent/).click()
  // The wait starts before the click, because a file chooser that opens earlier would be missed.
  const choosing = page.waitForEvent('filechooser')
  await button(page, 'Add image').click()
  await (await choosing).setFiles({
    name: 'rent.png',
    mimeType: 'image/png',
    buffer: await page.screenshot(),
  })
  await expect(button(page, 'View images')).toBeEnabled()
  await looksRight(page, 'account')
  // Safe holds its opening 1,000 and the 200.25 moved into it. The office must have this right
  // before anything is sent, and the phone must then reach the same figures from the server.
  await expectBalances(page, 1_200.25, 12_459_799.75)
  office.network.restore()
  await expectBalances(phone.page, 1_200.25, 12_459_799.75)

  // The phone deletes and books without a network, while the office clears a cheque of the same account.
  phone.network.cut()
  await button(phone.page, /^Safe/).tap()
  await button(phone.page, /^Transfer/).tap()
  await button(phone.page, 'Delete transaction').tap()
  await button(phone.page, 'Delete').tap()
  await expect(phone.page.getByText('No Transactions Yet')).toBeVisible()
  await expect(phone.page.getByRole('region', { name: 'Account balance' })).toContainText('Rs. 1,000')
  await book(phone.page, { type: 'Expense', from: BANK, amount: 0.5 })
  // Without the transfer the bank has its 200.25 back, and the new expense takes 0.50:
  // 12,459,799.75 + 200.25 - 0.50 = 12,459,999.50.
  await expectBalances(phone.page, 1_000, 12_459_999.5)
  // The office knows nothing yet of what the phone did, so it only takes off the cheque:
  // 12,459,799.75 - 12,500 = 12,447,299.75, shown as 12,447,300.
  await button(page, 'Mark completed').click()
  await expect(balance).toContainText('Rs. 12,447,300Total pending: Rs. 7,500')
  phone.network.restore()
  // Both changes must add up, and neither device may overwrite the other: 12,459,999.50 - 12,500 =
  // 12,447,499.50.
  for (const device of [office, phone]) await expectBalances(device.page, 1_000, 12_447_499.5)
  expect(await serverRecords(page, 'accounts')).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ account_name: 'Safe', current_balance: 1_000 }),
      expect.objectContaining({ current_balance: 12_447_499.5, weekly_limit: 10_000 }),
    ]),
  )

  await page.reload()
  await button(page, 'Open Accounts').click()
  await page.getByRole('searchbox', { name: 'Search transactions' }).fill('shop rent')
  // The five are the salary, the income, two cheques and the phone's expense. The deleted transfer
  // is no longer counted.
  await expect(page.getByText('1 of 5 transactions')).toBeVisible()
  await button(page, 'By week').click()
  await button(page, /Rs. 12,500 1 transactions/).click()
  await button(page, /Shop rent/).click()
  await button(page, 'View images').click()
  await expect(page.getByRole('img', { name: 'Attachment 1' })).toBeVisible()
  await looksRight(page, 'attachment')
  await button(page, 'Close image').click()
  await button(page, 'Edit transaction').click()
  await typeInto(field(page, 'Amount *'), '12600')
  // Going back with a changed amount must ask first, and staying must keep what was typed.
  await page.goBack()
  await button(page, 'Stay').click()
  await expect(field(page, 'Amount *')).toHaveValue('12,600.00')
  await button(page, 'Cancel').click()
  await button(page, 'Actions for Safe').click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await button(page, 'Delete').click()
  // The phone was left with Safe open. Once the deletion reaches it, the other account must be on
  // offer there.
  await expect(button(phone.page, /^Sampath current/)).toBeVisible(PATIENT)
})
