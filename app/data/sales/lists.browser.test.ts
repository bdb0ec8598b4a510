/*
 * Checks the lists, the search, the register pages and the daily summary against rows filled
 * straight into the tables. Bills get fixed minutes of one morning through `at`, so the expected
 * order, newest first, can be read from the numbers.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fill } from '../../storage/commits/testing'
import { getRecentLocalSales } from './recentSales'
import { pageRegisterSales } from './registerSales'
import { getLocalSales, getLocalSalesByDateRange, searchLocalSales } from './salesLists'
import { openShop, syncedLine, syncedSale } from './testing'
import { getTodayBranchSalesSummary } from './todaySummary'

beforeEach(openShop)

const at = (minute: number) => `2026-03-01T09:${String(minute).padStart(2, '0')}:00.000Z`
const numbers = (sales: { sale_number?: string | null }[]) => sales.map(sale => sale.sale_number)

test('a sale is listed once, as the server has it, and two bills of one number are two', async () => {
  // A second row of bill 5 under a local pk; its total of 1 would show up in the result if it won
  // over the server's row.
  const localCopy = { pk: 'sales:local:sale-5', server_id: null, id: null, total_amount: 1 }
  await fill({
    tables: [
      syncedSale(5, { created_at: at(5) }),
      syncedSale(5, { created_at: at(5), ...localCopy }),
      syncedSale(6, { created_at: at(6), sale_number: 'N5' }),
      syncedSale(7, { created_at: at(7), deleted_at: at(8) }),
      syncedSale(8, { created_at: at(8), branch_id: 3 }),
    ],
  })
  // Bill 7 is deleted and bill 8 is of branch 3, so both are left out, while 6 stays although it
  // shares the number N5.
  const expected = [
    { id: 6, total_amount: 100 },
    { id: 5, total_amount: 100 },
  ]
  expect(await getLocalSales()).toMatchObject(expected)
  expect(await getLocalSalesByDateRange(at(0), new Date())).toMatchObject(expected)
  // Minutes 6 to 7 span bills 6 and 7, and 7 is deleted.
  expect(await getLocalSalesByDateRange(at(6), at(7))).toHaveLength(1)
})

test('a range covers all of its days, also in times without a zone', async () => {
  await fill({
    tables: [
      syncedSale(1, { created_at: '2026-02-27T20:00:00.000Z' }),
      syncedSale(2, { created_at: '2026-02-28T23:30:00' }),
      syncedSale(3, { created_at: at(0) }),
    ],
  })
  // Bill 1, at 20:00 UTC on the 27th, has to count as the 28th, as it does where local time is at
  // least four hours ahead of UTC. Bill 3 lies exactly on the end and is included.
  expect(numbers(await getLocalSalesByDateRange('2026-02-28', at(0)))).toEqual(['N3', 'N2', 'N1'])
})

test('the search takes a number first, then everything that contains the word', async () => {
  await fill({
    tables: [
      syncedSale(1, { sale_number: 'nimal' }),
      syncedSale(2, { customer_name: 'Nimali' }),
      syncedSale(3, { notes: 'for NIMAL', created_at: at(40) }),
    ],
  })
  // An exact number, whatever its case or leading #, ends the search, so the bills with the word
  // in name or notes are not listed.
  expect(numbers(await searchLocalSales('#NIMAL'))).toEqual(['nimal'])
  // No bill has the number "nima", so number, customer name and notes are searched for it; N3
  // leads by its later time.
  expect(numbers(await searchLocalSales(' nima '))).toEqual(['N3', 'N2', 'nimal'])
  // An empty word filters nothing.
  expect(await searchLocalSales('')).toHaveLength(3)
})

test('the newest bills of a register come with their lines, and the number of all', async () => {
  // Opened by a clock that ran ahead of the server's, which has corrected the times of the bills.
  const session = { register_number: 'REG-1', id: 77, opened_at: at(5) }
  // Minutes 0 to 6, with the register given by turns as 'REG-1' and as the session id 77; both
  // must count as the same register. Five of the bills are earlier than the session's opened_at.
  const sales = Array.from({ length: 7 }, (_, index) =>
    syncedSale(index + 1, { created_at: at(index), cash_register_id: index % 2 ? 77 : 'REG-1' }),
  )
  const elsewhere = syncedSale(20, { created_at: at(3), cash_register_id: 'REG-2' })
  // From the evening before, so it must stay out even though the opening time is not taken
  // strictly.
  const before = syncedSale(21, { created_at: '2026-02-28T18:29:00.000Z', cash_register_id: 'REG-1' })
  await fill({ tables: [...sales, elsewhere, before, syncedLine(50, 7)] })

  const onCount = vi.fn()
  const register = { cashRegisterId: 'REG-1', session, onCount }
  const [newest, second] = await getRecentLocalSales({ ...register, limit: 2 })
  expect([newest, second]).toMatchObject([
    { id: 7, items: [{ id: 50 }] },
    { id: 6, items: [] },
  ])
  expect(await getRecentLocalSales({ ...register, limit: null })).toHaveLength(7)
  // The count is that of all matching bills, 7, whether the limit is 2 or null.
  expect(onCount.mock.calls).toEqual([[7], [7]])
  const period = { cashRegisterId: 'REG-1', session, openedAt: at(0), endDate: at(59) }
  // Newest first, offset 2 skips N7 and N6, and the total still covers all seven.
  const page = await pageRegisterSales(period, { limit: 3, offset: 2 })
  expect([page?.total, numbers(page?.rows ?? [])]).toEqual([7, ['N5', 'N4', 'N3']])
})

test("today's figures count bills, and refunds lower the total", async () => {
  const now = new Date().toISOString()
  await fill({
    tables: [
      syncedSale(1, { created_at: now, total_amount: 500 }),
      syncedSale(2, { created_at: now, total_amount: -200, is_refund: true }),
      syncedSale(3, { total_amount: 999 }),
    ],
  })
  // 500 - 200 gives 300, and the refund is not counted as a bill. Bill 3 keeps the fixture's own
  // date and so falls outside today.
  expect(await getTodayBranchSalesSummary()).toEqual({ total: 300, count: 1, lastBillAt: now })
})
