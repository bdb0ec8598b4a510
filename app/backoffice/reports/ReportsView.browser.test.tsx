/*
 * Checks in a real browser that the report follows the user's rights while it is open, and that a
 * burst of new sales doesn't cause a reading for each one. Every test starts from a fresh small
 * shop with a cashier who is not the owner, so that the rights stored in the tables decide what is
 * seen. Changes are written with `fill`, and the page text is polled until it has caught up.
 */
import '../../ui/ui.css'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { authService } from '../../auth/authService'
import { fakeServer, person } from '../../auth/testing'
import { reportPreferences } from '../../data/reports/preferences'
import { emitAppEvent } from '../../foundation/events'
import { fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { ReportsView } from './ReportsView'

/**
 * The clock is set to this same instant, so the rows fall within the day the report opens on.
 */
const NOON = '2024-03-17T06:30:00.000Z'
const PATIENT = { timeout: 20_000 }
const times = { created_at: NOON, updated_at: NOON }
const sale = (id: number, fields: object) =>
  row('sales', id, { sale_number: `S${id}`, payment_method: 'cash', ...times, ...fields })
const text = () => document.querySelector('main')?.textContent ?? ''

/** What only this right shows, on the cards and in the table. */
const FIGURES = {
  view_sales: [/Rs\. 1,200/, /Refund/, /SALES TREND/, /highest|Highest Rs\. 1,500/],
  view_exchange: [/Rs\. 77/],
  view_customers: [/Kamala/],
}

/**
 * Grants every listed right but the one named; without a name, all are granted. The ids follow the
 * order of the list, so each call overwrites the rows of the last one: withholding `view_exchange`
 * writes row 4 as refused and gives back whatever was withheld before.
 */
const withhold = (right?: string) =>
  fill({
    tables: ['view', 'view_gross_profit', ...Object.keys(FIGURES)].map((action, index) =>
      row('user_permissions', index + 1, {
        ...{ business_user_id: 1, module: 'reports', action, is_granted: action !== right },
      }),
    ),
  })

beforeEach(async () => {
  await withoutOfflineDB()
  fakeServer()
  // Only `Date` is faked. Timers stay real, as the polling and the page's own delays depend on
  // them.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOON), shouldAdvanceTime: true })
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, role: 'cashier', is_owner: false }))
  // The two sales make the net figure looked for later: 1500 - 300 = 1200.
  await fill({
    tables: [
      row('business_users', 1, { user_id: 7, role: 'cashier' }),
      sale(1, { total_amount: 1500, gross_profit: 450, customer_name: 'Kamala' }),
      sale(2, { total_amount: -300, gross_profit: -40, is_refund: true }),
      row('exchange_tokens', 1, { status: 'completed', amount: 77, ...times }),
    ],
  })
  await withhold()
  emitAppEvent('userBranchChanged')
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  // The table view is a stored preference, so it is put back lest it carry over into the next
  // test.
  reportPreferences.write({ ...reportPreferences.read(), tableView: false })
})

test.for([false, true])(
  'a right that is withdrawn takes its figures along (table: %s)',
  { timeout: 90_000 },
  async tableView => {
    reportPreferences.write({ ...reportPreferences.read(), tableView })
    show(<ReportsView />)
    const all = Object.values(FIGURES).flat()
    // Reads the page anew at each poll and lists the figures not found there.
    const missing = () => all.filter(figure => !figure.test(text()))
    await expect.poll(missing, PATIENT).toEqual([])
    for (const [right, figures] of Object.entries(FIGURES)) {
      await withhold(right)
      // Equality checks both ways: the withheld figures are gone, and those of the right withheld
      // in the round before are back.
      await expect.poll(missing, PATIENT).toEqual(figures)
    }

    // The same must hold inside an opened list: losing `view_sales` closes it, and losing `view`
    // leaves only the refusal.
    await page.getByRole('button', { name: /^Total sales$/i }).click()
    await expect.poll(text, PATIENT).toContain('All Sales')
    await withhold('view_sales')
    await expect.poll(text, PATIENT).not.toContain('All Sales')
    await withhold('view')
    await expect.poll(text, PATIENT).toBe('You do not have permission to view reports.')
  },
)

test('500 sales in a burst cost a handful of reads', { timeout: 90_000 }, async () => {
  show(<ReportsView />)
  await expect.poll(text, PATIENT).toContain('Rs. 1,200')
  // The spy is set after the first figures have appeared, so the readings of opening the page
  // don't count.
  const questions = vi.spyOn(Worker.prototype, 'postMessage')
  const begunAt = performance.now()
  // Fifty writes of ten sales each, with ids 3 to 502. They add 500 × 100 to the 1,200 already
  // there, hence 51,200 below.
  for (let first = 3; first < 503; first += 10)
    await fill({ tables: Array.from({ length: 10 }, (_, n) => sale(first + n, { total_amount: 100 })) })
  const tookMs = performance.now() - begunAt
  await expect.poll(text, PATIENT).toContain('Rs. 51,200')
  const reads = questions.mock.calls.filter(([{ op }]) => op === 'reportFigures').length
  // The allowance grows with the time the writes took, so a slow machine doesn't fail the test: a
  // burst of 9 seconds may cost up to 13 readings.
  expect(reads).toBeLessThanOrEqual(3 + tookMs / 900)
})
