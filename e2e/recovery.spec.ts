/*
 * Puts a server's database back to an earlier backup and lets the till, which still has the later
 * records, return them. Both tests trade, take a backup, trade on, note the books, restore, and
 * then scan and recover until the books are the same again. The notes are taken after the till has
 * sent its work, since otherwise they would miss what is still waiting. The first test follows
 * goods and bills, the second money and the links between records.
 */
import type { Page } from '@playwright/test'
import { KINDS, type Kind } from '../common/records/kinds'
import { Device } from './support/device'
import { looksRight } from './support/look'
import { startOwnServers } from './support/ownServers'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { useService } from './support/till'

const TRADE = { file: 'e2e/inPage/trade.ts', name: 'tradeServices' }
const PATIENT = { timeout: 60_000 }

/**
 * The exact match applies to names given as text; a pattern is matched as it is written.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()

async function openViewer(page: Page): Promise<void> {
  await press(page, 'Open menu')
  await press(page, 'Offline DB')
}

async function scan(page: Page, outcome: string | RegExp): Promise<void> {
  await press(page, 'Scan device vs server')
  await expect(page.getByText(outcome)).toBeVisible(PATIENT)
}

/**
 * Needs a finished scan that found rows. Asking for zero errors makes a partly failed recovery
 * stop the test here.
 */
async function recoverAll(page: Page): Promise<void> {
  await press(page, /^Review & recover/)
  await press(page, /^Confirm recover/)
  await expect(page.getByText(/Push applied: \d+; errors: 0\./)).toBeVisible(PATIENT)
}

