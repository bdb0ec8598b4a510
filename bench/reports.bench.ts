/*
 * Times the reports of a day, a month and a year over 100,000 bills against bare index reads of
 * the rows they need. The year is read only once on each side, the app's reading first and the
 * bare one at the very end, while the day and the month run in rounds between them. During the
 * app's reading of the year a timer also watches how long the page is held up.
 */
import { onTestFinished, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { daysRange } from '../app/data/records/storedRows'
import { readReport, readReportBills, readReportItems } from '../app/data/reports/readReport'
import { fill, row, shop } from '../app/storage/commits/testing'
import { openOfflineDB } from '../app/storage/database/connection'
import { answer } from '../app/storage/database/requests'
import { withoutOfflineDB } from '../app/storage/testing'
import { chartDays, type Days, previousDays } from '../common/reports/period'
import { compare } from './compare'

const BILLS = 100_000
/**
 * BILLS must be a multiple of this, since every portion is filled whole. There are 20 portions of
 * 20,000 rows each.
 */
const PORTION = 5_000
const FIRST_MS = Date.parse('2025-01-01T00:00:00+05:30')

function billWithLines(id: number) {
  // Spreads the bills evenly over 365 days, one every 315.36 seconds, which makes about 274 a day.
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
    answer(index.getAll(daysRange(table, shop.branch_id, start, days.end)))
  // The sales are read from an earlier start, for the chart of a single day or for the period
  // before a longer one. The lines are needed from the first day of the period only.
  const { start } = days.start === days.end ? chartDays(days) : previousDays(days)
  await Promise.all([read('sales', start), withLines && read('sale_items', days.start)])
}

/**
 * The indexes that the reports do not read stay empty here. They would make no read slower, but every row would be
 * entered in five to seven more of them, and that is most of the time that filling takes.
 */
async function fillShop(): Promise<void> {
  // Taken before the spy replaces it; otherwise the replacement would call itself without end.
  const { createIndex } = IDBObjectStore.prototype
  const creating = vi.spyOn(IDBObjectStore.prototype, 'createIndex').mockImplementation(function (
    this: IDBObjectStore,
    name,
    keyPath,
  ) {
    // Every index keeps its name, so code can still open it. A row without the property "nothing"
    // is simply not entered in it.
    return createIndex.call(this, name, name === 'table_branch_created' ? keyPath : 'nothing')
  })
  // The old database must go first, since indexes are created only while a database is being set
  // up. The real createIndex returns once that is done.
  await withoutOfflineDB()
  await openOfflineDB()
  creating.mockRestore()
  for (let first = 1; first <= BILLS; first += PORTION) {
    await fill({ tables: Array.from({ length: PORTION }, (_, n) => billWithLines(first + n)).flat() })
  }
}

async function secondsOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return (performance.now() - start) / 1000
}

test('the reports over 100,000 bills with 300,000 lines', { timeout: 900_000 }, async () => {
  onTestFinished(withoutOfflineDB)
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, role: 'owner' }))
  console.log(`Storing 400,000 rows for the reports took ${(await secondsOf(fillShop)).toFixed(0)} s`)
  const today = { start: '2025-12-31', end: '2025-12-31' }
  const month = { ...today, start: '2025-12-01' }
  const year = { ...today, start: '2025-01-01' }
  // The browser tidies up some seconds after a page has made so many rows, which no shop's page does.
  await new Promise(resolve => setTimeout(resolve, 15_000))
  // A year takes too long for rounds. It goes first: every bare read leaves the page much to collect.
  let [lastTick, longestMs] = [performance.now(), 0]
  // The timer can tick only when the page is free, so the longest gap between two ticks shows the
  // longest stretch of work.
  const ticking = setInterval(() => {
    longestMs = Math.max(longestMs, performance.now() - lastTick)
    lastTick = performance.now()
  }, 4)
  // The promise is kept because the items and the bills below both build on this one report.
  const reading = readReport(year)
  const ours = await secondsOf(async () => readReportItems(await reading))
  // Opening a cashier's bills counts towards the longest pause but not towards the seconds in
  // "ours". Cashier 1 has a quarter of all bills.
  await readReportBills(await reading, {
    list: 'cashierBills',
    of: '1',
    grouping: 'none',
    isHighestFirst: false,
    limit: 100,
  })
  clearInterval(ticking)
  console.log(`The longest pause of the page while a year is read: ${longestMs.toFixed(0)} ms`)

  await compare(
    "Today's figures and chart, against reading their bills bare",
    { ours: () => readReport(today), bare: () => readBare(today, false) },
    9,
  )
  await compare(
    'The report of a month with its items, against reading its rows bare',
    { ours: async () => readReportItems(await readReport(month)), bare: () => readBare(month, true) },
    3,
  )
  const bare = await secondsOf(() => readBare(year, true))
  console.log(
    `The report of a year with its items, against reading its rows bare: ${(ours / bare).toFixed(2)} × bare (${ours.toFixed(1)} s, ${bare.toFixed(1)} s)`,
  )
})
