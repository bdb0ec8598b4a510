/*
 * Runs useTodaySales in a real browser against a fake server, through a component that prints only
 * the total. One test lets the business day change while the page is open, the other holds back
 * the server's answers and releases them out of order.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { fakeServer, person } from '../../auth/testing'
import { openShop } from '../../data/sales/testing'
import { emitAppEvent } from '../../foundation/events'
import { shop } from '../../storage/commits/testing'
import { show } from '../../ui/testing'
import { useTodaySales } from './useTodaySales'

function Takings({ at }: { at: string }) {
  const { banner } = useTodaySales({ user: person(shop), page: at, isAllowed: true, isPlatformOwner: false })
  return <output>Rs. {banner?.to.total}</output>
}

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each(['pos', 'dashboard'])("yesterday's takings are gone after a night on the page %s", async night => {
  // Only the date and intervals are faked; setTimeout stays real, so delayed refreshes and polling
  // still work. An hour from this moment lies in the next business day.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: Date.parse('2026-03-01T18:00Z') })
  sessionStorage.clear()
  await openShop()
  let total_sales = 900
  const { routes } = fakeServer()
  // Without a list of branches the figures come from the single summary below.
  routes['sales/today-all-branches'] = () => ({ body: {} })
  routes['sales/today-summary'] = () => ({ body: { total_sales, bill_count: total_sales / 900 } })
  const draw = show(<Takings at="dashboard" />)
  await expect.element(page.getByText('Rs. 900')).toBeVisible()

  draw(<Takings at={night} />)
  total_sales = 0
  vi.advanceTimersByTime(60 * 60_000)
  // The hook does not watch on 'pos', so the new day shows only after the return home.
  if (night === 'pos') draw(<Takings at="dashboard" />)
  await expect.element(page.getByText('Rs. 0')).toBeVisible()
})

test('an answer from before the last sale does not take the place of a newer one', async () => {
  sessionStorage.clear()
  await openShop()
  const { routes } = fakeServer()
  routes['sales/today-all-branches'] = () => ({ body: {} })
  const answers: ((total_sales: number) => void)[] = []
  routes['sales/today-summary'] = () =>
    new Promise(resolve =>
      answers.push(total_sales => resolve({ body: { total_sales, bill_count: total_sales / 900 } })),
    )
  show(<Takings at="dashboard" />)
  await vi.waitFor(() => expect(answers).not.toHaveLength(0))
  // Emptying the list makes the indexes below count only the questions asked after the sale.
  for (const answer of answers.splice(0)) answer(900)
  await expect.element(page.getByText('Rs. 900')).toBeVisible()

  emitAppEvent('outboxChange', { sent: true })
  // One for each delay in AFTER_SALE_MS.
  await vi.waitFor(() => expect(answers).toHaveLength(3))
  answers[2]?.(1800)
  await expect.element(page.getByText('Rs. 1800')).toBeVisible()
  // The oldest question is answered last and must be dropped; the pause gives a wrong total time
  // to appear.
  answers[0]?.(900)
  await new Promise(resolve => setTimeout(resolve, 100))
  await expect.element(page.getByText('Rs. 1800')).toBeVisible()
})
