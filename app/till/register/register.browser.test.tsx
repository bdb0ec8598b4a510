/*
 * Drives the cash register dialog in a browser, from opening a drawer through counting it to
 * reading the report. The tests put registers, sales and rights into storage themselves, then
 * press keys and buttons and compare what the page shows with what was stored. Some also change
 * the data while the dialog is open, to see that it follows. The mocks, the storage and the
 * signed-in user are shared, so they are set up afresh before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { shop, signIn } from '../../auth/testing'
import { cashOut } from '../../data/registers/cashMovements'
import { closeRegister } from '../../data/registers/closeRegister'
import { getAllOpenRegisters } from '../../data/registers/currentSession'
import { openRegister } from '../../data/registers/openRegister'
import { setTillCashierSource } from '../../data/registers/session'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { SettingsDialogContext } from '../screen/SettingsLayer'
import { CashRegisterModal } from './CashRegisterModal'
import { readSavedCount, saveCount } from './cashCount'
import { readDrawerChoice } from './drawerHolders'
import { isRegisterPromptHeld } from './promptHold'

/**
 * Spread into the dialog as its callbacks. They are shared by the tests, so a check such as
 * toHaveBeenCalledOnce holds only because the calls are cleared in between.
 */
const calls = { onOpened: vi.fn(), onClosed: vi.fn(), onDone: vi.fn(), onCancel: vi.fn() }

beforeEach(async () => {
  vi.clearAllMocks()
  // An unfinished count is kept here; one left behind by an earlier test would otherwise fill in
  // the next dialog.
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
})

