/*
 * Checks that a change of branch and the sales card do not wait for the network. The first test
 * sells in Kandy while offline, switches to Galle, restarts and, once online, asks the server
 * which branch got the bill. The second makes two sales and comes back to the dashboard over a
 * slowed network.
 */
import type { Device } from './support/device'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { sell, stockProduct } from './support/till'

/**
 * Sends the request from inside the page, with the token kept in its local storage. A body makes
 * it a POST, otherwise it is a GET. The status is not looked at, so an error that comes as JSON is
 * returned like an answer.
 */
const asOwner = <Answer>({ page }: Device, path: string, body?: object): Promise<Answer> =>
  page.evaluate(
    async ([path, body]) => {
      const answer = await fetch(path, {
        method: body ? 'POST' : 'GET',
        headers: {
          Authorization: `Bearer ${localStorage.getItem('tavro_app_token')}`,
          'Content-Type': 'application/json',
        },
        body: body && JSON.stringify(body),
      })
      return answer.json()
    },
    [path, body] as const,
  )

test('a switch of the branch without a network counts at once, and the sale of the former branch still arrives', async ({
  newDevice,
}) => {
  const till = await newDevice()
  const { page } = till
  await openShop(till)
  const { business_id } = await asOwner<{ business_id: number }>(till, '/api/v1/auth/me')
  await asOwner(till, '/api/v1/branches/branches', { business_id, branch_name: 'Galle' })
  const soap = await stockProduct(page, 'Soap', 10)
  // Galle was created by a direct request, so the page is loaded again to pick it up. It has to be
  // in the menu before the network goes.
  await page.reload()
  const selector = page.getByRole('banner').getByRole('button', { name: /^Kandy/ })
  await selector.click()
  await expect(page.getByRole('menuitem', { name: 'Galle' })).toBeVisible()
  await page.keyboard.press('Escape')

  await till.goOffline()
  await sell(page, soap, 2)
  await selector.click()
  await page.getByRole('menuitem', { name: 'Galle' }).click()
  await expect(page.getByRole('banner').getByRole('button', { name: /^Galle/ })).toBeVisible()
  // The restart happens offline, so the chosen branch must come from what the device itself has
  // kept.
  await till.restart()
  await expect(till.page.getByRole('banner').getByRole('button', { name: /^Galle/ })).toBeVisible()

  await till.goOnline()
  type Answer = { branches: { branch_name: string; bill_count: number }[] }
  // Two pieces in one sale count as one bill, and it belongs to Kandy although Galle was selected
  // when it went out.
  const billsByBranch = async () => {
    const { branches } = await asOwner<Answer>(till, '/api/v1/sales/today-all-branches')
    return branches.map(({ branch_name, bill_count }) => [branch_name, bill_count])
  }
  const expected = [
    ['Kandy', 1],
    ['Galle', 0],
  ]
  await expect.poll(() => billsByBranch().catch(() => []), { timeout: 30_000 }).toEqual(expected)
})

test('the sales of today count up with the bill just made, and are there at once on the way back', async ({
  newDevice,
}) => {
  const till = await newDevice()
  const { page } = till
  await openShop(till)
  const soap = await stockProduct(page, 'Soap', 10)
  await sell(page, soap)
  const card = page.getByRole('status').filter({ hasText: 'Rs.' })
  await expect(card).toContainText('Rs. 100, 1 bill')
  await sell(page, soap)
  await expect(card).toContainText('Rs. 200, 2 bills')

  // Answers now take ten seconds but the card gets five, so it has to appear without waiting for a
  // fresh one. Checking that it is hidden in between proves that it was really drawn again.
  till.network.delay(10_000)
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('button', { name: 'Profile' }).click()
  await expect(card).toBeHidden()
  await page.getByRole('button', { name: 'Back to dashboard' }).click()
  await expect(card).toContainText('Rs. 200, 2 bills', { timeout: 5_000 })
})
