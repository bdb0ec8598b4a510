/*
 * Plays a shop's first day through the pages, from opening the drawer over three sales to closing
 * it, then compares the server's books with fixed sums. One journey uses keys alone on a till with
 * a printer; the other uses a finger, sells and closes without a network, and runs a second time
 * with the data in SQLite. Each step builds on the one before, so a changed price or payment also
 * changes the totals, the counted notes and the expected balance further down.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator, Page } from '@playwright/test'
import type { Device } from './support/device'
import { attachPaper, choosePrinter, paperOf, plugInPrinter } from './support/printer'
import { openShop } from './support/shop'
import { keepDataInSqlite } from './support/sqlDevice'
import { expect, test } from './support/test'
import { serverRecords } from './support/till'

// The day that decides whether a shop stays: from an empty till to a counted drawer.

/** Keys that follow a payment at once are left over from it, and dropped. */
const KEYS_COUNT_AGAIN_MS = 2100
/**
 * Long enough for a key or a finger to count as held; also the pause between the two taps on Close
 * Register.
 */
const HOLD_MS = 700

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })
const row = (page: Page, name: string) => page.getByRole('row', { name: new RegExp(`^${name}`) })
const isFocused = (button: Locator) => button.evaluate(element => element === document.activeElement)

/** What the server has of this day, as a bookkeeper reads it. */
async function booksOf(page: Page) {
  const sales = await serverRecords(page, 'sales')
  const [register] = await serverRecords(page, 'cash_registers')
  // The amounts are sorted as numbers, so the order in which the server lists the sales does not
  // matter. Until a register has arrived its three fields are undefined, which lets the polling
  // try again instead of throwing.
  return {
    sales: sales.map(({ total_amount }) => total_amount).sort((one, other) => Number(one) - Number(other)),
    status: register?.status,
    expected: register?.expected_balance,
    difference: register?.difference,
  }
}

