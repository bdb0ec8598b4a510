/*
 * Drives two tills of one shop through cash counts that have to agree once the network is back. A
 * Soap sold adds Rs. 100 to the drawer and cash taken out is subtracted, so the figures can be
 * followed by hand. The first test closes a shared drawer by counting it; in the second, a till
 * whose clock is a day ahead closes it unasked. Data has to reach the other till before a network
 * is cut or delayed.
 */
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { localStock, openTill, registerOf, scan, sell, serverRecords, stockProduct } from './support/till'

test('two tills sell into one drawer without a network, and agree to the cent afterwards', async ({
  newDevice,
}) => {
  const [till, other] = [await newDevice(), await newDevice()]
  const shop = await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 50, { barcode: '4791111111111' })
  const [drawer, sameDrawer] = [registerOf(till.page), registerOf(other.page)]
  const number = await drawer.open(1000)
  await signIn(other, shop)
  await expect(other.page.getByText(shop.branch)).toBeVisible()
  // The second till must know of the open register before its network goes, or it has no 1000 to
  // count from.
  await expect.poll(() => sameDrawer.expected(), { timeout: 20_000 }).toBe(1000)

  for (const device of [till, other]) device.network.cut()
  await sell(till.page, soap, 3)
  await drawer.takeCash(100.1)
  await sell(other.page, soap, 2)
  await sameDrawer.takeCash(0.2)
  // Each till knows its own trade alone: 1000 + 300 - 100.1 = 1199.9 and 1000 + 200 - 0.2 =
  // 1199.8. Together that makes 1000 + 500 - 100.3 = 1399.7.
  expect([await drawer.expected(), await sameDrawer.expected()]).toEqual([1199.9, 1199.8])

  for (const device of [till, other]) device.network.restore()
  for (const one of [drawer, sameDrawer]) {
    await expect.poll(() => one.expected(), { timeout: 40_000 }).toBe(1399.7)
  }
  await openTill(other.page)
  await scan(other.page, '4791111111111')
  other.network.cut()
  await sameDrawer.takeCash(99.7)
  // Part of the price lies in the drawer, and the till that counts it cannot know of the bill.
  for (const key of '50.') await other.page.keyboard.press(key)
  await expect(other.page.getByText('Remaining: Rs. 50')).toBeVisible()
  // 1399.7 - 99.7 taken out + 50 paid on the open bill = 1350, though this till has heard of
  // neither of the last two.
  await drawer.close(1350)
  other.network.restore()
  await expect.poll(() => sameDrawer.expected(), { timeout: 20_000 }).toBeNull()
  const figures = { status: 'closed', expected_balance: 1350, difference: 0, sales_count: 2 }
  // toMatchObject compares array lengths, so this asks for exactly three cash-outs of whatever
  // content. The half-paid bill stays out of sales_count.
  await expect
    .poll(() => serverRecords(other.page, 'cash_registers'))
    .toMatchObject([{ register_number: number, ...figures, cash_outs: [{}, {}, {}] }])
})

test('where registers open by themselves, a till that slept overnight closes yesterday’s with the other one’s bills', async ({
  newDevice,
}) => {
  const [till, sleeper] = [await newDevice(), await newDevice('till', { clockAheadInMs: 24 * 3_600_000 })]
  const { page } = till
  const shop = await openShop(till)
  const soap = await stockProduct(page, 'Soap', 50)
  await page.getByRole('button', { name: 'Open Settings' }).click()
  await page.getByRole('button', { name: 'POS Page Settings' }).click()
  await page.getByRole('switch', { name: 'Skip cash registry' }).check()
  await openTill(page)
  await expect.poll(() => registerOf(page).expected()).toBe(0)
  await sell(page, soap, 3)
  await signIn(sleeper, shop)
  await expect(sleeper.page.getByText(shop.branch)).toBeVisible()
  await expect.poll(() => localStock(sleeper.page, soap), { timeout: 40_000 }).toBe(47)

  // Its connection still looks open.
  sleeper.network.delay(600_000)
  await sell(page, soap, 5)
  // Both bills, 300 + 500, must be on the server before this till is cut off. The third, 200, then
  // stays behind on it.
  await expect.poll(() => serverRecords(page, 'sales')).toHaveLength(2)
  till.network.cut()
  await sell(page, soap, 2)
  sleeper.network.delay(0)
  await sleeper.page.getByRole('button', { name: 'Open Point of Sale' }).click()
  const closed = async () =>
    (await serverRecords(sleeper.page, 'cash_registers')).filter(({ status }) => status === 'closed')
  await expect.poll(closed, { timeout: 40_000 }).toMatchObject([{ sales_count: 2, closing_cash: 800 }])

  // Nobody has counted, so it holds what was sold there without a network, too.
  till.network.restore()
  // The late 200 raises the closed register from 800 to 1000, and the difference stays 0.
  await expect.poll(closed, { timeout: 40_000 }).toMatchObject([{ closing_cash: 1000, difference: 0 }])
  await expect.poll(() => serverRecords(page, 'accounts')).toMatchObject([{ current_balance: 1000 }])
})
