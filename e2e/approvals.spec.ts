/*
 * Takes one bill through discounts and a refund that the cashier at the till may not grant
 * himself, first online and then offline. The office device sets up stock and staff, while the
 * till does the selling. The steps build on each other: the total goes from 90 to 80 to 50, that
 * bill is paid, and the same bill is then refunded. At the end the approval log on the till and
 * the records on the server must both agree with what was approved.
 */
import { looksRight } from './support/look'
import { shareBranch } from './support/sharing'
import { expect, test } from './support/test'
import { hireCashier, localStock, serverRecords, stockProduct } from './support/till'

test('a cashier needs somebody else for a large discount and for a refund, also without a network', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const [till, office] = [await newDevice(), await newDevice()]
  const { page } = till
  const { keyboard } = page
  // If several buttons carry the name, the last one on the page is taken, where a plain locator
  // would fail on the ambiguity.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()
  const question = page.getByRole('alertdialog', { name: /approval required/ })
  const total = page.getByTitle('Click to deselect items')
  // The digits go to whatever has the focus, so the prompt must be up before the first one is
  // typed.
  const enterPin = async (pin: string) => {
    await expect(page.getByText(/^Enter (approver )?PIN$/)).toBeVisible()
    await keyboard.type(pin, { delay: 50 })
  }
  const askForDiscount = async (percent: number) => {
    await keyboard.type(`${percent}%`, { delay: 120 })
  }

  const { shop, cashier } = await shareBranch(office, till)
  const soap = await stockProduct(office.page, 'Soap', 10)
  await hireCashier(office.page, 'Amal', '1234', { pos_allow_discount: true, pos_max_discount_percent: 10 })
  await hireCashier(office.page, 'Bina', '5678', { is_cashier_admin: true })
  await hireCashier(office.page, 'Chathu', '2468', { pos_allow_refund: true })
  await button('Open Point of Sale').click()
  // Chathu is hired last, so his button shows that the till has caught up with the office. Bina
  // and Chathu have to be known here before the network goes, because both approve offline.
  await button('Chathu').waitFor()
  await button('Amal').click()
  await enterPin('1234')
  await expect(page.getByText('Amal, count the starting cash')).toBeVisible()
  // As slowly as a hand: what follows sooner would pass for the rest of a scan into the closing window.
  await keyboard.type('1', { delay: 120 })
  await button('Open Register').click()
  await expect(page.getByText('Register open', { exact: true })).toBeVisible()
  await keyboard.type('Soap', { delay: 60 })
  await page.getByRole('button', { name: /Soap/ }).first().click()

  await test.step('up to his limit nobody is asked; beyond it an owner can answer with his password', async () => {
    await askForDiscount(10)
    await expect(total).toHaveText(/ 90$/)
    // A new percentage replaces the former one and is taken from the full price of 100: 20 after
    // 10 gives 80, not 72, and 50 later gives 50, not 40.
    await askForDiscount(20)
    await question.getByRole('tab', { name: 'Owner / Admin' }).click()
    await question.getByLabel('Email or username').fill(cashier.username)
    await question.getByLabel('Password', { exact: true }).fill(cashier.password)
    await keyboard.press('Enter')
    await expect(question).toContainText('Only an owner or admin password can approve this action')
    await looksRight(page, 'approval-password')
    // Only the name is replaced. The password typed for the cashier stays in the field, so this
    // step relies on it being valid for the owner too.
    await question.getByLabel('Email or username').fill(shop.username)
    await keyboard.press('Enter')
    await expect(total).toHaveText(/ 80$/)
  })

  await till.goOffline()
  await test.step('his own PIN does not help, and a refusal leaves the bill as it was', async () => {
    await askForDiscount(50)
    await enterPin('1234')
    await expect(question).toContainText('Invalid PIN')
    await looksRight(page, 'approval-pin')
    // Giving up the question drops the 50 percent but keeps the approved 20, hence still 80.
    await keyboard.press('Escape')
    await expect(page.getByText('Discount requires approval')).toBeVisible()
    await expect(total).toHaveText(/ 80$/)
    await askForDiscount(50)
    await enterPin('5678')
    await expect(total).toHaveText(/ 50$/)
    await button(/^Cash/).click()
    await expect(page.getByText(/Bill #/)).toBeVisible()
    await keyboard.press('Escape')
  })

  await test.step('a refund waits for one of those who may give it', async () => {
    await page
      .getByRole('region', { name: 'Last Bills' })
      .getByRole('button', { name: /Rs. 50/ })
      .click()
    await button('Refund').click()
    await page.getByRole('checkbox', { name: /Soap/ }).check()
    await button('Refund').click()
    await expect(question.getByRole('region', { name: 'Select approver' })).toHaveText(/Bina.*Chathu$/)
    await looksRight(page, 'approval-several')
    await question.getByRole('button', { name: 'Cancel' }).click()
    // One of the ten was sold, so 9 shows that the cancelled refund put nothing back on the shelf.
    expect(await localStock(page, soap)).toBe(9)
    await button('Refund').click()
    await question.getByRole('button', { name: 'Chathu' }).click()
    await enterPin('2468')
    await page
      .getByRole('alertdialog', { name: /^Refund 1 unit/ })
      .getByRole('button', { name: 'Refund' })
      .click()
    await expect(page.getByText('Refund processed.')).toBeVisible()
    // The sale stays a sale, and the money went out once.
    for (const card of [/REFUNDED.*Rs\. 50/, /REFUND[^E].*Rs\. -50/])
      await expect(page.locator('.panel-card', { hasText: card })).toBeVisible()
  })

  // The comparison also fixes the length of the list: the 10 percent within Amal's limit, the
  // wrong PIN and the cancelled refund must leave no entry. A missing log is compared as an empty
  // list and fails.
  const log = await page.evaluate(() => sessionStorage.getItem('tavro_pos_action_approval_log'))
  expect(JSON.parse(log ?? '[]')).toMatchObject([
    { action: 'discount', discount_percent: 20, approver_name: shop.username, cashier_name: 'Amal' },
    { action: 'discount', discount_percent: 50, approver_name: 'Bina', approver_type: 'cashier_admin' },
    { action: 'refund', approver_name: 'Chathu', approver_type: 'cashier' },
  ])
  await till.goOnline()
  // `sort` without a comparator compares as text; that still puts -50 first, because the minus
  // sign comes before the digits.
  const amounts = async () =>
    (await serverRecords(office.page, 'sales')).map(sale => sale.total_amount).sort()
  await expect.poll(amounts, { timeout: 40_000 }).toEqual([-50, 50])
  await expect
    .poll(() => serverRecords(office.page, 'refunds'))
    .toMatchObject([{ reason: 'Full refund - 1 unit(s)' }])
})