test('the first day of a new shop, with the keyboard alone', async ({ newDevice }, info) => {
  test.setTimeout(90_000)
  const till = await newDevice('till', { isNew: true })
  const { page } = till
  const { keyboard } = page
  // As a hand types; faster keys come from a scanner.
  const type = (text: string) => keyboard.type(text, { delay: 80 })
  // Enter moves on from field to field until the button has the focus, and one more Enter presses
  // it. A button that never gets the focus keeps the loop going until the test times out.
  const enterUntil = async (button: Locator) => {
    while (!(await isFocused(button))) await keyboard.press('Enter')
    await keyboard.press('Enter')
  }
  /** Notes from the largest to the smallest: "2" of the first, none of the second, ... */
  const count = async (...notes: string[]) => {
    // Without this wait the first digits could land in whatever had the focus before the form.
    await expect(page.getByLabel('Rs. 5,000')).toBeFocused()
    for (const note of notes) {
      await type(note)
      await keyboard.press('Enter')
    }
  }
  const newItem = async (name: string, price: string, isKept = true) => {
    await type(name)
    // The arrow key can only reach the offer once the search has drawn it, so the name must have
    // been answered first.
    await expect(page.getByRole('button', { name: 'Add New Item' })).toBeVisible()
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
    await expect(dialog(page, 'Add New Item')).toBeVisible()
    await type(price)
    // Tab and Space tick the box that puts the item into the inventory. Tea needs it, since a
    // later bill finds it by search.
    if (isKept) {
      await keyboard.press('Tab')
      await keyboard.press('Space')
    }
    await keyboard.press('Enter')
    await expect(dialog(page, 'Add New Item')).toBeHidden()
  }
  const nextCustomer = async () => {
    await keyboard.press('Escape')
    await sleep(KEYS_COUNT_AGAIN_MS)
  }

  await plugInPrinter(page)
  await openShop(till)
  await choosePrinter(page)
  await page.getByRole('button', { name: 'Open Point of Sale' }).press('Enter')
  await count('2')
  await enterUntil(page.getByRole('button', { name: 'Open Register' }))
  await expect(dialog(page, 'Open Cash Register')).toBeHidden()

  // Cash, with change.
  await newItem('Soap', '120', false)
  await newItem('Rice', '1450')
  await type('+')
  await expect(row(page, 'Rice')).toContainText('2,900')
  await keyboard.press('ArrowDown')
  await type('10%')
  await expect(row(page, 'Soap')).toContainText('108')
  // The bill is 108 + 2 × 1,450 = 3,008. The point after the amount pays in cash, so 1,992 goes
  // back.
  await type('5000.')
  await expect(dialog(page, 'Payment Complete')).toContainText('Rs. 1,992')
  await expect(page.getByText('Receipt sent to the printer.')).toBeVisible()
  await nextCustomer()
  await expect(page.getByText('LAST BILL: Rs. 3,008 | Change: Rs. 1,992')).toBeVisible()

  // By card, and a part of a piece.
  await newItem('Tea', '450.50')
  // Half a piece joins the one already on the bill: 1.5 × 450.50 = 675.75.
  await type('0.5+')
  await expect(row(page, 'Tea')).toContainText('675.75')
  await type('/')
  await expect(dialog(page, 'Payment Complete')).toContainText('Rs. 675.75')
  await expect(page.getByText('Receipt sent to the printer.')).toBeVisible()
  // Taken before Escape starts the next bill, because the bill's own page is opened by this number
  // at the end.
  const [, number] = /Bill #(\w+)/.exec(await page.getByRole('status').getByText('Bill #').innerText()) ?? []
  await nextCustomer()

  // Some of it in cash, the rest by card; held, the key prints nothing.
  await type('tea')
  await keyboard.press('Enter')
  await expect(row(page, 'Tea')).toContainText('450.50')
  await type('200.')
  await expect(page.getByText('Cash: Rs. 200 | Remaining: Rs. 250.50')).toBeVisible()
  await keyboard.down('/')
  await sleep(HOLD_MS)
  await keyboard.up('/')
  await expect(dialog(page, 'Payment Complete')).toContainText('Rs. 450.50')
  await nextCustomer()
  const paper = await paperOf(page)
  // Three bills but two slips: the list must match in length, so a slip from the held key would
  // fail here.
  expect(paper).toMatchObject({ slips: [{ isCut: true }, { isCut: true }], unknown: [] })
  await attachPaper(info, paper)

  // 10,000 to begin with, 3,008 and 200 from customers.
  await keyboard.press('F5')
  // The notes run from 5,000 down to 1: 10,000 + 2,000 + 1,000 + 200 + 5 + 2 + 1 = 13,208, just
  // what the drawer should hold.
  await count('2', '1', '1', '0', '2', '0', '0', '0', '1', '1', '1')
  // All three sales, however paid: 3,008 + 675.75 + 450.50.
  await expect(dialog(page, 'Close Cash Register')).toContainText('Rs. 4,134.25')
  // The first Close Register ends the count and the second answers the question that follows. Both
  // buttons have the same name, so the last one in the document is taken.
  for (const name of ['Close Register', 'Close Register', 'Done'])
    await enterUntil(page.getByRole('button', { name, exact: true }).last())
  await expect(dialog(page, 'Open Cash Register')).toBeVisible()

  await expect
    .poll(() => booksOf(page), { timeout: 20_000 })
    .toEqual({ sales: [450.5, 675.75, 3008], status: 'closed', expected: 13_208, difference: 0 })
  const bill = await page.context().newPage()
  await bill.goto(`/b/${number}`)
  await expect(bill.getByText('Rs. 675.75').first()).toBeVisible()
})

test('the first day on a phone, with a finger, and the network fails', async ({ newDevice }) => {
  test.setTimeout(90_000)
  await firstDayByFinger(await newDevice('phone', { isNew: true }))
})

test("the same day with the data in the Windows app's SQLite", async ({ newDevice }) => {
  test.setTimeout(300_000) // The application is built for it first.
  const tablet = await newDevice('phone', { isNew: true })
  // Has to come before the shop is opened, so that the day's records go to SQLite from the start.
  const countRecords = await keepDataInSqlite(tablet)
  await firstDayByFinger(tablet)
  expect(await countRecords()).toBeGreaterThan(10)
  // An empty list shows that nothing of the day slipped into the browser's own database.
  expect(await tablet.page.evaluate(() => indexedDB.databases())).toEqual([])
})

