/*
 * Checks in a real browser that the whole order list can be reached by loading more, and that
 * cancelling an order takes a second answer. The first test draws the real hook and list over a
 * stubbed `fetch` whose answers it can hold back.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { OwnerOrderEntry } from '../../../../common/shop/orders'
import { signIn } from '../../../auth/testing'
import { mayMoveOrder } from '../../../channels/social/mayMoveOrder'
import { show } from '../../../ui/testing'
import { OrderList } from './OrderList'
import { useOrders } from './useOrders'

function Orders() {
  return <OrderList orders={useOrders(1, true)} onOpen={() => {}} />
}

test('every order can be reached, and those in sight stay while more are on their way', async () => {
  signIn()
  // With 120 orders the limits run 50, 100, 200: the first two answers come back full, the third
  // falls short and ends the paging after two presses. The dot after the number keeps "Customer
  // 1." from also matching "Customer 12.".
  const orders = Array.from({ length: 120 }, (_, index) => {
    const number = index + 1
    return { id: number, order_number: number, customer_name: `Customer ${number}.`, status: 'pending' }
  }) as OwnerOrderEntry[]
  let mayAnswer = Promise.resolve()
  vi.spyOn(window, 'fetch').mockImplementation(async address => {
    const limit = Number(new URL(String(address)).searchParams.get('limit'))
    await mayAnswer
    return Response.json(orders.slice(0, limit))
  })
  show(<Orders />)
  const more = page.getByRole('button', { name: 'Load more' })
  const customer = (number: number) => page.getByText(`Customer ${number}.`)
  await expect.element(customer(1)).toBeVisible()
  let answer = () => {}
  // From here on answers wait for `answer()`, so the busy button and the rows kept meanwhile can
  // be seen before new data lands.
  mayAnswer = new Promise(resolve => {
    answer = resolve
  })
  await more.click()
  await expect.element(more).toBeDisabled()
  await expect.element(customer(1)).toBeVisible()
  answer()
  await more.click()
  await expect.element(more).not.toBeInTheDocument()
  await expect
    .poll(() => {
      // Scrolling is repeated in each poll, since the page can grow as further rows are drawn.
      scrollTo(0, document.body.scrollHeight)
      return customer(120).elements()
    })
    .toHaveLength(1)
})

test('no order is cancelled by one press, since nothing undoes it', async () => {
  // The promise is awaited only after the button is pressed, as it stays open until the question
  // is answered.
  const mayMove = mayMoveOrder({ order_number: 7, status: 'pending' }, 'cancelled')
  await page.getByRole('button', { name: 'Keep it' }).click()
  expect(await mayMove).toBe(false)
})
