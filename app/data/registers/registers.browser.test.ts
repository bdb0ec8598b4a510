/*
 * Takes cash registers through opening, selling, counting and closing against the browser's real
 * database, with the browser reported as offline. Sales are written straight into the tables, and
 * the outcome is read from the session, the summary, the history and the outbox. Who sells comes
 * from the signed-in account and from the cashier source, while `sessionStorage` stands for the
 * window, so swapping it plays several windows on one device. Sources and clocks are shared state
 * and are put back after a test or before the next one.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { person, signIn } from '../../auth/testing'
import { onAppEvent } from '../../foundation/events'
import { setGeneralSettings } from '../../foundation/generalSettings'
import { contents, expectAllOrNothing, fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { rememberPendingSale } from '../sales/pending/records'
import { clearSelectedCashier } from '../selectedCashier'
import { setArrivalSource } from './arrival'
import { cashIn, cashOut } from './cashMovements'
import { closeRegister, closeRegisterAtExpectedBalance } from './closeRegister'
import { getAllOpenRegisters, getCurrentSession, getRegisterHistory } from './currentSession'
import { followChosenDrawer } from './followChosenDrawer'
import { openRegister } from './openRegister'
import { type RegisterSession, setTillCashierSource } from './session'
import { getSessionSummary } from './summary'

const cashier = { employee_id: 31, linked_user_id: 9, name: 'Amal' }

beforeEach(async () => {
  localStorage.clear()
  sessionStorage.clear()
  await withoutOfflineDB()
  signIn()
  setTillCashierSource(() => null)
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
})

/**
 * Puts a finished sale into the tables without the sale code. It belongs to the drawer by its
 * register number, and `fields` can overrule the cash payment.
 */
const sell = (register: RegisterSession, id: number, total_amount: number, fields: object = {}) =>
  fill({
    tables: [
      row('sales', id, {
        local_id: `sale-${id}`,
        cash_register_id: register.register_number,
        created_at: new Date().toISOString(),
        total_amount,
        payment_method: 'cash',
        ...fields,
      }),
    ],
  })

async function registerChanges() {
  return (await contents()).outbox.filter(({ entity }) => entity === 'cash_registers')
}

test('a drawer expects also what was sold after an empty battery had set the clock back', async () => {
  const opened = await openRegister({ openingCash: 5000 })
  await sell(opened, 1, 160)
  // The second sale is dated years before the opening. It still counts by its register number:
  // 5000 + 160 + 900 = 6060. A filter by time would lose the 900.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2020-01-01T08:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  await sell(opened, 2, 900)
  expect((await getSessionSummary(opened))?.expectedBalance).toBe(6060)
})

test('a drawer from its opening to its count', async () => {
  const opened = await openRegister({ openingCash: 5000, count: { 5000: 1 } })
  expect(opened.register_number).toMatch(/^REG-2-\d{19}$/)
  expect(await getCurrentSession()).toMatchObject({ register_number: opened.register_number })

  await sell(opened, 1, 1200.1)
  await sell(opened, 2, 300.2, { payment_method: 'card' })
  await cashIn({ amount: 500, reason: 'Change' })
  await cashOut({ amount: 1000, reason: 'Bank' })
  await cashOut({ amount: 70, reason: 'Card', method: 'card' })
  const running = await getSessionSummary()
  // Only cash moves the expected balance: 5000 + 1200.10 + 500 - 1000 = 5700.10. The card sale of
  // 300.20 and the 70 paid out by card stay outside it.
  expect(running).toMatchObject({ expectedBalance: 5700.1, cashIn: 500, cashOut: 1000, cardOut: 70 })
  // The session's own figure leaves out sales: 5000 + 500 - 1000 = 4500. Whoever needs the full
  // amount has to take it from the summary.
  expect(running?.session.expected_balance).toBe(4500)

  const closing = { register: opened, countedCash: 5650, notes: 'Late', count: { 5000: 1 } }
  // Two closes at once, as after a double tap, share one result, down to the same object. A close
  // that comes after they are done is refused further below.
  const [closed, again] = await Promise.all([closeRegister(closing), closeRegister(closing)])
  expect(again).toBe(closed)
  // Counted 5650 against 5700.10 expected gives -50.10, and 5650 less the 5000 of the opening
  // leaves 650 in hand. Both sales count, also the one by card.
  const figures = { expected_balance: 5700.1, difference: -50.1, cash_in_hand: 650, sales_count: 2 }
  expect(closed.register).toMatchObject({ status: 'closed', closing_cash: 5650, ...figures })
  expect(await getCurrentSession()).toBeNull()
  expect(await getRegisterHistory()).toMatchObject([{ status: 'closed' }])
  // What was paid from it reaches the server between the two.
  expect(await registerChanges()).toMatchObject([
    { action: 'create', data: { status: 'open' } },
    { action: 'update', data: { status: 'closed', ...figures } },
  ])
  await expect(closeRegister(closing)).rejects.toThrow('The selected register changed')
})

