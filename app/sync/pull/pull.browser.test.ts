/*
 * Runs BranchPull and pullClient on the browser's own IndexedDB against a fake server whose routes
 * each test replaces. A test lets a pull run, then compares the stored rows, the cursor and the
 * requests made. Tests that need an earlier download call haveDownloaded first. Those of
 * pullClient move performance.now ahead instead of waiting, while its timer goes on in real time.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person, type Reply } from '../../auth/testing'
import { contents, fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { waitUntilSyncChangesApplyIdle } from '../apply/applyIdle'
import { areRecordsComing } from '../service/arrival'
import { syncV3Client } from '../stream/client'
import { markInitialDone, readV3State } from '../stream/streamState'
import { BranchPull } from './branchPull'
import { pullBusiness, pullClient } from './pullClient'

const user = person({ id: 6, ...shop })
const CUT = '2026-03-01T09:30:00.000'
const record = (id: number, fields: object = {}) => ({ id, ...shop, updated_at: `${CUT}Z`, ...fields })
const product = (id: number) =>
  record(id, { product_name: 'Soap', item_code: `${id}`, selling_price: 9, average_cost: 5, stock: 3 })
const renamed = (name: string) => [
  { entity: 'customers', entity_id: 1, action: 'update', data: record(1, { customer_name: name }) },
]
const page = (next_cursor_id: number, changes: object[] = [], has_more = false) => ({
  ...{ changes, next_since: CUT, next_cursor_id, has_more },
})
/**
 * Hands out the replies one by one and repeats the last for good: with three of them, a fourth
 * request gets the third again.
 */
const inOrder =
  (...replies: Reply[]) =>
  () =>
    (replies.length > 1 ? replies.shift() : replies[0]) ?? 'no network'

const cursor = async () => (await readV3State(user)).position?.cursor_id
const customerName = async () =>
  (await contents()).tables.find(({ pk }) => pk === 'customers:1')?.customer_name

let server: ReturnType<typeof fakeServer>
let pull: BranchPull

beforeEach(async () => {
  localStorage.clear()
  await withoutOfflineDB()
  await authService.signIn({ token: newToken(), user })
  server = fakeServer()
  server.routes['sync/changes_v2'] = () => ({ status: 404 })
  server.routes['sync/changes'] = () => ({ body: page(10) })
  server.routes['sync/history_page'] = () => ({ body: { rows: [], has_more: false, next_after_id: 0 } })
  pull = new BranchPull(user)
})
afterEach(async () => {
  // A pull still at work could write into the database of the next test, so the mocks go only
  // after it has come to rest.
  pull.stop()
  await expect.poll(() => pull.isBusy).toBe(false)
  vi.restoreAllMocks()
})

/**
 * The state after a finished download: product 7, epoch 1 and cursor 10. No history is owed, so a
 * pull need not ask for any.
 */
async function haveDownloaded(): Promise<void> {
  await fill({ products: [row('product', 7, product(7))] })
  await markInitialDone(user, 1, { since: CUT, cursor_id: 10 })
}

test('a download is done only when it was stored, and an interrupted history goes on where it was', async () => {
  // This 404 sends the download on to initial_all. Its first answer has no timestamp, hence no
  // position to begin from, and is refused before any row is stored.
  server.routes['sync/initial_all_v2'] = () => ({ status: 404 })
  server.routes['sync/initial_all'] = inOrder(
    { body: { tables: { products: [product(7)] } } },
    { body: { timestamp: `${CUT}Z`, tables: { products: [product(7)], sales: [record(3)] } } },
  )
  // The first page moves the cursor to 1, then the network fails. The next pass asks from 1 again
  // and finishes that table; the empty last answer serves the tables that remain.
  server.routes['sync/history_page'] = inOrder(
    { body: { rows: [record(1)], has_more: true, next_after_id: 1 } },
    'no network',
    { body: { rows: [record(2)], has_more: false, next_after_id: 2 } },
    { body: { rows: [], has_more: false, next_after_id: 0 } },
  )
  await expect(pull.catchUp()).rejects.toThrow('Sync data too large or invalid')
  expect((await readV3State(user)).initialDone).toBe(false)

  await pull.catchUp()
  await expect.poll(() => pull.isBusy).toBe(false)
  await pull.catchUp()
  await expect.poll(() => pull.isBusy).toBe(false)
  expect((await contents()).tables.map(({ pk }) => pk)).toEqual(['sales:1', 'sales:2', 'sales:3'])
  expect(vi.mocked(fetch).mock.calls.filter(([url]) => `${url}`.includes('after_id=1'))).toHaveLength(2)
  expect([server.count('sync/initial_all'), await cursor()]).toEqual([2, 10])
})