test('a till gives back what a restored server has lost, once, and names its unsent bills before a clear', async () => {
  test.setTimeout(480_000)
  const servers = await startOwnServers('own')
  const till = await Device.start('till', { port: servers.ports[0] })
  const { page } = till
  // Waits after each step until nothing is unsent or astray, so a step builds on what the server
  // has already booked.
  const trade = async (step: string, ...given: unknown[]) => {
    await useService(page, TRADE, step, ...given)
    for (const waiting of ['unsent', 'strays'])
      await expect.poll(() => useService(page, TRADE, waiting), PATIENT).toEqual([])
  }
  const books = async () => ({
    bills: await servers.query(`select local_id, data->'total_amount' as total from sales order by 1`),
    lines: await servers.query(
      `select local_id, data->>'is_refund' = 'true' is true as refunded from sale_items where deleted_at is null order by 1`,
    ),
    stock: await servers.query(`select local_id, data->'stock' as stock from products order by 1`),
  })
  try {
    await openShop(till)
    await trade('addProduct', 'soap', 20)
    await trade('sell', 'first', { soap: 1 })
    // Gives back a function that restores this moment, when one soap of 20 has been sold.
    const putBack = await servers.backUp()

    await page.reload()
    await expect(page.getByRole('button', { name: 'Open menu' })).toBeVisible(PATIENT)
    await trade('addProduct', 'tea', 5)
    await trade('sell', 'second', { soap: 3, tea: 2 })
    await trade('sell', 'third', { soap: 1 })
    await trade('editBill', 'edit', 'third', { soap: 2 })
    await trade('editBill', 'edit of an old bill', 'first', { soap: 2, tea: 1 })
    await trade('moveStock', 'delivery', 'soap', 10)
    await trade('takeBack', 'refund', 'refund', 'second', 'tea', 2)
    const before = await books()
    // Soap: 19 - 3 - 1, one more for each of the two edits, and 10 delivered make 23. Tea: 5 - 2 -
    // 1 and 2 taken back make 4.
    expect(before.stock).toMatchObject([{ stock: 23 }, { stock: 4 }])

    await putBack()
    // The tea was added after the backup, so its row is gone altogether and the soap is back at
    // 19.
    expect((await books()).stock).toMatchObject([{ stock: 19 }])
    await page.reload()
    await openViewer(page)
    await press(page, 'Update')
    await expect(page.getByText('Sync finished.')).toBeVisible(PATIENT)
    await press(page, 'Verify')
    await expect(page.getByText('OK', { exact: true })).toBeVisible()
    // An ordinary sync with the poorer server must not remove the product that only the device
    // still has.
    await expect(page.getByText('Inventory:').locator('..')).toHaveText('Inventory:2')
    await page.getByRole('combobox', { name: /^Select table/ }).click()
    await page.getByRole('option', { name: /^sale_items/ }).click()
    // The row may lie outside the visible part of the table, so being in the page is enough.
    await expect(page.getByRole('cell', { name: 'first-item-0' })).toBeAttached()
    await looksRight(page, 'offline-database')

    // Somebody at a second window has found the same rows, and sends them a second time.
    const other = await page.context().newPage()
    await other.goto('/app/')
    await openViewer(other)
    // Both windows scan before either recovers. The second one thus holds a list that is out of
    // date by the time it sends it.
    for (const window of [other, page]) {
      await press(window, 'Recover')
      await scan(window, /^Found \d+ row/)
    }
    await looksRight(page, 'recover')
    await page
      .getByRole('button', { name: /^Sales · / })
      .first()
      .click()
    await looksRight(page, 'recover-details')
    await press(page, 'Cancel')
    await recoverAll(page)
    await expect.poll(books, PATIENT).toEqual(before)
    // Sends rows that the server has just got back. The books are compared once more below to show
    // that this changed nothing.
    await recoverAll(other)
    await other.close()
    const onServer = async () =>
      (
        await servers.query<{ line: string }>(
          'select fingerprint as line from records where fingerprint is not null',
        )
      )
        .map(({ line }) => line)
        .sort()
    const onTill = async () =>
      Object.values(await useService<object>(page, TRADE, 'lines'))
        .flat()
        .sort()
    // Compares the records by fingerprint, which catches a difference in content that equal counts
    // and stock would hide. Both sides are read again at each attempt.
    await expect(async () => expect(await onTill()).toEqual(await onServer())).toPass(PATIENT)
    await scan(page, 'No missing rows found for this filter.')
    await expect(page.getByRole('cell', { name: 'Match', exact: true })).toHaveCount(8)
    expect(await books()).toEqual(before)

    await till.goOffline()
    // Goes past the waiting helper, because offline the bill would stay unsent and the wait would
    // fail.
    await useService(page, TRADE, 'sell', 'unsent', { soap: 1 })
    await press(page, 'Clear')
    await page.getByRole('alertdialog').getByRole('button', { name: 'Clear' }).click()
    // The first confirmation doesn't clear yet while a bill is unsent; a second question names the
    // bill.
    await expect(page.getByRole('alertdialog')).toContainText(/1 unsent bill\(s\).*Bills: \S+/)
    await press(page, 'Cancel')
    await till.goOnline()
    // The bill arrives after the cancel, so asking to clear had not touched it.
    await expect.poll(async () => (await books()).bills, PATIENT).toHaveLength(before.bills.length + 1)
  } finally {
    // The till ends before the servers it talks to.
    await till.end()
    await servers.stop()
  }
})

