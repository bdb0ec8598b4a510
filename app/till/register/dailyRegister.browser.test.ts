/*
 * Runs ensureSkipCashRegistryDay against registers stored in the browser and checks which of them
 * are open afterwards. The device counts as offline throughout; two tests let the sync client
 * answer all the same, to play a server that has or has not delivered its changes. Each test
 * starts from cleared storage, a fresh sign-in and the setting switched on, in that order.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { shop, signIn } from '../../auth/testing'
import { getAllOpenRegisters, getRegisterHistory } from '../../data/registers/currentSession'
import { setGeneralSettings } from '../../foundation/generalSettings'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { syncV3Client } from '../../sync/stream/client'
import { ensureSkipCashRegistryDay, markSkipRegistryManuallyClosed } from './dailyRegister'

/**
 * Contains the words by which an automatic register is recognised. Rows with other notes count as
 * opened by hand.
 */
const notes = 'Auto-opened for local day X (skip cash registry)'
/**
 * The age in hours decides the day: 30 hours ago is always an earlier local day, while 0.003 hours
 * is about 11 seconds. The extra fields come last and so override the defaults.
 */
const register = (id: number, hoursAgo: number, fields: object = {}) =>
  row('cash_registers', id, {
    register_number: `REG-${id}`,
    status: 'open',
    cashier_id: id,
    opened_at: new Date(Date.now() - hoursAgo * 3_600_000).toISOString(),
    opening_balance: 0,
    notes,
    ...fields,
  })
const openOnes = async () => (await getAllOpenRegisters()).map(({ register_number }) => register_number)

beforeEach(async () => {
  // Also removes the mark of a register closed by hand, which would keep the later tests from
  // opening one.
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  // Without this setting the function returns { ok: false } before it looks at any register.
  setGeneralSettings({ skipCashRegistry: true })
})

test('the day begins with one register, also when two ask for it at once', async () => {
  const [first, second] = await Promise.all([ensureSkipCashRegistryDay(), ensureSkipCashRegistryDay()])
  expect(first).toMatchObject({ ok: true, action: 'opened', session: { opening_balance: 0 } })
  // The same object and not just an equal one: both calls share a single run. The run is forgotten
  // when it ends, so the next call looks again and finds the register to reuse.
  expect(second).toBe(first)
  expect(await ensureSkipCashRegistryDay()).toMatchObject({ ok: true, action: 'reuse' })
  expect(await openOnes()).toHaveLength(1)
})

test('whoever goes on to another branch has its register opened while the former one still waits', async () => {
  // Deliberately not awaited, so the branch changes beneath it. It notices at its next check of
  // the scope and gives up without opening anything.
  const former = ensureSkipCashRegistryDay()
  signIn({ branch_id: 3 })
  expect(await ensureSkipCashRegistryDay()).toMatchObject({ action: 'opened', session: { branch_id: 3 } })
  expect(await former).toEqual({ ok: false })
})

test('yesterday’s register is closed at what it should hold', async () => {
  // An opening balance of 70 and no sales make 70 the expected amount, hence a difference of 0.
  // The action is "rolled" because an old register was closed before the new one opened.
  await fill({ tables: [register(1, 30, { opening_balance: 70 })] })
  expect(await ensureSkipCashRegistryDay()).toMatchObject({ action: 'rolled' })
  const closed = (await getRegisterHistory()).find(({ id }) => id === 1)
  expect(closed).toMatchObject({ status: 'closed', closing_cash: 70, difference: 0 })
  expect(closed?.closing_notes).toMatch(/^Auto-closed at end of local day \d{4}-\d\d-\d\d /)
})

test('yesterday’s register of another till stays open until its bills are here', async () => {
  // Opened on another device, so without a server nobody here can know whether all its bills have
  // arrived.
  await fill({ tables: [register(1, 30, { opened_device_id: 'another' })] })
  expect(await ensureSkipCashRegistryDay()).toMatchObject({ ok: true, action: 'opened' })
  expect(await openOnes()).toHaveLength(2)

  onTestFinished(() => void vi.restoreAllMocks())
  // Now the server answers and the old register can go, although today's is already open and
  // merely reused.
  vi.spyOn(syncV3Client, 'answers').mockResolvedValue(true)
  expect(await ensureSkipCashRegistryDay()).toMatchObject({ ok: true, action: 'reuse' })
  expect(await openOnes()).toHaveLength(1)
})

test('yesterday’s register waits for its bills also where the server’s changes cannot be stored', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  vi.spyOn(syncV3Client, 'answers').mockResolvedValue(true)
  vi.spyOn(syncV3Client, 'ensureRunning').mockResolvedValue(true)
  // The server answers but its changes do not get in, so an answer alone must not count as having
  // all the bills.
  vi.spyOn(syncV3Client, 'isStuck').mockReturnValue(true)
  await fill({ tables: [register(1, 30), register(2, 0.003)] })
  expect(await ensureSkipCashRegistryDay()).toMatchObject({ action: 'reuse', session: { id: 2 } })
  expect(await openOnes()).toHaveLength(2)
})

test('an extra register of today is closed only while nothing was done at it', async () => {
  // The oldest of today, REG-1, is kept. REG-2 has a sale and REG-4 was opened by hand, so REG-3
  // is the only one that may be closed.
  await fill({
    tables: [
      register(1, 0.003),
      register(2, 0.002),
      register(3, 0.001),
      register(4, 0, { notes: 'By hand' }),
    ],
  })
  // Paid by card, so the drawer holds no more cash than before; the sale alone must keep the
  // register open.
  const sold = {
    register_number: 'REG-2',
    total_amount: 5,
    payment_method: 'card',
    created_at: new Date().toISOString(),
  }
  await fill({ tables: [row('sales', 9, { ...sold, ...shop })] })
  expect(await ensureSkipCashRegistryDay()).toMatchObject({ action: 'reuse', session: { id: 1 } })
  expect(await openOnes()).toEqual(['REG-1', 'REG-2', 'REG-4'])
})

test('a register closed by hand stays closed for the day', async () => {
  // Writes today's date for the branch. The result has no "blocked", which tells a wish of the
  // user from a failure.
  markSkipRegistryManuallyClosed(shop.branch_id)
  expect(await ensureSkipCashRegistryDay()).toEqual({ ok: false })
  expect(await openOnes()).toEqual([])
})
