/*
 * Drives the payment, account and update panels as a user would, in a real browser, and then looks
 * at what was stored rather than only at the screen. Each test starts offline, signed in and after
 * `withoutOfflineDB`, so the records it needs are added within the test. Writes finish some time
 * after the click or key that caused them, which is why stored methods are polled for.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { signIn } from '../auth/testing'
import { linkPaymentMethodToAccount, saveCashExtraLedgerAccounts } from '../data/registers/methodAccounts'
import { addPaymentMethod, getAllLocalPaymentMethods } from '../data/registers/paymentMethods'
import { markSaleInProgress } from '../foundation/saleInProgress'
import { fill, row } from '../storage/commits/testing'
import { withoutOfflineDB } from '../storage/testing'
import { show } from '../ui/testing'
import { ApplicationActions } from './ApplicationActions'
import { AccountsTabPanel } from './payments/AccountsTabPanel'
import { PaymentMethodsTabPanel } from './payments/PaymentMethodsTabPanel'

const method = async (code: string) =>
  (await getAllLocalPaymentMethods()).find(one => one.method_code === code)
/**
 * Ten seconds for a change to arrive in storage or for a late message, handed to the polls and to
 * one visibility check.
 */
const STORED = { timeout: 10_000 }

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  // The getter itself is replaced, so code that reads `navigator.onLine` sees false whatever the
  // machine's network is.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
})

test('a method that is switched off stays so when it is edited, and a refused code keeps the form', async () => {
  await addPaymentMethod({ method_code: 'wallet', method_name: 'Wallet', shortcut: 'w' })
  show(<PaymentMethodsTabPanel />)
  const wallet = page.getByRole('group', { name: 'Wallet' })
  await wallet.getByRole('button', { name: 'Deactivate' }).click()
  await expect.element(wallet.getByText('Inactive')).toBeVisible()
  await wallet.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabelText('Keyboard shortcut').fill('')
  // This code is expected to be refused. Only the code is typed again afterwards, so the emptied
  // shortcut must have survived the refusal in the open form.
  await page.getByLabelText('Method Code').fill('CARD')
  await page.getByRole('button', { name: 'Update Payment Method' }).click()
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Failed to update payment method: Cannot add')
  await page.getByLabelText('Method Code').fill('UPI Pay!')
  await page.getByRole('button', { name: 'Update Payment Method' }).click()
  // 'UPI Pay!' is looked up as `upipay`: small letters, without the space and the mark.
  // `is_active` is still false from the Deactivate click, although the edit did not touch it.
  await expect.poll(() => method('upipay'), STORED).toMatchObject({ is_active: false, shortcut: null })
})

test('no two payment methods have the same key', async () => {
  await addPaymentMethod({ method_code: 'wallet', method_name: 'Wallet', shortcut: 'w' })
  show(<PaymentMethodsTabPanel />)
  await page.getByRole('button', { name: 'Add Payment Method' }).click()
  const fields = { 'Method Name': 'Warrant', 'Method Code': 'warrant', 'Keyboard shortcut': 'w' }
  // Typed with real key presses instead of `fill`, so that whatever the fields do on a key takes
  // part in the test.
  for (const [label, text] of Object.entries(fields)) {
    await page.getByLabelText(label).click()
    await userEvent.keyboard(text)
  }
  // The button that opened the dialog has the same name, hence the search within the dialog.
  const add = page.getByRole('dialog').getByRole('button', { name: 'Add Payment Method' })
  await add.click()
  await expect.element(page.getByText('This key already pays by Wallet.')).toBeVisible()
  await page.getByLabelText('Keyboard shortcut').click()
  // Backspace takes out the `w` that Wallet holds, and `*` goes in its place.
  await userEvent.keyboard('{Backspace}*')
  await add.click()
  await expect.poll(() => method('warrant'), STORED).toMatchObject({ shortcut: '*' })
  // With `*` now at Warrant, the credit sale method must be left without a shortcut.
  expect(await method('credit_sale')).toMatchObject({ shortcut: null })
})

test('whoever deletes a payment method hears of the money that would reach no account', async () => {
  await addPaymentMethod({ method_code: 'wallet', method_name: 'Wallet', ledger_account_id: 1 })
  // Drawer and sale meet in `REG-1`, the drawer is open, and the sale was paid by the method about
  // to be deleted. Its 1250 is the amount the warning shows as Rs. 1,250.
  const drawer = { register_number: 'REG-1', opened_at: new Date(0).toISOString(), status: 'open' }
  const sale = { cash_register_id: 'REG-1', payment_method: 'wallet', total_amount: 1250 }
  await fill({ tables: [row('cash_registers', 12, drawer), row('sales', 1, sale)] })
  show(<PaymentMethodsTabPanel />)
  await page.getByRole('group', { name: 'Wallet' }).getByRole('button', { name: 'Delete' }).click()
  await expect.element(page.getByText('have taken Rs. 1,250')).toBeVisible()
})

test('a commission is stored also when the dialog is left while it is typed', async () => {
  await fill({ tables: [row('accounts', 1, { account_name: 'Bank', status: 'active' })] })
  const draw = show(<AccountsTabPanel />)
  await page.getByRole('group', { name: 'Card' }).getByLabelText('Commission %').click()
  await userEvent.keyboard('2.5')
  // Drawing null removes the panel straight after the last key, with no click elsewhere and no
  // Enter before it. The 2.5 must be stored nevertheless.
  draw(null)
  await expect.poll(() => method('card'), STORED).toMatchObject({ commission_percent: 2.5 })
})

test('an extra account that was taken out gets nothing at the next close', async () => {
  await fill({
    tables: [1, 2].map(id => row('accounts', id, { account_name: `Bank ${id}`, status: 'active' })),
  })
  const cash = await method('cash')
  if (!cash) throw new Error('There is no cash')
  const flags = { deduct_salary: false, deduct_supplier_payment: false }
  // Cash gets account 1 as its own and account 2 as an extra with a fixed 15,000, so there is one
  // extra row to take out.
  await linkPaymentMethodToAccount(cash, '1')
  await saveCashExtraLedgerAccounts(cash, [{ accountKey: '2', fixed_amount: 15_000, ...flags }])
  const draw = show(<AccountsTabPanel />)
  await page.getByRole('group', { name: 'Extra 1' }).getByRole('combobox').click()
  // Choosing the empty option is how an extra account is taken out. The stored list must then be
  // empty, not hold a row without an account.
  await page.getByRole('option', { name: '— Select account —' }).click()
  draw(null)
  await expect.poll(() => method('cash'), STORED).toMatchObject({ extra_ledger_accounts: [] })
})

test('the application is not updated in the middle of a sale', async () => {
  // The mark is set at once; what the call returns is run when the test ends, so that the sale
  // does not stay in progress for other tests.
  onTestFinished(markSaleInProgress())
  show(<ApplicationActions />)
  await page.getByRole('button', { name: 'Update' }).click()
  // The first click only opens a confirmation, whose button bears the same name.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Update' }).click()
  await expect.element(page.getByText('Finish the current sale before updating.'), STORED).toBeVisible()
})
