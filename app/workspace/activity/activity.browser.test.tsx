/*
 * Tests the loading of the feed and the bar above it in a browser, on rows written to the shop's
 * storage. The first three tests call functions directly; the last renders the bar, writes while
 * it is mounted and then opens the list. Each test starts with openShop, so the rows it fills in
 * come after that call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { openShop, syncedSale } from '../../data/sales/testing'
import { fill, row } from '../../storage/commits/testing'
import { writeTogether } from '../../storage/database/writeTogether'
import { show } from '../../ui/testing'
import type { Viewer } from '../workspace'
import { ActivityBar, showsActivity } from './ActivityBar'
import { fillStockProductNames, loadActivityPage } from './feed'
import { ACTIVITY_FILTERS, ALL } from './filters'

const member: Viewer = {
  loading: false,
  userRole: 'cashier',
  isOwnerOrAdmin: false,
  isPlatformOwner: false,
  hasUnsentWork: false,
  hasPermission: () => false,
}
/**
 * Minutes after 04:00 UTC, so a higher number is a newer row.
 */
const at = (minute: number) => new Date(Date.UTC(2025, 2, 1, 4, minute)).toISOString()
const sales = (count: number, fields: (id: number) => object) =>
  Array.from({ length: count }, (_, index) => syncedSale(index + 1, fields(index + 1)))

beforeEach(openShop)
// The burst test spies on the global IDBKeyRange, which must not stay replaced for a later test.
afterEach(() => vi.restoreAllMocks())

test('the bar needs its right', () => {
  const allowed: Viewer = { ...member, hasPermission: module => module === 'activity_center' }
  expect([member, allowed].map(viewer => showsActivity(viewer, 'dashboard'))).toEqual([false, true])
})

// With limit 60 the second read asks for 61 rows, and the 61st line proves that there is more.
// With 90 all 70 are read, so nothing is left.
test('a longer list loses neither lines of one time nor sales of one number, and shows no other branch', async () => {
  const alike = sales(70, () => ({ sale_number: 'N1', created_at: at(0) }))
  await fill({ tables: [...alike, syncedSale(99, { branch_id: 77 })] })
  expect(await loadActivityPage(ALL, 60)).toMatchObject({ items: { length: 60 }, has_more: true })
  const { items, has_more } = await loadActivityPage(ALL, 90)
  expect([items.filter(item => item.entity === 'sales').length, has_more]).toEqual([70, false])
})

// The refund is only the 99th newest sale. With limit 30 the reads grow from 8 to 31, 93 and 210
// rows, and just the last reaches it. Both lines stand at minute 2, where the sale comes first.
test('a filter finds its lines behind many others, and movements name their product', async () => {
  const returned = { product_id: 7, movement_type: 'in', quantity: 1, notes: 'Refund #4' }
  await fill({
    tables: sales(100, id => ({ created_at: at(id), total_amount: id === 2 ? -100 : 100 })),
    stock_movements: [row('stock_movement', 1, { ...returned, created_at: at(2), updated_at: at(3) })],
  })
  const { items } = await loadActivityPage(ACTIVITY_FILTERS.find(({ kind }) => kind === 'refund') ?? ALL, 30)
  expect((await fillStockProductNames(items)).map(item => item.message)).toEqual([
    'Refund Rs. 100 #N2',
    'Refund stock in · Soap · 1 · Refund #4',
  ])
})

test('500 changes in a burst cost a handful of reads, and the count stops at 99', {
  timeout: 90_000,
}, async () => {
  show(<ActivityBar viewer={member} />)
  const bar = page.getByRole('button', { name: /^View activity/ })
  const shown = expect.element(bar, { timeout: 20_000 })
  await shown.not.toHaveAttribute('aria-description', 'Loading activity…')

  // Set only after the first load, whose reads are not part of the budget.
  const ranges = vi.spyOn(IDBKeyRange, 'bound')
  const begunAt = Date.now()
  for (const sale of sales(500, id => ({ created_at: new Date(begunAt + id).toISOString() }))) {
    await writeTogether(['tables'], tx => tx.put('tables', sale))
  }
  await expect.element(bar, { timeout: 20_000 }).toHaveAttribute('aria-description', 'Sale Rs. 100 #N500')
  await expect.element(bar).toHaveAccessibleName('View activity, 99 new')
  // Every page asks once for the expenses, and a read that finds much takes two pages.
  const pages = ranges.mock.calls.filter(([from]) => from[0] === 'expenses').length
  // Two pages for each 900 ms that passed, plus two reads to spare: 9 seconds allow 24.
  expect(pages).toBeLessThanOrEqual(2 * (2 + (Date.now() - begunAt) / 900))

  await bar.click()
  await expect.element(page.getByText('Scroll for more'), { timeout: 20_000 }).toBeInTheDocument()
  await expect.element(bar).toHaveAccessibleName('View activity')
  page.getByText('Scroll for more').element().scrollIntoView()
  // N441 is the 60th newest of the 500 sales, so one page of 30 cannot contain it.
  await expect.element(page.getByText('Sale Rs. 100 #N441'), { timeout: 20_000 }).toBeInTheDocument()
})
