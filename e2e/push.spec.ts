/*
 * Drives a till through lost answers, cut networks and changes of user, and compares what the
 * server holds with what was sold. Selling hands back a bill's local id, and the tests poll the
 * server until its sorted list of ids equals the expected one. Stock is the second witness, since
 * a bill booked twice would take its goods twice. The order of cut, sale, sign-out and restore is
 * what leaves work unsent at the moment a test needs it.
 */
import type { Device } from './support/device'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { localStock, sell, serverRecords, setPrice, stockProduct } from './support/till'

/** The local ids of the bills that the server has, each as often as it is there. */
const serverBills = async ({ page }: Device) =>
  (await serverRecords(page, 'sales')).map(({ local_id }) => String(local_id)).sort()

/**
 * Gives undefined for a product that is not among the records read, so a comparison with a number
 * fails instead of throwing.
 */
const serverStock = async ({ page }: Device, productId: number) =>
  (await serverRecords(page, 'products')).find(({ id }) => id === productId)?.stock

/**
 * With unsent work a second question follows the Logout button, and the caller must say so through
 * hasUnsent, or the wait for the sign-in form runs out.
 */
async function signOut({ page }: Device, { hasUnsent = false } = {}): Promise<void> {
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page
    .getByRole('navigation', { name: 'Main navigation' })
    .getByRole('button', { name: 'Logout' })
    .click()
  if (hasUnsent) await page.getByRole('button', { name: 'Sign out', exact: true }).click()
  await expect(page.getByLabel('Username or Email')).toBeVisible()
}

test('a sale reaches the server by itself, and once although the answer is lost', async ({ newDevice }) => {
  const till = await newDevice()
  await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 10)
  const first = await sell(till.page, soap, 2)
  await expect.poll(() => serverBills(till)).toEqual([first])

  // Set before the sale, so that the push carrying it is the one left unanswered. The till then
  // can't tell whether the bill was booked and has to send it again.
  till.network.loseNextAnswer()
  const second = await sell(till.page, soap, 3)
  await expect.poll(() => serverBills(till), { timeout: 30_000 }).toEqual([first, second].sort())
  // A third sale shows that the till goes on after the lost answer, and comparing the whole list
  // again catches a second copy of the earlier bill that came late.
  const third = await sell(till.page, soap)
  await expect.poll(() => serverBills(till), { timeout: 30_000 }).toEqual([first, second, third].sort())
  // 10 - 2 - 3 - 1 = 4, as a sale without a quantity takes one piece.
  expect(await serverStock(till, soap)).toBe(4)
  await expect.poll(() => localStock(till.page, soap)).toBe(4)
})

test('what is sold at both windows of a till while its network comes and goes is booked once', async ({
  newDevice,
}) => {
  const till = await newDevice()
  await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 100)
  const other = await till.page.context().newPage()
  await other.goto('/app/')
  await expect(other.getByRole('button', { name: 'Open menu' })).toBeVisible()

  const bills: string[] = []
  for (let round = 0; round < 6; round++) {
    // Two sales run at once in both windows, so four bills compete for the same stock before the
    // cut.
    bills.push(...(await Promise.all([till.page, till.page, other, other].map(page => sell(page, soap)))))
    // In the middle of a push, or before it, or after it.
    await till.page.waitForTimeout(300 + 60 * round)
    till.network.cut()
    // This one is made while the network is cut, so it has to wait on the device for a later push.
    bills.push(await sell(other, soap))
    till.network.restore()
  }
  // A read that fails counts as an empty list, so the poll tries again instead of ending the test.
  await expect.poll(() => serverBills(till).catch(() => []), { timeout: 40_000 }).toEqual(bills.sort())
  // Six rounds of five bills, one piece in each, take 30 from 100.
  expect(await serverStock(till, soap)).toBe(70)
  for (const page of [till.page, other]) await expect.poll(() => localStock(page, soap)).toBe(70)
})

test('bills that were not sent survive a sign-out, another shop and a restart', async ({ newDevice }) => {
  const till = await newDevice()
  const shop = await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 10)
  till.network.cut()
  const bill = await sell(till.page, soap)
  await signOut(till, { hasUnsent: true })
  till.network.restore()

  await openShop(till)
  await stockProduct(till.page, 'Rice', 5)
  // The first shop's bill must not be booked under the shop that is signed in now.
  expect(await serverBills(till)).toEqual([])
  await signOut(till, { hasUnsent: true }) // The other shop's bill still waits.
  await till.restart()
  await signIn(till, shop)
  await expect(till.page.getByText(shop.branch)).toBeVisible()
  await expect.poll(() => serverBills(till)).toEqual([bill])
  // One piece sold from 10 leaves 9, so the bill took its stock in the shop where it was made.
  expect(await serverStock(till, soap)).toBe(9)
})

test('a price that the next person may not set waits for whoever set it', async ({ newDevice }) => {
  const till = await newDevice()
  const shop = await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 10)
  const cashier = await (await OtherDevice.signIn(shop)).hire(shop, ['products.edit'])
  const price = async () =>
    (await serverRecords(till.page, 'products')).find(({ id }) => id === soap)?.selling_price
  const former = await price()
  // The price and the bill are both made during the cut, so both are still unsent when the cashier
  // signs in.
  till.network.cut()
  await setPrice(till.page, soap, 170)
  const bill = await sell(till.page, soap)
  await signOut(till, { hasUnsent: true })
  till.network.restore()

  await signIn(till, cashier)
  await expect(till.page.getByText(shop.branch)).toBeVisible()
  // Once the bill has arrived, a push has taken place under the cashier, which gives meaning to
  // the price that stays behind as the one pending change.
  await expect.poll(() => serverBills(till), { timeout: 30_000 }).toEqual([bill])
  await till.page.getByRole('button', { name: /1 pending, 0 failed/ }).click()
  await expect(till.page.getByText('signs in here')).toBeVisible()
  await looksRight(till.page, 'waits-for-maker')
  expect(await price()).toBe(former)
  await till.page.keyboard.press('Escape')
  await signOut(till, { hasUnsent: true })

  await signIn(till, shop)
  await expect(till.page.getByText(shop.branch)).toBeVisible()
  // The price goes out by itself once its maker is back, with nothing entered again.
  await expect.poll(price, { timeout: 30_000 }).toBe(170)
})
