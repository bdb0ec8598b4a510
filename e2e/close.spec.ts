import type { Locator, Page } from '@playwright/test'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, sell, serverRecords, stockProduct, useService } from './support/till'

const SERVICES = { file: 'e2e/inPage/close.ts', name: 'closeServices' }
const ledgerOf = (page: Page) => useService(page, SERVICES, 'ledger')
const SYNCED = { timeout: 60_000 }

async function choose(select: Locator, option: string) {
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
  await form.getByLabel('Method Name').fill('Lanka QR')
  await form.getByLabel('Method Code').fill('Lanka QR!')
  await form.getByLabel('Display Order').fill('3')
  await looksRight(page, 'method-form')
  await form.getByRole('button', { name: 'Add Payment Method' }).click()
  await expect(page.getByText('Code: lankaqr')).toBeVisible()
  await looksRight(page, 'methods')

  await page.getByRole('tab', { name: 'Accounts' }).click()
  const cash = page.getByRole('group', { name: 'Cash', exact: true })
  await choose(cash.getByRole('combobox', { name: 'Account' }), 'Cash (Asset)')
  await cash.getByRole('button', { name: 'Add cash account' }).click()
  await choose(cash.getByRole('combobox', { name: 'Extra 1' }), 'Savings (Asset)')
  await cash.getByLabel('Fixed amount').fill('150')
  await looksRight(page, 'accounts')
  await page
    .getByRole('dialog', { name: 'Settings' })
    .getByRole('button', { name: 'Close', exact: true })
    .last()
    .click()
  await expect
    .poll(() => serverRecords(page, 'pos_v3_payment_methods'), SYNCED)
    .toContainEqual(
      expect.objectContaining({ extra_ledger_accounts: [expect.objectContaining({ fixed_amount: 150 })] }),
    )

  await sell(page, soap, 6)
  await drawer.takeCash(100)
  await signIn(other, shop)
  await expect(other.page.getByText(shop.branch)).toBeVisible()
  await expect.poll(() => sameDrawer.expected(), SYNCED).toBe(1500)

  for (const device of [till, other]) device.network.cut()
  await page.getByRole('button', { name: 'Close register' }).click()
  const closing = page.getByRole('dialog', { name: 'Close Cash Register' })
  await closing.getByLabel('Rs. 500', { exact: true }).fill('3')
  await expect(closing.getByRole('row')).toHaveText([
    /Type/,
    /Income.*150\.00.*Savings/,
    /Income.*350\.00.*Cash/,
  ])
  await expect(closing).toContainText('1. Total SalesRs.500.00')
  await closing.getByRole('button', { name: 'Total Counted:' }).click({ button: 'right' })
  await expect(closing).toContainText('1. Total SalesRs.600.00')
  await looksRight(page, 'close')
  await closing.getByRole('button', { name: 'Close Register' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).click()
  await expect(page.getByRole('button', { name: 'Done' })).toBeVisible()
  await sameDrawer.close(1400)
  expect(await ledgerOf(other.page)).toEqual({ balances: { Cash: 250, Savings: 150 }, amounts: [150, 250] })

  till.network.restore()
  await expect.poll(() => serverRecords(page, 'transactions'), SYNCED).toHaveLength(2)
  other.network.restore()
  const expectEverywhere = async (Cash: number, amounts: number[]) => {
    for (const device of [till, other])
      await expect
        .poll(() => ledgerOf(device.page), SYNCED)
        .toEqual({ balances: { Cash, Savings: 150 }, amounts })
  }
  await expectEverywhere(350, [150, 350])

  // The device whose count did not stand takes the drawer up again.
  await useService(other.page, SERVICES, 'recall', 1500)
  await expect.poll(() => sameDrawer.expected(), SYNCED).toBe(1500)
  await sell(other.page, soap, 2)
  await sameDrawer.close(1700)
  await expectEverywhere(550, [150, 200, 350])
})
