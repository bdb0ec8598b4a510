import { onTestFinished, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { readReport, readReportBills, readReportItems } from '../app/data/reports/readReport'
import { saleRange } from '../app/data/sales/salesLists'
import { fill, row, shop } from '../app/storage/commits/testing'
import { openOfflineDB } from '../app/storage/database/connection'
import { answer } from '../app/storage/database/requests'
import { withoutOfflineDB } from '../app/storage/testing'
import { chartDays, type Days, previousDays } from '../common/reports/period'
import { compare } from './compare'

const BILLS = 100_000
const PORTION = 5_000
const FIRST_MS = Date.parse('2025-01-01T00:00:00+05:30')

function billWithLines(id: number) {
  const created_at = new Date(FIRST_MS + (id * 365 * 86_400_000) / BILLS).toISOString()
  const line = (n: number) =>
    row('sale_items', id * 3 + n, {
      ...{ sale_id: id, created_at, product_name: `Soap ${(id * 3 + n) % 2000}`, item_code: 'S' },
      ...{ category_name: `Shelf ${id % 30}`, quantity: 2, line_total: 300 },
    })
  const sale = row('sales', id, {
    ...{ local_id: `sale-${id}`, sale_number: `S${id}`, created_at, cashier_id: id % 4, total_amount: 900 },
    ...{ total_cost: 600, payment_method: id % 10 ? 'cash' : '{"cash":600,"card":300}' },
  })
  return [sale, line(1), line(2), line(3)]
}

async function readBare(days: Days, withLines: boolean) {
  const index = (await openOfflineDB())
    .transaction('tables')
    .objectStore('tables')
    .index('table_branch_created')
  const read = (table: string, start: string) =>
    answer(index.getAll(saleRange(table, shop.branch_id, start, days.end)))
  const { start } = days.start === days.end ? chartDays(days) : previousDays(days)
  await Promise.all([read('sales', start), withLines && read('sale_items', days.start)])
}

test('the reports over 100,000 bills with 300,000 lines', { timeout: 1_800_000 }, async () => {
  await withoutOfflineDB()
  onTestFinished(withoutOfflineDB)
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, role: 'owner' }))
  for (let first = 1; first <= BILLS; first += PORTION) {
    await fill({ tables: Array.from({ length: PORTION }, (_, n) => billWithLines(first + n)).flat() })
  }
  const today = { start: '2025-12-31', end: '2025-12-31' }
  const month = { ...today, start: '2025-12-01' }
  const year = { ...today, start: '2025-01-01' }

  // First: the bare reads leave the page much to collect.
  let [lastTick, longestMs] = [performance.now(), 0]
  const ticking = setInterval(() => {
    longestMs = Math.max(longestMs, performance.now() - lastTick)
    lastTick = performance.now()
  }, 4)
  const report = await readReport(year)
  await readReportItems(report)
  await readReportBills(report, {
    list: 'cashierBills',
    of: '1',
    grouping: 'none',
    isHighestFirst: false,
    limit: 100,
  })
  clearInterval(ticking)
  console.log(`The longest pause of the page while a year is read: ${longestMs.toFixed(0)} ms`)

  const whole = (days: Days) => ({
    ours: async () => readReportItems(await readReport(days)),
    bare: () => readBare(days, true),
  })
  await compare(
    "Today's figures and chart, against reading their bills bare",
    { ours: () => readReport(today), bare: () => readBare(today, false) },
    9,
  )
  await compare('The report of a month with its items, against reading its rows bare', whole(month), 3)
  await compare('The report of a year with its items, against reading its rows bare', whole(year), 1)
})
