/*
 * Checks who may sell at a till and into which drawer. The first test runs two cashiers through
 * PIN, opening, locking, closing and handover while the device is offline, then goes online and
 * waits for both drawers on the server; it ends with a second device whose sync is slowed down.
 * The second test signs another user in on a till where a drawer was left open. The helpers of the
 * first test send keys to whatever has the focus, so their order matters: a key sent too early
 * lands in the wrong field.
 */
import { Cashier } from './support/cashier'
import { looksRight } from './support/look'
import { beginSignedIn } from './support/session'
import { shareBranch } from './support/sharing'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { hireCashier, serverRecords } from './support/till'

test('cashiers take turns at a till with the keyboard alone, without a network', async ({ newDevice }) => {
  const till = await newDevice()
  const { page } = till
  const { keyboard } = page
  const dialog = (name: string) =>
    page.getByRole('dialog', { name }).or(page.getByRole('alertdialog', { name }))
  // Presses the key until the named button has the focus, then Enter to use it. A button focused
  // from the start gets no extra key. The exact name also respects case, which keeps "Close
  // register" at the till apart from "Close Register" in the form.
  const pressUntilFocused = async (key: string, name: string) => {
    const button = page.getByRole('button', { name, exact: true })
    await expect(button).toBeVisible()
    while (!(await button.evaluate(element => element === document.activeElement))) await keyboard.press(key)
    await keyboard.press('Enter')
  }
  // The keys in before are sent ahead of the PIN, for instance ArrowDown to move on from the
  // cashier who is selected first.
  const enterPin = async (pin: string, ...before: string[]) => {
    await expect(page.getByText('Enter PIN', { exact: true })).toBeVisible()
    for (const key of before) await keyboard.press(key)
    // Whoever was refused reads that first.
    await page.waitForTimeout(700)
    await keyboard.type(pin, { delay: 50 })
  }
  const openRegister = async (cashier: string) => {
    await expect(dialog('Open Cash Register')).toContainText(`${cashier}, count the starting cash`)
    // No field is clicked: the form itself must have put the focus where the count begins.
    await keyboard.type('1')
    await pressUntilFocused('Enter', 'Open Register')
    await expect(dialog('Open Cash Register')).toBeHidden()
  }

  const shop = await openShop(till)
  await hireCashier(page, 'Amal', '1234')
  await hireCashier(page, 'Bina', '5678')
  await till.goOffline()
  await page.getByRole('button', { name: 'Open Point of Sale' }).press('Enter')
  await enterPin('1234')
  await openRegister('Amal')

  // A reload and a break ask for the PIN at most.
  await page.reload()
  await page.getByRole('button', { name: 'Open Point of Sale' }).press('Enter')
  await pressUntilFocused('Tab', 'Lock POS')
  // The helper has already pressed Enter on Lock POS, so this is a second one, for what appears
  // after it.
  await keyboard.press('Enter')
  // 5678 is a valid PIN, but Bina's, and must not unlock the till for Amal. After three failures
  // even the right 1234 is turned down until the waiting time is over.
  for (const wrong of ['5678', '0000', '1111']) {
    await enterPin(wrong)
    await expect(page.getByText('Invalid PIN')).toBeVisible()
  }
  await enterPin('1234')
  await expect(page.getByText(/Too many wrong PINs. Try again in \d seconds/)).toBeVisible()
  // Repeated until the waiting time has run out. The PIN is typed only while the lock is showing,
  // since later those digits would go into the till.
  await expect(async () => {
    // On a slow machine the till opens after the look at it.
    if (await dialog('POS Locked').isVisible()) await enterPin('1234')
    await expect(dialog('POS Locked')).toBeHidden({ timeout: 1000 })
  }).toPass()

  await page.getByRole('button', { name: 'Close register' }).press('Enter')
  await expect(page.getByLabel('Rs. 5,000')).toBeFocused()
  // One note of 5,000, which is the closing_cash of 5000 expected on the server.
  await keyboard.type('1')
  await pressUntilFocused('Enter', 'Close Register')
  // Here the focus has to be on each button already. First comes the confirmation, which repeats
  // the name of the form's button, then Done.
  for (const name of ['Close Register', 'Done']) {
    await expect(page.getByRole('button', { name, exact: true }).last()).toBeFocused()
    await keyboard.press('Enter')
  }
  await enterPin('5678', 'ArrowDown')
  await openRegister('Bina')

  await till.goOnline()
  await expect
    .poll(() => serverRecords(page, 'cash_registers'), { timeout: 40_000 })
    .toMatchObject([
      { employee_name: 'Bina', status: 'open' },
      // The count of a drawer is sent last.
      { employee_name: 'Amal', status: 'closed', closing_cash: 5000 },
    ])

  // On a new device nobody sells before it knows who has a PIN.
  const device = await newDevice()
  const other = device.page
  // Holding each sync request back for two seconds keeps the Loading… state long enough to be
  // seen. The route must be set before the sign-in, which starts the sync.
  await other.route('**/api/v3/sync/**', async route => {
    await other.waitForTimeout(2000)
    await route.continue()
  })
  await beginSignedIn(device, shop)
  await other.getByRole('button', { name: 'Open Point of Sale' }).click()
  const question = other.getByRole('alertdialog', { name: 'Cashier Login' })
  await expect(question).toContainText('Loading…')
  await expect(question).toContainText('Select a cashier')
})

test('whoever signs in after another chooses a drawer, and does not sell into the one before him', async ({
  newDevice,
}) => {
  const [office, till] = [await newDevice(), await newDevice()]
  const { page } = till
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  const { shop } = await shareBranch(office, till)
  await press('Open Point of Sale')
  await new Cashier(page).open(5000)
  await press('Settings')
  await press('Logout')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Logout' }).click()
  await expect(page.getByLabel('Username or Email')).toBeVisible()
  // The logout left the drawer with its 5,000 open. The next user is shown it as a choice and
  // isn't put into it.
  await signIn(till, shop)
  await press('Open Point of Sale')
  const choice = page.getByRole('dialog', { name: 'Use register or create new' })
  await expect(choice).toContainText('Balance: Rs. 5,000')
  await looksRight(page, 'drawers')
})
