import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { fakeServer, person } from '../../auth/testing'
import { openShop } from '../../data/sales/testing'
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
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: Date.parse('2026-03-01T18:00Z') })
  sessionStorage.clear()
  await openShop()
  let total_sales = 900
  const { routes } = fakeServer()
  routes['sales/today-all-branches'] = () => ({ body: {} })
  routes['sales/today-summary'] = () => ({ body: { total_sales, bill_count: total_sales / 900 } })
  const draw = show(<Takings at="dashboard" />)
  await expect.element(page.getByText('Rs. 900')).toBeVisible()

  draw(<Takings at={night} />)
  total_sales = 0
  vi.advanceTimersByTime(60 * 60_000)
  if (night === 'pos') draw(<Takings at="dashboard" />)
  await expect.element(page.getByText('Rs. 0')).toBeVisible()
})
