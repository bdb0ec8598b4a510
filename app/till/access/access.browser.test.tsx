/*
 * Checks in a browser who may sell at a till, into which drawer, and what is asked after a lock, a
 * close, a recall or a change made elsewhere. A typical test fills the local tables, sets what
 * this till remembers, draws the page and then acts with keys and clicks as staff would. Rows
 * written while the page is shown play the part of another till or of a download. Storage,
 * database and sign-in are renewed before each test, and the browser counts as offline. Two tests
 * drive the till store without the page.
 */
import { markSkipRegistryManuallyClosed } from '../register/dailyRegister'
import '../../ui/ui.css'
import { hashSync } from 'bcryptjs'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { getCurrentSession } from '../../data/registers/currentSession'
import { askForRegisterChange, noteRecalled } from '../../data/registers/registerChange'
import { setTillCashierSource } from '../../data/registers/session'
import { setSelectedCashierFromSession } from '../../data/selectedCashier'
import { getOrCreatePosDeviceId } from '../../foundation/device'
import { emitAppEvent } from '../../foundation/events'
import { storeChoice } from '../../printing/printers/printerChoice'
import { fill, row, shop } from '../../storage/commits/testing'
import { bulkUpsert } from '../../storage/database/bulk'
import type { TableRow } from '../../storage/database/schema'
import { withoutOfflineDB } from '../../storage/testing'
import { syncV3Client } from '../../sync/stream/client'
import { show } from '../../ui/testing'
import { PosPage } from '../screen/PosPage'
import { createTillStore } from '../screen/tillStore'
import { readPosCashierSession } from './cashierSession'
import { followAccess } from './followAccess'
import { runPosSessionGate } from './runGate'

/**
 * The owner's account. Its id 7 comes back in the rows as cashier_id, user_id and main_user_id,
 * while 31, 32 and 33 are employees, and 8, 9 and 12 are other accounts.
 */
const user = person({ id: 7, ...shop })
const waiting = { timeout: 30_000 }

/**
 * Cost 4 is the lowest that bcrypt takes, which keeps the hashing short. The extra fields are
 * spread last, so a test can replace the hash with null and get a cashier without a PIN on this
 * device.
 */
const cashier = (id: number, name: string, pin: string, fields: object = {}) =>
  row('employees', id, { name, is_pos_cashier: true, pos_cashier_pin_hash: hashSync(pin, 4), ...fields })

const shown = (name: string) => expect.element(page.getByRole('alertdialog', { name }), waiting)
/**
 * Keys go to whatever has the focus, so the field has to have it before anything is typed. The 1
 * means one note of Rs. 5,000.
 */
const countsCash = async () => {
  await expect.element(page.getByLabelText('Rs. 5,000'), waiting).toHaveFocus()
  await userEvent.keyboard('1')
}
/**
 * Looks for any dialog, not for a certain one. It also holds before the first one is drawn, so
 * what comes after it has to prove the rest.
 */
const gone = () => expect.poll(() => document.querySelector('.ui-dialog'), waiting).toBeNull()
/** Nobody types the next PIN in the same moment. */
const readsRefusal = async () => {
  await expect.element(page.getByText('Invalid PIN'), waiting).toBeVisible()
  await new Promise(resolve => setTimeout(resolve, 700))
}
const openRegisterDialog = () =>
  expect.element(page.getByRole('dialog', { name: 'Open Cash Register' }), waiting)

// The storages are emptied before the sign-in, so nothing that it leaves there is lost again. The
// source of the cashier is set anew as well, since the registers learn through it who is signed in
// at the till.
beforeEach(async () => {
  localStorage.clear()
  sessionStorage.clear()
  await withoutOfflineDB()
  setTillCashierSource(readPosCashierSession)
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await authService.signIn({ token: newToken(), user })
})