async function firstDayByFinger(phone: Device): Promise<void> {
  const { page } = phone
  // Several buttons can share a name, and Playwright refuses to tap when more than one matches;
  // the last in the document is taken.
  const tap = async (...names: (string | RegExp)[]) => {
    for (const name of names) await page.getByRole('button', { name, exact: true }).last().tap()
  }
  // A tap lifts the finger at once, so the touch is sent through Chromium's own protocol, 20
  // pixels inside the button's corner. The end of a touch must list no points.
  const hold = async (name: string) => {
    const { x = 0, y = 0 } = (await page.getByRole('button', { name, exact: true }).boundingBox()) ?? {}
    const finger = await page.context().newCDPSession(page)
    const touchPoints = [{ x: x + 20, y: y + 20 }]
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
    await sleep(HOLD_MS)
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  const search = async (text: string) => {
    await page.getByLabel('Search', { exact: true }).tap()
    // What a keyboard on the screen does.
    await page.keyboard.insertText(text)
  }
  const newItem = async (name: string, ...price: string[]) => {
    await search(name)
    await tap(/^Add New Item/)
    await expect(dialog(page, 'Add New Item')).toBeVisible()
    await tap(...price)
    await page.getByLabel('Add product to inventory').tap()
    await tap('Create & Add')
    await expect(dialog(page, 'Add New Item')).toBeHidden()
  }
  const isPaid = async (...amounts: string[]) => {
    for (const amount of amounts) await expect(dialog(page, 'Payment Complete')).toContainText(amount)
    await tap('Close')
  }

  await openShop(phone)
  await tap('Open Point of Sale')
  await page.getByLabel('Rs. 5,000').fill('1')
  await tap('Open Register')
  await expect(dialog(page, 'Open Cash Register')).toBeHidden()

  await newItem('Soap', '1', '2', '0')
  await expect(row(page, 'Soap')).toContainText('120')
  // Two pieces make 240, and 10% off leaves 216; from 500 in cash, 284 goes back.
  await tap('+', '1', '0', '%')
  await expect(row(page, 'Soap')).toContainText('216')
  await tap('5', '0', '0', 'Cash')
  await isPaid('Rs. 284')

  // From here to the closed register there is no network, so new items, payments and the count
  // must all work from what the phone keeps.
  await phone.goOffline()
  await newItem('Tea', '4', '5', '0', '.', '5')
  await tap('Card')
  await isPaid('Rs. 450.50')
  await search('Tea')
  await page.getByText(/Stock: /).tap()
  // The 300 is taken back before 200 is paid, so it must show neither in the remaining 250.50 nor
  // in the drawer.
  await tap('3', '0', '0', 'Cash')
  await page.getByTitle('Click to take back the last payment').tap()
  await tap('2', '0', '0', 'Cash')
  await expect(page.getByText('Cash: Rs. 200 | Remaining: Rs. 250.50')).toBeVisible()
  await hold('Card')
  await isPaid('Rs. 450.50')

  // 5,000 to begin with, 216 and 200 from customers.
  await tap('Close register')
  // 5,000 + 400 + 10 + 5 + 1 = 5,416. JavaScript lists the whole-number keys first, which does no
  // harm because each field is found by its label.
  for (const [note, pieces] of Object.entries({ '5,000': '1', 100: '4', 10: '1', 5: '1', 1: '1' }))
    await page.getByLabel(`Rs. ${note}`, { exact: true }).fill(pieces)
  await tap('Close Register')
  // Sooner it would be the second half of a double tap, which answers no question.
  await sleep(HOLD_MS)
  await tap('Close Register', 'Done')

  await phone.goOnline()
  // Polled, because the whole offline day is sent only after the network returns.
  await expect
    .poll(() => booksOf(page), { timeout: 40_000 })
    .toEqual({ sales: [216, 450.5, 450.5], status: 'closed', expected: 5416, difference: 0 })
}