test('a register is opened with the keyboard alone', async () => {
  show(<CashRegisterModal mode="open" {...calls} />)
  await expect.element(page.getByLabelText('Rs. 5,000')).toHaveFocus()
  // With nothing counted, the press must bring up the alert and not open a register.
  await page.getByRole('button', { name: 'Open Register' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please count drawer cash')
  await page.getByLabelText('Rs. 5,000').click()
  // Enter moves on to the next field. Two notes of 5,000 make 10,000, the second Enter passes a
  // field without a count, and three notes of 1,000 bring the sum to 13,000.
  await userEvent.keyboard('2{Enter}{Enter}3{Enter}')
  await expect.element(page.getByText('Rs. 13,000')).toBeVisible()
  // The remaining fields are passed empty until the focus lands on the button, so one more Enter
  // opens the register.
  await userEvent.keyboard('{Enter}'.repeat(8))
  await expect.element(page.getByRole('button', { name: 'Open Register' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  const opened = { opening_balance: 13_000, opening_notes_breakdown: { 5000: 2, 1000: 3 } }
  await expect.poll(() => calls.onOpened.mock.calls, { timeout: 10_000 }).toMatchObject([[opened]])
})

test('an owner chooses among the drawers of cashier admins and staff, each once', async () => {
  const admin = { name: 'Kamala', is_active: true, is_pos_cashier: true, is_cashier_admin: true }
  // Employee 1 and the cashier with user id 8 are the same person, so only the first entry, the
  // admin one, may remain. Employee 2 has no user: Number(null) is 0, and a value must be above 0
  // to be listed.
  await fill({
    tables: [
      row('employees', 1, { ...shop, ...admin, linked_user_id: 8 }),
      row('employees', 2, { ...shop, ...admin, linked_user_id: null }),
      ...[8, 9].flatMap(id => [
        row('business_users', id, { user_id: id, role: 'cashier' }),
        row('users', id, { id, username: `user${id}` }),
      ]),
    ],
  })
  const { options } = await readDrawerChoice()
  expect(options.map(({ label }) => label)).toEqual([
    'Me (Current user)',
    'Kamala (Cashier Admin)',
    'user9 (cashier)',
  ])
  // Her sales count as hers.
  setTillCashierSource(() => ({ employee_id: 3, linked_user_id: 9 }))
  // The source outlives the test, so it is reset even when an expectation fails; otherwise later
  // tests would run with this cashier signed in.
  onTestFinished(() => setTillCashierSource(() => null))
  expect((await readDrawerChoice()).preset).toBe(9)
  // User 11 is in none of the stored rows, so this choice can come only from the signed-in
  // cashier.
  setTillCashierSource(() => ({ employee_id: 4, linked_user_id: 11, name: 'Asha' }))
  expect((await readDrawerChoice()).preset).toBe(11)
})

test('a count survives a cancelled close, and the result stands until it was read', async () => {
  const { register_number: cash_register_id } = await openRegister({ openingCash: 1000 })
  const sale = {
    cash_register_id,
    total_amount: 500,
    payment_method: 'cash',
    created_at: new Date().toISOString(),
  }
  await fill({ tables: [row('sales', 1, { ...sale, ...shop })] })
  await cashOut({ amount: 100, reason: 'Tea' })
  const draw = show(<CashRegisterModal mode="close" {...calls} />)
  // One note of 1,000 against an expected 1,000 + 500 − 100 = 1,400 leaves the drawer short.
  await page.getByLabelText('Rs. 1,000').fill('1')
  await expect.element(page.getByText('Short')).toBeVisible()
  // Booked while the dialog is open, so its figures must follow. Total sales fall to 500 − 100 −
  // 70 = 330, and card sales, with nothing taken by card, go to −70.
  await cashOut({ amount: 70, reason: 'Tip', method: 'card' })
  const session = page.getByRole('region', { name: 'This session' })
  await expect.element(session).toHaveTextContent(/Total SalesRs. 330.*Card Sales−Rs. 70/)
  // Takes the dialog off the page without closing the register; the 1 found after drawing it again
  // must come from the saved count.
  draw(null)
  draw(<CashRegisterModal mode="close" {...calls} />)
  await expect.element(page.getByLabelText('Rs. 1,000')).toHaveValue('1')
  // The count is now 1,500 against 1,400, hence the Rs. 100 looked for in the report. The card
  // payout does not touch the drawer.
  await page.getByLabelText('Rs. 500').fill('1')
  await page.getByRole('button', { name: 'Close Register' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).click()
  await expect.element(page.getByText('X-REPORT')).toBeVisible()
  await expect.element(page.getByText('Rs. 100', { exact: true })).toBeVisible()
  // The register is already closed in storage while its report is still on the page. Until Done is
  // pressed, the hold keeps the prompt for the next register from covering it.
  expect(isRegisterPromptHeld()).toBe(true)
  expect(await getAllOpenRegisters()).toEqual([])
  await page.getByRole('button', { name: 'Done' }).click()
  expect(calls.onDone).toHaveBeenCalledOnce()
  expect(isRegisterPromptHeld()).toBe(false)
  expect(localStorage.getItem('tavro_test_last_cash_count')).toBeNull()
})

test('the settings that the close has opened stay when cash has its account', async () => {
  // Both calls write row 1 of the payment methods, first without an account and then with account
  // 5.
  const linkCash = (ledger_account_id: number | null) =>
    fill({ tables: [row('pos_v3_payment_methods', 1, { ...shop, method_code: 'cash', ledger_account_id })] })
  await linkCash(null)
  await openRegister({ openingCash: 1000 })
  // The context gets a function that returns plain text, so seeing that text is enough to know
  // that the settings are still mounted.
  show(
    <SettingsDialogContext value={() => 'All accounts'}>
      <CashRegisterModal mode="close" {...calls} />
    </SettingsDialogContext>,
  )
  await page.getByRole('button', { name: 'Link accounts' }).click()
  // Linking the account changes the part of the dialog that offered the link, and the settings
  // opened from there must outlast that change.
  await linkCash(5)
  await expect.element(page.getByText('Nothing to book with this count.')).toBeVisible()
  await expect.element(page.getByText('All accounts')).toBeVisible()
})

test('a count that somebody has erased does not come back', () => {
  saveCount('REG-1', { count: { 5000: 3 }, notes: '' })
  expect(readSavedCount('REG-1').count).toEqual({ 5000: 3 })
  // A field that was emptied holds null; it must be missing when read back, not return as 3 or as
  // null.
  saveCount('REG-1', { count: { 5000: null }, notes: '' })
  expect(readSavedCount('REG-1').count).toEqual({})
})

test('whoever counts a drawer hears that somebody else has closed it', async () => {
  const register = await openRegister({ openingCash: 1000 })
  show(<CashRegisterModal mode="close" {...calls} />)
  await page.getByLabelText('Rs. 1,000').fill('1')
  // Closes the register directly in the data, past the dialog, as another till would.
  await closeRegister({ register, countedCash: 1000 })
  await expect.element(page.getByRole('alert')).toHaveTextContent('closed at another till or in the office')
  await expect.element(page.getByRole('button', { name: 'Close Register' })).toBeDisabled()
})

test('whoever may not see the sales counts blind, and reads the report when the count stands', async () => {
  signIn({ role: 'cashier', is_owner: false })
  // The refusal hangs on membership row 40 and not on user 7 himself, so both rows are needed for
  // it to take effect.
  const rights = { module: 'cash_registry', action: 'view_sales_summary', is_granted: false }
  await fill({
    tables: [
      row('business_users', 40, { user_id: 7, role: 'cashier', is_active: true }),
      row('user_permissions', 41, { business_user_id: 40, ...rights }),
    ],
  })
  await openRegister({ openingCash: 1000 })
  show(<CashRegisterModal mode="close" {...calls} />)
  await page.getByLabelText('Rs. 1,000').fill('3')
  // Waiting for the counted sum first matters: the check for forbidden words below would also pass
  // on a page that has drawn nothing yet.
  await expect.element(page.getByText('Rs. 3,000').first()).toBeVisible()
  expect(document.body.textContent).not.toMatch(/Excess|Total Sales|Ledger/)
  await page.getByRole('button', { name: 'Close Register' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).click()
  // Once the count is final the difference may be seen: 3,000 counted − 1,000 opening = 2,000.
  await expect
    .element(page.getByRole('dialog', { name: 'X-REPORT' }), { timeout: 10_000 })
    .toHaveTextContent('ExcessRs. 2,000')
})