test('two cashiers share a till with the keyboard alone and without a network', async () => {
  await fill({ tables: [cashier(31, 'Amal', '1234'), cashier(32, 'Bina', '5678')] })
  const draw = show(<PosPage user={user} onBack={() => {}} />)
  await shown('Cashier Login').toBeVisible()
  await expect.element(page.getByText('Enter PIN')).toBeVisible()
  await userEvent.keyboard('1111')
  await expect.element(page.getByText('Invalid PIN'), waiting).toBeVisible()
  // A stray digit is typed and taken back, so that the PIN that counts is 1234 and not 1123.
  await userEvent.keyboard('1{Backspace}1234')
  await openRegisterDialog().toBeVisible()
  await countsCash()
  await page.getByRole('button', { name: 'Open Register' }).click()
  await gone()
  const register = await getCurrentSession()
  expect(register).toMatchObject({ employee_id: 31, employee_name: 'Amal' })

  // As after a reload.
  draw(null)
  draw(<PosPage user={user} onBack={() => {}} />)
  // The first click only changes the label of the key. The second has to find the new label within
  // the 3 seconds for which the question stands.
  await page.getByRole('button', { name: 'Lock POS' }).click()
  await page.getByRole('button', { name: 'Confirm lock POS' }).click()
  await shown('POS Locked').toBeVisible()
  await expect.element(page.getByText('Enter PIN')).toBeVisible()
  // Escape must not get round the lock, and Bina's PIN, right as it is for her, must not open what
  // Amal has locked.
  await userEvent.keyboard('{Escape}5678')
  await readsRefusal()
  await userEvent.keyboard('1234')
  await gone()
  // No digit of the PINs has slipped through into the search behind the dialog.
  await expect.element(page.getByPlaceholder(/search/i)).toHaveValue('')
  // Locking and unlocking leave the drawer alone: it is the same register as before.
  expect(await getCurrentSession()).toMatchObject({ register_number: register?.register_number })

  // The next one starts clean, also when the window is loaded anew over the report.
  await page.getByRole('button', { name: 'Close register' }).click()
  await countsCash()
  // Without exact the name would be matched regardless of case, and the page has a key called
  // Close register too.
  await page.getByRole('button', { name: 'Close Register', exact: true }).last().click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).click()
  await expect.element(page.getByRole('button', { name: 'Done' }), waiting).toBeVisible()
  // The session is already gone while the report is still shown. If it were cleared only by Done,
  // loading the window anew at this point would bring Amal back.
  expect(readPosCashierSession()).toBeNull()
  await page.getByRole('button', { name: 'Done' }).click()
  await expect.element(page.getByText('Enter PIN'), waiting).toBeVisible()
  // The arrow moves from Amal to Bina, and the digits are then checked against her PIN.
  await userEvent.keyboard('{ArrowDown}5678')
  await openRegisterDialog().toBeVisible()
  await expect.element(page.getByText('Bina, count the starting cash')).toBeVisible()
  // She has no drawer, and keeps nobody else from this till.
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(readPosCashierSession).toBeNull()
})

/**
 * The number follows from the id, so register(2, {}) is REG-2. Unless told otherwise it is open
 * and belongs to the owner's account, with no employee.
 */
const register = (id: number, fields: object) =>
  row('cash_registers', id, { register_number: `REG-${id}`, status: 'open', cashier_id: 7, ...fields })
const currentNumber = () => expect.poll(async () => (await getCurrentSession())?.register_number, waiting)