test.each([
  ['drops the products that are gone', false, [product(8)], ['product:8']],
  ['drops none when it brings none', false, [], ['product:7']],
  ['drops none when the server was put back to a backup', true, [product(8)], ['product:7', 'product:8']],
])('a second download %s', async (_name, isRestored, products, kept) => {
  await haveDownloaded()
  // It has no number from the server yet, so its absence from the answer proves nothing and it
  // stays in all three cases.
  await fill({ products: [{ ...shop, pk: 'product:local:new', table: 'products', local_id: 'new' }] })
  // A 409 makes catchUp download everything anew by itself. In the other cases restart does so,
  // and both replies are the same page.
  server.routes['sync/changes'] = inOrder(
    { status: isRestored ? 409 : 200, body: page(4) },
    { body: page(4) },
  )
  server.routes['sync/initial_all_v2'] = () => ({ body: { timestamp: `${CUT}Z`, tables: { products } } })
  await (isRestored ? pull.catchUp() : pull.restart())
  expect((await contents()).products.map(({ pk }) => pk)).toEqual([...kept, 'product:local:new'])
  // Lower than the 10 from before: a new download begins a new position instead of keeping the
  // higher one.
  expect(await cursor()).toBe(4)
})

test('pages go on from the last one that was stored, and end when the position stands still', async () => {
  await haveDownloaded()
  // Four requests in all: 11 is stored, the 503 ends the first pass, the second stores 12 and then
  // gets 12 again. As has_more is still true there, only the unmoved position ends the loop.
  server.routes['sync/changes'] = inOrder(
    { body: page(11, renamed('Amal'), true) },
    { status: 503 },
    { body: page(12, renamed('Bimal'), true) },
  )
  await expect(pull.catchUp()).rejects.toThrow('Changes fetch failed: 503')
  expect([await customerName(), await cursor()]).toEqual(['Amal', 11])
  expect(await areRecordsComing('bills')).toBe(false)
  await pull.catchUp()
  expect([await customerName(), await cursor(), server.count('sync/changes')]).toEqual(['Bimal', 12, 4])
  expect(await areRecordsComing('bills')).toBe(false)
})

test('a device is called stuck when it cannot store what comes, not when nothing comes', async () => {
  await haveDownloaded()
  server.routes['sync/changes'] = inOrder(
    { status: 503 },
    { status: 503 },
    { body: page(11, renamed('Amal')) },
  )
  // The first two rounds fail in fetching, the third in storing, since put throws only from then
  // on.
  for (const isStuck of [false, false, true]) {
    if (isStuck)
      vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
        throw new Error('The disk is full')
      })
    await expect(pull.catchUp()).rejects.toThrow()
    expect(pull.isStuck).toBe(isStuck)
  }
})

test('the socket brings two changes of one record in a moment, no old one again, and a gap is pulled', async () => {
  await haveDownloaded()
  const hear = (cursor_id: number, name: string, place: object = shop) =>
    pull.hear({ ...place, cursor_id, ...page(cursor_id + 1), changes: renamed(name) })
  // From position 10 the first two lead to 12. The third begins at 10 again and must not bring
  // Amal back over Bimal.
  await Promise.all([hear(10, 'Amal'), hear(11, 'Bimal'), hear(10, 'Amal')])
  // Begins exactly at position 12, so only its branch keeps it out.
  await hear(12, 'Of another branch', { ...shop, branch_id: 99 })
  expect([await customerName(), await cursor(), server.requests]).toEqual(['Bimal', 12, []])

  server.routes['sync/changes'] = () => ({ body: page(20, renamed('Pulled')) })
  // 15 does not join on to 12, so what lies between is fetched by a pull, which ends at 20.
  await hear(15, 'After a gap')
  await expect.poll(cursor).toBe(20)
  expect(await customerName()).toBe('Pulled')
})