test('the history has what is open or was closed last, however long ago a drawer says it was opened', async () => {
  const opened = (id: number, year: number, updated: number, status = 'closed') => ({
    ...row('cash_registers', id, {
      register_number: `REG-${id}`,
      status,
      opened_at: `${year}-01-01T09:00:00.000Z`,
    }),
    updated_at: `${updated}-01-02T09:00:00.000Z`,
  })
  await fill({
    tables: [
      opened(1, 2020, 2026),
      opened(2, 2019, 2019, 'open'),
      opened(3, 2024, 2024),
      opened(4, 2025, 2025),
    ],
  })
  // Of four, the limit of three drops register 3, closed in 2024, although it was opened later
  // than 1 and 2. Register 2 stays because it is open. The result is then ordered by opening,
  // newest first: 2025, 2020, 2019.
  expect((await getRegisterHistory(3)).map(({ id }) => id)).toEqual([4, 1, 2])
})

test('a drawer that the server knows is closed by its id, at what it should hold', async () => {
  await fill({
    tables: [
      row('cash_registers', 12, {
        register_number: 'REG-1',
        status: 'open',
        cashier_id: 7,
        opening_balance: 10,
      }),
    ],
  })
  const [register] = await getAllOpenRegisters()
  if (!register) throw new Error('no register')
  await sell(register, 1, 0.1)
  await sell(register, 2, 0.2)
  // 0.1 + 0.2 leaves a remainder in binary fractions, so the exact 10.3 and the difference of 0
  // also show that amounts are rounded. `closed_uncounted` marks that nobody counted this drawer.
  const closed = await closeRegisterAtExpectedBalance(register, 'Closed by itself')
  expect(closed.register).toMatchObject({ closing_cash: 10.3, difference: 0, closed_uncounted: true })
  expect(await registerChanges()).toMatchObject([{ action: 'update', entity_id: 12 }])
})

// The closed row and its queued change belong together: with the row alone, the drawer would be
// closed here and still open for the server.
test('a close is stored whole or not at all', async () => {
  const register = await openRegister({ openingCash: 10 })
  await expectAllOrNothing(() => closeRegister({ register, countedCash: 10 }), 5)
})

test('a drawer is closed with all that was paid into it, or not yet', async () => {
  const register = await openRegister({ openingCash: 10 })
  const { register_number } = register
  // This sale is paid but still pending, so it is not among the stored sales. The close has to
  // find it there to arrive at 15.
  await rememberPendingSale({
    commit_id: 'paid',
    kind: 'create',
    savedAt: new Date().toISOString(),
    saleData: {
      _scope: { id: 7, business_id: 1, branch_id: 2 },
      _local_id: 'paid',
      _registerSession: { ...shop, cashier_id: 7, register_number },
      items: [{ product_name: 'Soap', quantity: 1, unit_price: 5, is_quick_item: true }],
    },
  })
  // The source outlives a test, so its return to 'unreachable' is registered before the first
  // change; a failing expectation would otherwise leave it set for the tests that follow.
  onTestFinished(() => setArrivalSource(async () => 'unreachable'))
  setArrivalSource(async () => 'arriving')
  await expect(closeRegister({ register, countedCash: 15 })).rejects.toThrow('still on their way')
  // When cut off, the till can answer only for a drawer of its own device. The same register with
  // another device id is refused, while the real one gets as far as the next check.
  setArrivalSource(async () => 'cutOff')
  const elsewhere = { ...register, opened_device_id: 'another' }
  await expect(closeRegister({ register: elsewhere, countedCash: 15 })).rejects.toThrow('not on this device')
  // A new device, which does not know the shop's accounts yet. A method that was made here says nothing of them.
  const made = { pk: 'pos_v3_payment_methods:local:qr', server_id: null, id: null, method_code: 'qr' }
  await fill({ tables: [row('pos_v3_payment_methods', 0, made)] })
  await expect(closeRegister({ register, countedCash: 15 })).rejects.toThrow('accounts of this branch')
  // A method with an id of the server is enough to let the close through. The pending sale counts:
  // 10 + 5 = 15, so nothing is missing.
  await fill({ tables: [row('pos_v3_payment_methods', 3, { method_code: 'cash' })] })
  const closed = await closeRegister({ register, countedCash: 15 })
  expect(closed.register).toMatchObject({ sales_count: 1, difference: 0 })
})