test('the money that moved after the backup comes back once, and a lost close is made again', async () => {
  test.setTimeout(480_000)
  const servers = await startOwnServers('own')
  const till = await Device.start('till', { port: servers.ports[0] })
  const { page } = till
  const use = (step: string, ...given: unknown[]) => useService(page, TRADE, step, ...given)
  // The steps of this test don't wait by themselves, so several may be queued together until this
  // is called.
  const isSent = () => expect.poll(() => use('unsent'), PATIENT).toEqual([])
  type Stored = { kind: Kind; id: number; data: Record<string, unknown> }
  const books = async () => {
    const rows = await servers.query<Stored>(
      'select kind, id, data from records where deleted_at is null order by kind, id',
    )
    // The kind is part of the key, so a record of another kind with the same id can't pass for the
    // one referred to.
    const ids = new Set(rows.map(({ kind, id }) => `${kind}:${id}`))
    const count = (kind: Kind) => rows.filter(row => row.kind === kind).length
    const balances = (kind: Kind, name: string) =>
      Object.fromEntries(
        rows.flatMap(row => (row.kind === kind ? [[row.data[name], row.data.current_balance]] : [])),
      )
    return {
      dues: balances('customers', 'customer_name'),
      accounts: balances('accounts', 'account_name'),
      counts: Object.fromEntries(Object.keys(KINDS).map(kind => [kind, count(kind as Kind)])),
      // Whatever names another record still finds it.
      dangling: rows.flatMap(({ kind, id, data }) =>
        Object.entries(KINDS[kind].refersTo ?? {}).flatMap(([field, to]) =>
          data[field] && !ids.has(`${to}:${data[field]}`) ? `${kind}:${id} ${field} ${data[field]}` : [],
        ),
      ),
    }
  }
  try {
    await openShop(till)
    // Tried again until it reports success, before the first step that moves money.
    await expect.poll(() => use('linkMethods'), PATIENT).toBe(true)
    await use('addProduct', 'soap', 20)
    await use('addCustomer', 'Nimal')
    await use('payExpense', 'tea', 10)
    await use('sellOnCredit', 'on credit', 'Nimal', 500)
    await isSent()
    const putBack = await servers.backUp()

    await page.reload()
    await expect(page.getByRole('button', { name: 'Open menu' })).toBeVisible(PATIENT)
    await use('takePayment', 'paid', 'Nimal', 300)
    await use('addCustomer', 'Kamal')
    await use('sellOnCredit', 'new customer', 'Kamal', 200)
    await use('takePayment', 'paid a part', 'Kamal', 50)
    await use('addAccount', 'Bank')
    // The new account is on the server before the transfer that names it.
    await isSent()
    await use('transfer', 'to the bank', 'Bank', 100)
    await use('addDelivery', 'Perera', 900)
    await use('sell', 'bill', { soap: 3 })
    await isSent()
    await use('takeBack', 'refund', 'refund', 'bill', 'soap', 1)
    await use('paySalary', 'Sunil', 30)
    await use('closeDay', 1000)
    await use('payExpense', 'rent of the next day', 40)
    await use('closeDay', 700)
    await isSent()
    const [before, figures] = [await books(), await use('figures', ['Nimal', 'Kamal'], [])]
    // Dues are 500 - 300 = 200 and 200 - 50 = 150. Cash is the two closes, 1000 + 700, less the
    // 100 moved to the bank.
    expect(before).toMatchObject({ dues: { Nimal: 200, Kamal: 150 }, accounts: { Cash: 1600, Bank: 100 } })

    await putBack()
    await page.reload()
    await openViewer(page)
    await press(page, 'Update')
    await expect(page.getByText('Sync finished.')).toBeVisible(PATIENT)
    await press(page, 'Recover')
    await scan(page, /^Found \d+ row/)
    await recoverAll(page)
    await isSent()
    // The drawer that was closed after the backup is open again. Its close books what the lost one had booked.
    expect(await books()).toMatchObject({
      dues: before.dues,
      accounts: { Cash: 600, Bank: 100 },
      dangling: [],
    })
    // Adds the missing 1000 to the 600 in cash, which makes 1600 again. The full comparison has to
    // wait for this, as it includes the number of records of each kind.
    await use('closeLeftOpen', 1000)
    await isSent()
    expect(await books()).toEqual(before)

    await press(page, 'Pull missing from server')
    await expect(page.getByText(/^Server → device/)).toBeVisible(PATIENT)
    // The device's own figures must agree too, after it has fetched what was made anew on the
    // server.
    await expect.poll(() => use('figures', ['Nimal', 'Kamal'], []), PATIENT).toEqual(figures)
    await scan(page, 'No missing rows found for this filter.')
  } finally {
    await till.end()
    await servers.stop()
  }
})