test('an owner opens a drawer that is in use without its PIN; whoever changes signs in anew', async () => {
  const open = register(1, { employee_id: 31, employee_name: 'Amal' })
  await fill({ tables: [cashier(31, 'Amal', '1234'), cashier(32, 'Bina', '5678'), open] })
  show(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Amal' }).click()
  await gone()
  // No PIN was typed, because Amal's drawer is already open and the owner is signed in. The
  // session is nevertheless Amal's, without the rights of an admin.
  expect(readPosCashierSession()).toMatchObject({ employee_id: 31, main_user_id: 7, is_cashier_admin: false })
  await currentNumber().toBe('REG-1')

  askForRegisterChange()
  // Bina has no open drawer. The owner's click is not enough for her: her PIN is needed, and then
  // a count of the cash.
  await page.getByRole('button', { name: 'Bina' }).click()
  await userEvent.keyboard('5678')
  await openRegisterDialog().toBeVisible()
})

test('an owner sells under his own name where cashiers have PINs, and opens a drawer of his own', async () => {
  const open = register(1, { employee_id: 31, employee_name: 'Amal' })
  // Amal's entry is linked to the owner's own account. Even so his drawer must not pass for the
  // owner's.
  await fill({ tables: [cashier(31, 'Amal', '1234', { linked_user_id: 7 }), open] })
  const draw = show(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Sell as myself' }).click()
  // Enter alone never leads into the drawer of a cashier.
  await expect.element(page.getByRole('button', { name: 'Create new register' }), waiting).toHaveFocus()
  // Presses the key that has the focus, so a new register is opened and REG-1 stays untouched.
  await userEvent.keyboard('{Enter}')
  await countsCash()
  await page.getByRole('button', { name: 'Open Register' }).click()
  await gone()
  const own = await getCurrentSession()
  // The account without an employee is what marks a drawer as the owner's own.
  expect(own).toMatchObject({ cashier_id: 7, employee_id: null })

  // As after a reload: nobody is asked again.
  draw(null)
  draw(<PosPage user={user} onBack={() => {}} />)
  await expect.element(page.getByRole('button', { name: 'Close register' }), waiting).toBeVisible()
  await currentNumber().toBe(own?.register_number)

  askForRegisterChange()
  await shown('Cashier Login').toBeVisible()
})

/**
 * Gives back a function instead of running at once, so that a table of cases can hold it until the
 * page is drawn.
 */
const sellsInto = (number: string) => async () => {
  await gone()
  await currentNumber().toBe(number)
}

// In each case chosen is the number that this till remembers, and isHere tells whether REG-1 was
// opened on this device.
test.each<[string, { chosen: string; isHere: boolean; ends: () => Promise<unknown> }]>([
  ['goes on in the one that was chosen here', { chosen: 'REG-1', isHere: false, ends: sellsInto('REG-1') }],
  [
    'goes on in that of this one after a cashier has served there',
    { chosen: 'REG-3', isHere: true, ends: sellsInto('REG-1') },
  ],
  [
    'chooses at a third one',
    {
      chosen: 'REG-3',
      isHere: false,
      // REG-1 and REG-2 are the owner's but were opened elsewhere, and the remembered REG-3 is
      // Amal's. Nothing speaks for one of them, so a person has to decide.
      ends: () => expect.element(page.getByText('Use register or create new'), waiting).toBeVisible(),
    },
  ],
])('an owner with a drawer at each of two tills %s', async (_, { chosen, isHere, ends }) => {
  // The ages keep the order of opening from giving the right answer by chance: REG-2 is the
  // newest, REG-1 is one second older and REG-3 two, yet no case expects REG-2.
  const openedOn = (opened_device_id: string, msAgo: number) => ({
    opened_device_id,
    opened_at: new Date(Date.now() - msAgo).toISOString(),
  })
  const open = [
    register(1, openedOn(isHere ? getOrCreatePosDeviceId() : 'another', 1000)),
    register(2, openedOn('office', 0)),
    register(3, { ...openedOn('another', 2000), employee_id: 31 }),
  ]
  await fill({ tables: [cashier(31, 'Amal', '1234'), ...open] })
  // Stands for a choice made at this till earlier. In the second case it points to REG-3, which
  // has Amal as its employee, so it is passed over in favour of REG-1, opened on this device.
  setSelectedCashierFromSession({ ...shop, register_number: chosen, cashier_id: 7 })
  show(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Sell as myself' }).click()
  await ends()
})

test('a cashier with two drawers goes on in the one that was chosen at this till', async () => {
  // REG-2 is opened one millisecond after REG-1. Going by the latest would therefore give REG-2,
  // and only the remembered choice leads to REG-1.
  const [first, second] = [1, 2].map(id =>
    register(id, { employee_id: 31, opened_at: new Date(Date.now() + id).toISOString() }),
  )
  // By their type the two destructured rows may be undefined, and flatMap drops such entries.
  await fill({ tables: [cashier(31, 'Amal', '1234'), first, second].flatMap(one => one ?? []) })
  setSelectedCashierFromSession({ ...shop, register_number: 'REG-1', cashier_id: 7 })
  show(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Open POS →' }).click()
  await gone()
  await currentNumber().toBe('REG-1')
})

test('whoever looks at the bill history while his drawer is closed elsewhere is asked for the next one after it', async () => {
  const open = register(1, { employee_id: 31 })
  // REG-2 stays open all the time but has no employee. It must not be given to Amal when his own
  // drawer is closed.
  await fill({ tables: [cashier(31, 'Amal', '1234'), open, register(2, {})] })
  setSelectedCashierFromSession({ ...shop, register_number: 'REG-1', cashier_id: 7 })
  show(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Open POS →' }).click()
  await gone()
  await currentNumber().toBe('REG-1')
  await userEvent.keyboard('{F6}')
  await expect.element(page.getByRole('dialog', { name: 'Bill History' }), waiting).toBeVisible()
  // The same row again with another status, as it would arrive from the device that closed it.
  await bulkUpsert('tables', [{ ...open, status: 'closed', closed_at: new Date().toISOString() }])
  await currentNumber().not.toBe('REG-1')
  // The question for the next register waits behind the history and comes up once that is closed.
  await userEvent.keyboard('{Escape}')
  await openRegisterDialog().toBeVisible()
})

test('a recalled drawer is opened for its holder, not for the first in the list', async () => {
  // Bina's drawer runs under another account, 8, and stands second in the table. The till
  // remembers it, and this has to outweigh Amal's REG-1, the first one.
  const recalled = register(2, { cashier_id: 8, employee_id: 32, branch_id: shop.branch_id })
  const others = register(1, { employee_id: 31 })
  await fill({ tables: [cashier(31, 'Amal', '1234'), cashier(32, 'Bina', '5678'), others, recalled] })
  setSelectedCashierFromSession({ ...shop, register_number: 'REG-2', cashier_id: 8 })
  show(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Open POS →' }).click()
  await gone()
  expect(readPosCashierSession()).toMatchObject({ employee_id: 32 })
  await currentNumber().toBe('REG-2')
})

test('a drawer that the owner has recalled and looked into on his phone opens at the till of its cashier', async () => {
  const recalled = register(1, { employee_id: 31, recalled_at: new Date().toISOString() })
  await fill({ tables: [cashier(31, 'Amal', '1234'), recalled] })
  const draw = show(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Open POS →' }).click()
  await sellsInto('REG-1')()
  draw(null)

  // Emptying the storages makes this browser forget what it knew as the owner's device. The tables
  // stay, so Amal meets the drawer just as the owner left it.
  localStorage.clear()
  sessionStorage.clear()
  // Amal now signs in with an account of his own, 12, while the drawer carries the owner's 7. It
  // is found through the employee, 31.
  const amal = { ...user, id: 12, role: 'cashier', is_owner: false }
  await authService.signIn({ token: newToken(), user: amal })
  draw(<PosPage user={amal} onBack={() => {}} />)
  await expect.element(page.getByText('Enter PIN', { exact: true }), waiting).toBeVisible()
  await userEvent.keyboard('1234')
  await sellsInto('REG-1')()
  // From now on it is at this till.
  expect(await getCurrentSession()).toMatchObject({ opened_device_id: getOrCreatePosDeviceId() })
})

// The last entry of a case may be left out and then counts as true. Only the third one remembers
// REG-2 without a recall, and there the owner has to choose.
test.each([
  ['the owner himself is opened for him', 7, sellsInto('REG-2')],
  ["a manager's account, too", 8, sellsInto('REG-2')],
  [
    "a manager's account that was only chosen here is for no cashier, and the owner is asked",
    8,
    () => expect.element(page.getByText('Use register or create new'), waiting).toBeVisible(),
    false,
  ],
])('a recalled drawer of %s', async (_, cashier_id, ends, isRecalled = true) => {
  noteRecalled(isRecalled ? 'REG-2' : null)
  const amals = register(1, { employee_id: 31 })
  await fill({ tables: [cashier(31, 'Amal', '1234'), amals, register(2, { cashier_id })] })
  setSelectedCashierFromSession({ ...shop, register_number: 'REG-2', cashier_id })
  show(<PosPage user={user} onBack={() => {}} />)
  // The focus has to be there before Enter is pressed, since Enter acts on the focused key.
  await expect.element(page.getByRole('button', { name: 'Sell as myself' }), waiting).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await ends()
  // Selling under his own name leaves no session of a PIN cashier behind.
  expect(readPosCashierSession()).toBeNull()
})

test('staff go on in the drawer that they opened on another device after closing the former one there', async () => {
  await authService.signIn({ token: newToken(), user: { ...user, role: 'cashier', is_owner: false } })
  // The remembered REG-1 is closed, and REG-2 is the one open drawer of the account. Nothing is
  // left to choose, so no question is expected although it was opened elsewhere.
  await fill({ tables: [register(1, { status: 'closed' }), register(2, { opened_device_id: 'another' })] })
  setSelectedCashierFromSession({ ...shop, register_number: 'REG-1', cashier_id: 7 })
  show(<PosPage user={user} onBack={() => {}} />)
  await expect.element(page.getByRole('button', { name: 'Close register' }), waiting).toBeVisible()
  await currentNumber().toBe('REG-2')
})

test('where nobody has a PIN the owner chooses a drawer, and hears when it holds too much', async () => {
  // One cash sale of 60,000 in REG-2 is enough to bring up the advice to take a cash out.
  const sale = { sale_number: 'A1', total_amount: 60_000, payment_method: 'cash', cash_register_id: 'REG-2' }
  const created_at = new Date().toISOString()
  await fill({
    tables: [
      // Hired just now without a network.
      cashier(31, 'Amal', '', { id: null, server_id: null, local_id: 'amal', pos_cashier_pin_hash: null }),
      register(1, { cashier_id: 8, opened_at: created_at }),
      register(2, { cashier_id: 9, opened_at: created_at }),
      row('sales', 5, { ...sale, local_id: 'sale-5', created_at }),
    ],
  })
  const leave = vi.fn()
  show(<PosPage user={user} onBack={leave} />)
  // The two drawers belong to the accounts 8 and 9 and not to the owner, so he has to pick one by
  // hand.
  await page.getByRole('button', { name: /REG-2/ }).click()
  await gone()
  await currentNumber().toBe('REG-2')
  await expect.element(page.getByTitle(/take a cash out/), waiting).toBeVisible()

  askForRegisterChange()
  await expect.element(page.getByRole('radio', { name: /REG-2/ }), waiting).toHaveFocus()
  // Cancelling a change goes back to the drawer that was in use.
  await userEvent.keyboard('{Escape}')
  await gone()
  await currentNumber().toBe('REG-2')

  askForRegisterChange()
  await expect.element(page.getByRole('radio', { name: /REG-2/ }), waiting).toHaveFocus()
  // Meanwhile another till sells, and later the one who counts looks at another window.
  await bulkUpsert('tables', [row('sales', 6, { ...sale, local_id: 'sale-6', created_at })])
  await new Promise(resolve => setTimeout(resolve, 500))
  await page.getByRole('button', { name: 'Create new register' }).click()
  await countsCash()
  // Coming back to the window makes the till look again at its state. This must not draw the
  // dialog anew and lose the count: the 1 has to be in its field still.
  document.dispatchEvent(new Event('visibilitychange'))
  await new Promise(resolve => setTimeout(resolve, 500))
  await expect.element(page.getByLabelText('Rs. 5,000')).toHaveValue('1')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await gone()
  await currentNumber().toBe('REG-2')
  // Cancelling the count returns to REG-2. The till is not left, as there is still a drawer to
  // sell into.
  expect(leave).not.toHaveBeenCalled()
})

test('the server knows the PIN of a new cashier, and who may open a till that nobody else can', async () => {
  const server = fakeServer()
  // The row of Amal below has no hash, so this device cannot check a PIN by itself and has to ask
  // here. A refusal comes back as status 403.
  server.routes['employees/verify-cashier-pin'] = ({ body }) =>
    body.pin === '1234'
      ? { body: { success: true, employee_id: body.employee_id, linked_user_id: 12 } }
      : { status: 403, body: { detail: 'Invalid PIN' } }
  // Does not look at what was typed. What matters is the id 7 in the answer, which the tables know
  // as an active owner.
  server.routes['auth/login'] = () => ({ body: { access_token: 'x', user: { id: 7 } } })
  // Employee 99 is in no table, so no PIN could open this lock. That is what brings up the form
  // for an owner or admin.
  const lock = { employee_id: 99, main_user_id: 7, ...shop }
  sessionStorage.setItem('tavro_pos_cashier_locked', JSON.stringify(lock))
  const owner = { user_id: 7, role: 'Owner', is_active: true }
  await fill({
    tables: [cashier(31, 'Amal', '', { pos_cashier_pin_hash: null }), row('business_users', 3, owner)],
  })
  show(<PosPage user={user} onBack={() => {}} />)
  await page.getByLabelText('Email or username').fill('nimali')
  await page.getByLabelText('Password', { exact: true }).fill('soap-and-tea')
  await page.getByRole('button', { name: 'Unlock POS' }).click()

  await expect.element(page.getByText('Enter PIN'), waiting).toBeVisible()
  await userEvent.keyboard('1111')
  await readsRefusal()
  await userEvent.keyboard('1234')
  await openRegisterDialog().toBeVisible()
  // The linked account 12 is in no row of this test. It can only come from the server's answer to
  // the PIN.
  expect(readPosCashierSession()).toMatchObject({ employee_id: 31, linked_user_id: 12 })
})

test('a PIN that opens the lock, but not the till, leaves the sign-in to the next one', async () => {
  await authService.signIn({
    token: newToken(),
    user: person({ id: 7, ...shop, role: 'cashier', is_owner: false }),
  })
  const lock = { employee_id: 31, main_user_id: 7, ...shop }
  sessionStorage.setItem('tavro_pos_cashier_locked', JSON.stringify(lock))
  // Under his own account, without a PIN.
  const onHisPhone = register(1, { cashier_id: 12, opened_device_id: 'phone' })
  await fill({
    tables: [
      row('business_users', 1, { user_id: 7, role: 'cashier' }),
      ...[cashier(31, 'Amal', '1234', { linked_user_id: 12 }), cashier(32, 'Bina', '5678'), onHisPhone],
    ],
  })
  show(<PosPage user={user} onBack={() => {}} />)
  await shown('POS Locked').toBeVisible()
  await expect.element(page.getByText('Enter PIN')).toBeVisible()
  await userEvent.keyboard('1234')
  await expect.element(page.getByText(/REG-1 is open on another device/), waiting).toBeVisible()
  // Bina can be picked at once, so the failed attempt has not left Amal signed in or the till
  // locked.
  await page.getByRole('button', { name: 'Bina' }).click()
  await userEvent.keyboard('5678')
  await openRegisterDialog().toBeVisible()
})

test('nobody is asked for a register that another window has opened for him', async () => {
  show(<PosPage user={user} onBack={() => {}} />)
  await openRegisterDialog().toBeVisible()
  // Nobody touches the dialog. It has to close by itself when the register turns up in the tables.
  await bulkUpsert('tables', [register(1, {})])
  await gone()
  await currentNumber().toBe('REG-1')
})

test('after a close nobody counts for a second time what another till of the same drawer has counted', async () => {
  // Notes that the register of this branch was closed by hand. A drawer that turns up afterwards
  // is then offered for choice and not taken without asking.
  markSkipRegistryManuallyClosed(shop.branch_id)
  show(<PosPage user={user} onBack={() => {}} />)
  await openRegisterDialog().toBeVisible()
  await bulkUpsert('tables', [register(1, { cashier_id: 7 })])
  await expect.element(page.getByRole('radio', { name: /REG-1/ }), waiting).toHaveFocus()
  // It is closed there, and the next one opened, before anybody looks at this till.
  await bulkUpsert('tables', [
    register(1, { cashier_id: 7, status: 'closed' }),
    register(2, { cashier_id: 7 }),
  ])
  // Enter on the radio submits the form with REG-1, which was still open when the list was read
  // but is closed by now. The till must not sell into it, and offers REG-2.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('radio', { name: /REG-2/ }), waiting).toBeVisible()
})

test('on a new device the till asks for a PIN as soon as it has heard of one', async () => {
  const draw = show(<PosPage user={user} onBack={() => {}} />)
  await openRegisterDialog().toBeVisible()
  // The first cashier with a PIN arrives while the cash is about to be counted, and the sign-in
  // takes the place of that dialog.
  await bulkUpsert('tables', [cashier(31, 'Amal', '1234')])
  await shown('Cashier Login').toBeVisible()

  // The register was opened before that.
  draw(null)
  // The page is taken away first, so nothing still works on the database that is removed here.
  await withoutOfflineDB()
  await fill({ tables: [register(1, { cashier_id: 7 })] })
  draw(<PosPage user={user} onBack={() => {}} />)
  await currentNumber().toBe('REG-1')
  await gone()
  await bulkUpsert('tables', [cashier(31, 'Amal', '1234')])
  // The cashier's row alone is followed by the word that the first download has ended, and then
  // the till asks who sells although it was already selling.
  emitAppEvent('initialSyncCompleted', { lastSync: new Date().toISOString() })
  await shown('Cashier Login').toBeVisible()
})

/**
 * The owner's own membership. It comes with the download, so during the wait the till has not yet
 * read what this account may do.
 */
const member = row('business_users', 3, { user_id: 7, role: 'owner', is_active: true })

// In each case drawer changes the open register, and brings holds the rows that the download
// delivers. Without brings the server goes away instead.
test.each<[string, { drawer?: object; brings?: TableRow[]; ends: () => Promise<unknown> }]>([
  [
    'asks who sells once its cashiers are there',
    {
      brings: [cashier(31, 'Amal', '1234'), member],
      // A cashier with a PIN has arrived together with the membership, so there is somebody to
      // choose from.
      ends: () => shown('Cashier Login').toHaveTextContent('Select a cashier'),
    },
  ],
  ['sells at once when nobody has a PIN', { drawer: { employee_id: null }, brings: [member], ends: gone }],
  [
    'leaves the choice to people when the server is gone, and Enter takes no cashier’s drawer',
    {
      // REG-1 is Amal's, and no cashiers are known yet. The drawer is therefore listed but not
      // marked, and the focus is on the key for a new register.
      ends: () =>
        expect.element(page.getByRole('button', { name: 'Create new register' }), waiting).toHaveFocus(),
    },
  ],
])(
  'a till that is opened during the first download sells nothing, and %s',
  async (_, { drawer, brings, ends }) => {
    const server = fakeServer()
    server.routes.health = () => ({ body: {} })
    // Stays true to the end of the test. What ends the waiting is the arrival of the rows or the
    // loss of the server, not this answer.
    vi.spyOn(syncV3Client, 'isInitialInProgress').mockReturnValue(true)
    // It is confirmed ahead of the download.
    await fill({ tables: [register(1, { employee_id: 31, employee_name: 'Amal', ...drawer })] })
    show(<PosPage user={user} onBack={() => {}} />)
    await shown('Cashier Login').toHaveTextContent('Loading…')
    // Typed as if somebody wanted to sell already. The keys must neither reach the search nor
    // close the dialog.
    await userEvent.keyboard('Bucket{Enter}100{Enter}.')
    await expect.element(page.getByPlaceholder(/search/i)).toHaveValue('')
    await shown('Cashier Login').toHaveTextContent('Loading…')
    if (brings) await bulkUpsert('tables', brings)
    else server.isOnline = false
    await ends()
    if (brings) return
    // The rows arrive late after all. The choice that was left to people gives way to the question
    // who sells.
    await bulkUpsert('tables', [cashier(31, 'Amal', '1234'), member])
    await shown('Cashier Login').toHaveTextContent('Select a cashier')
  },
)

test('the question who sells does not cover the change that a customer waits for', async () => {
  await fill({ tables: [register(1, { cashier_id: 7 })] })
  const till = createTillStore({ id: 7, ...shop })
  const stop = followAccess(till)
  // The register has to be known as open first, so that the cashier who arrives below is the only
  // thing that changes.
  await expect.poll(() => till.getState().register.isOpen, waiting).toBe(true)
  const dialog = { name: 'allItems', data: undefined } as const
  till.setState({ layers: [dialog] })
  await bulkUpsert('tables', [cashier(31, 'Amal', '1234')])
  // That something does not happen can only be shown by waiting. If the sign-in covered the open
  // layer, it would have to do so within these 1.5 seconds.
  await new Promise(resolve => setTimeout(resolve, 1500))
  expect(till.getState().layers).toEqual([dialog])
  // With the last layer gone nothing is covered any more, and the question that was held back
  // comes up without another change in the tables.
  till.setState({ layers: [] })
  await expect.poll(() => till.getState().layers, waiting).toMatchObject([{ name: 'cashierSignIn' }])
  stop()
  till.end()
})

test('a register that is open since yesterday is closed from its warning', async () => {
  // 26.5 hours are past the limit of 24, and the warning rounds them down to 26.
  const opened_at = new Date(Date.now() - 26.5 * 3_600_000).toISOString()
  await fill({ tables: [register(1, { cashier_id: 7, opened_at })] })
  show(<PosPage user={user} onBack={() => {}} />)
  await shown('Cash register open over 24 hours').toHaveTextContent('26 hours')
  // A scanner ends its code with Enter. With the focus here it only puts the warning away.
  await expect.element(page.getByRole('button', { name: 'Continue' })).toHaveFocus()
  // Searched inside the warning, since the page behind it has a key of the same name.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close register' }).click()
  await openRegisterDialog().toBeVisible()
  expect(await getCurrentSession()).toBeNull()
  // Another till of the same drawer counts first.
  await bulkUpsert('tables', [register(2, { cashier_id: 7 })])
  await expect.element(page.getByRole('radio', { name: /REG-2/ }), waiting).toBeVisible()
})

test('a cash out whose slip does not print is booked once, and only its dialog is left to close', async () => {
  // Names a printer that does not exist, so that the slip fails after the cash out has been saved.
  storeChoice('receipt', 'usb-that-is-gone')
  await fill({ tables: [register(1, { cashier_id: 7 })] })
  show(<PosPage user={user} onBack={() => {}} />)
  const key = page.getByRole('button', { name: 'Close register' })
  await expect.element(key, waiting).toBeVisible()
  // Only the press is sent and no release, as when the key is held down. This leads to the cash
  // out, whereas a plain click would start the closing of the register.
  key.element().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await page.getByRole('dialog').getByText('Card', { exact: true }).click()
  await page.getByLabelText('2. Card amount').fill('250')
  await page.getByRole('button', { name: 'Other' }).click()
  await page.getByRole('button', { name: 'Cash Out' }).click()
  await expect.element(page.getByText('Cash out saved. Slip did not print:'), waiting).toBeVisible()
  await page.getByRole('button', { name: 'Close', exact: true }).click()
  await gone()
  // Arrays have to agree in length here, so a cash out that was booked a second time would fail
  // the test.
  expect(await getCurrentSession()).toMatchObject({ cash_outs: [{ amount: 250, method: 'card' }] })
})

test('a change that is asked for behind another page leaves nobody selling under the former cashier', async () => {
  const open = register(1, { employee_id: 31, employee_name: 'Amal' })
  await fill({ tables: [cashier(31, 'Amal', '1234'), cashier(32, 'Bina', '5678'), open] })
  // The attributes on the outer element tell the till whether its page is in front. The page stays
  // mounted when they change, as it does behind another page.
  const host = (active: '0' | '1') => (
    <div data-pos-host data-pos-active={active}>
      <PosPage user={user} onBack={() => {}} />
    </div>
  )
  const draw = show(host('1'))
  await page.getByRole('button', { name: 'Amal' }).click()
  await gone()
  draw(host('0'))
  // Asked for while the page is in the background. The former cashier has to be signed out by the
  // time it comes back to the front.
  askForRegisterChange()
  draw(host('1'))
  await shown('Cashier Login').toBeVisible()
  expect(readPosCashierSession()).toBeNull()

  // Whoever is hired while the dialog stands open does not wait for the next one.
  await bulkUpsert('tables', [cashier(33, 'Chathu', '2468')])
  await page.getByRole('button', { name: 'Chathu' }).click()
  await userEvent.keyboard('2468')
  await expect.element(page.getByText('Chathu, count the starting cash')).toBeVisible()
})

test('whoever has left for another page meanwhile is asked for a register when he comes back', async () => {
  const till = createTillStore({ id: 7, ...shop })
  // An empty element is enough, as the gate finds out from its attributes whether the till is in
  // front.
  const host = (active: '0' | '1') => <div data-pos-host data-pos-active={active} />
  const draw = show(host('0'))
  // In the background the gate must not put up a layer, although no register is open.
  await runPosSessionGate(till, 'enter')
  expect(till.getState().layers).toEqual([])
  draw(host('1'))
  // The same call with the same tables. Only the attribute has changed, and now the register is
  // asked for, so the first run has not used up the question.
  await runPosSessionGate(till, 'enter')
  expect(till.getState().layers).toMatchObject([{ name: 'cashRegister' }])
  till.end()
})
