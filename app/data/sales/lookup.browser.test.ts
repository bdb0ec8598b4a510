/*
 * Covers how a bill is found by number or id, how its lines are merged from local and server
 * copies, and when a bill may come from memory or from the server. The lookups run against filled
 * tables, whereas the merge functions are also called directly with bare lines. Every test starts
 * from the shop that openShop sets up, and the mocks are restored after each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { fill, row, shop } from '../../storage/commits/testing'
import { getSaleByNumber, getSaleByNumberWithServerFallback } from './billLookup'
import { findSaleRowByAnyId, findSaleRowByNumber } from './findSale'
import { dedupeMergeSaleItemRows, extractEmbeddedSaleItems } from './mergeSaleLines'
import { getLocalSaleById } from './saleLines'
import { openShop, syncedLine, syncedSale } from './testing'

beforeEach(async () => {
  await openShop()
})
afterEach(() => vi.restoreAllMocks())

// The first three pairs match through the forms that saleNumberLookupKeys builds. The last has
// mixed case and blanks in the stored number, which none of those forms equals, so only the scan
// over all numbers finds it.
test.each([
  ['AB12CD', 'ab12cd'],
  ['#ab12cd', 'ab12cd'],
  [' ab12cd ', '#AB12CD'],
  ['ab12cd', ' aB12cD '],
])('%j finds the bill stored as %j', async (typed, stored) => {
  const local = { pk: 'sales:local:x', server_id: null, id: null }
  const sales = [
    syncedSale(5, { sale_number: stored, ...local }),
    syncedSale(5, { sale_number: stored }),
    syncedSale(6, { sale_number: stored, branch_id: 3 }),
  ]
  await fill({ tables: sales })
  // The local copy and the bill of branch 3 carry the same number, yet the server's row of this
  // branch must win.
  expect(await findSaleRowByNumber(typed)).toMatchObject({ pk: 'sales:5' })
  // One more digit must find nothing: numbers match as a whole, not by their beginning.
  expect(await findSaleRowByNumber(`${typed}9`)).toBeNull()
})

test('of two bills that have drawn one number over the years the newest is meant', async () => {
  const sale_number = 'ab12cd'
  const former = syncedSale(5, { sale_number, created_at: '2024-02-01T09:30:00.000Z' })
  await fill({ tables: [former, syncedSale(7, { sale_number })] })
  expect(await findSaleRowByNumber('#AB12CD')).toMatchObject({ id: 7 })
})

test('an id is a server id first, then a local one, then a number', async () => {
  // Three different bills answer to 123: by server id, by local id and by number.
  await fill({
    tables: [syncedSale(123), syncedSale(4, { local_id: '123' }), syncedSale(5, { sale_number: '123' })],
  })
  expect(await findSaleRowByAnyId('123')).toMatchObject({ id: 123 })
  // Bill 4 had its local id replaced by '123', so its usual one leads nowhere.
  expect(await findSaleRowByAnyId('sale-4')).toBeNull()
  expect(await findSaleRowByAnyId('N4')).toMatchObject({ id: 4 })
})

test('a bill has the lines of its own, each once, in the order of the bill', async () => {
  // The position is the suffix of the local id. These lines have no server ids and belong to the
  // bill through local_sale_id alone.
  const localLine = (position: number, fields: object) => ({
    ...syncedLine(0, 5, fields),
    pk: `sale_items:local:sale-5-item-${position}`,
    local_id: `sale-5-item-${position}`,
    local_sale_id: 'sale-5',
    server_id: null,
    id: null,
    sale_id: null,
  })
  const charge = { product_id: null, item_code: 'CHARGE', product_name: 'Charge: Bag', line_total: 20 }
  await fill({
    tables: [
      syncedSale(5),
      localLine(10, { ...charge, line_total: 30 }),
      localLine(2, charge),
      localLine(3, charge),
      // The server's copy of the last one, a line before its edit, and lines that are another bill's.
      syncedLine(60, 5, { ...charge, local_id: 'sale-5-item-3' }),
      { ...localLine(1, { quantity: 2, updated_at: '2026-03-02T00:00:00.000Z' }), local_id: 'edited' },
      localLine(0, { quantity: 1, updated_at: '2026-03-01T00:00:00.000Z' }),
      {
        ...localLine(4, charge),
        pk: 'sale_items:local:other',
        local_id: 'other',
        local_sale_id: 'other-sale',
      },
      syncedLine(61, 5, { item_code: 'REFUND', refund_original_sale_id: 5 }),
      syncedLine(62, 5, { ...charge, _local_deleted: true }),
    ],
  })
  const sale = await getLocalSaleById(5)
  expect(sale?.items.map(line => line.local_id)).toEqual([
    'sale-5-item-3',
    'edited',
    'sale-5-item-2',
    'sale-5-item-10',
  ])
  // Store fields such as pk must not leak into the bill.
  expect(sale?.items.every(line => !('pk' in line))).toBe(true)
})

test.each([
  [150, true],
  [150.02, false],
])('lines in the sale with returned goods count only if they make up its total: %s', (total, isTaken) => {
  // The lines add up to 250.004 - 100 = 150.004. That is 0.004 away from 150, which passes as
  // rounding, but 0.016 away from 150.02, which does not.
  const lines = [{ line_total: 250.004 }, { line_total: -100, is_exchange_return: true }]
  expect(extractEmbeddedSaleItems({ total_amount: total, cart_data: JSON.stringify(lines) }) !== null).toBe(
    isTaken,
  )
})

test('a local line without common ids is one with the server line of the same content, once', () => {
  const back = { item_code: 'EXCH-RETURN', exchange_token_id: 'T', product_name: 'Soap', line_total: -50 }
  const merged = dedupeMergeSaleItemRows([
    { ...back, local_id: 'a' },
    { ...back, local_id: 'b' },
    { ...back, id: 9, sale_id: 5 },
  ])
  // The server line takes the place of one local line only; 'b' may be a second, equal return and
  // has to remain.
  expect(merged.map(line => line.id ?? line.local_id)).toEqual([9, 'b'])
})

test('lines that an earlier edit has left do not stand beside both lines of one product of the last edit', () => {
  const line = (id: number, local_id: string, day: number) =>
    syncedLine(id, 5, {
      local_id,
      created_at: '2026-03-01T09:30:00.000Z',
      updated_at: `2026-03-0${day}T10:00:00Z`,
    })
  const lines = [line(60, 'first-item-0', 2), line(61, 'last-item-0', 3), line(62, 'last-item-1', 3)]
  expect(dedupeMergeSaleItemRows(lines).map(({ id }) => id)).toEqual([61, 62])
})

test('a bill is remembered until sales change, and never shown in another branch', async () => {
  await fill({ tables: [syncedSale(5), syncedLine(50, 5)] })
  expect(await getSaleByNumber('n5')).toMatchObject({
    total_amount: 100,
    items: [{ id: 50 }],
  })
  // toBe asks for the same object: both spellings lead to one cache key, so nothing is read again.
  expect(await getSaleByNumber('#N5')).toBe(await getSaleByNumber('n5'))
  await fill({ tables: [syncedSale(5, { total_amount: 80 })] })
  // Storing the sale cleared the cache; otherwise the old total of 100 would come back.
  expect(await getSaleByNumber('N5')).toMatchObject({ total_amount: 80 })

  await fill({ tables: [syncedSale(5)] })
  // Deliberately not awaited, so that the branch changes while the bill is being read. The fill
  // before it emptied the cache, which forces a real read, and getSaleByNumber compares the scope
  // again before it returns.
  const reading = getSaleByNumber('N5')
  await authService.signIn({ token: newToken(), user: person({ id: 6, ...shop, branch_id: 3 }) })
  expect(await reading).toBeNull()
  expect(await getSaleByNumber('N5')).toBeNull()
})

test('a bill that is not on this device comes from the server, if it is of this business', async () => {
  const server = fakeServer()
  const sale = row('sales', 44, { sale_number: 'far' })
  // The fake sends back the token it received, so `token: null` below proves that the request went
  // out without one.
  server.routes['public/bills/far'] = ({ token }) => ({
    body: { sale: { ...sale, token }, items: [{ id: 1 }] },
  })
  // Business 9 is not the one signed in, so this answer has to be dropped.
  server.routes['public/bills/foreign'] = () => ({ body: { sale: { ...sale, business_id: 9 } } })
  expect(await getSaleByNumberWithServerFallback('https://shop.example/b/far')).toMatchObject({
    server_id: 44,
    token: null,
    items: [{ id: 1 }],
    _loadedFromServerOnly: true,
  })
  expect(await getSaleByNumberWithServerFallback('foreign')).toBeNull()
  server.isOnline = false
  // The same bill was fetched a moment ago, so null also shows that the server's answer was not
  // stored.
  expect(await getSaleByNumberWithServerFallback('far')).toBeNull()
})