test('a drawer stays open when somebody goes on to another branch while its bills are awaited', async () => {
  const register = await openRegister({ openingCash: 10 })
  onTestFinished(() => setArrivalSource(async () => 'unreachable'))
  // The branch changes while the close is waiting, so a check made only before the wait would miss
  // it.
  setArrivalSource(async () => {
    signIn({ branch_id: 3 })
    return 'complete'
  })
  await expect(closeRegister({ register, countedCash: 10 })).rejects.toThrow('The selected register changed')
})

test('opening twice opens one drawer, and a third of one’s own is refused', async () => {
  // The second call gets the drawer of the first instead of making another, even though their
  // opening amounts differ.
  const both = await Promise.all([openRegister({ openingCash: 1 }), openRegister({ openingCash: 2 })])
  expect(both[1]?.register_number).toBe(both[0]?.register_number)
  await openRegister({ openingCash: 0, cashierId: 20 })
  const own = (await getAllOpenRegisters()).find(({ cashier_id }) => cashier_id === 7)
  if (!own) throw new Error('no register of his own')
  await openRegister({ openingCash: 0, cashierId: 21 })
  await closeRegister({ register: own, countedCash: 1 })
  // With his own closed, the drawers of 20 and 21 are still open. Opening for 21 went through
  // beside two open ones, but opening for himself does not.
  await expect(openRegister({ openingCash: 0, cashierId: 7 })).rejects.toThrow('2 open registers')
  expect(await getAllOpenRegisters()).toHaveLength(2)
})

test('no counted float is lost to a register that is open already', async () => {
  const float = { openingCash: 5000, isNew: true }
  // `isNew` asks for a drawer of its own even if one is open. Without it the call would return the
  // first register, with 1000, and the counted 5000 would be recorded nowhere. The awaits run one
  // after the other, so the order of the list is certain.
  const registers = [await openRegister({ openingCash: 1000 }), await openRegister(float)]
  expect(registers.map(({ opening_balance }) => opening_balance)).toEqual([1000, 5000])
  expect(await getCurrentSession()).toMatchObject({ register_number: registers[1]?.register_number })
  await expect(openRegister(float)).rejects.toThrow(`${registers[1]?.register_number} open since`)

  const { register_number } = await openRegister({ openingCash: 0, cashierId: 20 })
  // For somebody else, one open drawer is already enough for a refusal, whereas the signed-in user
  // could open a second one above.
  await expect(openRegister({ ...float, cashierId: 20 })).rejects.toThrow(
    `has register ${register_number} open`,
  )
})

test('a cashier sells into the drawer of his own, where it was opened', async () => {
  signIn({ ...shop, role: 'cashier', is_owner: false })
  setTillCashierSource(() => cashier)
  const register = { register_number: 'REG-1', status: 'open', cashier_id: 9, employee_id: 31 }
  // The drawer is his by account and by employee, but it names another device. It is neither used
  // here nor quietly doubled by a new one.
  await fill({ tables: [row('cash_registers', 12, { ...register, opened_device_id: 'another' })] })
  expect(await getCurrentSession()).toBeNull()
  await expect(openRegister({ openingCash: 0 })).rejects.toThrow('is open on another device')

  await fill({ tables: [row('cash_registers', 12, register)] })
  // Now the row names no device, so opening takes over REG-1 and notes this device on it.
  expect(await openRegister({ openingCash: 0 })).toMatchObject({ opened_device_id: expect.any(String) })
  expect(await getCurrentSession()).toMatchObject({ register_number: 'REG-1' })
  // Employee 32 has no linked account and REG-1 names employee 31, so nothing matches and the next
  // opening makes a new drawer.
  setTillCashierSource(() => ({ ...cashier, employee_id: 32, linked_user_id: null }))
  expect(await getCurrentSession()).toBeNull()
  expect(await openRegister({ openingCash: 0 })).toMatchObject({ employee_id: 32, employee_name: 'Amal' })
})

test('cashiers who share the device of the owner have a drawer each', async () => {
  const numbers = new Set<unknown>()
  // All three work under account 7, so only `employee_id` can tell their drawers apart.
  for (const employee_id of [31, 32, 33]) {
    setTillCashierSource(() => ({ employee_id, name: 'Amal' }))
    clearSelectedCashier()
    const register = await openRegister({ openingCash: 0, cashierId: 7 })
    expect(await getCurrentSession()).toMatchObject({
      employee_id,
      register_number: register.register_number,
    })
    numbers.add(register.register_number)
  }
  expect(numbers.size).toBe(3)
  // In a window of his own, beside that of the one who came last.
  setTillCashierSource(() => ({ employee_id: 31, name: 'Amal' }))
  // The drawer opened last is that of 33, yet 31 gets his own: a remembered choice does not count
  // when it names another employee.
  expect(await getCurrentSession()).toMatchObject({ employee_id: 31 })
})

