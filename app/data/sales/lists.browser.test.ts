import { beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { newToken, person } from '../../auth/testing'
import { fill, shop } from '../../storage/commits/testing'
import { setSelectedCashierId } from '../selectedCashier'
import { getRecentLocalSales } from './recentSales'
import { getLocalSales, getLocalSalesByDateRange, searchLocalSales } from './salesLists'
import { openShop, syncedLine, syncedSale } from './testing'
import { getTodayBranchSalesSummary } from './todaySummary'

beforeEach(openShop)

const at = (minute: number) => `2026-03-01T09:${String(minute).padStart(2, '0')}:00.000Z`
const numbers = (sales: { sale_number?: string | null }[]) => sales.map(sale => sale.sale_number)

test('a sale is listed once, as the server has it, and two bills of one number are two', async () => {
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
  const expected = [
    { id: 6, total_amount: 100 },
    { id: 5, total_amount: 100 },
  ]
  expect(await getLocalSales()).toMatchObject(expected)
  expect(await getLocalSales({ limit: 10 })).toMatchObject(expected)
  expect(await getLocalSalesByDateRange(at(0), null, false)).toMatchObject(expected)
  expect(await getLocalSalesByDateRange(at(6), at(7), false)).toHaveLength(1)
})

test('a range covers all of its days, also in times without a zone, and by default one cashier', async () => {
  await fill({
    tables: [
      syncedSale(1, { created_at: '2026-02-27T20:00:00.000Z', cashier_id: 6 }),
      syncedSale(2, { created_at: '2026-02-28T23:30:00', cashier_id: 6 }),
      syncedSale(3, { created_at: at(0), cashier_id: 9 }),
    ],
  })
  expect(numbers(await getLocalSalesByDateRange('2026-02-28', at(0), false))).toEqual(['N3', 'N2', 'N1'])
  expect(numbers(await getLocalSalesByDateRange('2026-02-28'))).toEqual(['N2', 'N1'])
  setSelectedCashierId(9, shop.branch_id)
  expect(numbers(await getLocalSalesByDateRange('2026-02-28'))).toEqual(['N3'])
})

test('the search takes a number first, then everything that contains the word', async () => {
  await fill({
    tables: [
      syncedSale(1, { sale_number: 'nimal' }),
      syncedSale(2, { customer_name: 'Nimali' }),
      syncedSale(3, { notes: 'for NIMAL', created_at: at(40) }),
    ],
  })
  expect(numbers(await searchLocalSales('#NIMAL'))).toEqual(['nimal'])
  expect(numbers(await searchLocalSales(' nima '))).toEqual(['N3', 'N2', 'nimal'])
  expect(await searchLocalSales('')).toHaveLength(3)
})

test('the bills of a register come page by page, with their number and their lines', async () => {
  const session = { register_number: 'REG-1', id: 77, opened_at: at(0) }
  const sales = Array.from({ length: 7 }, (_, index) =>
    syncedSale(index + 1, { created_at: at(index), cash_register_id: index % 2 ? 77 : 'REG-1' }),
  )
  const elsewhere = syncedSale(20, { created_at: at(3), cash_register_id: 'REG-2' })
  const before = syncedSale(21, { created_at: '2026-03-01T08:59:00.000Z', cash_register_id: 'REG-1' })
  await fill({ tables: [...sales, elsewhere, before, syncedLine(50, 7)] })

  const onCount = vi.fn()
  const onPartial = vi.fn()
  const register = { cashRegisterId: 'REG-1', session, onCount, onPartial }
  const [newest, second] = await getRecentLocalSales({ ...register, limit: 2 })
  expect([newest, second]).toMatchObject([
    { id: 7, items: [{ id: 50 }] },
    { id: 6, items: [] },
  ])
  expect(onPartial).toHaveBeenCalledWith([expect.objectContaining({ id: 7, items: [] }), expect.anything()])
  expect(numbers(await getRecentLocalSales({ ...register, limit: 3, offset: 2 }))).toEqual(['N5', 'N4', 'N3'])
  expect(numbers(await getRecentLocalSales(register))).toHaveLength(7)
  expect(onCount.mock.calls).toEqual([[7], [7], [7]])
})

test('a cashier sees his own recent bills, the owner those of all', async () => {
  await fill({ tables: [syncedSale(1, { cashier_id: 6 }), syncedSale(2, { cashier_id: 9 })] })
  expect(await getRecentLocalSales({ limit: 20 })).toHaveLength(2)
  const cashier = person({ id: 6, role: 'cashier', is_owner: false, ...shop })
  await authService.signIn({ token: newToken(), user: cashier })
  expect(numbers(await getRecentLocalSales({ limit: 20 }))).toEqual(['N1'])
  expect(await getRecentLocalSales({ limit: 20, filterByUser: false })).toHaveLength(2)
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
  expect(await getTodayBranchSalesSummary()).toEqual({ total: 300, count: 1, lastBillAt: now })
})