test('where no WebSocket gets through, it pulls after half a minute until the stream opens', async () => {
  await haveDownloaded()
  // An unanswered health request would move the time the stream was last seen on by up to ten
  // seconds, and the jump of 30 s would fall short of the patience.
  server.routes.health = () => ({})
  server.routes['sync/changes'] = () => ({ body: page(11, renamed('Perera')) })
  // Bound before the spy is set, or the mock would call itself without end.
  const [now, isOpen] = [performance.now.bind(performance), vi.spyOn(syncV3Client, 'isConnected')]
  isOpen.mockReturnValue(false)
  const stop = pullBusiness(user)
  onTestFinished(stop)
  expect(pullClient.isPulling()).toBe(false)
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 30_000)
  await expect.poll(customerName).toBe('Perera')
  // Nor does a comparison with the server wait for the stream.
  await syncV3Client.ensureRunning(user)
  onTestFinished(syncV3Client.stop)
  const late = new Promise(resolve => setTimeout(resolve, 3_000, 'late'))
  expect(await Promise.race([waitUntilSyncChangesApplyIdle(), late])).toBe(true)
  isOpen.mockReturnValue(true)
  await expect.poll(pullClient.isPulling).toBe(false)
})

test('time without any network is no sign that the stream does not get through', async () => {
  const [now, isOpen] = [performance.now.bind(performance), vi.spyOn(syncV3Client, 'isConnected')]
  isOpen.mockReturnValue(false)
  // pullClient keeps the time of its last health request across tests, and an earlier one ran half
  // a minute ahead. A clock that stood before that time would hold back the next request.
  let passed = 60_000
  vi.spyOn(performance, 'now').mockImplementation(() => now() + passed)
  onTestFinished(pullBusiness(user))
  const letTenSecondsPass = async () => {
    const asked = server.count('health')
    // Once it pulls, it makes no more health requests, so waiting for the count alone would time
    // out.
    await expect.poll(() => server.count('health') > asked || pullClient.isPulling()).toBe(true)
    passed += 10_000
  }
  // Fifty seconds exceed the patience of thirty, yet each unanswered request takes up to ten of
  // them back.
  for (let round = 0; round < 5; round += 1) await letTenSecondsPass()
  expect(pullClient.isPulling()).toBe(false)
  // A network that comes and goes.
  for (let round = 0; round < 8; round += 1) {
    // Every second request is answered, so of 80 s only about 40 are taken back, and the rest
    // exceeds the patience of 30.
    server.routes.health = () => (round % 2 === 0 ? {} : 'no network')
    await letTenSecondsPass()
  }
  expect(pullClient.isPulling()).toBe(true)
})

test('what a pull has not brought yet is coming, with and without a network', async () => {
  const areComing = () => Promise.all([areRecordsComing('goods'), areRecordsComing('bills')])
  // Empty tables still make a whole download; missing tables or a missing timestamp would get it
  // refused.
  const [now, initial] = [performance.now.bind(performance), { timestamp: `${CUT}Z`, tables: {} }]
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 30_000)
  server.routes['sync/initial_all_v2'] = () => ({ body: 'cut off' })
  server.routes['sync/history_page'] = () => 'no network'
  onTestFinished(pullBusiness(user))
  await expect(pullClient.catchUp()).rejects.toThrow()
  expect(await areComing()).toEqual([true, true])

  server.routes['sync/initial_all_v2'] = () => ({ body: initial })
  await pullClient.catchUp()
  expect(await areComing()).toEqual([false, true])
  server.routes['sync/history_page'] = () => ({ body: { rows: [], has_more: false, next_after_id: 0 } })
  await expect
    .poll(async () => {
      await pullClient.catchUp()
      return areComing()
    })
    .toEqual([false, false])
})

test('a page that arrives after the branch was left is not stored', async () => {
  await haveDownloaded()
  server.routes['sync/changes'] = () => {
    // Stops while the request is under way: the answer finds isCurrent false and is dropped before
    // any row or cursor is stored.
    pull.stop()
    return { body: page(11, renamed('Late')) }
  }
  await expect(pull.catchUp()).rejects.toThrow('scope changed')
  expect([await customerName(), await cursor()]).toEqual([undefined, 10])
})

test('a server that has the session in another branch is told so, again when that got lost', async () => {
  await haveDownloaded()
  const move = vi
    .spyOn(authService, 'switchBranch')
    .mockRejectedValueOnce(new Error('No network'))
    .mockResolvedValue({ token: newToken(), user })
  server.routes['sync/changes'] = () => ({ status: 412 })
  for (let tries = 0; tries < 3; tries++) await expect(pull.catchUp()).rejects.toThrow()
  // Three pulls but two moves: the first gets lost, the second succeeds, and the third pull does
  // not repeat it although the server still answers 412.
  expect(move).toHaveBeenCalledTimes(2)
  expect(await cursor()).toBe(10)
})