test('colleagues in two windows of a device sell into a drawer each', async () => {
  // Plays a change of window: `sessionStorage` is swapped for that of the other window, while
  // `localStorage` stays shared, as in a browser. The context and `authService` are switched to
  // the same person together.
  const goTo = (window: object, id: number) => {
    sessionStorage.clear()
    Object.assign(sessionStorage, window)
    signIn({ id })
    vi.spyOn(authService, 'user', 'get').mockReturnValue(person({ ...shop, id }))
  }
  goTo({}, 7)
  const owners = await openRegister({ openingCash: 1000 })
  const ownersWindow = { ...sessionStorage }
  goTo({}, 8)
  expect(await getCurrentSession()).toBeNull()
  const own = await openRegister({ openingCash: 500 })
  expect(await getCurrentSession()).toMatchObject({ cashier_id: 8, register_number: own.register_number })
  // Back in the first window, the later choice of account 8 must not have displaced the owner's
  // drawer.
  goTo(ownersWindow, 7)
  expect(await getCurrentSession()).toMatchObject({ register_number: owners.register_number })
})

test('a drawer is nobody else’s by what another window does, and with it ends who sold into it', async () => {
  let atTill: typeof cashier | null = null
  const signOut = () => {
    clearSelectedCashier()
    atTill = null
  }
  setTillCashierSource(() => atTill, signOut)
  const owners = await openRegister({ openingCash: 1000 })
  const ownersWindow = { ...sessionStorage }
  sessionStorage.clear()
  atTill = cashier
  const hers = await openRegister({ openingCash: 500, isNew: true })
  const herWindow = { ...sessionStorage }

  atTill = null
  Object.assign(sessionStorage, ownersWindow)
  expect(await getCurrentSession()).toMatchObject({ register_number: owners.register_number })

  atTill = cashier
  Object.assign(sessionStorage, herWindow)
  // Following starts only now, with her window in place, and the function it returns ends it after
  // the test.
  onTestFinished(followChosenDrawer())
  await closeRegister({ register: hers, countedCash: 500 })
  // Closing her drawer signs her out through the callback given above. That may happen after the
  // close has resolved, hence the polling.
  await expect.poll(() => atTill).toBeNull()
  // With no cashier at the till, the new drawer goes to account 7 and names no employee.
  expect(await openRegister({ openingCash: 700, isNew: true })).toMatchObject({
    cashier_id: 7,
    employee_id: null,
  })
})

test('where nobody counts, the first drawer of the day is everybody’s', async () => {
  setGeneralSettings({ skipCashRegistry: true })
  const opened = (id: number, opened_at: string) =>
    row('cash_registers', id, { register_number: `REG-${id}`, status: 'open', cashier_id: 1, opened_at })
  const today = new Date().toISOString()
  // Register 1 is from an earlier day. The added 9 makes the opening of register 3 sort just after
  // that of register 2 as text, so 2 is the first of today. All three belong to account 1, not to
  // the one signed in.
  await fill({ tables: [opened(1, '2026-01-01T09:00:00.000Z'), opened(2, today), opened(3, `${today}9`)] })
  let changes = 0
  const stop = onAppEvent('selectedCashierChanged', () => changes++)
  expect(await getCurrentSession()).toMatchObject({ register_number: 'REG-2' })
  expect(await getCurrentSession()).toMatchObject({ register_number: 'REG-2' })
  stop()
  // Two reads may announce at most two changes; listeners that read again on every announcement
  // could otherwise keep each other going.
  expect(changes).toBeLessThan(3)
})

test('a register is found also at the moment in which it gets the id of the server', async () => {
  const opened = await openRegister({ openingCash: 0 })
  const { getAllKeys } = IDBIndex.prototype
  // Within the first lookup of keys the row moves from its local key to one with the server's id,
  // so keys gathered at that moment can point at a row that is gone. Only this one call is
  // disturbed; a repeated lookup finds the row in its new place.
  vi.spyOn(IDBIndex.prototype, 'getAllKeys').mockImplementationOnce(function (this: IDBIndex, query) {
    const tables = this.objectStore.transaction.db.transaction('tables', 'readwrite').objectStore('tables')
    tables.clear()
    tables.put({ ...opened, pk: 'cash_register:5', id: 5, server_id: 5 })
    return getAllKeys.call(this, query)
  })
  expect(await getAllOpenRegisters()).toMatchObject([{ server_id: 5 }])
})
